/*
 * Paints a marker, a cross, rectangle, circle or a cross with one of these, over a picture. Its
 * sizes and offsets are percentages of the picture, so it keeps its proportions at other
 * resolutions. The painter is moved to the marker's centre and turned, and everything is then
 * drawn around the origin.
 */
#include "capture/overlay/markerfigure.h"

#include <QPainter>

namespace {

// Ticks to both sides of the origin, across the x axis; every fifth and tenth is longer.
void PaintTicks(QPainter& painter, double reach, double tick)
{
    const double line = painter.pen().widthF();
    // Refuses NaN as well as distances below a pixel, among them the 0 that stands for no
    // graduation.
    if (!(tick >= 1)) return;
    for (int index = 1; index * tick <= reach; ++index) {
        const int every = index % 10 == 0 ? 10 : index % 5 == 0 ? 5 : 1;
        // With a line of 2 and a tick of 1, at least 6 pixels are needed: single and fifth ticks
        // are left out, and tenths remain.
        if (every * tick < 3 * line) continue; // they would run together
        const double half = line * (every == 10 ? 8 : every == 5 ? 5 : 3);
        for (const double x : {index * tick, -index * tick})
            painter.drawLine(QLineF(x, -half, x, half));
    }
}

// Both axes through the origin, as far as half reaches.
void PaintCross(QPainter& painter, QSizeF half, double tick)
{
    painter.save();
    for (const double reach : {half.width(), half.height()}) {
        painter.drawLine(QLineF(-reach, 0, reach, 0));
        PaintTicks(painter, reach, tick);
        // Turns the y axis into the x axis for the second pass, so the same calls draw both.
        painter.rotate(90);
    }
    painter.restore();
}

} // namespace

int OverlayLineWidth(QSize size)
{
    // The 300 rounds to the nearest: a shorter side of 480 gives 1, and 1080 gives 2.
    return std::max(1, (std::min(size.width(), size.height()) + 300) / 600);
}

void PaintMarker(QPainter& painter, const MarkerGeometry& marker, QSize size, double tick)
{
    using enum MarkerKind;
    if (marker.kind == None) return;
    const int line = OverlayLineWidth(size);
    const double middle = line % 2 * 0.5; // upright lines cover whole pixels
    painter.save();
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(QPen(QColor(marker.color), line));
    // An offset of 0 is the middle: 640 * 50 / 100 = 320.
    painter.translate(size.width() * (50 + marker.xOffset) / 100 + middle,
                      size.height() * (50 + marker.yOffset) / 100 + middle);
    // The rotation is kept in thousandths of a degree.
    if (marker.kind != Circle) painter.rotate(marker.rotation / 1000.0);

    const auto half = [size](int width, int height) {
        // Divides by 200 rather than 100 to get half the extent: 50 percent of 640 reaches 160 to
        // either side.
        return QSizeF(size.width() * width / 200, size.height() * height / 200);
    };
    const bool hasCross = marker.kind != Rectangle && marker.kind != Circle;
    // In the combined kinds the first two sizes belong to the cross, and the figure takes the ones
    // after.
    QSizeF outline = hasCross ? half(marker.size3, marker.size4) : half(marker.size1, marker.size2);
    if (marker.kind == Circle || marker.kind == CrossAndCircle) {
        // Measured on the shorter side: a size of 50 in 640 x 480 gives 120.
        const double radius = std::min(size.width(), size.height()) * (hasCross ? marker.size3 : marker.size1) / 200.0;
        outline = {radius, radius};
        painter.drawEllipse(QPointF(), radius, radius);
    } else if (marker.kind != Cross) {
        painter.drawRect(QRectF(QPointF(-outline.width(), -outline.height()), outline * 2));
    }
    // A figure without a cross gets axes to carry its graduation.
    if (hasCross || marker.graduated)
        PaintCross(painter, hasCross ? half(marker.size1, marker.size2) : outline, marker.graduated ? tick : 0);
    painter.restore();
}
