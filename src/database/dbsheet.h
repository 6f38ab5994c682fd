#pragma once

#include "database/core/columns.h"
#include "database/core/settings.h"

#include <QWizard>

class CListCtrlCy;
class COdbcSourceImpl;

// Where the new database is to be.
class CDbStep1Page : public QWizardPage {
    Q_OBJECT
public:
    explicit CDbStep1Page(const DbProfile& profile);
    const DbSettings& Settings() const { return m_settings; } // once it has been left
    bool isComplete() const override;
    bool validatePage() override;

private:
    COdbcSourceImpl* m_source;
    DbSettings m_settings;
};

// Its columns: the fixed ones, and at least one of the user's own.
class CDbStep2Page : public QWizardPage {
    Q_OBJECT
public:
    CDbStep2Page();
    const ColumnList& Columns() const { return m_columns; }
    bool isComplete() const override { return m_columns.size() > kFixedColumns; }

private:
    void ShowColumns(int selected);
    void UpdateButtons();
    void OnAddColumn();
    void OnEditColumn();
    void OnDeleteColumn();
    void MoveColumn(int step);

    ColumnList m_columns;
    CListCtrlCy* m_list;
    QPushButton *m_delete, *m_edit, *m_up, *m_down;
};

// The wizard for a new database. It only asks; after Finish its caller creates it.
class CDbSheet : public QWizard {
    Q_OBJECT
public:
    CDbSheet(QWidget* parent, const DbProfile& profile);
    const DbSettings& Settings() const { return m_step1->Settings(); }
    const ColumnList& Columns() const { return m_step2->Columns(); }

private:
    CDbStep1Page* m_step1;
    CDbStep2Page* m_step2;
};
