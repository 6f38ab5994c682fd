/*
 * Implements the objects defined by two points or three: rectangles, ellipses, lines, arrows and
 * dimensions. The subtype of the kind selects a Shape, and most methods branch on it. Points 0 and
 * 1 are opposite corners or the ends of a line; the third point of a dimension says where its
 * parallel line runs. Lines() works out that geometry once for drawing, hit testing and the
 * extent, so these agree. Load sets the kind before anything that depends on the shape, and takes
 * the first two points from the corners that LoadBase has read.
 */
#include "measure/objects/rect.h"

#include "measure/objects/box.h"
#include "measure/objects/record.h"
#include "measure/objects/shapepainter.h"

#include <numbers>

namespace {

constexpr double kBeyondDimension = 7; // how far the extension lines go on behind it, in image pixels
constexpr int kBesideLine = 4;         // between a line and its label

// These bits are stored in records, so their values must stay as they are.
enum RectOption : uint32_t { kMidpoint = 1, kGuides = 2, kRectCross = 4 };

// Whether a place lies in the ellipse inside a box whose edges are moved outwards.
bool IsInEllipse(const QRectF& box, double grown, QPointF at)
{
    // A negative growth moves the edges inwards. If nothing is left of a half axis, no place is
    // inside; the divisions before that check are harmless in floating point.
    const double a = box.width() / 2 + grown, b = box.height() / 2 + grown;
    const QPointF away = at - box.center();
    const double x = away.x() / a, y = away.y() / b;
    return a > 0 && b > 0 && x * x + y * y <= 1;
}

} // namespace

Rect::Rect(const ObjectScene& scene, MeasureMode mode) : Mobj(scene, mode)
{
    if (GetShape() == Shape::Dimension) look.arrow1 = look.arrow2; // there is one setting for both ends
}

Rect::Shape Rect::GetShape() const
{
    constexpr Shape kShapes[] = {Shape::Rectangle, Shape::Nothing,  Shape::Ellipse, Shape::Line,
                                 Shape::Line,      Shape::Line,     Shape::Arrow,   Shape::Dimension,
                                 Shape::Dimension, Shape::Dimension};
    // The subtype is the index into the table, so a new subtype needs an entry at the same
    // position.
    return kShapes[Kind().subtype];
}

bool Rect::IsBox() const
{
    return GetShape() == Shape::Rectangle || GetShape() == Shape::Ellipse;
}

bool Rect::IsVertical() const
{
    return GetMeasureMode() == MeasureMode::VerticalLine || GetMeasureMode() == MeasureMode::VerticalLine3;
}

bool Rect::IsHorizontal() const
{
    return GetMeasureMode() == MeasureMode::HorizontalLine || GetMeasureMode() == MeasureMode::HorizontalLine3;
}

// ---- Points

void Rect::TrackPoint(QPoint to, Qt::KeyboardModifiers keys)
{
    // Boxes and lines with a fixed direction withhold the modifier keys from the general tracking;
    // for the other shapes they are passed on.
    const bool isFree = !IsBox() && !IsVertical() && !IsHorizontal();
    Mobj::TrackPoint(to, isFree ? keys : Qt::KeyboardModifiers());
}

void Rect::ApplyConstraints(int moved, Qt::KeyboardModifiers keys)
{
    // The third point of a dimension isn't bound to a direction, and 1 - moved is an index only
    // for the two ends.
    if (moved != 0 && moved != 1) return;
    if (finished && GetShape() == Shape::Dimension) return; // their direction is held only while they are drawn
    QPoint &point = m_points[size_t(moved)], &other = m_points[size_t(1 - moved)];
    // Normally the moved end gives way; with Ctrl the other end follows it. On a vertical line
    // with one end at x = 30, dragging the other to x = 50 puts it back to 30, or with Ctrl takes
    // both to 50.
    QPoint& follows = keys & Qt::ControlModifier ? other : point;
    const QPoint& leads = keys & Qt::ControlModifier ? point : other;
    if (IsVertical()) follows.setX(leads.x());
    if (IsHorizontal()) follows.setY(leads.y());
}

