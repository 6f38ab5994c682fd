/*
 * Shows the channels of a composite as rows and reports what is done to them by the channel's
 * index. The index is stored in each item, since a row's position needn't be the channel's. Show
 * fills the rows with signals blocked, so only changes from elsewhere, such as a click on a check
 * box, come out as Toggled. ChannelTip puts together the text for a row's tip from the dye and the
 * recorded exposure.
 */
#include "multi/composite/listctrlex.h"

#include "capture/live/exposuretime.h"
#include "platform/glossan/glossan.h"

#include <QHeaderView>
#include <QPainter>
#include <QStyledItemDelegate>

using namespace Qt::StringLiterals;

namespace {

// Under Qt::UserRole, kEnabled holds the channel's index and kDye its colour.
enum Column { kEnabled, kDye, kText };

int ChannelOf(const QTreeWidgetItem* item)
{
    return item->data(kEnabled, Qt::UserRole).toInt();
}

// A bar of the colour, which a selection doesn't change.
class ColorBar : public QStyledItemDelegate {
public:
    using QStyledItemDelegate::QStyledItemDelegate;
    void paint(QPainter* painter, const QStyleOptionViewItem& option, const QModelIndex& index) const override
    {
        constexpr int kInset = 3;
        QStyledItemDelegate::paint(painter, option, index);
        const auto color = index.data(Qt::UserRole).value<QColor>();
        // The background has no valid colour; its cell keeps the text that the base class has just
        // painted.
        if (!color.isValid()) return;
        QRect bar(0, 0, option.rect.width() - 2 * kInset, option.fontMetrics.height());
        bar.moveCenter(option.rect.center());
        painter->fillRect(bar, option.palette.mid()); // white needs an edge
        painter->fillRect(bar.adjusted(1, 1, -1, -1), color);
    }
    QSize sizeHint(const QStyleOptionViewItem& option, const QModelIndex&) const override
    {
        // A third more than the text's height, 20 for 15, leaves a gap between the bars of
        // neighbouring rows.
        return {0, option.fontMetrics.height() * 4 / 3};
    }
};

} // namespace

CListCtrlEx::CListCtrlEx(const char* textTitle)
    : CListCtrlCy({glossan_string("ids_en"), glossan_string("ids_dye"), glossan_string(textTitle)})
{
    const auto widthOf = [this](const char* key) { return fontMetrics().horizontalAdvance(glossan_string(key)) + 16; };
    setSelectionMode(ExtendedSelection);
    setAllColumnsShowFocus(true);
    setItemDelegateForColumn(kDye, new ColorBar(this));
    headerItem()->setTextAlignment(kDye, Qt::AlignCenter);
    header()->setSectionResizeMode(QHeaderView::Interactive);
    setColumnWidth(kEnabled, widthOf("ids_en"));
    // The column has to hold the word for the background as well as its title.
    setColumnWidth(kDye, std::max(widthOf("ids_dye"), widthOf("ids_background")));
    // itemChanged comes for any data of an item, not just the check box, so code that fills items
    // must block signals as Show does.
    connect(this, &QTreeWidget::itemChanged, this, [this](QTreeWidgetItem* item) {
        emit Toggled(ChannelOf(item), item->checkState(kEnabled) == Qt::Checked);
    });
}

void CListCtrlEx::Show(const std::vector<Row>& rows)
{
    const QSignalBlocker blocker(this);
    // With an equal number of rows the items are used again, which keeps the selection and the
    // current row. Otherwise all are made anew.
    if (topLevelItemCount() != std::ssize(rows)) clear();
    for (int index = 0; const Row& row : rows) {
        QTreeWidgetItem* item = topLevelItem(index++);
        // An item constructed with the tree as its parent is appended to it and owned by it.
        if (!item) item = new QTreeWidgetItem(this);
        item->setData(kEnabled, Qt::UserRole, row.channel);
        item->setCheckState(kEnabled, row.enabled ? Qt::Checked : Qt::Unchecked);
        item->setData(kDye, Qt::UserRole, row.color);
        item->setText(kDye, row.color.isValid() ? QString() : glossan_string("ids_background"));
        item->setTextAlignment(kDye, Qt::AlignCenter);
        item->setText(kText, row.text);
        for (int column : {kEnabled, kDye, kText})
            item->setToolTip(column, row.tip);
    }
}

void CListCtrlEx::SelectChannel(int channel)
{
    // A channel that has no row leaves the selection as it is.
    for (int row = 0; row < topLevelItemCount(); ++row)
        if (ChannelOf(topLevelItem(row)) == channel) SelectRow(row);
}

std::vector<int> CListCtrlEx::SelectedChannels() const
{
    std::vector<int> channels;
    for (const QTreeWidgetItem* item : selectedItems())
        channels.push_back(ChannelOf(item));
    // Qt doesn't promise an order for the selected items; callers get ascending indices.
    std::ranges::sort(channels);
    return channels;
}

void CListCtrlEx::startDrag(Qt::DropActions)
{
    // Replaces Qt's own dragging of items: whoever receives the signal starts the drag.
    if (currentItem()) emit DragStarted(ChannelOf(currentItem()));
}

QString ChannelTip(const CompositeChannel& channel, const DyeNameMap& dyes, bool withExposure)
{
    const auto named = [](const char* key, const QString& value) { return glossan_string(key) + u": "_s + value; };
    const auto known = dyes.find(channel.color);
    // The channel's own dye name goes first; only without one is the table asked by colour.
    const QString dye = channel.dyeName.isEmpty() && known != dyes.end() ? known->second : channel.dyeName;
    const ExposureRecord& record = channel.record;
    // For a camera that reports its exposure, a colour alone isn't worth a tip. Without such a
    // camera the colour is still shown.
    if (withExposure && !record.IsConsistent() && dye.isEmpty()) return {};

    const QRgb color = channel.color;
    QStringList parts{named("ids_color", u"%1, %2, %3"_s.arg(qRed(color)).arg(qGreen(color)).arg(qBlue(color)))};
    if (!dye.isEmpty()) parts << named("ids_dye", dye);
    if (withExposure && record.IsConsistent()) {
        // Under automatic exposure the time and gain weren't recorded, so the tip names only the
        // mode.
        if (record.autoExposure)
            parts << glossan_string("ids_autoe");
        else
            parts << named("ids_expti", FormatExposureTime(record.exposure))
                  << named("ids_gain", QString::number(record.gain));
    }
    return parts.join(u"; "_s);
}
