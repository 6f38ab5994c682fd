/*
 * Gives a view a delegate that draws a lone check box in the middle of its cell. Painting and
 * mouse handling take the same offset from ShiftOf, so the box reacts where it is drawn. Cells
 * with text or an icon get the offset 0 and keep the standard behaviour.
 */
#include "widgets/checkboxes.h"

#include <QAbstractItemView>
#include <QPainter>
#include <QStyledItemDelegate>

namespace {

class CheckBoxDelegate : public QStyledItemDelegate {
public:
    explicit CheckBoxDelegate(QAbstractItemView& list) : QStyledItemDelegate(&list), m_list(list) {}

    void paint(QPainter* painter, const QStyleOptionViewItem& option, const QModelIndex& index) const override
    {
        QStyleOptionViewItem cell = option;
        initStyleOption(&cell, index);
        const int shift = ShiftOf(cell);
        if (shift == 0) return QStyledItemDelegate::paint(painter, option, index);
        const QStyle& style = *m_list.style();
        QStyleOptionViewItem box = cell;
        // Must be asked while the cell still has HasCheckIndicator; the flag is cleared below so
        // that the style draws the cell without a box of its own.
        box.rect = style.subElementRect(QStyle::SE_ItemViewItemCheckIndicator, &cell, &m_list).translated(shift, 0);
        box.state.setFlag(QStyle::State_HasFocus, false);
        box.state |= cell.checkState == Qt::Checked ? QStyle::State_On : QStyle::State_Off;
        cell.features.setFlag(QStyleOptionViewItem::HasCheckIndicator, false);
        style.drawControl(QStyle::CE_ItemViewItem, &cell, painter, &m_list);
        style.drawPrimitive(QStyle::PE_IndicatorItemViewItemCheck, &box, painter, &m_list);
    }

protected:
    // A click counts where the box is seen.
    bool editorEvent(QEvent* event, QAbstractItemModel* model, const QStyleOptionViewItem& option,
                     const QModelIndex& index) override
    {
        QStyleOptionViewItem cell = option;
        initStyleOption(&cell, index);
        QStyleOptionViewItem shifted = option;
        // The base class finds the box from the option's rectangle, so moving the whole cell moves
        // the clickable area along.
        shifted.rect.translate(ShiftOf(cell), 0);
        return QStyledItemDelegate::editorEvent(event, model, shifted, index);
    }

private:
    int ShiftOf(const QStyleOptionViewItem& cell) const
    {
        const bool isAlone = cell.features.testFlag(QStyleOptionViewItem::HasCheckIndicator) && cell.text.isEmpty() &&
                             cell.icon.isNull();
        if (!isAlone) return 0;
        const QRect box = m_list.style()->subElementRect(QStyle::SE_ItemViewItemCheckIndicator, &cell, &m_list);
        // A cell from x = 0 to 99 has its centre at 49, a box from 3 to 18 has it at 10: the shift
        // is 39.
        return cell.rect.center().x() - box.center().x();
    }

    const QAbstractItemView& m_list;
};

} // namespace

void CenterCheckBoxes(QAbstractItemView& list)
{
    // The view doesn't take ownership of a delegate; this one is deleted as a child of the list.
    list.setItemDelegate(new CheckBoxDelegate(list));
}