bool Rect::IsComplete() const
{
    // This isn't about missing points: an arrow reports itself as incomplete, and MeasuredLines
    // therefore returns nothing for it.
    return GetShape() != Shape::Arrow;
}

std::vector<ObjectHandle> Rect::GetHandles() const
{
    return IsBox() ? BoxHandles(m_points[0], m_points[1]) : Mobj::GetHandles();
}

// ---- Lines

QLineF Rect::DimensionLine() const
{
    // Needs the third point; callers check for it first.
    return ProjectSegmentToParallel(m_points[0], m_points[1], m_points[2]);
}

std::vector<QLineF> Rect::Lines() const
{
    const QLineF line(m_points[0], m_points[1]);
    // While the third point is missing, a dimension is just the line between its ends.
    if (m_points.size() < 3) return {line};
    const QLineF dimension = DimensionLine();
    QLineF first(line.p1(), dimension.p1()), second(line.p2(), dimension.p2());
    // If the dimension line lies on the measured points, the extension lines have no length and so
    // no direction in which they could be made longer.
    if (first.length() < std::numeric_limits<float>::epsilon()) return {line};
    // The start stays in place and the far end moves on: an extension line of 20 pixels becomes 27
    // long.
    first.setLength(first.length() + kBeyondDimension);
    second.setLength(second.length() + kBeyondDimension);
    // The dimension line has to come first: Draw puts the arrows on the first line and draws the
    // rest plain.
    return {dimension, first, second};
}

bool Rect::HitTest(QPointF at) const
{
    const HitMargins margins = Margins();
    // Of the first two points only, so that the third of a dimension doesn't enlarge the box.
    const QRectF box = BoxOf({m_points.data(), 2});
    // A thin pen can still be hit within the tolerance, a thick one over its whole width.
    const double border = std::max(double(margins.halfPen), margins.tolerance);
    switch (GetShape()) {
    case Shape::Nothing:
        return false;
    case Shape::Rectangle: {
        const auto holds = [&](double grown) { return Contains(box.adjusted(-grown, -grown, grown, grown), at); };
        if (look.filled) return holds(margins.halfPen);
        // An outline is hit between a larger and a smaller box. With a border of 3, a box 20 wide
        // leaves 14 in the middle that don't count, while one 6 wide or less has no such middle
        // and is hit everywhere.
        const bool hasInside = box.width() > 2 * border && box.height() > 2 * border;
        return holds(border) && !(hasInside && holds(-border));
    }
    case Shape::Ellipse:
        if (look.filled) return IsInEllipse(box, margins.halfPen, at);
        // Needs no check for small sizes like the rectangle: an inner ellipse without a positive
        // half axis holds no place, so nothing is taken away.
        return !box.isEmpty() && IsInEllipse(box, border, at) && !IsInEllipse(box, -border, at);
    case Shape::Line:
    case Shape::Arrow:
    case Shape::Dimension:
        break;
    }
    return std::ranges::any_of(Lines(),
                               [&](const QLineF& line) { return HitTestSegment(line.p1(), line.p2(), at, margins); });
}

QRectF Rect::Extent() const
{
    if (isBeingEdited) return QRectF(Scene().image) | Mobj::Extent(); // for the lines at its ends
    QRectF extent = Mobj::Extent();
    // The extension lines go on behind the dimension line, so they are added to the extent one by
    // one.
    if (GetShape() == Shape::Dimension)
        for (const QLineF& line : Lines())
            extent |= QRectF(line.p1(), line.p2()).normalized().adjusted(-1, -1, 1, 1);
    return extent;
}

// ---- Drawing

