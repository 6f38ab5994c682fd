#include "widgets/listctrlcy.h"

#include "widgets/checkboxes.h"

#include <QApplication>
#include <QClipboard>
#include <QHeaderView>
#include <QKeyEvent>
#include <QPainter>

QString SelectedRowsAsText(const QAbstractItemView& list, bool withTitles)
{
    const QAbstractItemModel& model = *list.model();
    const auto* tree = qobject_cast<const QTreeView*>(&list); // whose columns may have been moved
    QStringList lines;
    const auto addLine = [&](auto cellOf) {
        QStringList cells;
        for (int place = 0; place < model.columnCount(); ++place)
            cells << cellOf(tree ? tree->header()->logicalIndex(place) : place)
                         .toString()
                         .replace(QLatin1Char('\n'), QLatin1Char(' '));
        lines << cells.join(QLatin1Char('\t'));
    };
    if (withTitles) addLine([&](int column) { return model.headerData(column, Qt::Horizontal); });
    const bool all = !list.selectionModel()->hasSelection();
    for (int row = 0; row < model.rowCount(); ++row)
        if (all || list.selectionModel()->isRowSelected(row))
            addLine([&](int column) { return model.index(row, column).data(); });
    return lines.join(QLatin1String("\r\n"));
}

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
    if (topLevelItemCount() == 0) return false;
    QApplication::clipboard()->setText(SelectedRowsAsText(*this, false));
    return true;
}

// F2 does what a double click does.
void CListCtrlCy::keyPressEvent(QKeyEvent* event)
{
    if (event->key() == Qt::Key_F2 && currentItem()) emit itemDoubleClicked(currentItem(), currentColumn());
    if (!event->matches(QKeySequence::Copy)) return QTreeWidget::keyPressEvent(event);
    if (!selectedItems().isEmpty()) CopySelectedRows();
}

// Qt would scroll sideways, and leave the keys in the first column.
QModelIndex CListCtrlCy::moveCursor(CursorAction action, Qt::KeyboardModifiers modifiers)
{
    if (action != MoveLeft && action != MoveRight) return QTreeWidget::moveCursor(action, modifiers);
    const int step = (action == MoveRight) != isRightToLeft() ? 1 : -1;
    for (int place = header()->visualIndex(currentIndex().column()) + step; place >= 0 && place < columnCount();
         place += step)
        if (const int column = header()->logicalIndex(place); !isColumnHidden(column))
            return currentIndex().siblingAtColumn(column);
    return currentIndex();
}

// With a frame around the cell where the keys are.
void CListCtrlCy::drawRow(QPainter* painter, const QStyleOptionViewItem& option, const QModelIndex& index) const
{
    QTreeWidget::drawRow(painter, option, index);
    const QModelIndex cell = currentIndex();
    if (!hasFocus() || cell.row() != index.row()) return;
    painter->setPen(palette().color(selectionModel()->isSelected(cell) ? QPalette::HighlightedText : QPalette::Text));
    painter->drawRect(visualRect(cell).adjusted(0, 0, -2, -2));
}
