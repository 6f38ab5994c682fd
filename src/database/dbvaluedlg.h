#pragma once

#include "database/core/columns.h"
#include "widgets/dialogs.h"

class QCheckBox;
class QListWidget;

// The values that a column offers, and whether it takes only those.
class CDbValueDlg : public QDialog {
    Q_OBJECT
public:
    CDbValueDlg(QWidget* parent, ColumnKind kind, const QStringList& items, bool valueListOnly);
    QStringList Items() const;
    bool ValueListOnly() const;

private:
    void AddItem();
    void UpdateOk();

    const ColumnKind m_kind;
    QListWidget* m_list;
    QCheckBox* m_valueListOnly;
    QPushButton* m_ok;
};

// Asks for one more of them.
class CDbValueNameDlg : public CNameDlg {
    Q_OBJECT
public:
    CDbValueNameDlg(QWidget* parent, ColumnKind kind, const QStringList& existing);
    void accept() override;

private:
    const ColumnKind m_kind;
};
