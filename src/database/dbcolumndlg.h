#pragma once

#include "database/core/columns.h"

#include <QDialog>

class CNumEdit;
class QCheckBox;
class QComboBox;
class QLineEdit;

// Defines a column of the record table, or changes one. Of a fixed column only the caption can change.
class CDbColumnDlg : public QDialog {
    Q_OBJECT
public:
    static constexpr int kNewColumn = -1;
    enum class Table { Planned, Exists }; // the columns of one that exists keep their ids and kinds

    CDbColumnDlg(QWidget* parent, ColumnList columns, int position, Table table);
    const ColumnConfig& Column() const { return m_column; } // after OK
    void accept() override;

private:
    void MakeControls();
    void ShowColumn();
    bool IsFixed() const { return m_position >= 0 && m_position < kFixedColumns; }
    ColumnKind ChosenKind() const;
    void UpdateControls();
    void OnDefineValues();

    void ReadNames();
    void ReadValueList();
    void ReadDefault();
    void RefuseIfTaken(QString ColumnConfig::*name, QWidget& field, const char* key) const;

    const ColumnList m_columns;
    const int m_position;
    ColumnConfig m_column;
    QLineEdit *m_id, *m_caption;
    QComboBox *m_kind, *m_default;
    QPushButton *m_define, *m_ok;
    CNumEdit* m_decimals;
    QCheckBox* m_indexed;
};
