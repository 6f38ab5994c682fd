/*
 * Implements circles, arcs, rings and pairs of circles, all computed from the stored points
 * whenever they are needed. GetShape looks up the traits of the mode, PointsOf splits the points
 * between two circles, and GetCircle and GetSecondCircle turn them into disks. Hit testing,
 * drawing, labels, values and regions work on these disks and must cope with one that doesn't
 * exist yet, or can't because its points lie on a line. Records store the points in six fixed
 * slots, which SlotOf assigns.
 */
#include "measure/objects/circle.h"

#include "measure/objects/record.h"
#include "measure/objects/shapepainter.h"

#include <numbers>

using std::numbers::pi;
using M = MeasureMode;

namespace {

constexpr double kCrossArm = 3, kOutlineTolerance = 4; // on the screen, at every zoom

enum CircleOption : uint32_t { kDiameter = 1, kCross = 2 };

// By how much one turns clockwise from one direction to another.
double Turn(double from, double to)
{
    // fmod keeps the sign of the difference, so a negative turn gets a full one added: from 350 to
    // 10 degrees, -340 becomes 20.
    const double turn = std::fmod(to - from, 2 * pi);
    return turn < 0 ? turn + 2 * pi : turn;
}

} // namespace

const Circle::Shape& Circle::GetShape() const
{
    // Every mode of a circle needs a row, because the result of the search is dereferenced without
    // a check.
    static constexpr Shape kShapes[] = {
        {.mode = M::Circle1, .fromCenter = true},
        {.mode = M::Circle2},
        {.mode = M::Circle3},
        {.mode = M::Arc},
        {.mode = M::Annulus, .fromCenter = true, .isRing = true},
        {.mode = M::Annulus3, .isRing = true},
        {.mode = M::TwoCircles1, .fromCenter = true, .isPair = true},
        {.mode = M::TwoCircles3, .isPair = true},
        {.mode = M::CircleHollowness, .isPair = true},
    };
    return *std::ranges::find(kShapes, GetMeasureMode(), &Shape::mode);
}

bool Circle::IsLinked() const
{
    // CircleHollowness is a pair too, but gets no connecting line, distance or angle.
    return GetMeasureMode() == M::TwoCircles1 || GetMeasureMode() == M::TwoCircles3;
}

// ---- Circles

std::optional<Circle::Disk> Circle::CircleThroughPoints(QPointF a, QPointF b, QPointF c)
{
    const QPointF toB = b - a, toC = c - a; // from there, so that no digits are lost
    // For (0,0), (4,0) and (0,4) the determinant is 32 and both squares are 16, so the centre is
    // (64/32, 64/32) = (2,2) and the radius about 2.83.
    const double determinant = 2 * (toB.x() * toC.y() - toB.y() * toC.x());
    // Zero when the points lie on one line or two of them coincide; for whole pixels the products
    // are exact, so no tolerance is needed.
    if (determinant == 0) return std::nullopt;
    const double squareB = QPointF::dotProduct(toB, toB), squareC = QPointF::dotProduct(toC, toC);
    const QPointF toCenter((toC.y() * squareB - toB.y() * squareC) / determinant,
                           (toB.x() * squareC - toC.x() * squareB) / determinant);
    return Disk{a + toCenter, std::hypot(toCenter.x(), toCenter.y())};
}

std::span<const QPoint> Circle::PointsOf(size_t part) const
{
    const std::span<const QPoint> points(m_points);
    // Limited to the points that exist while the object is being drawn. The result is a view into
    // m_points and ends with any change to it.
    const size_t first = std::min(size_t(PointsOfFirst()), points.size());
    return part == 0 ? points.first(first) : points.subspan(first);
}

