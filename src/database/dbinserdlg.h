#pragma once

#include "database/core/records.h"

#include <QDialog>

class QTreeWidget;
struct Services;

// Asks for the values of a new record with so many images: a row for each of the user's columns.
class CDbInserDlg : public QDialog {
    Q_OBJECT
public:
    CDbInserDlg(QWidget* parent, Services& services, const ColumnList& columns, int images);
    const std::vector<DbCellValue>& Values() const { return m_values; } // after OK, with the bytes of the files
    void KeepFieldsOf(const ColumnList& columns);                       // the others are no longer in the database
    void accept() override;

protected:
    void resizeEvent(QResizeEvent* event) override;

private:
    struct Field {
        ColumnConfig column;
        QWidget* editor; // named after the column's id
    };
    void AddField(const ColumnConfig& column);
    QVariant InitialValue(const ColumnConfig& column) const;
    DbCellValue ReadField(const Field& field);
    void RememberValues();

    Services& m_services;
    QTreeWidget* m_grid;
    std::vector<Field> m_fields;
    std::vector<DbCellValue> m_values;
};
