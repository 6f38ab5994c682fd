/*
 * Makes objects by their measuring mode and gives them the behaviour they share: being drawn point
 * by point, dragged, moved, transformed and measured. A change goes first into m_points, then
 * through ApplyConstraints, where a class brings its other points into line, and last through
 * Refresh, which gives a new revision and drops the cached intensity. That order matters, because
 * whatever follows Refresh would go unnoticed by those who compare revisions. Transforms are
 * worked out afresh from remembered points, so that rounding doesn't add up.
 */
#include "measure/objects/mobj.h"

#include "base/failure.h"
#include "measure/objects/angle.h"
#include "measure/objects/circle.h"
#include "measure/objects/line2.h"
#include "measure/objects/point.h"
#include "measure/objects/poly.h"
#include "measure/objects/rect.h"
#include "measure/objects/scalebar.h"
#include "measure/objects/text.h"

namespace {

// Gives the constructors of all classes one common signature, so that they fit into the table
// below.
template <class Kind> std::unique_ptr<Mobj> MakeKind(const ObjectScene& scene, MeasureMode mode)
{
    return std::make_unique<Kind>(scene, mode);
}

constexpr struct {
    ObjectClass objectClass;
    std::unique_ptr<Mobj> (*make)(const ObjectScene& scene, MeasureMode mode);
} kClasses[] = {
    {ObjectClass::Angle, MakeKind<Angle>}, {ObjectClass::Circle, MakeKind<Circle>},
    {ObjectClass::Point, MakeKind<Point>}, {ObjectClass::Rect, MakeKind<Rect>},
    {ObjectClass::Poly, MakeKind<Poly>},   {ObjectClass::Text, MakeKind<Text>},
    {ObjectClass::Line2, MakeKind<Line2>}, {ObjectClass::Scalebar, MakeKind<Scalebar>},
};

} // namespace

std::unique_ptr<Mobj> MakeMobj(const ObjectScene& scene, MeasureMode mode)
{
    for (const auto& row : kClasses)
        if (row.objectClass == KindOf(mode).objectClass) return row.make(scene, mode);
    // Reached when the class of the mode has no row in kClasses. A new class needs a row there
    // before any of its modes can be made.
    throw Failure("ids_errordata");
}

Mobj::Mobj(const ObjectScene& scene, MeasureMode mode)
    : look(scene.settings.defaults.Of(KindOf(mode).look)), labelColor(scene.settings.defaults.labelColor),
      m_scene(scene), m_kind(&KindOf(mode))
{
    // The derived part of the object doesn't exist yet, so a virtual call made from in here
    // reaches the versions of Mobj itself.
    if (scene.settings.custom) scene.settings.custom->AddCustomMeasureKeys(*this);
    Refresh();
}

void Mobj::SetKind(ObjectClass objectClass, int subtype)
{
    const MobjKind* kind = FindKind(objectClass, subtype);
    // Thrown before anything is changed, so the object keeps its old kind.
    if (!kind) throw Failure("ids_errordata");
    m_kind = kind;
}

void Mobj::SetKind(MeasureMode mode)
{
    m_kind = &KindOf(mode);
}

QString Mobj::GetDisplayName() const
{
    const MeasureDefaults& defaults = m_scene.settings.defaults;
    // A name of its own always wins. Without one, prefix "L" and number 3 give "L3", and an empty
    // prefix gives no name rather than a bare number.
    if (!name.isEmpty() || !defaults.autoName) return name;
    const QString& prefix = defaults.GetObjectNamePrefix(m_kind->prefix);
    return prefix.isEmpty() ? QString() : prefix + QString::number(number);
}

// ---- While it is drawn

void Mobj::Begin(QPoint at)
{
    // Kinds of a single point start with one. All others, also those with any number of points,
    // start with two in the same place: the first stays and the last follows the pointer.
    m_points.assign(m_kind->points == 1 ? 1 : 2, at);
    // Here and below, -1 says that no single point was moved.
    ApplyConstraints(-1, {});
    Refresh();
}

void Mobj::TrackPoint(QPoint to, Qt::KeyboardModifiers keys)
{
    // While there are just two points, Control keeps the line horizontal and Shift vertical; with
    // both held, Control wins. From the third point on, the keys have their effect only through
    // ApplyConstraints.
    if (m_points.size() == 2) {
        const QPoint start = m_points.front();
        if (keys & Qt::ControlModifier)
            to.setY(start.y());
        else if (keys & Qt::ShiftModifier)
            to.setX(start.x());
    }
    m_points.back() = to;
    ApplyConstraints(int(m_points.size()) - 1, keys);
    Refresh();
}