std::optional<Circle::Disk> Circle::GetCircle(std::span<const QPoint> points) const
{
    if (points.size() < 2) return std::nullopt;
    const double distance = PointDistance(points[0], points[1]);
    // The first point is the centre and the second lies on the outline. In the mode Circle2 they
    // are the ends of a diameter: (0,0) and (10,0) give the centre (5,0) and the radius 5.
    if (GetShape().fromCenter) return Disk{points[0], distance};
    if (GetMeasureMode() == M::Circle2) return Disk{(QPointF(points[0]) + points[1]) / 2, distance / 2};
    return points.size() < 3 ? std::nullopt : CircleThroughPoints(points[0], points[1], points[2]);
}

// That of a ring runs through the last point, around the centre of the first.
std::optional<Circle::Disk> Circle::GetSecondCircle() const
{
    if (!GetShape().isRing) return GetCircle(PointsOf(1));
    const auto first = GetFirstCircle();
    // The last point belongs to the second circle only once all points are set; before that it may
    // still be one of the first circle's.
    if (!first || int(m_points.size()) < Kind().points) return std::nullopt;
    return Disk{first->center, PointDistance(first->center, m_points.back())};
}

// Finds the arc that runs clockwise and passes the middle point. With the first point at 0
// degrees, the last at 90 and the middle one at 200, the middle is outside the span of 90, so the
// arc starts at the last point and covers the other 270. All three points must exist.
Circle::ArcSpan Circle::GetArc(const Disk& disk) const
{
    const auto directionTo = [&](QPointF point) {
        return std::atan2(point.y() - disk.center.y(), point.x() - disk.center.x());
    };
    const QPoint first = m_points[0], last = m_points[2];
    const double start = directionTo(first), end = directionTo(last), span = Turn(start, end);
    if (Turn(start, directionTo(m_points[1])) <= span) return {first, last, start, span};
    return {last, first, end, 2 * pi - span};
}

// ---- Points

void Circle::TrackPoint(QPoint to, Qt::KeyboardModifiers keys)
{
    if (Kind().points == 2) return Mobj::TrackPoint(to, keys); // as for a line
    // Slots 2 and 5 hold the third point of their circle.
    const bool isThird = SlotOf(int(m_points.size()) - 1) % 3 == 2;
    if (isThird && !GetShape().fromCenter) keys &= ~Qt::ControlModifier; // no circle runs through three on a line
    Mobj::TrackPoint(ConstrainPoint(to, keys), {});
}

bool Circle::IsComplete() const
{
    // The first circle decides: three points on a line are not complete.
    return GetFirstCircle().has_value();
}

// A centre moves its circle, or both where they share it.
std::vector<ObjectHandle> Circle::GetHandles() const
{
    const Shape& shape = GetShape();
    std::vector<ObjectHandle> handles = Mobj::GetHandles();
    // An arc keeps the handles of its points and gets none at its centre.
    if (GetMeasureMode() == M::Arc) return handles;
    for (int part = 0; part <= int(shape.isPair); ++part) {
        const auto disk = GetBothCircles()[size_t(part)];
        if (!disk) continue;
        // Both point indexes are -1: this handle drags a part of a pair, or the whole object when
        // it isn't a pair.
        const ObjectHandle center{disk->center, -1, -1, shape.isPair ? part : -1, Qt::OpenHandCursor};
        // Where the centre is one of the points, its handle is replaced in place. Otherwise the
        // handle is appended, so the indexes of those before it stay the same.
        if (shape.fromCenter)
            handles[size_t(part * PointsOfFirst())] = center;
        else
            handles.push_back(center);
    }
    return handles;
}

// ---- What it covers

bool Circle::HitsPart(size_t part, QPointF at) const
{
    const HitMargins margins = Margins();
    const auto disk = GetBothCircles()[part];
    // A part without a circle is hit along the line through its points, which is also how Draw
    // shows it.
    if (!disk) return HitTestPolyline(QPolygonF(PointsOf(part).begin(), PointsOf(part).end()), at, margins);
    const double beyond = disk->Beyond(at);
    if (look.filled && !GetShape().isRing && GetMeasureMode() != M::Arc) return beyond <= margins.halfPen;
    // At zoom 2 the tolerance is 2 image pixels; a wider pen extends it.
    return std::abs(beyond) < std::max(kOutlineTolerance / Scene().zoom, double(margins.halfPen));
}

