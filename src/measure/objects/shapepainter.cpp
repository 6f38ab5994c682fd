/*
 * Draws the shapes of objects through a QPainter, converting image coordinates to painter
 * coordinates by way of device pixels. SetPen comes first: it chooses a width in whole device
 * pixels and keeps in m_half the shift that suits it. Sharp then snaps corners and line ends to
 * the pixel grid, while Smooth applies the same shift to the centers of curves without rounding.
 * Curves are built as Bezier paths, and long lines are stroked in overlapping pieces.
 */
#include "measure/objects/shapepainter.h"

#include <QPainterPath>
#include <cmath>
#include <numbers>

namespace {

constexpr Qt::PenStyle kStyles[] = {Qt::SolidLine, Qt::DashLine, Qt::DotLine, Qt::DashDotLine, Qt::DashDotDotLine};
constexpr double kArrowLength = 16, kMarkerSize = 3; // on the screen, at every zoom
constexpr qsizetype kPiece = 200;                    // points
constexpr double kDegrees = 180 / std::numbers::pi;

QRectF Around(QPointF center, double radiusX, double radiusY)
{
    return {center.x() - radiusX, center.y() - radiusY, 2 * radiusX, 2 * radiusY};
}

// Qt's own curves miss large circles by whole pixels. These have more pieces, as many as keep them within a fraction of
// one. Angles are radians, clockwise.
void AddArc(QPainterPath& path, QPointF center, double radiusX, double radiusY, double start, double span)
{
    // The count grows with the root of the radius: 10000 gives 100 / 4 = 25 pieces, and 100 gets
    // the minimum of 4.
    const int pieces = int(std::clamp(std::sqrt(std::max(radiusX, radiusY)) / 4, 4.0, 2000.0));
    // This is the usual length of the control arms for a circular arc, as a part of the radius: a
    // piece of 90 degrees has 4/3 * tan(22.5 degrees), about 0.552. A negative span makes it
    // negative too, so the arc simply runs the other way.
    const double step = span / pieces, reach = std::tan(step / 4) * 4 / 3;
    const auto placeAt = [&](double angle) {
        return center + QPointF(radiusX * std::cos(angle), radiusY * std::sin(angle));
    };
    const auto controlAt = [&](double angle) {
        return QPointF(-radiusX * std::sin(angle), radiusY * std::cos(angle)) * reach;
    };
    // This begins a new subpath, so several outlines can share one path, as DrawRing needs.
    path.moveTo(placeAt(start));
    for (int i = 0; i < pieces; ++i) {
        const double from = start + i * step, to = from + step;
        path.cubicTo(placeAt(from) + controlAt(from), placeAt(to) - controlAt(to), placeAt(to));
    }
}

void AddEllipse(QPainterPath& path, QPointF center, double radiusX, double radiusY)
{
    AddArc(path, center, radiusX, radiusY, 0, 2 * std::numbers::pi);
    path.closeSubpath();
}

} // namespace

ShapePainter::ShapePainter(QPainter& painter, double zoom, QPointF origin, bool forSaving, int thinnestLine)
    : m_painter(painter), m_zoom(zoom), m_origin(origin), m_forSaving(forSaving), m_thinnestLine(thinnestLine),
      m_toDevice(painter.deviceTransform()), m_fromDevice(m_toDevice.inverted())
{
    m_painter.setRenderHint(QPainter::Antialiasing);
}

void ShapePainter::SetPen(const ObjectPen& pen)
{
    // The size of one device pixel in painter units: 0.5 on a screen with a scale of 2. A pen of
    // 1.5 at zoom 1 is then 3 device pixels wide.
    const double devicePixel = 1 / std::hypot(m_toDevice.m11(), m_toDevice.m12());
    const double width = std::max(std::round(std::max(m_thinnestLine, pen.width * m_zoom) / devicePixel), 1.0);
    m_half = std::fmod(width, 2) / 2;
    m_painter.setPen(
        QPen(QColor(pen.color), width * devicePixel, kStyles[std::clamp(pen.style, 0, 4)], Qt::FlatCap, Qt::MiterJoin));
}

void ShapePainter::SetDotted()
{
    QPen pen = m_painter.pen();
    pen.setStyle(Qt::DotLine);
    m_painter.setPen(pen);
}

void ShapePainter::SetFill(const ObjectLook& look)
{
    // An empty brush fills nothing, so a fill set earlier doesn't carry over to the next shape.
    m_painter.setBrush(look.filled ? QBrush(QColor(look.fill)) : QBrush());
}

QPointF ShapePainter::Sharp(QPointF image) const
{
    const QPointF device = m_toDevice.map(Map(image));
    // With an odd pen 10.3 becomes 10.5, and with an even one 10. The way back through the inverse
    // is needed because the painter applies its transform again.
    return m_fromDevice.map(QPointF(std::round(device.x()) + m_half, std::round(device.y()) + m_half));
}

QPolygonF ShapePainter::Sharp(QPolygonF points) const
{
    for (QPointF& point : points)
        point = Sharp(point);
    return points;
}

QPointF ShapePainter::Smooth(QPointF image) const
{
    // Rounding would move a curve off its measured center, so just the shift for the pen is added.
    return m_fromDevice.map(m_toDevice.map(Map(image)) + QPointF(m_half, m_half));
}

