/*
 * Builds painter paths for the curves of a drawing, with y upwards: arcs of the unit circle,
 * bulged polyline segments, a smooth curve through points, and weighted splines. Qt counts arc
 * angles for a y that points down, so the arcs here pass theirs negated. A spline is checked in
 * Path, which then joins points that At computes span by span.
 */
#include "capture/overlay/dxfcurves.h"

#include <QtMath>
#include <algorithm>
#include <array>

QPainterPath UnitArc(double from, double to)
{
    // Brings the sweep into 0 to 360: from 350 to 10 gives -340, then 20. Equal angles, or 0 and
    // 360, give 0, which is drawn below as a full circle.
    const double sweep = std::fmod(std::fmod(to - from, 360) + 360, 360);
    const QRectF circle(-1, -1, 2, 2);
    QPainterPath arc;
    arc.arcMoveTo(circle, -from); // Qt's angles are those of a y that points down
    arc.arcTo(circle, -from, sweep < 1e-6 ? -360 : -sweep);
    return arc;
}

void BulgeTo(QPainterPath& path, QPointF to, double bulge)
{
    const QPointF from = path.currentPosition(), chord = to - from;
    if (std::abs(bulge) > 1e-6 && !chord.isNull()) {
        // For a bulge of 1 the offset is 0 and the centre is the middle of the chord: a half
        // circle, as 4 * atan(1) is 180 degrees.
        const QPointF centre = (from + to) / 2 + QPointF(-chord.y(), chord.x()) * (1 - bulge * bulge) / (4 * bulge);
        const QLineF spoke(centre, from);
        const QPointF corner(spoke.length(), spoke.length());
        path.arcTo(QRectF(centre - corner, centre + corner), spoke.angle(), -4 * qRadiansToDegrees(std::atan(bulge)));
    }
    path.lineTo(to);
}

// Its direction at a point is that from the one before to the next.
QPainterPath CurveThrough(const std::vector<QPointF>& points)
{
    QPainterPath path(points.empty() ? QPointF() : points.front());
    for (size_t index = 1; index < points.size(); ++index) {
        const QPointF from = points[index - 1], to = points[index];
        // At either end the missing neighbour is replaced by the end point itself.
        const QPointF before = points[std::max<size_t>(index, 2) - 2],
                      after = points[std::min(index + 1, points.size() - 1)];
        path.cubicTo(from + (to - before) / 6, to - (after - from) / 6, to);
    }
    return path;
}

// By de Boor's algorithm; t lies between the knots span and span + 1.
QPointF Spline::At(size_t span, double t) const
{
    std::vector<std::array<double, 3>> row;
    for (size_t index = span - degree; index <= span; ++index) {
        // A weight of 0, which a hatch gives when it has none, counts as 1.
        const double weight = points[index].w > 0 ? points[index].w : 1;
        row.push_back({points[index].x * weight, points[index].y * weight, weight});
    }
    // j runs downwards, so row[j - 1] still holds the level before.
    for (size_t level = 1; level <= degree; ++level)
        for (size_t j = degree; j >= level; --j) {
            // low is at most knots[span] and high at least knots[span + 1], so an empty span would
            // divide by zero; Path skips those.
            const double low = knots[span - degree + j], high = knots[span + 1 + j - level];
            for (size_t axis = 0; axis < 3; ++axis)
                row[j][axis] = std::lerp(row[j - 1][axis], row[j][axis], (t - low) / (high - low));
        }
    return QPointF(row[degree][0], row[degree][1]) / row[degree][2];
}

QPainterPath Spline::Path() const
{
    constexpr size_t kMaxDegree = 11;
    constexpr int kSteps = 16;
    if (degree > kMaxDegree || knots.size() != points.size() + degree + 1 || !std::ranges::is_sorted(knots)) return {};
    QPolygonF line;
    for (size_t span = degree; span < points.size(); ++span)
        for (int step = 0; step <= kSteps && knots[span] < knots[span + 1]; ++step)
            line << At(span, std::lerp(knots[span], knots[span + 1], double(step) / kSteps));
    QPainterPath path;
    path.addPolygon(line);
    return path;
}
