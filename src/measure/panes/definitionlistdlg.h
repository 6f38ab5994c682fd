#pragma once

#include "measure/custom/customdefinitions.h"

#include <QDialog>

class CListCtrlCy;
class QBoxLayout;
class QPushButton;

// The frame of the dialogs that edit one list of definitions: its rows, Add and Delete.
class CListEditDlg : public QDialog {
    Q_OBJECT
protected:
    // columns: "ids_" keys; none: a plain list without a header.
    CListEditDlg(QWidget* parent, const QString& title, const std::vector<const char*>& columns);

    virtual std::vector<QStringList> Rows() const = 0;
    virtual void OnAdd() = 0;
    virtual void OnDelete(size_t row) = 0;
    virtual void FillList(); // after Add and Delete; a derived constructor calls it at its end

    QBoxLayout* m_layout;
    CListCtrlCy* m_list;
    QPushButton* m_ok;

private:
    QPushButton* m_delete;
};

// Works on a copy of the definitions, which OK stores.
class CDefinitionsDlg : public CListEditDlg {
    Q_OBJECT
public:
    void accept() override;

protected:
    CDefinitionsDlg(QWidget* parent, CustomDefinitions& definitions, const QString& title,
                    const std::vector<const char*>& columns = {});
    CustomDefinitions& m_definitions;
    DefinitionSet m_copy;
};
