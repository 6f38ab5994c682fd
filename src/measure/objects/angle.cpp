/*
 * Implements an angle given either by three points with the vertex in the middle or by two lines
 * with four points; HasTwoLines chooses between them throughout. Sides turns the points into lines
 * that hit testing, drawing and the crossing share. The marker of two lines sits where their
 * extensions meet, which can be far from both, so Extent and Draw must apply the same condition to
 * it. Save and Load depend on the same order of fields.
 */
#include "measure/objects/angle.h"

#include "measure/objects/record.h"
#include "measure/objects/shapepainter.h"

#include <numbers>

using std::numbers::pi;

namespace {

constexpr double kAngleMarkerRadius = 13;   // on the screen, at every zoom
constexpr double kMinMarkedAngle = pi / 18; // a narrower one has no room for a marker
constexpr double kTouching = 1e-6;          // image pixels

enum AngleOption : uint32_t { kMarker = 1 };

} // namespace

void Angle::TrackPoint(QPoint to, Qt::KeyboardModifiers keys)
{
    // The keys have done their work in ConstrainPoint, so the base class gets none and can't apply
    // them a second time.
    Mobj::TrackPoint(ConstrainPoint(to, keys), {});
}

std::vector<QLineF> Angle::Sides() const
{
    std::vector<QLineF> sides{QLineF(m_points[0], m_points[1])};
    // With three points the second side runs from point 1 to point 2 and shares the vertex; with
    // four it runs from 2 to 3.
    if (IsComplete()) sides.emplace_back(m_points[m_points.size() - 2], m_points.back());
    return sides;
}

double Angle::GetAngle() const
{
    if (!HasTwoLines()) return VertexAngle(m_points[0], m_points[1], m_points[2]);
    // Each line is reduced to its direction from a common origin, so they needn't touch:
    // (0,0)-(10,0) and (5,5)-(5,15) give (10,0) and (0,10), a right angle.
    return VertexAngle(m_points[1] - m_points[0], {}, m_points[3] - m_points[2]);
}

// The marker says what the label says.
bool Angle::IsDisplayedRightAngle() const
{
    // Compares the texts, not the numbers: if one decimal is shown, 89.96 degrees reads 90.0 and
    // gets the marker of a right angle.
    const UnitTable& units = Scene().settings.units;
    return units.FormatNumber(GetAngle() * units.AngleFactor()) == units.FormatNumber(pi / 2 * units.AngleFactor());
}

std::optional<QPointF> Angle::Crossing() const
{
    if (!HasTwoLines() || !IsComplete()) return std::nullopt;
    const std::vector<QLineF> sides = Sides();
    return IntersectLines(sides[0], sides[1]);
}

ShapeInfo Angle::FillShapeInfo() const
{
    return IsComplete() ? Mobj::FillShapeInfo() : ShapeInfo();
}

void Angle::Measure(MeasuredValues& values) const
{
    values.points.assign(m_points.begin(), m_points.end());
    if (!IsComplete()) return;
    values.angle = GetAngle();
    // Two lines supply the angle only; the values below need a common vertex.
    if (HasTwoLines()) return;
    values.end = m_points[0];
    values.start = m_points[2];
    // The mean of the three points, divided as floating point to keep fractions: (0,0), (30,0) and
    // (0,30) give (10,10).
    values.center = QPointF(m_points[0] + m_points[1] + m_points[2]) / 3;
}

// ---- What it covers

int Angle::SideAt(QPointF at) const
{
    // The index of the first side that is hit also serves as the part number; -1 means none.
    const std::vector<QLineF> sides = Sides();
    const auto hit = std::ranges::find_if(
        sides, [&](const QLineF& side) { return HitTestSegment(side.p1(), side.p2(), at, Margins()); });
    return hit == sides.end() ? -1 : int(hit - sides.begin());
}

QRectF Angle::Extent() const
{
    const QRectF extent = Mobj::Extent();
    const auto crossing = Crossing();
    // The marker counts only when the crossing is on the image, as in Draw. Without it the area of
    // the base class is enough.
    if (!crossing || !Contains(QRectF(Scene().image), *crossing)) return extent;
    const double radius = MarkerRadius(Scene().zoom) + look.pen.width + Scene().HitTolerance();
    const QPointF corner(radius, radius);
    return extent | QRectF(*crossing - corner, *crossing + corner);
}

// ---- Drawing

double Angle::MarkerRadius(double zoom) const
{
    // In image pixels: a pen of 3 at zoom 2 gives 3 + 6.5 = 9.5.
    return look.pen.width + kAngleMarkerRadius / zoom;
}

void Angle::Draw(ShapePainter& painter) const
{
    painter.SetPen(look.pen);
    if (HasTwoLines()) {
        for (const QLineF& side : Sides())
            painter.DrawArrowLine(side.p1(), side.p2(), 0, look.arrow2);
        const auto crossing = Crossing();
        if (crossing && Contains(QRectF(Scene().image), *crossing)) DrawIntersectionMarker(painter, *crossing);
        return;
    }
    painter.DrawPolyline(QPolygonF(m_points.begin(), m_points.end()));
    if (!look.marker || !IsComplete()) return;
    const QPointF vertex = m_points[1];
    const auto legTo = [&](QPointF end) {
        // Points are whole pixels, so different ones are at least 1 apart and the direction gets
        // length 1. If both coincide, the limit avoids a division by zero, and the leg of length 0
        // gets no marker.
        const double length = PointDistance(vertex, end);
        return Leg{(end - vertex) / std::max(length, 1.0), length};
    };
    DrawMarker(painter, vertex, {legTo(m_points[0]), legTo(m_points[2])});
}