void ShapePainter::DrawLine(QPointF from, QPointF to)
{
    m_painter.drawLine(Sharp(from), Sharp(to));
}

void ShapePainter::DrawArrowLine(QPointF from, QPointF to, int arrow1, int arrow2)
{
    const QPointF start = Sharp(from), end = Sharp(to);
    const double length = std::hypot(end.x() - start.x(), end.y() - start.y());
    // This also keeps the division below from a length of zero.
    if (length < 1) return;
    m_painter.drawLine(start, end);
    const QPointF step = (end - start) * (kArrowLength / length);
    DrawArrowHead(end, step, arrow2);
    // The step is reversed, since each head points away from the line.
    DrawArrowHead(start, -step, arrow1);
}

void ShapePainter::DrawArrowHead(QPointF tip, QPointF step, int style)
{
    if (style < 1 || style > 5) return;
    // Style 1 is open, 2 filled and 3 a bar across the tip; 4 and 5 join the bar to the open and
    // the filled head.
    const bool filled = style == 2 || style == 5, open = style == 1 || style == 4, bar = style >= 3;
    // For a step of (16, 0) the side is (0, -8), so the head is as wide as it is long.
    const QPointF side(step.y() / 2, -step.x() / 2), base = tip - step;

    m_painter.save();
    QPen pen = m_painter.pen();
    // A dashed or dotted line would otherwise break up the outline of its head.
    pen.setStyle(Qt::SolidLine);
    m_painter.setPen(pen);
    m_painter.setBrush(pen.color());
    if (filled) m_painter.drawPolygon(QPolygonF{tip, base + side, base - side});
    if (open) m_painter.drawPolyline(QPolygonF{base + side, tip, base - side});
    if (bar) m_painter.drawLine(tip + side, tip - side);
    m_painter.restore();
}

void ShapePainter::DrawPolyline(const QPolygonF& points)
{
    StrokeLine(Sharp(points));
}

// A wide line of thousands of points is drawn much faster in pieces. They share a side, so that no corner gapes.
void ShapePainter::StrokeLine(const QPolygonF& line)
{
    // Lines with a pattern are drawn whole, because the pattern would start anew with each piece.
    const qsizetype piece = m_painter.pen().style() == Qt::SolidLine ? kPiece : line.size();
    // Of 300 points the first piece takes 0 to 201 and the second 200 to 299, so both draw the
    // side from 200 to 201. Fewer than two points draw nothing.
    for (qsizetype first = 0; first + 1 < line.size(); first += piece)
        m_painter.drawPolyline(line.constData() + first, int(std::min(piece + 2, line.size() - first)));
}

void ShapePainter::DrawPolygon(const QPolygonF& points)
{
    QPolygonF ring = Sharp(points);
    if (ring.size() <= kPiece) {
        m_painter.drawPolygon(ring);
        return;
    }
    const QPen pen = m_painter.pen();
    // The fill is drawn alone and first, so that the outline lies over it. The pen must be back
    // before StrokeLine, which reads its style.
    m_painter.setPen(Qt::NoPen);
    m_painter.drawPolygon(ring);
    m_painter.setPen(pen);
    // The first point closes the ring, and the second repeats the first side so that the closing
    // corner is joined like the others.
    ring << ring[0] << ring[1];
    StrokeLine(ring);
}

void ShapePainter::DrawEllipse(QPointF center, double radiusX, double radiusY, double angle)
{
    m_painter.save();
    // Moved and turned this way, the ellipse can be built around zero, with its axes along those
    // of the painter.
    m_painter.translate(Smooth(center));
    m_painter.rotate(angle * kDegrees);
    QPainterPath ellipse;
    AddEllipse(ellipse, {}, radiusX * m_zoom, radiusY * m_zoom);
    m_painter.drawPath(ellipse);
    m_painter.restore();
}

void ShapePainter::DrawRing(QPointF center, double radius1, double radius2)
{
    QPainterPath ring; // what lies inside both circles isn't filled
    AddEllipse(ring, Smooth(center), radius1 * m_zoom, radius1 * m_zoom);
    AddEllipse(ring, Smooth(center), radius2 * m_zoom, radius2 * m_zoom);
    m_painter.drawPath(ring);
}

void ShapePainter::DrawArc(QPointF center, double radius, double start, double span)
{
    QPainterPath arc;
    AddArc(arc, Smooth(center), radius * m_zoom, radius * m_zoom, start, span);
    // Drawing the path instead would also fill the area between the arc and its chord with the
    // current brush.
    m_painter.strokePath(arc, m_painter.pen());
}

void ShapePainter::DrawPointMarkers(const QPolygonF& points)
{
    const QPen pen = m_painter.pen();
    const double half = m_half;
    // A width of 0 gives the thinnest line allowed and changes m_half, which Sharp uses below. Pen
    // and shift are therefore both put back at the end, or later shapes would be snapped for the
    // wrong width.
    SetPen({0, 0, pen.color().rgb()});
    QList<QLineF> lines; // in one go: a freehand line has thousands
    lines.reserve(2 * points.size());
    for (QPointF point : points) {
        const QRectF cross = Around(Sharp(point), kMarkerSize, kMarkerSize);
        lines << QLineF(cross.topLeft(), cross.bottomRight()) << QLineF(cross.topRight(), cross.bottomLeft());
    }
    m_painter.drawLines(lines);
    m_painter.setPen(pen);
    m_half = half;
}
