/*
 * Plane geometry for measuring, snapping and hit testing, in free functions that keep no state.
 * Much of it rests on two products: the dot product tells how far along a line a point lies, the
 * cross product how far off it. Coinciding points get a defined result instead of a division by
 * zero. The hit tests build on each other, from rectangle to segment to polyline.
 */
#include "measure/objects/geometry.h"

#include <algorithm>
#include <cmath>
#include <numbers>

using std::numbers::pi;

namespace {

constexpr double kNothing = std::numeric_limits<double>::epsilon();

double Dot(QPointF a, QPointF b)
{
    return QPointF::dotProduct(a, b);
}

double Cross(QPointF a, QPointF b)
{
    return a.x() * b.y() - a.y() * b.x();
}

} // namespace

double PointDistance(QPointF a, QPointF b)
{
    return std::hypot(a.x() - b.x(), a.y() - b.y());
}

// Swapping the ends changes nothing: (0,0) to (10,-10) gives pi/4, and the way back gives -3pi/4 +
// pi, the same. The horizontal case comes first because atan2 would return pi for a line drawn
// leftwards.
double LineAngle(QPointF from, QPointF to)
{
    if (from.x() == to.x()) return pi / 2;
    if (from.y() == to.y()) return 0;
    const double angle = std::atan2(from.y() - to.y(), to.x() - from.x());
    return angle < 0 ? angle + pi : angle;
}

double VertexAngle(QPointF from, QPointF vertex, QPointF to)
{
    if (from == vertex || to == vertex || from == to) return 0;
    const QPointF a = from - vertex, b = to - vertex;
    // Without the sign of the cross product the result stays within 0 to pi, whichever side is
    // named first.
    return std::atan2(std::abs(Cross(a, b)), Dot(a, b));
}

double PointLineDistance(QPointF point, QPointF a, QPointF b)
{
    const double length = PointDistance(a, b);
    return length > 0 ? std::abs(Cross(b - a, point - a)) / length : PointDistance(a, point);
}

QPointF FootOfPerpendicular(QPointF a, QPointF b, QPointF point)
{
    const QPointF along = b - a;
    const double square = Dot(along, along);
    // The quotient is the share of the way from a to b, 30 / 100 for (0,0), (10,0) and the point
    // (3,4). It may leave 0 to 1, so the foot can lie beyond either end.
    return square > 0 ? a + along * (Dot(point - a, along) / square) : a;
}

QLineF ProjectSegmentToParallel(QPointF a, QPointF b, QPointF through)
{
    const QPointF across = through - FootOfPerpendicular(a, b, through);
    return {a + across, b + across};
}

std::optional<QPointF> IntersectLines(const QLineF& a, const QLineF& b)
{
    const QPointF alongA = a.p2() - a.p1(), alongB = b.p2() - b.p1();
    const double determinant = Cross(alongA, alongB);
    if (std::abs(determinant) <= kNothing) return std::nullopt;
    // For (0,0)-(10,0) and (4,-5)-(4,5) this is 40 / 100 of the first line, so they cross at
    // (4,0).
    const QPointF place = a.p1() + alongA * (Cross(b.p1() - a.p1(), alongB) / determinant);
    if (!std::isfinite(place.x()) || !std::isfinite(place.y())) return std::nullopt;
    return place;
}

bool IsBetween(QPointF point, QPointF a, QPointF b)
{
    const auto between = [](double value, double first, double second) {
        return (second - value >= 0) == (value - first >= 0);
    };
    // One coordinate is enough for a point on the line; y takes over where the line is vertical
    // and x tells nothing.
    return std::abs(a.x() - b.x()) >= kNothing ? between(point.x(), a.x(), b.x()) : between(point.y(), a.y(), b.y());
}

QPoint SnapToLine(QPoint a, QPoint b, QPoint point)
{
    const QPointF along = QPointF(b) - a;
    if (along.y() == 0) return {point.x(), a.y()};
    if (along.x() == 0) return {a.x(), point.y()};
    // Computing the coordinate that changes less keeps the slope at 1 or below, so rounding stays
    // within half a pixel. On (0,0) to (10,5), the point (4,9) becomes (4,2).
    if (std::abs(along.x()) < std::abs(along.y()))
        return QPointF(a.x() + (point.y() - a.y()) * along.x() / along.y(), point.y()).toPoint();
    return QPointF(point.x(), a.y() + (point.x() - a.x()) * along.y() / along.x()).toPoint();
}

QPoint SnapToPerpendicular(QPoint a, QPoint b, QPoint point)
{
    const QPoint along = b - a;
    return SnapToLine(b, b + QPoint(-along.y(), along.x()), point);
}

