/*
 * Turns the points of a Poly into measured values, pixel regions for brightness and label places.
 * Measure() hands rectangles and ellipses to their own methods and treats the rest by their
 * GetShape() flags; its lengths are in pixels, which GetLabels() converts for its texts.
 * GetRegion() returns a box with a function that marks one pixel row at a time. These functions
 * hold copies of the geometry, so they don't depend on the object after it changes.
 */
#include "measure/objects/labels.h"
#include "measure/objects/poly.h"

#include <numbers>
#include <numeric>

using std::numbers::pi;
using M = MeasureMode;

// What polygons and their like measure.

namespace {

QPointF MeanPoint(std::span<const QPoint> points)
{
    // Needs at least one point. Starting from a QPointF keeps the sum in floating point.
    return std::accumulate(points.begin(), points.end(), QPointF()) / double(points.size());
}

// Sets the pixels of a row around which a ring winds. Of those on its edge, the left and the upper ones belong to it.
void MarkPolygon(std::span<const QPoint> ring, int x, int y, std::span<uint8_t> inside)
{
    std::vector<std::pair<double, int>> crossings; // by sides that go down and up
    for (size_t i = 0; i < ring.size(); ++i) {
        const QPointF from = ring[i], to = ring[(i + 1) % ring.size()];
        // Counting an end on the row as above it makes a shared corner count once and skips level
        // sides, which would divide by zero below. A side from y 0 to 4 crosses rows 0 to 3.
        if ((from.y() <= y) == (to.y() <= y)) continue;
        const double at = from.x() + (to.x() - from.x()) * (y - from.y()) / (to.y() - from.y());
        // Rounding up gives the first pixel at or right of the side: crossings at 2.3 and 7.0 fill
        // pixels 3 to 6. Clamping keeps the ranges within the row.
        crossings.push_back({std::clamp(std::ceil(at) - x, 0.0, double(inside.size())), from.y() < to.y() ? 1 : -1});
    }
    std::ranges::sort(crossings);
    int turns = 0;
    for (size_t i = 0; i + 1 < crossings.size(); ++i) {
        turns += crossings[i].second;
        const auto first = size_t(crossings[i].first), last = size_t(crossings[i + 1].first);
        // Parts that the ring winds around twice stay inside. Other pixels aren't written, so the
        // row must come in cleared.
        if (turns != 0) std::ranges::fill(inside.subspan(first, last - first), uint8_t(1));
    }
}

ObjectRegion EllipseRegion(const FittedEllipse& ellipse, const QRectF& image)
{
    const QPointF corner(ellipse.semiMajor, ellipse.semiMajor);
    const QRectF box(ellipse.center - corner, ellipse.center + corner);
    // Points almost on one line can give an ellipse far larger than the image, so the box is cut
    // to it.
    return {(box & image).toAlignedRect(), [=](int x, int y, std::span<uint8_t> inside) {
                for (size_t i = 0; i < inside.size(); ++i)
                    inside[i] = ellipse.Contains(QPointF(x + int(i), y));
            }};
}

} // namespace

ShapeInfo Poly::FillShapeInfo() const
{
    const Ring outer = Outer(), inner = Inner();
    return {GetShapeKind(), GetDisplayName(), {outer.begin(), outer.end()}, {inner.begin(), inner.end()}};
}

void Poly::Measure(MeasuredValues& values) const
{
    const Ring outer = Outer(), inner = Inner();
    const Shape& shape = GetShape();
    if (GetMeasureMode() == M::Rectangle3) return MeasureRectangle(values);
    if (IsEllipse()) return MeasureEllipse(values);
    if (shape.closed && outer.size() >= kMinVertices) values.area = PolygonArea(outer);
    if (shape.twoRings) {
        if (inner.size() >= kMinVertices) values.secondArea = PolygonArea(inner);
        // Two rings yield areas and no lengths, centre or sides.
        return;
    }
    values.length = PolylineLength(outer, GetMeasureMode() == M::Polygon);
    if (GetMeasureMode() != M::Curve1) values.center = MeanPoint(outer);
    if (!shape.freehand) MeasureSides(values);
}

void Poly::MeasureSides(MeasuredValues& values) const
{
    const size_t count = m_points.size();
    if (count < 2) return;
    const auto at = [&](size_t i) { return m_points[i % count]; };
    const bool isPolygon = GetMeasureMode() == M::Polygon;
    // A polygon has a side back to its first point, which at() reaches by wrapping: four points
    // give four sides, an open line three.
    for (size_t i = 0; i + !isPolygon < count; ++i)
        values.segments.push_back(PointDistance(at(i), at(i + 1)));
    values.meanSegment = Mean(values.segments);

    if (GetMeasureMode() == M::LineMulti) {
        // All parts lie on one line, so the first one has the angle of the whole.
        values.angle = LineAngle(at(0), at(1));
    } else if (count > 2) {
        // The ends of an open line have no angle: of four points only 1 and 2 count. Adding count
        // before subtracting 1 keeps the unsigned index from wrapping at 0.
        for (size_t i = isPolygon ? 0 : 1; i + !isPolygon < count; ++i)
            values.vertexAngles.push_back(VertexAngle(at(i + count - 1), at(i), at(i + 1)));
        // The angle is at the last fixed point, between its predecessor and the one at the mouse.
        if (!finished) values.angle = VertexAngle(at(count - 3), at(count - 2), at(count - 1)); // that is drawn
    }
}

