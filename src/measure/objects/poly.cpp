/*
 * Handles the points of all shapes made from a point list, from drawing through editing and hit
 * testing to records. Both rings lie in m_points, outer first, and m_innerFrom splits them, so
 * whatever adds or takes away outer points must move it too. GetShape() tells what a mode allows,
 * and most branches ask it. While drawing, the last point is provisional: TrackPoint() moves it,
 * AddPoint() fixes it and appends a copy, and RemoveLastPoint() drops it to end a ring. The fitted
 * ellipse is derived, and ApplyConstraints() renews it after points have changed.
 */
#include "measure/objects/poly.h"

#include "measure/objects/record.h"
#include "measure/objects/shapepainter.h"

using M = MeasureMode;

namespace {

enum PolyOption : uint32_t { kConnectionPoints = 1, kThreePoints = 2, kPolyCross = 4 };

// Short coordinates have lost their upper half, which the box around all points gives back.
int Lengthened(int16_t value, int low, int high)
{
    // The distance from the low edge survives in 16 bits: with low 40000, a coordinate of 50000
    // was stored as -15536, the difference wraps to 10000, and the sum is 50000 again. This needs
    // a box less than 65536 wide.
    const int whole = low + uint16_t(value - low);
    // A result beyond the box can't be right, so the value stays as it was read.
    return whole <= high ? whole : value;
}

std::vector<QPoint> ReadPointArray(ByteReader& record, bool isShort, const std::array<QPoint, 2>& box)
{
    // Read as unsigned, a negative count becomes a huge one and fails the same test, before any
    // memory is taken for the points.
    const auto count = record.Read<uint32_t>();
    if (count > Poly::kMaxPoints) FailBlobRead();
    if (!isShort) return ReadPoints(record, count);
    std::vector<QPoint> points(count);
    for (QPoint& point : points) {
        point.setX(Lengthened(record.Read<int16_t>(), box[0].x(), box[1].x()));
        point.setY(Lengthened(record.Read<int16_t>(), box[0].y(), box[1].y()));
    }
    return points;
}

void WritePointArray(ByteWriter& record, std::span<const QPoint> ring, QPoint origin, bool isShort)
{
    record.Write(int32_t(ring.size()));
    for (QPoint point : ring) {
        if (!isShort) {
            WritePoint(record, point, origin);
            continue;
        }
        // The cast keeps the lower 16 bits; Lengthened() restores the rest when reading.
        record.Write(int16_t(point.x() - origin.x()));
        record.Write(int16_t(point.y() - origin.y()));
    }
}

} // namespace

const Poly::Shape& Poly::GetShape() const
{
    // A mode must have its row here, as the search result is dereferenced without a test for the
    // end. Flags that a row leaves out are false.
    static constexpr Shape kShapes[] = {
        {.mode = M::Polygon, .closed = true, .editableVertices = true},
        {.mode = M::Polygon2, .closed = true, .freehand = true},
        {.mode = M::PolygonHollowness, .closed = true, .twoRings = true, .editableVertices = true},
        {.mode = M::Ncr1, .closed = true, .twoRings = true, .editableVertices = true},
        {.mode = M::Ncr2, .closed = true, .freehand = true, .twoRings = true},
        {.mode = M::Rectangle3, .closed = true},
        {.mode = M::Ellipse3, .closed = true},
        {.mode = M::Ellipse5, .closed = true},
        {.mode = M::Curve1, .freehand = true},
        {.mode = M::Curve2, .editableVertices = true},
        {.mode = M::LineMulti},
    };
    return *std::ranges::find(kShapes, GetMeasureMode(), &Shape::mode);
}

bool Poly::IsFreehand() const
{
    return GetShape().freehand;
}

bool Poly::HasEditableVertices() const
{
    return GetShape().editableVertices;
}

bool Poly::IsFilled() const
{
    // Shapes of two rings stay unfilled even if look.filled is set.
    return look.filled && GetShape().closed && !GetShape().twoRings;
}

bool Poly::IsComplete() const
{
    const Shape& shape = GetShape();
    // Having the points isn't enough for an ellipse: the fit through them must have succeeded.
    if (IsEllipse()) return m_ellipse.has_value();
    const size_t fewest = shape.closed ? kMinVertices : 2;
    return Outer().size() >= fewest && (!shape.twoRings || Inner().size() >= fewest);
}

