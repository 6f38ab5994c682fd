#include "widgets/listctrlcy.h"

#include "widgets/checkboxes.h"

#include <QApplication>
#include <QClipboard>
#include <QHeaderView>
#include <QKeyEvent>

CListCtrlCy::CListCtrlCy(const QStringList& columns, QWidget* parent) : QTreeWidget(parent)
{
    setHeaderLabels(columns);
    setRootIsDecorated(false);
    setAlternatingRowColors(true);
    setUniformRowHeights(true);
    header()->setSectionResizeMode(QHeaderView::Stretch);
    CenterCheckBoxes(*this);
}

int CListCtrlCy::CurrentRow() const
{
    const QList<QTreeWidgetItem*> selected = selectedItems();
    return selected.isEmpty() ? -1 : indexOfTopLevelItem(selected.first());
}

void CListCtrlCy::SelectRow(int row)
{
    setCurrentItem(topLevelItem(row));
}

bool CListCtrlCy::CopySelectedRows() const
{
    const bool all = selectedItems().isEmpty();
    QStringList rows;
    for (int row = 0; row < topLevelItemCount(); ++row) {
        const QTreeWidgetItem* item = topLevelItem(row);
        if (!all && !item->isSelected()) continue;
        QStringList cells;
        for (int column = 0; column < columnCount(); ++column)
            cells << item->text(column);
        rows << cells.join(QLatin1Char('\t'));
    }
    if (rows.isEmpty()) return false;
    QApplication::clipboard()->setText(rows.join(QLatin1String("\r\n")));
    return true;
}

void CListCtrlCy::keyPressEvent(QKeyEvent* event)
{
    if (!event->matches(QKeySequence::Copy)) return QTreeWidget::keyPressEvent(event);
    if (!selectedItems().isEmpty()) CopySelectedRows();
}