QPoint Mobj::ConstrainPoint(QPoint to, Qt::KeyboardModifiers keys) const
{
    const int last = int(m_points.size()) - 1;
    // Only points of the same part guide each other, so the first point of a new part is free.
    const auto isBeside = [&](int point) { return point >= 0 && PartOf(point) == PartOf(last); };
    if (!isBeside(last - 1)) return to;
    const QPoint from = m_points[size_t(last - 1)];
    // With only one point before it, a place one pixel to the left stands in for the missing one,
    // which makes the reference horizontal: Shift then gives a vertical line and Control a
    // horizontal one.
    const QPoint before = isBeside(last - 2) ? m_points[size_t(last - 2)] : from - QPoint(1, 0);
    if (keys & Qt::ShiftModifier) return SnapToPerpendicular(before, from, to);
    if (keys & Qt::ControlModifier) return SnapToLine(before, from, to);
    return to;
}

bool Mobj::AddPoint(QPoint at, Qt::KeyboardModifiers keys)
{
    TrackPoint(at, keys);
    // False means that this was the last point. With three points, the first call adds the third
    // and returns true, and the second call returns false. A kind with 0 points never gets there,
    // so it goes on until it is ended from outside.
    if (int(m_points.size()) == m_kind->points) return false;
    m_points.push_back(m_points.back());
    Refresh();
    return true;
}

bool Mobj::IsComplete() const
{
    // The point that still follows the pointer counts too, and a kind with 0 points is complete
    // from the start. Classes that need more have their own version.
    return int(m_points.size()) >= m_kind->points;
}

// ---- Changes

std::vector<ObjectHandle> Mobj::GetHandles() const
{
    std::vector<ObjectHandle> handles;
    for (int i = 0; i < int(m_points.size()); ++i)
        handles.push_back({m_points[size_t(i)], i, i, PartOf(i)});
    return handles;
}

QRectF Mobj::GetHandleRect(const ObjectHandle& handle) const
{
    const QPointF corner(m_scene.HandleHalfSize(), m_scene.HandleHalfSize());
    return {handle.place - corner, handle.place + corner};
}

int Mobj::GetHandleAt(QPointF at) const
{
    const auto handles = GetHandles();
    // Where handles overlap, the first in the list is taken. The result is an index into
    // GetHandles(), which DragHandle looks up again, so the order of that list must stay the same
    // between the two calls.
    const auto hit =
        std::ranges::find_if(handles, [&](const ObjectHandle& handle) { return Contains(GetHandleRect(handle), at); });
    return hit == handles.end() ? -1 : int(hit - handles.begin());
}

void Mobj::StoreReferenceLine()
{
    m_dragStart = m_points;
}

bool Mobj::DragHandle(int handle, QPoint to, Qt::KeyboardModifiers keys)
{
    const auto handles = GetHandles();
    if (handle < 0 || size_t(handle) >= handles.size()) return false;
    // A handle names the point that gives its x and the one that gives its y, which may differ:
    // with 0 and 1 it moves the x of the first point and the y of the second. A negative index
    // leaves that coordinate alone, and two of them make the handle move its whole part.
    const auto [place, xOf, yOf, part, cursor] = handles[size_t(handle)];
    if (xOf < 0 && yOf < 0) return Translate((to - place).toPoint(), part);

    to = ClampToImage(to);
    const std::vector<QPoint> before = m_points;
    if (xOf >= 0) m_points[size_t(xOf)].setX(to.x());
    if (yOf >= 0) m_points[size_t(yOf)].setY(to.y());
    if (m_points == before) return false;
    // Picks the valid index if only one coordinate is dragged, and the later point if there are
    // two.
    ApplyConstraints(std::max(xOf, yOf), keys);
    Refresh();
    return true;
}

bool Mobj::MoveBy(QPoint offset)
{
    return Translate(offset, -1);
}

bool Mobj::MovePart(int part, QPoint offset)
{
    return Translate(offset, part);
}

// Whether the object may be moved without regard to the image's edges, since it already has a point outside. Boxes,
// lines and single points can only be moved back.
bool Mobj::MovesFreely() const
{
    const QRectF image(m_scene.image);
    switch (m_kind->objectClass) {
    case ObjectClass::Angle:
    case ObjectClass::Circle:
    case ObjectClass::Line2:
    case ObjectClass::Poly:
        // The qualified call tests the bare points, even where a class has a test of its own.
        return !Mobj::IsInsideRect(image);
    default:
        return m_points.size() == 3 && !Contains(image, m_points[2]); // by a dimension line
    }
}

