#include "files/browser/cellview.h"

#include <QAbstractItemDelegate>
#include <QMouseEvent>
#include <QPainter>
#include <QScrollBar>

namespace {
class CellDelegate : public QAbstractItemDelegate {
public:
    CellDelegate(const CellView::Cell& cell, QObject* parent) : QAbstractItemDelegate(parent), m_cell(cell) {}

    QSize sizeHint(const QStyleOptionViewItem&, const QModelIndex&) const override { return m_cell.size; }

    void paint(QPainter* painter, const QStyleOptionViewItem& option, const QModelIndex& index) const override
    {
        const QRect inner = option.rect - (QMargins() + m_cell.margin);
        const bool isSelected = option.state & QStyle::State_Selected;
        if (isSelected) painter->fillRect(inner, option.palette.highlight());

        const auto picture = index.data(Qt::DecorationRole).value<QImage>();
        const QSizeF size = picture.deviceIndependentSize();
        const QSize spare = QSize(m_cell.box, m_cell.box) - size.toSize();
        const QSize onScreen = (size * painter->device()->devicePixelRatioF()).toSize();
        painter->setRenderHint(QPainter::SmoothPixmapTransform, onScreen != picture.size());
        painter->drawImage(inner.topLeft() + QPoint(spare.width() / 2, spare.height() / 2), picture);

        const QRect caption = m_cell.isCaptionBeside ? inner.adjusted(m_cell.box + m_cell.margin, 0, 0, 0)
                                                     : inner.adjusted(0, m_cell.box, 0, 0);
        painter->setPen(option.palette.color(isSelected ? QPalette::HighlightedText : QPalette::Text));
        // The names of a series differ at their end.
        painter->drawText(caption,
                          Qt::AlignVCenter | Qt::TextSingleLine |
                              (m_cell.isCaptionBeside ? Qt::AlignLeft : Qt::AlignHCenter),
                          option.fontMetrics.elidedText(index.data().toString(), Qt::ElideLeft, caption.width()));
    }

private:
    const CellView::Cell& m_cell;
};
} // namespace

CellView::CellView(QAbstractItemModel& model, QWidget* parent) : QuietList(parent)
{
    setItemDelegate(new CellDelegate(m_cell, this));
    setFrameShape(QFrame::NoFrame);
    setFlow(LeftToRight);
    setWrapping(true);
    setResizeMode(Adjust);
    setUniformItemSizes(true);
    setVerticalScrollMode(ScrollPerPixel);
    setHorizontalScrollMode(ScrollPerPixel);
    setSelectionMode(ExtendedSelection);
    setSelectionRectVisible(true);
    setEditTriggers(NoEditTriggers);
    setContextMenuPolicy(Qt::CustomContextMenu);
    setModel(&model);
    connect(&model, &QAbstractItemModel::modelAboutToBeReset, this, [this] {
        const QModelIndexList selected = selectionModel()->selectedIndexes();
        const auto first = std::ranges::min_element(selected, {}, &QModelIndex::row);
        m_rowBeforeReset = (first == selected.end() ? currentIndex() : *first).row();
    });
    connect(&model, &QAbstractItemModel::modelReset, this, &CellView::RestoreSelection);
}

void CellView::SetCell(const Cell& cell)
{
    m_cell = cell;
    setGridSize(cell.size);
    verticalScrollBar()->setSingleStep(cell.size.height() / 3); // a row for each notch of the wheel
    doItemsLayout();
}

int CellView::FirstVisibleIndex() const
{
    return std::max(0, QListView::indexAt({1, 0}).row());
}

QRect CellView::InnerRect(const QModelIndex& index) const
{
    return visualRect(index) - (QMargins() + m_cell.margin);
}

QModelIndex CellView::indexAt(const QPoint& point) const
{
    const QModelIndex index = QListView::indexAt(point);
    return index.isValid() && InnerRect(index).contains(point) ? index : QModelIndex();
}

// Pressing a selected cell drags the selection; pressing anywhere else begins a rubber band.
void CellView::mousePressEvent(QMouseEvent* event)
{
    const QModelIndex index = indexAt(event->pos());
    const bool isSelected = selectionModel()->isSelected(index), adds = event->modifiers() & Qt::ControlModifier;
    if (event->button() == Qt::LeftButton) {
        m_pressDeselects = isSelected && adds;
        setDragEnabled(CanDrag() && isSelected && !adds);
        QListView::mousePressEvent(event);
    } else if (event->button() == Qt::RightButton) {
        QListView::mousePressEvent(event); // Shift and the keys go on from this cell
        if (!isSelected)
            selectionModel()->select(index, adds ? QItemSelectionModel::Select : QItemSelectionModel::ClearAndSelect);
    }
}