void Poly::MeasureRectangle(MeasuredValues& values) const
{
    if (m_points.size() < 2) return;
    values.angle = LineAngle(m_points[0], m_points[1]);
    const double width = PointDistance(m_points[0], m_points[1]);
    values.width = width;
    // Two points already give angle and width, so these show while the third is awaited.
    if (!IsRectangle()) return;
    const double height = PointDistance(m_points[1], m_points[2]);
    values.height = height;
    values.area = width * height;
    values.length = 2 * (width + height);
    values.center = (QPointF(m_points[0]) + m_points[2]) / 2;
}

void Poly::MeasureEllipse(MeasuredValues& values) const
{
    // Without a fit, the mean of the points stands in as the centre.
    values.center = m_ellipse ? m_ellipse->center : MeanPoint(m_points);
    if (!m_ellipse) return;
    const double a = m_ellipse->semiMajor, b = m_ellipse->semiMinor;
    values.radius = a;
    values.secondRadius = b;
    values.area = pi * a * b;
    values.length = EllipsePerimeter(a, b);
    // Half axes of 5 and 4 give the root of 1 - 16/25, which is 0.6.
    values.eccentricity = std::sqrt(1 - b * b / (a * a));
    values.angle = LineAngle({}, m_ellipse->along);
}

// ---- Brightness

std::optional<ObjectRegion> Poly::GetRegion() const
{
    // The fitted ellipse and the rectangle come first; of the other modes just Polygon has an
    // interior to measure.
    if (m_ellipse) return EllipseRegion(*m_ellipse, QRectF(Scene().image));
    if (IsRectangle()) return RectangleRegion();
    if (GetMeasureMode() != M::Polygon || m_points.size() < kMinVertices) return std::nullopt;
    return ObjectRegion{BoxOf(m_points).toRect(), [ring = m_points](int x, int y, std::span<uint8_t> inside) {
                            MarkPolygon(ring, x, y, inside);
                        }};
}

// Its edges don't belong to it.
ObjectRegion Poly::RectangleRegion() const
{
    const QPointF corner = m_points[0], diagonal = m_points[2] - corner;
    const QPointF along = m_points[1] - corner, across(-along.y(), along.x());
    const auto isBetween = [=](QPointF way, QPointF direction) {
        // Both products carry the same factor, the length of the direction, so nothing needs
        // normalizing.
        const double length = QPointF::dotProduct(way, direction), all = QPointF::dotProduct(diagonal, direction);
        // The third corner may lie on either side of the first side, so the product for the
        // diagonal can be negative; min and max order the limits.
        return length > std::min(all, 0.0) && length < std::max(all, 0.0);
    };
    return {Outline(m_points).boundingRect().toRect(), [=](int x, int y, std::span<uint8_t> inside) {
                for (size_t i = 0; i < inside.size(); ++i) {
                    const QPointF way = QPointF(x + int(i), y) - corner;
                    inside[i] = isBetween(way, along) && isBetween(way, across);
                }
            }};
}

// ---- Labels

constexpr int kBesideSide = 4; // between a side and its label

std::vector<LabelSpot> Poly::GetLabels() const
{
    if (m_points.empty()) return {};
    std::vector<LabelSpot> labels{{m_points[0], LabelSpot::Above, 0, MaskOf(GetShapeKind()), {}}};
    // Needs both the user's choice and a kind that offers segment lengths.
    if (!(look.labelItems & MaskOf(GetShapeKind()) & Bit(LabelItem::SegmentLength))) return labels;
    for (size_t i = 1; i < m_points.size(); ++i) {
        const QPointF from = m_points[i - 1], to = m_points[i];
        // Position 1 puts the label at the start of the segment. Otherwise a segment from (0, 0)
        // to (20, 10) is labelled at (14, 5), right of its middle.
        const QPointF anchor = look.labelPosition == 1 ? from : (from + to) / 2 + QPointF(kBesideSide, 0);
        const QString length = LengthText(*this, PointDistance(from, to) / Scene().GetPixelsPerUnit());
        labels.push_back({anchor, LabelSpot::Beside, 0, Bit(LabelItem::SegmentLength), length});
    }
    return labels;
}
