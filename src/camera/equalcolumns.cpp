/*
 * Lays widgets out in a grid whose column count follows from the width at hand. Columns works out
 * that count for both heightForWidth and setGeometry, so the height asked for matches the rows
 * later filled. Hidden items take no cell, as all measuring goes through Shown.
 */
#include "camera/equalcolumns.h"

#include <QPushButton>
#include <QStyle>

namespace {
// Buttons may be narrower than the style would like them.
int NeededWidth(const QLayoutItem& item)
{
    // Items must hold widgets: a nested layout or a spacer has none to measure.
    const auto* button = qobject_cast<const QPushButton*>(item.widget());
    if (!button) return item.widget()->sizeHint().width();
    constexpr int kMargins = 4;
    const int icon = button->icon().isNull() ? 0 : button->iconSize().width() + kMargins;
    const int arrow =
        button->menu() ? button->style()->pixelMetric(QStyle::PM_MenuButtonIndicator, nullptr, button) : 0;
    // TextShowMnemonic keeps the "&" of a shortcut from being counted as a visible character.
    return button->fontMetrics().size(Qt::TextShowMnemonic, button->text()).width() + icon + arrow + kMargins;
}
} // namespace

EqualColumns::EqualColumns(QWidget* parent) : QLayout(parent)
{
    if (parent) setContentsMargins({});
}

EqualColumns::~EqualColumns()
{
    // QLayout leaves its items to the subclass that stores them.
    qDeleteAll(m_items);
}

QList<QLayoutItem*> EqualColumns::Shown() const
{
    QList<QLayoutItem*> shown = m_items;
    shown.removeIf([](const QLayoutItem* item) { return item->isEmpty(); });
    return shown;
}

int EqualColumns::Gap() const
{
    // The same gap also separates the rows.
    return spacing() >= 0 ? spacing() : parentWidget()->style()->pixelMetric(QStyle::PM_LayoutHorizontalSpacing);
}

int EqualColumns::Columns(int width) const
{
    int widest = 1;
    const QList<QLayoutItem*> shown = Shown();
    for (const QLayoutItem* item : shown)
        widest = std::max(widest, NeededWidth(*item));
    // The last column has no gap after it, so one is added to the width: 210 wide with cells of 64
    // and gaps of 6 gives 216 / 70 = 3. The lower bound of 1 protects the divisions by this
    // result.
    return std::clamp<int>((width + Gap()) / (widest + Gap()), 1, std::max<int>(1, int(shown.size())));
}

int EqualColumns::RowHeight() const
{
    int height = 0;
    for (const QLayoutItem* item : Shown())
        height = std::max(height, item->widget()->sizeHint().height());
    return height;
}

QSize EqualColumns::minimumSize() const
{
    // A width of 0 lets the window shrink; the items then move into more rows.
    return {0, RowHeight()};
}

int EqualColumns::heightForWidth(int width) const
{
    const int columns = Columns(width), rows = (int(Shown().size()) + columns - 1) / columns;
    // Without items there are 0 rows, and the gap taken off would make the height negative.
    return std::max(0, rows * (RowHeight() + Gap()) - Gap());
}

void EqualColumns::setGeometry(const QRect& room)
{
    QLayout::setGeometry(room);
    // This width includes the gap: 210 in three columns gives 216 / 3 = 72, thus cells of 66.
    const int columns = Columns(room.width()), width = (room.width() + Gap()) / columns, height = RowHeight();
    for (int index = 0; QLayoutItem * item : Shown()) {
        const QRect cell(room.x() + index % columns * width, room.y() + index / columns * (height + Gap()),
                         width - Gap(), height);
        // Mirrors the cell for right-to-left languages, so the first item stands at the right.
        item->setGeometry(QStyle::visualRect(parentWidget()->layoutDirection(), room, cell));
        ++index;
    }
}