QPoint Mobj::ClampMoveOffset(QPoint offset, int part) const
{
    std::vector<QPoint> moving;
    for (size_t i = 0; i < m_points.size(); ++i)
        if (part < 0 || IsInPart(int(i), part)) moving.push_back(m_points[i]);
    // A part without points can't move, and there would be no box to hold inside the limits.
    if (moving.empty()) return {};
    // Even a free move ends at the largest coordinate.
    const QRectF everywhere(-kMaxCoordinate, -kMaxCoordinate, 2 * kMaxCoordinate, 2 * kMaxCoordinate);
    return ClampOffsetToRect(offset, BoxOf(moving), MovesFreely() ? everywhere : QRectF(m_scene.image));
}

bool Mobj::Translate(QPoint offset, int part)
{
    // The offset is limited for all moving points together, so they keep their distances. If
    // nothing of it is left, the object stays unchanged and keeps its revision.
    offset = ClampMoveOffset(offset, part);
    if (offset.isNull()) return false;
    for (size_t i = 0; i < m_points.size(); ++i)
        if (part < 0 || IsInPart(int(i), part)) m_points[i] += offset;
    ApplyConstraints(-1, {});
    Refresh();
    return true;
}

namespace {

bool IsOblique(const QTransform& moved)
{
    // A half turn has m12 at 0 and a quarter turn has m11 at 0, so only what lies between them has
    // both.
    return !qFuzzyIsNull(moved.m11()) && !qFuzzyIsNull(moved.m12());
}

// A vertical or horizontal line becomes the other one by a quarter turn, and a free line by an oblique one.
MeasureMode TurnedMode(MeasureMode mode, const QTransform& moved)
{
    using enum MeasureMode;
    constexpr std::array<MeasureMode, 3> kLines[] = {{VerticalLine, HorizontalLine, Line},
                                                     {VerticalLine3, HorizontalLine3, Line3}};
    for (const auto& [vertical, horizontal, free] : kLines) {
        if (mode != vertical && mode != horizontal) continue;
        // A vertical line becomes free at 30 degrees, horizontal at 90 and stays vertical at 180,
        // where neither test applies.
        if (IsOblique(moved)) return free;
        if (qFuzzyIsNull(moved.m11())) return mode == vertical ? horizontal : vertical;
    }
    return mode;
}

// Undoing and redoing leaves rounding errors in a transform, which must not move what lies between two pixels.
int RoundToPixel(double value)
{
    constexpr double kInexact = 1e-6;
    // The push goes away from 0: 2.4999999999, left over from 2.5, becomes 3 just as 2.5 does, and
    // -2.5 becomes -3.
    return qRound(value + std::copysign(kInexact, value));
}

QPoint MapToPixel(const QTransform& moved, QPoint point)
{
    const QPointF place = moved.map(QPointF(point));
    return {RoundToPixel(place.x()), RoundToPixel(place.y())};
}

// For a box, which can't lean: its centre moves, and it keeps its measures, upright or lying, whichever is nearer.
QTransform KeptUpright(const QTransform& moved, QPointF center)
{
    const double x = std::hypot(moved.m11(), moved.m12()), y = std::hypot(moved.m21(), moved.m22());
    // After a turn by 30 degrees m11 outweighs m12 and the box stays upright; after 60 degrees it
    // lies on its side, with width and height exchanged. Any scale is kept in x and y.
    const QTransform shape =
        std::abs(moved.m11()) >= std::abs(moved.m12()) ? QTransform(x, 0, 0, y, 0, 0) : QTransform(0, x, y, 0, 0, 0);
    // The move that brings the centre to where the full transform would have put it.
    const QPointF shift = moved.map(center) - shape.map(center);
    return shape * QTransform::fromTranslate(RoundToPixel(shift.x()), RoundToPixel(shift.y()));
}

} // namespace

void OffsetMoves::Apply(std::span<QPoint> offsets, const QTransform& moved)
{
    // An offset is a distance and not a place, so the shift is left out and a mere move changes
    // nothing.
    const QTransform turn(moved.m11(), moved.m12(), moved.m21(), moved.m22(), 0, 0);
    if (turn.isIdentity()) return;
    // Offsets that differ from the last result were changed by someone else in between, so they
    // become the new start.
    if (!std::ranges::equal(m_result, offsets)) {
        m_first.assign(offsets.begin(), offsets.end());
        m_all.reset();
    }
    m_all *= turn;
    // Always maps the first offsets by the sum of all turns. Eight turns by 45 degrees therefore
    // give back exactly what was there, which rounding after each step might not.
    std::ranges::transform(m_first, offsets.begin(), [this](QPoint offset) { return MapToPixel(m_all, offset); });
    m_result.assign(offsets.begin(), offsets.end());
}