void Rect::Draw(ShapePainter& painter) const
{
    const QPoint first = m_points[0], second = m_points[1];
    painter.SetPen(look.pen);
    switch (GetShape()) {
    case Shape::Nothing:
        break;
    case Shape::Rectangle:
    case Shape::Ellipse:
        DrawBox(painter);
        break;
    case Shape::Line:
        painter.DrawArrowLine(first, second, look.arrow1, look.arrow2);
        if (look.midpoint) painter.DrawPointMarkers({(QPointF(first) + second) / 2});
        if (look.guides && isBeingEdited) DrawGuides(painter);
        break;
    case Shape::Arrow:
        // An arrow always has a head at its second end: style 0 stands for the first kind of head
        // here, where for a line it is passed on unchanged.
        painter.DrawArrowLine(first, second, 0, look.arrow2 + 1);
        break;
    case Shape::Dimension: {
        const std::vector<QLineF> lines = Lines();
        painter.DrawArrowLine(lines[0].p1(), lines[0].p2(), look.arrow1, look.arrow2);
        for (size_t i = 1; i < lines.size(); ++i)
            painter.DrawLine(lines[i].p1(), lines[i].p2());
        // Until the third point is there, guides show the directions in which the extension lines
        // can go.
        if (m_points.size() < 3) DrawGuides(painter);
        break;
    }
    }
}

void Rect::DrawBox(ShapePainter& painter) const
{
    // The points may be in any order, so width and height can be negative; the ellipse takes their
    // absolute values, and the polygon doesn't mind.
    const QRectF box(m_points[0], m_points[1]);
    const QPointF middle = box.center();
    painter.SetFill(look);
    if (GetShape() == Shape::Ellipse)
        painter.DrawEllipse(middle, std::abs(box.width()) / 2, std::abs(box.height()) / 2);
    else
        painter.DrawPolygon({box.topLeft(), box.topRight(), box.bottomRight(), box.bottomLeft()});
    if (!look.cross) return;
    painter.DrawLine({box.left(), middle.y()}, {box.right(), middle.y()});
    painter.DrawLine({middle.x(), box.top()}, {middle.x(), box.bottom()});
}

// Square to the line through both its ends, across the image.
void Rect::DrawGuides(ShapePainter& painter) const
{
    // Replaces the pen of the object and doesn't restore it, so Draw calls this after all else.
    painter.SetPen({0, 0, look.pen.color});
    painter.SetDotted();
    for (int end : {0, 1}) {
        const QLineF guide =
            LineAcrossRect(QRectF(Scene().image), m_points[size_t(end)], QPointF(m_points[1] - m_points[0]));
        painter.DrawLine(guide.p1(), guide.p2());
    }
}

std::vector<LabelSpot> Rect::GetLabels() const
{
    const LabelItems items = MaskOf(GetShapeKind());
    const QRectF box = BoxOf({m_points.data(), 2});
    const auto above = [&](QPointF anchor) { return std::vector<LabelSpot>{{anchor, LabelSpot::Above, 0, items, {}}}; };
    QPointF middle = box.center();
    switch (GetShape()) {
    case Shape::Nothing:
        return {};
    case Shape::Rectangle:
        return above(box.topLeft());
    case Shape::Ellipse:
        return above({box.left(), middle.y()});
    case Shape::Line:
    case Shape::Arrow:
        // Set by the user, the label goes to the first point. Otherwise a horizontal line has it
        // above the middle, as beside it the label would lie on the line.
        if (look.labelPosition == 1) return above(m_points[0]);
        if (IsHorizontal()) return above(middle);
        break;
    case Shape::Dimension:
        // The label moves with the dimension line and doesn't stay between the measured points.
        if (m_points.size() == 3) middle = DimensionLine().center();
        break;
    }
    return {{middle + QPointF(kBesideLine, 0), LabelSpot::Beside, 0, items, {}}};
}

// ---- Values

ShapeInfo Rect::FillShapeInfo() const
{
    return {GetShapeKind(), GetDisplayName(), {m_points[0], m_points[1]}};
}