bool Circle::HitTest(QPointF at) const
{
    if (!Contains(QRectF(Scene().image), at)) return false;
    const auto [first, second] = GetBothCircles();
    if (first && GetMeasureMode() == M::Arc) {
        const ArcSpan bow = GetArc(*first);
        const QPointF way = at - first->center;
        // Near the outline is not enough for an arc: the direction from the centre must also fall
        // within its span.
        return HitsPart(0, at) && Turn(bow.start, std::atan2(way.y(), way.x())) <= bow.span;
    }
    if (HitsPart(0, at) || HitsPart(1, at)) return true;
    if (!first || !second) return false;
    // A filled ring is hit when the place is inside exactly one circle: for radii 10 and 20, a
    // place 15 from the centre is outside the first and inside the second.
    if (GetShape().isRing) return look.filled && (first->Beyond(at) < 0) != (second->Beyond(at) < 0);
    return IsLinked() && HitTestSegment(first->center, second->center, at, Margins());
}

int Circle::HitTestPart(QPointF at) const
{
    if (!GetShape().isPair) return -1;
    return HitsPart(0, at) ? 0 : HitsPart(1, at) ? 1 : -1;
}

QRectF Circle::Extent() const
{
    QRectF extent = Mobj::Extent();
    for (const auto& disk : GetBothCircles())
        if (disk) {
            // Includes the pen and the tolerance of the hit test, so that the area covers all
            // places where the outline reacts.
            const double radius = disk->radius + look.pen.width + kOutlineTolerance / Scene().zoom;
            const QPointF corner(radius, radius);
            extent |= QRectF(disk->center - corner, disk->center + corner);
        }
    return extent;
}

// ---- Drawing

void Circle::Draw(ShapePainter& painter) const
{
    const Shape& shape = GetShape();
    const auto [first, second] = GetBothCircles();
    painter.SetPen(look.pen);
    if (first && GetMeasureMode() == M::Arc) {
        const ArcSpan bow = GetArc(*first);
        return painter.DrawArc(first->center, first->radius, bow.start, bow.span);
    }
    // A complete ring is drawn as one shape, because two filled ellipses would cover its hole.
    if (second && shape.isRing) {
        painter.SetFill(look);
        return painter.DrawRing(first->center, first->radius, second->radius);
    }
    // Until its second circle exists, a ring takes the fill of a default look instead of its own.
    painter.SetFill(shape.isRing ? ObjectLook() : look);
    for (size_t part = 0; part < 2; ++part) {
        const std::span<const QPoint> points = PointsOf(part);
        if (const auto& disk = part == 0 ? first : second)
            painter.DrawEllipse(disk->center, disk->radius, disk->radius);
        else
            painter.DrawPolyline(QPolygonF(points.begin(), points.end()));
    }
    if (first && second && IsLinked()) painter.DrawLine(first->center, second->center);
    if (first) DrawInside(painter, *first);
}

void Circle::DrawInside(ShapePainter& painter, const Disk& disk) const
{
    const QPointF center = disk.center, last = m_points.back();
    // Mirrors the last point at the centre: (8,9) around (5,5) gives (2,1), the other end of the
    // diameter.
    if (look.diameter) painter.DrawLine(2 * center - last, last);
    if (!look.cross) return;
    const double arm = look.pen.width + kCrossArm / painter.Zoom();
    // Replaces the pen, so the diameter has to be drawn before the cross.
    painter.SetPen({0, 0, look.pen.color});
    painter.DrawLine(center - QPointF(arm, 0), center + QPointF(arm, 0));
    painter.DrawLine(center - QPointF(0, arm), center + QPointF(0, arm));
}