void CellView::mouseMoveEvent(QMouseEvent* event)
{
    if (event->buttons() & Qt::LeftButton && !m_pressDeselects) QListView::mouseMoveEvent(event);
}

void CellView::keyPressEvent(QKeyEvent* event)
{
    if (event->key() == Qt::Key_Delete) return emit DeletePressed();
    if (event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter) return emit EnterPressed();
    // While nothing is selected, as after a deletion, an arrow key begins with the cell where the keys are.
    const bool isArrow = event->key() >= Qt::Key_Left && event->key() <= Qt::Key_Down;
    if (isArrow && !(event->modifiers() & Qt::ControlModifier) && !selectionModel()->hasSelection() &&
        currentIndex().isValid()) {
        scrollTo(currentIndex());
        return selectionModel()->select(currentIndex(), QItemSelectionModel::Select);
    }
    QListView::keyPressEvent(event);
}

QItemSelection CellView::RowsWhere(const std::function<bool(const QModelIndex&)>& isWanted) const
{
    QItemSelection rows;
    for (int row = 0, first = 0, count = model()->rowCount(); row <= count; ++row) {
        if (row < count && isWanted(model()->index(row, 0))) continue;
        if (first < row) rows.select(model()->index(first, 0), model()->index(row - 1, 0));
        first = row + 1;
    }
    return rows;
}

// From the cell where the selection began to the other one, in the order of the rows.
void CellView::SelectRange(int from, int to, QItemSelectionModel::SelectionFlags command)
{
    if (to < 0) return;
    const auto [first, last] = std::minmax(from < 0 ? to : from, to);
    for (int row = first; row <= last; ++row)
        model()->setData(model()->index(row, 0), ++m_selectionCounter, kSelectionOrderRole);
    selectionModel()->select({model()->index(first, 0), model()->index(last, 0)}, command);
}

// With Ctrl the rubber band only ever adds.
void CellView::setSelection(const QRect& rect, QItemSelectionModel::SelectionFlags command)
{
    if (state() != DragSelectingState) {
        if (!(command & QItemSelectionModel::Current)) return QListView::setSelection(rect, command);
        return SelectRange(QListView::indexAt(rect.topLeft()).row(), QListView::indexAt(rect.bottomRight()).row(),
                           command);
    }
    const QRect band = QRect::span(rect.topLeft(), rect.bottomRight());
    selectionModel()->select(RowsWhere([&](const QModelIndex& index) { return InnerRect(index).intersects(band); }),
                             (command & QItemSelectionModel::Clear) | QItemSelectionModel::Select);
}

void CellView::selectionChanged(const QItemSelection& selected, const QItemSelection& deselected)
{
    QListView::selectionChanged(selected, deselected);
    for (const QModelIndex& index : deselected.indexes())
        model()->setData(index, 0, kSelectionOrderRole);
    QModelIndexList added = selected.indexes();
    std::ranges::sort(added, {}, &QModelIndex::row);
    for (const QModelIndex& index : added)
        if (index.data(kSelectionOrderRole).toInt() == 0)
            model()->setData(index, ++m_selectionCounter, kSelectionOrderRole);
    emit SelectionChanged();
}

void CellView::RestoreSelection()
{
    selectionModel()->select(RowsWhere([](const QModelIndex& row) { return row.data(kSelectionOrderRole).toInt(); }),
                             QItemSelectionModel::ClearAndSelect);
    // The keys go on from the cell that was selected last or, when all of them are gone, from what has moved up. The
    // view stays where the user sees it.
    int row = std::min(m_rowBeforeReset, model()->rowCount() - 1);
    int latest = 0;
    for (const QModelIndex& index : selectionModel()->selectedIndexes())
        if (const int order = index.data(kSelectionOrderRole).toInt(); order > latest) {
            latest = order;
            row = index.row();
        }
    setAutoScroll(false);
    selectionModel()->setCurrentIndex(model()->index(row, 0), QItemSelectionModel::NoUpdate);
    setAutoScroll(true);
    emit SelectionChanged();
}