void Rect::Measure(MeasuredValues& values) const
{
    const bool isDimension = GetShape() == Shape::Dimension;
    if (GetShape() == Shape::Line || isDimension) {
        values.length = PointDistance(m_points[0], m_points[1]);
        values.angle = LineAngle(m_points[0], m_points[1]);
    }
    // Length and angle depend on the two ends alone and are there from the start; the rest needs
    // the dimension line.
    if (isDimension && m_points.size() < 3) return;
    // The dimension line runs the other way round.
    const QLineF line = isDimension ? DimensionLine() : QLineF(m_points[0], m_points[1]);
    values.points = {line.p1(), line.p2()};
    values.center = line.center();
    values.start = isDimension ? line.p2() : line.p1();
    values.end = isDimension ? line.p1() : line.p2();
    if (IsBox()) MeasureBox(values);
}

void Rect::MeasureBox(MeasuredValues& values) const
{
    const QRectF box = BoxOf(m_points);
    const double width = box.width(), height = box.height();
    if (GetShape() == Shape::Rectangle) {
        values.area = width * height;
        values.length = 2 * (width + height);
        values.width = width;
        values.height = height;
        return;
    }
    // An ellipse without width or height is a line there and back: 10 by 0 has a perimeter of 20.
    // Its eccentricity is left out, which also avoids 0 / 0 for a single point.
    const bool isFlat = width == 0 || height == 0;
    // Measure has set these to the corners of the box, which don't lie on the ellipse.
    values.start = values.end = std::nullopt;
    values.area = std::numbers::pi / 4 * width * height;
    values.length = isFlat ? 2 * (width + height) : EllipsePerimeter(width / 2, height / 2);
    // The horizontal half axis, which isn't necessarily the longer one.
    values.radius = width / 2;
    values.secondRadius = height / 2;
    if (isFlat) return;
    // The shorter side over the longer, so the root has no negative argument: 6 by 10 gives 0.6
    // and an eccentricity of 0.8.
    const double ratio = std::min(width, height) / std::max(width, height);
    values.eccentricity = std::sqrt(1 - ratio * ratio);
}

std::optional<ObjectRegion> Rect::GetRegion() const
{
    if (!IsBox()) return std::nullopt;
    const QRectF box = BoxOf(m_points);
    ObjectRegion region{box.toRect(), {}};
    if (GetShape() == Shape::Ellipse)
        region.mark = [box](int x, int y, std::span<uint8_t> inside) {
            for (size_t i = 0; i < inside.size(); ++i)
                inside[i] = IsInEllipse(box, 0, QPointF(x + int(i), y));
        };
    return region;
}

// ---- Records

void Rect::Save(ByteWriter& record, QPoint origin) const
{
    record.Write(int32_t(Kind().subtype));
    record.Write(int32_t(look.arrow1));
    record.Write(int32_t(look.arrow2));
    if (GetShape() == Shape::Dimension) WritePoint(record, m_points[2], origin);
    // Each bool times its bit is either that bit or 0.
    record.Write(uint32_t(look.midpoint * kMidpoint | look.guides * kGuides | look.cross * kRectCross));
}

void Rect::Load(ByteReader& record, int version, size_t)
{
    // Comes first, because the shape decides on the arrow styles and on whether a third point
    // follows.
    SetKind(ObjectClass::Rect, record.Read<int32_t>());
    const Shape shape = GetShape();
    const int maxArrowStyle = shape == Shape::Line ? 5 : 2;
    if (version < 4) record.Skip(8);
    look.arrow1 = std::clamp(record.Read<int32_t>(), 0, maxArrowStyle);
    look.arrow2 = std::clamp(record.Read<int32_t>(), 0, maxArrowStyle);
    if (shape == Shape::Dimension) look.arrow2 = look.arrow1;
    if (version >= 4 && version < 15) record.Skip(16);
    m_points = {m_corners[0], m_corners[1]};
    if (shape == Shape::Dimension) m_points.push_back(ReadPoint(record));
    // Older records end before the options, so the look keeps what it had.
    if (version <= 15) return;
    const auto options = record.Read<uint32_t>();
    look.midpoint = options & kMidpoint;
    look.guides = options & kGuides;
    look.cross = options & kRectCross;
}
