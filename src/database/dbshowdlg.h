#pragma once

#include "database/core/columns.h"

#include <QDialog>
#include <map>

class QListWidget;

// Which columns the record list shows: two at least.
class CDbShowDlg : public QDialog {
    Q_OBJECT
public:
    CDbShowDlg(QWidget* parent, ColumnList columns);
    std::map<int, bool> Changes() const; // the columns to show or to hide, by their indexes

private:
    bool IsChecked(int column) const;

    const ColumnList m_columns;
    QListWidget* m_list;
};
