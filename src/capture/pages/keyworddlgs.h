#pragma once

#include "files/formats/metadatastore.h"

#include <QDialog>

class QComboBox;
class QLineEdit;

// The type that the value of a metadata field or keyword must have, unless it is empty.
enum class ValueKind { Text, Real, Int, Latitude, Longitude };
ValueKind KindOf(const TMetadataField& field);
ValueKind KindOf(const TFitsKeyword& keyword);

// Edits one value. Blanks at the ends of what is typed are removed, and numbers may have the decimal sign of the user's
// language.
class CEditDlg : public QDialog {
    Q_OBJECT
public:
    CEditDlg(QWidget* parent, const QString& name, const QString& text, ValueKind kind);
    void accept() override;
    QString Text() const;

private:
    const ValueKind m_kind;
    QLineEdit* m_edit;
};

// Asks for a FITS keyword of the user's own. OK adds it to the store.
class CFitsAddDlg : public QDialog {
    Q_OBJECT
public:
    CFitsAddDlg(QWidget* parent, CMetadataStore& store);
    void accept() override;

private:
    void AddKeyword();

    CMetadataStore& m_store;
    QLineEdit* m_keyword;
    QComboBox* m_type;
    QLineEdit* m_value;
};
