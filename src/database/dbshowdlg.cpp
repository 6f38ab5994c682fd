#include "database/dbshowdlg.h"

#include "platform/glossan/glossan.h"
#include "widgets/dialogs.h"

#include <QDialogButtonBox>
#include <QListWidget>
#include <QVBoxLayout>

using namespace Qt::StringLiterals;

CDbShowDlg::CDbShowDlg(QWidget* parent, ColumnList columns)
    : QDialog(parent), m_columns(std::move(columns)), m_list(new QListWidget)
{
    setWindowTitle(u"Show/Hide Column"_s);
    for (const ColumnConfig& column : m_columns)
        (new QListWidgetItem(column.caption, m_list))->setCheckState(column.visible ? Qt::Checked : Qt::Unchecked);
    m_list->setMinimumWidth(fontMetrics().averageCharWidth() * 50);
    QDialogButtonBox* buttons = MakeOkCancel(this);
    auto* rows = new QVBoxLayout(this);
    rows->addWidget(m_list);
    rows->addWidget(buttons);
    glossan_dialog(this, "IDD_DBSHOW");

    connect(m_list, &QListWidget::itemChanged, this, [this, ok = buttons->button(QDialogButtonBox::Ok)] {
        int checked = 0;
        for (int column = 0; column < m_list->count(); ++column)
            checked += IsChecked(column);
        ok->setEnabled(checked >= 2);
    });
}

bool CDbShowDlg::IsChecked(int column) const
{
    return m_list->item(column)->checkState() == Qt::Checked;
}

std::map<int, bool> CDbShowDlg::Changes() const
{
    std::map<int, bool> changes;
    for (int column = 0; column < m_list->count(); ++column)
        if (IsChecked(column) != m_columns[column].visible) changes[column] = IsChecked(column);
    return changes;
}