void Mobj::Transform(const QTransform& moved)
{
    m_labelMoves.Apply(labelOffsets, moved);
    if (m_points.empty()) return;
    // The same scheme as for the label offsets: if the points are no longer those of the last
    // transform, the present ones and their mode become the new start.
    if (m_moves.result != m_points) m_moves = {.mode = GetMeasureMode(), .points = m_points};
    // A copy, because an upright box replaces it further down while m_moves.all must keep the true
    // turn for the next call.
    QTransform all = m_moves.all *= moved;
    // Decided from the first mode and the whole turn, so a vertical line that was turned by 30
    // degrees and back is vertical again.
    if (const MeasureMode mode = TurnedMode(m_moves.mode, all); mode != GetMeasureMode()) SetKind(mode);
    const bool isBox = m_moves.mode == MeasureMode::Rectangle2 || m_moves.mode == MeasureMode::Ellipse2;
    if (isBox && IsOblique(all) && m_points.size() == 2)
        all = KeptUpright(all, QPointF(m_moves.points[0] + m_moves.points[1]) / 2);
    std::ranges::transform(m_moves.points, m_points.begin(), [&](QPoint point) { return MapToPixel(all, point); });
    ApplyConstraints(-1, {});
    // Taken after the constraints, which may have moved points. Otherwise the next call would
    // mistake their work for a change from outside and start anew.
    m_moves.result = m_points;
    Refresh();
}

bool Mobj::SetPointFromSheet(int point, QPoint to)
{
    // Typed places may lie outside the image, unlike dragged ones; only the largest coordinate
    // limits them.
    to = {std::clamp(to.x(), -kMaxCoordinate, kMaxCoordinate), std::clamp(to.y(), -kMaxCoordinate, kMaxCoordinate)};
    const std::vector<QPoint> before = m_points;
    if (point >= 0) SetTypedPoint(point, to);
    if (m_points == before) return false;
    Refresh();
    return true;
}

void Mobj::SetTypedPoint(int point, QPoint to)
{
    if (size_t(point) >= m_points.size()) return;
    m_points[size_t(point)] = to;
    ApplyConstraints(point, {});
}

QPoint Mobj::ClampToImage(QPoint point) const
{
    const QRect& image = m_scene.image; // its far edges are places too
    // An image 100 pixels wide that starts at 0 allows x from 0 to 100. QRect::right() would stop
    // at 99.
    return {std::clamp(point.x(), image.left(), image.left() + image.width()),
            std::clamp(point.y(), image.top(), image.top() + image.height())};
}

// ---- What it covers

bool Mobj::IsInsideRect(const QRectF& rect) const
{
    return std::ranges::all_of(m_points, [&](QPoint point) { return Contains(rect, point); });
}

QRectF Mobj::Extent() const
{
    constexpr double kArrowsAndMarkers = 16; // on the screen
    // The allowance for arrows is in screen pixels and is turned into image pixels here: at a zoom
    // of 0.5 it covers 32 of them.
    const double more = look.pen.width + kArrowsAndMarkers / m_scene.zoom;
    return BoxOf(m_points).adjusted(-more, -more, more, more);
}

// ---- Values

ShapeInfo Mobj::FillShapeInfo() const
{
    return {GetShapeKind(), GetDisplayName(), m_points};
}

MeasuredValues Mobj::GetValues() const
{
    MeasuredValues values;
    if (m_points.empty()) return values;
    Measure(values);
    // The only place where the values are scaled, so each Measure must leave its results in
    // pixels.
    values.Divide(m_scene.GetPixelsPerUnit());
    return values;
}

const std::optional<IntensityStats>& Mobj::GetIntensityStats() const
{
    // The outer optional says whether it has been worked out, the inner one whether there is
    // anything to show. An object without a region is therefore asked just once until the next
    // Refresh.
    if (!m_intensity) {
        const std::optional<ObjectRegion> region = finished ? GetRegion() : std::nullopt;
        m_intensity.emplace(
            region ? MeasureIntensity(m_scene.currentFrame ? m_scene.currentFrame() : m_scene.pixels, *region)
                   : std::nullopt);
    }
    return *m_intensity;
}

void Mobj::MarkChanged()
{
    // Set before Refresh, which drops the empty statistics that may have been cached while the
    // object was still being drawn.
    finished = true;
    Refresh();
}

void Mobj::Refresh()
{
    m_revision = ++s_last;
    m_intensity.reset();
}