// ---- While it is drawn

void Poly::TrackPoint(QPoint to, Qt::KeyboardModifiers keys)
{
    const Ring ring = Growing();
    // Kinds with a fixed number of points take the mouse position as it is, and so does a straight
    // line of several parts from its third point on, since ApplyConstraints() puts that on the
    // line anyway.
    const bool isFree = IsFreehand() || Kind().points > 0 || (GetMeasureMode() == M::LineMulti && ring.size() > 2);
    // Between the end of the outer ring and the first click of the inner one there is no point to
    // move.
    if (!ring.empty()) Mobj::TrackPoint(isFree ? to : ConstrainPoint(to, keys), {});
}

bool Poly::AddPoint(QPoint at, Qt::KeyboardModifiers keys)
{
    if (Growing().empty())
        m_points.push_back(at); // the inner ring begins
    else
        TrackPoint(at, keys);
    const Ring ring = Growing();
    // So the second press of a double click adds nothing, and drawing goes on.
    if (ring.size() > 1 && ring.back() == ring[ring.size() - 2]) return true; // twice at one place is once
    // False means that the shape has its last point. With three points, the first click leaves
    // two, the second three, and the third only fixes the last one.
    if (int(m_points.size()) == Kind().points) return false;
    // The copy is the new provisional point. A full ring gets none, and its last point goes on
    // following the mouse.
    if (ring.size() < kMaxPoints) m_points.push_back(m_points.back());
    Refresh();
    return true;
}

void Poly::DrawOn(QPoint to)
{
    TrackPoint(to, {});
    const Ring ring = Growing();
    const int spacing = Scene().settings.defaults.freehandSpacing;
    // The last point is already at the mouse, so the distance counts from the one before it. That
    // one exists, because AddPoint() leaves two points in a ring it begins.
    if (ring.empty() || PointDistance(ring[ring.size() - 2], to) >= spacing) AddPoint(to, {});
}

Mobj::DrawingEnd Poly::RemoveLastPoint()
{
    const bool isInner = m_innerFrom != kNoInner;
    const bool takesBack = Kind().points > 0; // it ends by itself: only the last click is meant
    // The provisional point counts here: a polygon needs more than 3 so that 3 remain without it.
    // Where a click is taken back, 2 may remain, one fixed and one provisional.
    const bool isEnough = Growing().size() > (takesBack ? 2 : kMinVertices);
    if (!isEnough && !isInner) return DrawingEnd::TooFew;
    m_points.resize(isEnough ? m_points.size() - 1 : m_innerFrom); // of a small inner ring nothing stays
    // No single point was moved, but the ellipse must be fitted anew or dropped.
    ApplyConstraints(-1, {});
    Refresh();
    if (!isEnough || takesBack) return DrawingEnd::GoesOn;
    if (isInner || !GetShape().twoRings) return DrawingEnd::Finished;
    // From now on Growing() is the empty inner ring, and the next AddPoint() starts it.
    m_innerFrom = m_points.size();
    return DrawingEnd::GoesOn;
}

// ---- Changes

int Poly::InsertPoint(int after, QPoint at)
{
    const int part = PartOf(after);
    if ((part == 0 ? Outer() : Inner()).size() >= kMaxPoints) return -1;
    m_points.insert(m_points.begin() + after + 1, at);
    // A point put after the last outer one still belongs to the outer ring: with m_innerFrom 4 and
    // after 3 it gets index 4, and the inner ring starts at 5.
    if (part == 0 && m_innerFrom != kNoInner) ++m_innerFrom;
    Refresh();
    return after + 1;
}

bool Poly::RemovePoint(int corner)
{
    const int part = PartOf(corner);
    // Open curves lose no points this way, and a ring keeps at least three.
    if (!GetShape().closed || (part == 0 ? Outer() : Inner()).size() <= kMinVertices) return false;
    m_points.erase(m_points.begin() + corner);
    if (part == 0 && m_innerFrom != kNoInner) --m_innerFrom;
    Refresh();
    return true;
}

