#include "view/imagesource.h"

#include "image/display.h"

#include <QPainter>

double ImageSource::SensorRatio() const
{
    CaptureInfo capture;
    Copy(&capture);
    return capture.SensorRatio();
}

// Works in the screen's own pixels: the part that the clip shows is rendered for exactly the pixels it takes.
void PaintImage(QPainter& painter, const ViewMap& map, const QRectF& clip, DisplayImage& image, QSize size)
{
    if (size.isEmpty()) return;
    const double screen = painter.device()->devicePixelRatioF();
    const double ratio = map.scale * screen;
    const QPoint origin = (map.origin * screen).toPoint();
    const QRect shown(origin, QSize(ShownLength(size.width(), ratio), ShownLength(size.height(), ratio)));
    const QRect target = QRectF(clip.topLeft() * screen, clip.size() * screen).toAlignedRect() & shown;
    if (target.isEmpty()) return;
    const QRectF part(QPointF(target.topLeft() - origin) / ratio, QSizeF(target.size()) / ratio);
    painter.save();
    painter.scale(1 / screen, 1 / screen);
    painter.drawImage(target.topLeft(), image.Render(part & QRectF(QPointF(), size), target.size()));
    painter.restore();
}

// Of the two pixels that meet below the middle of one of the screen's, that shows the second, as PixelBelow has it.
double PaintedFrom(double coordinate, const QPaintDevice& device)
{
    const double screen = device.devicePixelRatioF();
    return std::ceil(coordinate * screen - 0.5 - 1e-6) / screen;
}