QLineF LineAcrossRect(const QRectF& rect, QPointF through, QPointF normal)
{
    const QPointF along(-normal.y(), normal.x());
    if (along.isNull()) return {through, through};
    // The stretch of the line that lies between the edges, as multiples of its direction.
    double first = -std::numeric_limits<double>::infinity(), last = -first;
    // Narrows the stretch to one pair of edges. A negative step meets the higher edge first, hence
    // min and max; a step of 0 never reaches these edges and sets no limit.
    const auto cut = [&](double step, double low, double high) {
        if (step == 0) return;
        first = std::max(first, std::min(low / step, high / step));
        last = std::min(last, std::max(low / step, high / step));
    };
    cut(along.x(), rect.left() - through.x(), rect.right() - through.x());
    cut(along.y(), rect.top() - through.y(), rect.bottom() - through.y());
    if (first > last) return {through, through};
    return {through + along * first, through + along * last};
}

// Adds up signed triangles that fan out from the first point: (0,0), (4,0), (4,3) gives 12 / 2 =
// 6. Where an outline crosses itself, parts that run opposite ways are subtracted from each other.
double PolygonArea(std::span<const QPoint> points)
{
    double sum = 0;
    for (size_t i = 0; i < points.size(); ++i)
        sum += Cross(points[i] - points[0], points[(i + 1) % points.size()] - points[0]);
    return std::abs(sum) / 2;
}

double PolylineLength(std::span<const QPoint> points, bool closed)
{
    double length = 0;
    for (size_t i = 1; i < points.size(); ++i)
        length += PointDistance(points[i - 1], points[i]);
    return closed && points.size() > 1 ? length + PointDistance(points.back(), points.front()) : length;
}

double EllipsePerimeter(double radius1, double radius2)
{
    const double sum = radius1 + radius2;
    if (!(sum > 0)) return 0;
    const double h = (radius1 - radius2) * (radius1 - radius2) / (sum * sum);
    // Ramanujan's approximation. It is exact for a circle, where h is 0.
    return pi * sum * (1 + 3 * h / (10 + std::sqrt(4 - 3 * h)));
}

bool Contains(const QRectF& rect, QPointF point)
{
    const auto holds = [](double first, double second, double value) {
        return value >= std::min(first, second) && value <= std::max(first, second);
    };
    return holds(rect.left(), rect.right(), point.x()) && holds(rect.top(), rect.bottom(), point.y());
}

QRectF BoxOf(std::span<const QPoint> points)
{
    if (points.empty()) return {};
    QPoint low = points[0], high = low;
    for (QPoint point : points) {
        low = {std::min(low.x(), point.x()), std::min(low.y(), point.y())};
        high = {std::max(high.x(), point.x()), std::max(high.y(), point.y())};
    }
    return {QPointF(low), QPointF(high)};
}

QPoint ClampOffsetToRect(QPoint offset, const QRectF& box, const QRectF& area)
{
    const auto clamp = [](int step, double low, double high, double from, double to) {
        // The limits always include 0, so they stay in order for std::clamp even when the box
        // sticks out. In an area from 0 to 100, a box from 10 to 30 can move by -10 to 70, one
        // from 90 to 110 by -90 to 0.
        return std::clamp(step, int(std::min(from - low, 0.0)), int(std::max(to - high, 0.0)));
    };
    return {clamp(offset.x(), box.left(), box.right(), area.left(), area.right()),
            clamp(offset.y(), box.top(), box.bottom(), area.top(), area.bottom())};
}

bool HitTestRect(const QRectF& rect, QPointF at, HitMargins margins)
{
    const auto hits = [&](double first, double second, double value) {
        const double low = std::min(first, second) - margins.halfPen, high = std::max(first, second) + margins.halfPen;
        // Widens only what is narrower than the tolerance: a flat edge at 10 with halfPen 1 and
        // tolerance 8 covers 9 to 11, then 6 to 14.
        const double more = std::max(0.0, (margins.tolerance - (high - low)) / 2);
        return value >= low - more && value <= high + more;
    };
    return hits(rect.left(), rect.right(), at.x()) && hits(rect.top(), rect.bottom(), at.y());
}

bool HitTestSegment(QPointF from, QPointF to, QPointF at, HitMargins margins)
{
    // The rectangle cuts the endless line down to the segment; the distance rules out the
    // rectangle's corners away from a slanted line.
    return from != to && HitTestRect(QRectF(from, to), at, margins) &&
           PointLineDistance(at, from, to) <= std::max(margins.tolerance, double(margins.halfPen));
}

bool HitTestPolyline(const QPolygonF& points, QPointF at, HitMargins margins)
{
    // The last point isn't joined to the first, so a closed outline has to repeat it.
    for (qsizetype i = 1; i < points.size(); ++i)
        if (HitTestSegment(points[i - 1], points[i], at, margins)) return true;
    return false;
}