// Dots lead from lines that don't reach the place where they would meet to it.
void Angle::DrawIntersectionMarker(ShapePainter& painter, QPointF crossing) const
{
    Legs toStarts, toEnds, longer;
    const std::vector<QLineF> sides = Sides();
    for (size_t i = 0; i < sides.size(); ++i) {
        // The lengths are signed distances from the crossing along the line. For a line from x = 0
        // to 10 and a crossing at 4 they are 4 and 6; at 15 they are 15 and -5, and the negative
        // one says that the line ends before the crossing.
        const QPointF start = sides[i].p1(), end = sides[i].p2(), along = (end - start) / sides[i].length();
        toStarts[i] = {-along, QPointF::dotProduct(crossing - start, along)};
        toEnds[i] = {along, QPointF::dotProduct(end - crossing, along)};
        longer[i] = toEnds[i].length > toStarts[i].length ? toEnds[i] : toStarts[i];
        const double nearest = std::min(toStarts[i].length, toEnds[i].length);
        // The small tolerance keeps rounding from adding dots to a line that already touches the
        // crossing.
        if (nearest > -kTouching) continue;
        painter.SetDotted();
        painter.DrawLine(nearest == toEnds[i].length ? end : start, crossing);
    }
    if (!look.marker) return;
    // Between two starts or two ends lies the measured angle, beside it what is missing to half a turn.
    const auto room = [](const Legs& legs) { return std::min(legs[0].length, legs[1].length); };
    const Legs& measured = room(toEnds) > room(toStarts) ? toEnds : toStarts;
    // At a right angle all four sectors are equal, so the longer leg of each line can be taken,
    // which leaves the marker the most room.
    DrawMarker(painter, crossing, IsDisplayedRightAngle() ? longer : measured);
}

void Angle::DrawMarker(ShapePainter& painter, QPointF vertex, const Legs& legs) const
{
    const double radius = MarkerRadius(painter.Zoom());
    if (std::min(legs[0].length, legs[1].length) < 2 * radius || GetAngle() < kMinMarkedAngle) return;
    const QPointF first = legs[0].direction, second = legs[1].direction;
    if (IsDisplayedRightAngle()) {
        // Three corners of a square; the vertex is the fourth, and the sides cover the rest.
        painter.DrawPolyline({vertex + first * radius, vertex + (first + second) * radius, vertex + second * radius});
        return;
    }
    const double start = std::atan2(first.y(), first.x()), end = std::atan2(second.y(), second.x());
    // The remainder brings the sweep between minus and plus half a turn, so the arc takes the
    // short way: from 170 to -170 degrees, -340 becomes 20.
    painter.DrawArc(vertex, radius, start, std::remainder(end - start, 2 * pi));
}

std::vector<LabelSpot> Angle::GetLabels() const
{
    if (!IsComplete()) return {};
    const LabelItems items = MaskOf(GetShapeKind());
    if (!HasTwoLines()) return {{m_points[1], LabelSpot::Below, 0, items, {}}};
    const QPointF start = m_points[0], end = m_points[1];
    QPointF anchor = start;
    // Off the image the crossing can't carry the label; the end of the first line nearer to it
    // does. Without a crossing it stays at the start.
    if (const auto crossing = Crossing()) {
        if (Contains(QRectF(Scene().image), *crossing))
            anchor = *crossing;
        else if (PointDistance(*crossing, end) < PointDistance(*crossing, start))
            anchor = end;
    }
    return {{anchor, LabelSpot::Above, 0, items, {}}};
}

// ---- Records

void Angle::Save(ByteWriter& record, QPoint origin) const
{
    record.Write(uint8_t(Kind().subtype));
    for (size_t i = 0; i < size_t(Kind().points); ++i)
        WritePoint(record, m_points[std::min(i, m_points.size() - 1)], origin); // it has fewer while it is drawn
    if (HasTwoLines()) record.Write(uint8_t(look.arrow2));
    record.Write(uint32_t(look.marker * kMarker));
}

void Angle::Load(ByteReader& record, int version, size_t size)
{
    constexpr int kMaxArrowStyle = 2;
    const size_t options = version >= 19 ? 4 : 0;
    // Before version 20, only its size says whether there are three points or four.
    const int subtype = version >= 20 ? record.Read<uint8_t>() : size != 3 * 8 + options;
    // The kind must be set first: the number of points and HasTwoLines below depend on it.
    SetKind(ObjectClass::Angle, subtype);
    m_points = ReadPoints(record, size_t(Kind().points));
    const bool hasArrow = HasTwoLines() && version >= 12;
    // The arrow byte precedes the options and must be read before them. Larger values are cut to
    // the highest style.
    look.arrow2 = hasArrow ? std::min(int(record.Read<uint8_t>()), kMaxArrowStyle) : 0;
    look.marker = options > 0 && (record.Read<uint32_t>() & kMarker);
}
