#include "view/frames/pixellabel.h"

#include "view/frames/status.h"
#include "view/scopeview.h"

#include <QPainter>

QRectF PlacePixelReadoutLabel(QPointF anchor, QSizeF text, const QRectF& image)
{
    constexpr int kGap = 8;
    QRectF box(anchor + QPointF(kGap, -text.height() / 2), text);
    if (box.bottom() > image.bottom())
        box.moveBottom(image.bottom());
    else if (box.top() < image.top())
        box.moveTop(image.top());
    if (box.right() > image.right()) box.moveRight(anchor.x() - kGap);
    return box;
}

void DrawPixelReadoutLabel(QPainter& painter, const CScopeView& view, QPointF image)
{
    const QString text = FormatPixelReadout(view, image);
    const QRectF shown = QRectF(view.GetImageRect()) & QRectF(view.viewport()->rect());
    painter.setPen(Qt::red);
    painter.drawText(PlacePixelReadoutLabel(view.Map().ToClient(image), painter.fontMetrics().size(0, text), shown),
                     Qt::TextDontClip, text);
}