std::vector<LabelSpot> Circle::GetLabels() const
{
    const Shape& shape = GetShape();
    const auto [first, second] = GetBothCircles();
    const bool atPoint =
        look.labelPosition == 1 || GetMeasureMode() == M::Arc || GetMeasureMode() == M::CircleHollowness;
    QPointF anchor = first && !atPoint ? first->center : m_points[0];
    if (!first && !atPoint && GetMeasureMode() == M::Circle3 && m_points.size() == 3) // they lie on a line
        anchor = (m_points[0] + m_points[1] + m_points[2]) / 3;
    // Comes last, as the middle between two linked circles replaces the other anchors.
    if (first && second && IsLinked()) anchor = (first->center + second->center) / 2;
    const LabelSpot::Place place = shape.isRing ? LabelSpot::Below : IsLinked() ? LabelSpot::Beside : LabelSpot::Above;
    return {{anchor, place, 0, MaskOf(GetShapeKind()), {}}};
}

// ---- Values

ShapeInfo Circle::FillShapeInfo() const
{
    if (GetMeasureMode() == M::Arc) return Mobj::IsComplete() ? Mobj::FillShapeInfo() : ShapeInfo();
    const Shape& shape = GetShape();
    // For a single circle, last is the first circle itself. A ring or a pair yields an empty
    // result until its second circle exists.
    const auto first = GetFirstCircle(), last = shape.isRing || shape.isPair ? GetSecondCircle() : first;
    if (!first || !last) return {};
    ShapeInfo info{
        .shapeKind = GetShapeKind(), .name = GetDisplayName(), .centers = {first->center}, .radius = last->radius};
    if (shape.isPair) info.centers.push_back(last->center);
    return info;
}

void Circle::Measure(MeasuredValues& values) const
{
    const auto [first, second] = GetBothCircles();
    if (!first) return;
    (GetShape().isPair ? values.firstCenter : values.center) = first->center;
    if (IsLinked()) values.end = first->center;
    values.radius = first->radius;
    // An arc encloses no area and has its own length, so it leaves before the values of a full
    // circle are set.
    if (GetMeasureMode() == M::Arc) return MeasureArc(values, *first);
    values.length = 2 * pi * first->radius;
    values.area = pi * first->radius * first->radius;
    if (!second) return;
    values.secondRadius = second->radius;
    values.secondLength = 2 * pi * second->radius;
    values.secondArea = pi * second->radius * second->radius;
    if (GetShape().isPair) values.secondCenter = second->center;
    // For radii 10 and 20 the areas 314.16 and 1256.64 become one of 942.48. The absolute value is
    // needed because either circle can be the larger one. Without a fill both areas remain.
    if (GetShape().isRing && look.filled) { // what is filled counts
        values.area = std::abs(*values.area - *values.secondArea);
        values.secondArea.reset();
    }
    if (!IsLinked()) return;
    values.distance = PointDistance(first->center, second->center);
    // With a common centre there is no direction between the two; circles drawn from their centres
    // then report 0.
    values.angle = *values.distance == 0 && GetShape().fromCenter ? 0 : LineAngle(first->center, second->center);
    values.start = second->center;
}

void Circle::MeasureArc(MeasuredValues& values, const Disk& disk) const
{
    const ArcSpan bow = GetArc(disk);
    // The span is in radians: radius 10 and 270 degrees give 10 * 4.712 = 47.12.
    values.length = disk.radius * bow.span;
    values.angle = bow.span;
    values.end = bow.from;
    values.start = bow.to;
}