void Poly::ApplyConstraints(int moved, Qt::KeyboardModifiers)
{
    if (moved >= 0 && m_points.size() > 2) {
        // With two points any place is on the line; from three on, the moved one has to give way
        // to the others.
        if (GetMeasureMode() == M::LineMulti) m_points[size_t(moved)] = OnLineOfOthers(size_t(moved));
        if (Kind().points == 3) {
            // From where it was, so that a rectangle that a drag has flattened gets its height back.
            const bool isDragged = isBeingEdited && moved < 2 && m_dragStart.size() == m_points.size();
            const QPoint third = isDragged ? m_dragStart[2] : m_points[2];
            m_points[2] = SnapToPerpendicular(m_points[0], m_points[1], third);
        }
    }
    // Must come last, as the fit uses the points after they were snapped.
    m_ellipse = Fit();
}

// All lie on one line. Those that are farthest apart show its direction best.
QPoint Poly::OnLineOfOthers(size_t point) const
{
    const QPoint from = m_points[point == 0 ? 1 : 0];
    QPoint to = from;
    for (size_t i = 0; i < m_points.size(); ++i)
        if (i != point && PointDistance(from, m_points[i]) > PointDistance(from, to)) to = m_points[i];
    // If the others all share one place they give no direction, and the point stays where it is.
    return from == to ? m_points[point] : SnapToLine(from, to, m_points[point]);
}

std::optional<FittedEllipse> Poly::Fit() const
{
    const Ring points = m_points;
    // The size tests guard first<3>() and first<5>(), which need that many points.
    if (GetMeasureMode() == M::Ellipse3 && points.size() > 2) return FitEllipseThreePoints(points.first<3>());
    if (GetMeasureMode() == M::Ellipse5 && points.size() > 4) return FitEllipseFivePoints(points.first<5>());
    return std::nullopt;
}

// ---- What it covers

QPolygonF Poly::Outline(Ring ring) const
{
    QPolygonF outline(ring.begin(), ring.end());
    // Only three corners are stored. From (0, 0), (10, 0) and (10, 5) the fourth becomes (0, 5).
    if (GetMeasureMode() == M::Rectangle3 && ring.size() > 2) outline << ring[0] + ring[2] - ring[1];
    return outline;
}

bool Poly::HitsOutline(Ring ring, QPointF at) const
{
    QPolygonF outline = Outline(ring);
    // The first point again makes the closing side hittable; with two points it would only repeat
    // the one side there is.
    if (GetShape().closed && ring.size() > 2) outline << ring.front();
    return HitTestPolyline(outline, at, Margins());
}

bool Poly::HitTest(QPointF at) const
{
    if (!Contains(Extent(), at)) return false;
    if (m_ellipse) {
        const HitMargins margins = Margins();
        const double border = std::max(double(margins.halfPen), margins.tolerance);
        if (look.filled) return m_ellipse->Contains(at, margins.halfPen);
        // A band on both sides of the border: with half a pen of 1 and a tolerance of 3 it reaches
        // 3 inwards and 3 outwards.
        return m_ellipse->Contains(at, border) && !m_ellipse->Contains(at, -border);
    }
    if (IsEllipse()) return GetHandleAt(at) >= 0; // there are only its points
    if (IsFilled() && Outline(Outer()).containsPoint(at, Qt::OddEvenFill)) return true;
    return HitsOutline(Outer(), at) || HitsOutline(Inner(), at);
}

int Poly::HitTestPart(QPointF at) const
{
    if (Inner().empty()) return -1;
    // The inner ring is asked first and wins where both outlines are within reach.
    return HitsOutline(Inner(), at) ? 1 : HitsOutline(Outer(), at) ? 0 : -1;
}

bool Poly::IsInsideRect(const QRectF& rect) const
{
    // The base class knows just the stored points, so the computed fourth corner, last in the
    // outline, is tested here.
    return Mobj::IsInsideRect(rect) && (!IsRectangle() || Contains(rect, Outline(Outer()).back()));
}

QRectF Poly::Extent() const
{
    QRectF extent = Mobj::Extent();
    // Moving the box by the second side carries the first corner onto the fourth.
    if (IsRectangle()) extent |= extent.translated(m_points[2] - m_points[1]); // for its fourth corner
    if (!m_ellipse) return extent;
    // The larger half axis in both directions holds the ellipse at any angle. Pen and tolerance
    // are added because HitTest() rejects whatever lies outside this box.
    const double radius = m_ellipse->semiMajor + look.pen.width + Scene().HitTolerance();
    const QPointF corner(radius, radius);
    return extent | QRectF(m_ellipse->center - corner, m_ellipse->center + corner);
}

