#include "view/imagelist.h"

#include "view/scopeview.h"
#include "view/stillimage.h"

#include <QPainter>

namespace {

constexpr int kMostRowsShown = 6;

QPixmap SmallPicture(const CScopeView& view, QSize room, double pixelRatio)
{
    QPixmap pixmap(room * pixelRatio);
    pixmap.setDevicePixelRatio(pixelRatio);
    pixmap.fill(Qt::transparent);
    const QSizeF image = view.Source().Size();
    if (image.isEmpty()) return pixmap;
    const QSizeF shown = image.scaled(room, Qt::KeepAspectRatio);
    ViewMap map;
    map.scale = shown.width() / image.width();
    map.origin = {(room.width() - shown.width()) / 2, (room.height() - shown.height()) / 2};
    QPainter painter(&pixmap);
    view.Source().Paint(painter, map, QRectF(map.origin, shown));
    view.Source().ReleaseMemory(); // or a list of all open images would fill it
    return pixmap;
}

} // namespace

QString NameOf(const CScopeView& view)
{
    return view.Still() ? view.Still()->Title() : view.parentWidget()->windowTitle(); // of the live picture's window
}

ImageList::ImageList(const QList<CScopeView*>& views, QWidget* parent) : QListWidget(parent), m_views(views)
{
    const int side = fontMetrics().height() * 5 / 2;
    setIconSize({side * 4 / 3, side});
    setSpacing(2);
    for (const CScopeView* view : views) {
        auto* item = new QListWidgetItem(SmallPicture(*view, iconSize(), devicePixelRatioF()), NameOf(*view), this);
        item->setFlags(Qt::ItemIsEnabled | Qt::ItemIsSelectable | Qt::ItemIsUserCheckable);
        item->setCheckState(Qt::Unchecked);
        if (view->Still()) item->setToolTip(view->Still()->Path());
    }
}

void ImageList::Check(int row, bool checked)
{
    item(row)->setCheckState(checked ? Qt::Checked : Qt::Unchecked);
}

QList<CScopeView*> ImageList::Checked() const
{
    QList<CScopeView*> checked;
    for (int row = 0; row < count(); ++row)
        if (item(row)->checkState() == Qt::Checked) checked << m_views[row];
    return checked;
}

QSize ImageList::sizeHint() const
{
    const int rows = std::clamp(count(), 2, kMostRowsShown);
    const int height = (sizeHintForRow(0) + 2 * spacing()) * rows + 2 * frameWidth();
    return {std::max(QListWidget::sizeHint().width(), fontMetrics().averageCharWidth() * 60), height};
}