std::optional<ObjectRegion> Circle::GetRegion() const
{
    const auto [first, second] = GetBothCircles();
    const Shape& shape = GetShape();
    if (!first || GetMeasureMode() == M::Arc || shape.isPair || (shape.isRing && !second)) return std::nullopt;
    const QPointF center = first->center;
    // Sorts the radii, as either circle of a ring can be the outer one. A single circle gets 0 as
    // inner radius, so only the outer one limits it.
    const auto [inner, outer] = std::minmax({first->radius, second ? second->radius : 0});
    // The last row and column count when at least half of them lies inside.
    const QPointF corner(outer, outer), half(0.5, 0.5);
    // With the centre at x = 10 and radius 5.6, the right edge is 16.1 and the last column 15;
    // with radius 5.4 it is 15.9 and the last column 14. The image limits the box.
    const QRectF box = QRectF(center - corner, center + corner + half) & QRectF(Scene().image);
    const QRect pixels(QPoint(int(box.left()), int(box.top())), QPoint(int(box.right()) - 1, int(box.bottom()) - 1));
    // The function holds copies of the centre and the squared radii, so it doesn't depend on this
    // object afterwards. It fills one run of row y from x on, and places on either outline count
    // as inside.
    return ObjectRegion{pixels,
                        [center, low = inner * inner, high = outer * outer](int x, int y, std::span<uint8_t> inside) {
                            for (size_t i = 0; i < inside.size(); ++i) {
                                const QPointF way = QPointF(x + int(i), y) - center;
                                const double square = QPointF::dotProduct(way, way);
                                inside[i] = square >= low && square <= high;
                            }
                        }};
}

// ---- Records

int Circle::SlotOf(int point) const
{
    // Slots 0 to 2 belong to the first circle, 3 to 5 to the second. If the first has two points,
    // point 2 goes to slot 3 + 2 - 2 = 3 and slot 2 stays unused.
    return PartOf(point) == 0 ? point : 3 + point - PointsOfFirst();
}

void Circle::Save(ByteWriter& record, QPoint origin) const
{
    std::array<QPoint, 6> places;
    places.fill(origin); // those without a point hold 0
    for (size_t i = 0; i < m_points.size(); ++i)
        places[size_t(SlotOf(int(i)))] = m_points[i];

    record.Write(int32_t(Kind().subtype));
    for (size_t i = 0; i < places.size(); ++i) {
        // The number stands between the two groups of three slots, where Load expects it in every
        // version.
        if (i == 3) record.Write(int32_t(Kind().points == 2 ? 0 : m_points.size())); // two need no number
        WritePoint(record, places[i], origin);
    }
    // Label offsets are distances, so they are written without the origin.
    WritePoint(record, labelOffsets[1]);
    WritePoint(record, labelOffsets[2]);
    record.Write(uint32_t(look.diameter * kDiameter | look.cross * kCross));
}

void Circle::Load(ByteReader& record, int version, size_t)
{
    // The kind comes first: the number of points and SlotOf depend on it.
    SetKind(ObjectClass::Circle, record.Read<int32_t>());
    std::vector<QPoint> places = ReadPoints(record, 3);
    const int number = record.Read<int32_t>(), count = Kind().points == 2 ? 2 : number;
    // Also keeps the loop below within the six slots, whatever number the record holds.
    if (count != std::min(Kind().points, version < 2 ? 3 : 6)) FailBlobRead(); // as many as that version holds
    if (version >= 2) std::ranges::copy(ReadPoints(record, 3), std::back_inserter(places));
    // Version 1 has only three places; the rest are filled up so that each slot can be indexed.
    places.resize(6);
    // Puts the points back in the order in which they were drawn. They are appended, so m_points
    // has to be empty before.
    for (int i = 0; i < count; ++i)
        m_points.push_back(places[size_t(SlotOf(i))]);
    if (version >= 4) {
        labelOffsets[1] = ReadPoint(record);
        labelOffsets[2] = ReadPoint(record);
    }
    // Records before version 13 have no options, and both are then off.
    const auto options = version >= 13 ? record.Read<uint32_t>() : 0;
    look.diameter = options & kDiameter;
    look.cross = options & kCross;
}