// ---- Drawing

void Poly::Draw(ShapePainter& painter) const
{
    painter.SetPen(look.pen);
    painter.SetFill(IsFilled() ? look : ObjectLook());
    if (m_ellipse) {
        const auto& [center, along, semiMajor, semiMinor] = *m_ellipse;
        painter.DrawEllipse(center, semiMajor, semiMinor, std::atan2(along.y(), along.x()));
    } else if (!GetShape().closed) {
        painter.DrawPolyline(Outline(m_points));
    } else if (!IsEllipse()) {
        painter.DrawPolygon(Outline(Outer()));
        painter.DrawPolygon(Outline(Inner()));
    }
    if (look.cross) DrawCross(painter);
    // An ellipse always shows its points, which are all there is to see until it can be fitted.
    if (look.connectionPoints || IsEllipse() || GetMeasureMode() == M::LineMulti)
        painter.DrawPointMarkers(Outline(m_points));
}

void Poly::DrawCross(ShapePainter& painter) const
{
    const auto draw = [&](QPointF center, QPointF half1, QPointF half2) {
        painter.DrawLine(center - half1, center + half1);
        painter.DrawLine(center - half2, center + half2);
    };
    if (m_ellipse)
        draw(m_ellipse->center, m_ellipse->along * m_ellipse->semiMajor, m_ellipse->Across() * m_ellipse->semiMinor);
    else if (IsRectangle())
        draw((QPointF(m_points[0]) + m_points[2]) / 2, QPointF(m_points[1] - m_points[0]) / 2,
             QPointF(m_points[2] - m_points[1]) / 2);
}

// ---- Records

std::array<QPoint, 2> Poly::Corners() const
{
    // The box spans both rings, since Lengthened() needs it for the short coordinates of either.
    const QRectF box = BoxOf(m_points);
    return {box.topLeft().toPoint(), box.bottomRight().toPoint()};
}

void Poly::Save(ByteWriter& record, QPoint origin) const
{
    const Shape& shape = GetShape();
    WritePointArray(record, Outer(), origin, shape.freehand);
    if (shape.twoRings) WritePointArray(record, Inner(), origin, shape.freehand);
    // The order of rings, options and mark is the one Load() reads. kThreePoints lets it tell an
    // ellipse of three points in a record that arrives as Ellipse5.
    record.Write(uint32_t(look.connectionPoints * kConnectionPoints | (GetMeasureMode() == M::Ellipse3) * kThreePoints |
                          look.cross * kPolyCross));
    if (GetMeasureMode() == M::Rectangle3) record.Write(kPolyMark);
}

void Poly::Load(ByteReader& record, int version, size_t)
{
    const Shape& shape = GetShape();
    const bool isShort = shape.freehand && version >= 6;
    m_points = ReadPointArray(record, isShort, m_corners);
    if (shape.twoRings) {
        // Set before the inner points are appended, while the size is still that of the outer
        // ring.
        m_innerFrom = m_points.size();
        const std::vector<QPoint> inner = ReadPointArray(record, shape.freehand, m_corners);
        m_points.insert(m_points.end(), inner.begin(), inner.end());
    }
    // Records up to version 13 have no options here; reading them would take bytes of what
    // follows.
    const auto options = version > 13 ? record.Read<uint32_t>() : 0;
    look.connectionPoints = options & kConnectionPoints;
    look.cross = options & kPolyCross;
    // Must precede the count test, which then expects the points of the new kind.
    if (GetMeasureMode() == M::Ellipse5 && (options & kThreePoints)) SetKind(M::Ellipse3);
    if (GetMeasureMode() == M::Rectangle3) record.Skip(sizeof(kPolyMark));
    // The ellipse isn't fitted yet, so kinds with a fixed number of points are checked by their
    // count and not by IsComplete().
    if (Kind().points > 0 ? int(m_points.size()) != Kind().points : !IsComplete()) FailBlobRead();
    ApplyConstraints(-1, {});
}
