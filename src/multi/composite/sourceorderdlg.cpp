/*
 * Shows the source names in a list where several can be moved or removed at once. Each row carries
 * the index its name had at first, and Order reads these back from top to bottom.
 */
#include "multi/composite/sourceorderdlg.h"

#include "platform/glossan/glossan.h"
#include "widgets/dialogs.h"
#include "widgets/listctrlcy.h"

#include <QDialogButtonBox>
#include <QGridLayout>

using namespace Qt::StringLiterals;

CCompositeAvaDlg::CCompositeAvaDlg(QWidget* parent, const QStringList& names)
    : QDialog(parent), m_list(new CListCtrlCy({glossan_string("ids_name")}))
{
    setWindowTitle(u"Source Images"_s);
    m_list->setSelectionMode(QAbstractItemView::ExtendedSelection);
    for (int index = 0; const QString& name : names)
        (new QTreeWidgetItem(m_list, {name}))->setData(0, Qt::UserRole, index++);

    auto* column = new QVBoxLayout;
    const QList<QPushButton*> buttons{AddButton(*column, "up", u"&Up"_s, [this] { Move(-1); }),
                                      AddButton(*column, "down", u"&Down"_s, [this] { Move(1); }),
                                      AddButton(*column, "remove", u"&Remove"_s, [this] {
                                          // Copied first, as clearing empties the selection. That
                                          // happens before the items are deleted, so none of them
                                          // is still selected or current then.
                                          const QList<QTreeWidgetItem*> selected = m_list->selectedItems();
                                          m_list->selectionModel()->clear();
                                          qDeleteAll(selected);
                                      })};
    column->addStretch();
    auto* grid = new QGridLayout(this);
    grid->addWidget(m_list, 0, 0);
    grid->addLayout(column, 0, 1);
    grid->addWidget(MakeOkCancel(this), 1, 0, 1, 2);
    glossan_dialog(this, "IDD_COMPOSITE_AVA");

    const auto enableButtons = [this, buttons] {
        for (QPushButton* button : buttons)
            button->setEnabled(m_list->CurrentRow() >= 0 && m_list->topLevelItemCount() >= 2);
    };
    connect(m_list, &QTreeWidget::itemSelectionChanged, this, enableButtons);
    enableButtons();
}

// With the names A, B and C, moving C up and then removing A leaves C, B and gives {2, 1}.
std::vector<int> CCompositeAvaDlg::Order() const
{
    std::vector<int> order;
    for (int row = 0; row < m_list->topLevelItemCount(); ++row)
        order.push_back(m_list->topLevelItem(row)->data(0, Qt::UserRole).toInt());
    return order;
}

std::vector<int> CCompositeAvaDlg::SelectedRows() const
{
    std::vector<int> rows;
    for (int row = 0; row < m_list->topLevelItemCount(); ++row)
        if (m_list->topLevelItem(row)->isSelected()) rows.push_back(row);
    return rows;
}

// The neighbours jump over the selected rows, so these keep their selection and the focus.
void CCompositeAvaDlg::Move(int step)
{
    std::vector<int> rows = SelectedRows();
    // The row that leads the move goes first. With B and C selected in A, B, C, D, a step up takes
    // A from row 0 to 1, then from 1 to 2, giving B, C, A, D. Downwards, ascending order would
    // take C as the neighbour of B.
    if (step > 0) std::ranges::reverse(rows);
    // If the leading row is at the edge, the whole selection stays, even when other rows could
    // move.
    if (rows.empty() || !m_list->topLevelItem(rows.front() + step)) return;
    m_list->setCurrentItem(m_list->topLevelItem(rows.front()), 0, QItemSelectionModel::NoUpdate);
    for (int row : rows)
        m_list->insertTopLevelItem(row, m_list->takeTopLevelItem(row + step));
}
