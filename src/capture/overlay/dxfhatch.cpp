/*
 * Turns a hatch record into a shape to fill or to stroke. One cursor moves forward through the
 * groups: the boundary's loops are read first, then the line families of the pattern, so the order
 * of the reads is the order of the file. Each family is laid over the flattened boundary and cut
 * at its edges. The strokes are counted as work, and beyond a limit the pattern is given up for
 * the bare boundary.
 */
#include "base/failure.h"
#include "capture/overlay/dxfcurves.h"
#include "capture/overlay/dxfrecord.h"

#include <QTransform>
#include <QtMath>

namespace {

// Reads groups in their order: the codes of a hatch repeat, and mean what the ones before make them.
class GroupCursor {
public:
    // Keeps iterators into the record's groups, so the record must outlive the cursor and stay
    // unchanged.
    explicit GroupCursor(const DxfRecord& record) : m_next(record.groups.begin()), m_end(record.groups.end()) {}

    double Next(int code) // skips others
    {
        // The search starts at the current group and doesn't go back: asking for a code too early
        // or too late passes over the values between. Running out of groups throws, which also
        // ends loops whose count is larger than the data.
        m_next = std::ranges::find(m_next, m_end, code, &DxfRecord::Group::code);
        if (m_next == m_end) throw Failure("ids_erropenfile");
        return m_next++->Number();
    }
    // Looks at the very next group alone, so that a point without a bulge or weight doesn't take
    // that of a later point.
    double Optional(int code) { return m_next != m_end && m_next->code == code ? Next(code) : 0; }
    // Clamped first, since converting a double that is out of range to int is undefined.
    int Count(int code) { return int(std::clamp(Next(code), 0.0, 1e9)); }
    QPointF Point(int xCode, int yCode = 0)
    {
        const double x = Next(xCode);
        return {x, Next(yCode ? yCode : xCode + 10)};
    }

private:
    std::vector<DxfRecord::Group>::const_iterator m_next, m_end;
};

QPainterPath PolylineLoop(GroupCursor& groups)
{
    const int count = groups.Count(93);
    if (count == 0) return {};
    const QPointF first = groups.Point(10);
    QPainterPath loop(first);
    // A bulge follows its point and bends the segment that starts there. With 3 points, steps 1
    // and 2 read the next point, and step 3 returns to the first with the bulge of the last.
    for (int index = 1; index <= count; ++index) {
        const double bulge = groups.Optional(42);
        BulgeTo(loop, index < count ? groups.Point(10) : first, bulge);
    }
    return loop;
}

QPainterPath ArcEdge(GroupCursor& groups, bool elliptic)
{
    const QPointF centre = groups.Point(10);
    // A circular arc is treated as an ellipse whose main axis is the radius along x and whose
    // ratio is 1.
    const QPointF axis = elliptic ? groups.Point(11) : QPointF(groups.Next(40), 0);
    double ratio = elliptic ? groups.Next(40) : 1;
    // The ratio is captured by value here, before its sign may change below. With a ratio of 0.5,
    // a point seen at 45 degrees has the parameter atan2(1, 0.5), about 63.4 degrees.
    const auto parameter = [ratio](double degrees) { // the file has the angle at which the point is seen
        const double angle = qDegreesToRadians(degrees);
        return qRadiansToDegrees(std::atan2(std::sin(angle), ratio * std::cos(angle)));
    };
    const double from = parameter(groups.Next(50)), to = parameter(groups.Next(51));
    if (groups.Next(73) == 0) ratio = -ratio; // clockwise, and so are its angles counted
    // Takes the unit x to the main axis, and the unit y to that axis turned by 90 degrees and
    // scaled by the ratio. A negative ratio mirrors the arc, which makes it run clockwise.
    const QTransform axes(axis.x(), axis.y(), -axis.y() * ratio, axis.x() * ratio, centre.x(), centre.y());
    return axes.map(UnitArc(from, to));
}

QPainterPath SplineEdge(GroupCursor& groups)
{
    Spline spline{size_t(groups.Count(94)), {}, {}};
    const int knots = groups.Count(95), points = groups.Count(96);
    // The lists grow as groups are found, so a huge count takes no memory before Next throws.
    while (std::ssize(spline.knots) < knots)
        spline.knots.push_back(groups.Next(40));
    while (std::ssize(spline.points) < points) {
        const QPointF point = groups.Point(10);
        spline.points.push_back({point.x(), point.y(), groups.Optional(42)});
    }
    return spline.Path();
}

QPainterPath HatchEdge(GroupCursor& groups)
{
    enum { kLine = 1, kArc, kEllipse, kSpline };
    const int kind = groups.Count(72);
    // Kinds other than these three are read as a line.
    if (kind == kArc || kind == kEllipse) return ArcEdge(groups, kind == kEllipse);
    if (kind == kSpline) return SplineEdge(groups);
    QPainterPath line(groups.Point(10));
    line.lineTo(groups.Point(11));
    return line;
}

QPainterPath HatchBoundary(GroupCursor& groups)
{
    constexpr int kPolyline = 2;
    QPainterPath boundary;
    for (int loops = groups.Count(91); loops > 0; --loops) {
        const bool isPolyline = groups.Count(92) & kPolyline;
        QPainterPath loop = isPolyline ? PolylineLoop(groups) : QPainterPath();
        for (int edges = isPolyline ? 0 : groups.Count(93); edges > 0; --edges) {
            const QPainterPath edge = HatchEdge(groups);
            // The first edge is added, as connecting it to an empty path would draw a line from
            // the origin. Later ones are connected, which keeps the loop a single subpath and
            // bridges small gaps between the edges.
            loop.isEmpty() ? loop.addPath(edge) : loop.connectPath(edge);
        }
        loop.closeSubpath();
        // Qt fills a path by the odd-even rule unless told otherwise, so a loop inside another is
        // a hole. PatternFill::Add pairs its crossings to the same effect.
        boundary.addPath(loop);
    }
    return boundary;
}

// Parallel lines of a pattern. In its own axes they are level, and the first passes through the origin.
struct LineFamily {
    explicit LineFamily(GroupCursor& groups);
    QTransform axes;
    QPointF step;               // from one line to the next
    std::vector<double> dashes; // gaps are negative
    double period = 0;
};

LineFamily::LineFamily(GroupCursor& groups)
{
    const double angle = groups.Next(53);
    const QPointF base = groups.Point(43, 44);
    axes = QTransform::fromTranslate(base.x(), base.y()).rotate(angle);
    step = QTransform().rotate(-angle).map(groups.Point(45, 46));
    // Turning the whole step round gives the same set of lines, and lets Add count them upwards.
    if (step.y() < 0) step = -step;
    // Dashes of 0.5 and -0.25 make a period of 0.75. Without dashes it stays 0, which means an
    // unbroken line.
    for (int count = groups.Count(79); count > 0; --count)
        period += std::abs(dashes.emplace_back(groups.Next(49)));
}

// Draws the families inside a boundary, as long as that is not too much work.
class PatternFill {
public:
    explicit PatternFill(const QPainterPath& boundary);
    void Add(const LineFamily& family);
    // Written as a negation so that NaN counts as too dense too: a step of no height can make the
    // number of lines infinite or NaN.
    bool IsTooDense() const { return !(m_work <= kMaxWork); }
    const QPainterPath& Lines() const { return m_lines; }

private:
    static constexpr double kMaxWork = 200'000; // in strokes
    void AddStretch(const LineFamily& family, QPointF origin, double from, double to);

    QList<QPolygonF> m_loops;
    QPainterPath m_lines;
    double m_work = 0;
};

PatternFill::PatternFill(const QPainterPath& boundary)
{
    constexpr double kFlattenedSize = 2000; // Qt flattens curves to about a unit
    const QRectF bounds = boundary.boundingRect();
    // The longer side is enlarged or shrunk to 2000 units for the flattening and then scaled back,
    // so a tiny boundary stays as smooth as a huge one. Bounds without a size give no normal zoom,
    // and no loops.
    const double zoom = kFlattenedSize / std::max(bounds.width(), bounds.height());
    if (!std::isnormal(zoom)) return;
    for (const QPolygonF& loop : boundary.toSubpathPolygons(QTransform::fromScale(zoom, zoom)))
        m_loops << QTransform::fromScale(1 / zoom, 1 / zoom).map(loop);
}

void PatternFill::Add(const LineFamily& family)
{
    constexpr double kEdgesPerStroke = 100; // that are tested in the time of one
    std::vector<QLineF> edges;
    QRectF bounds;
    for (const QPolygonF& loop : m_loops) {
        // In the family's own axes its lines are level, so cutting them takes no more than
        // comparing y.
        const QPolygonF level = family.axes.inverted().map(loop);
        bounds |= level.boundingRect();
        for (qsizetype index = 1; index < level.size(); ++index)
            edges.emplace_back(level[index - 1], level[index]);
    }
    const double first = std::ceil(bounds.top() / family.step.y()), count = bounds.height() / family.step.y();
    // Charged before the loop, so a family that is far too dense isn't begun. 100 lines over 500
    // edges cost 100 * (1 + 5) = 600.
    m_work += (count + 1) * (1 + double(edges.size()) / kEdgesPerStroke);
    for (int line = 0; line <= count && !IsTooDense(); ++line) {
        // The step may also have a part along the line, which shifts the dashes from one line to
        // the next.
        const QPointF origin = family.step * (first + line);
        std::vector<double> crossings;
        // Counting one end as inside and the other as outside makes a line through a corner meet
        // an even number of edges in a closed loop. Level edges fail the test, so dy isn't 0
        // below.
        for (const QLineF& edge : edges)
            if ((edge.y1() <= origin.y()) != (edge.y2() <= origin.y()))
                crossings.push_back(edge.pointAt((origin.y() - edge.y1()) / edge.dy()).x() - origin.x());
        // A NaN would break the order that the sort relies on.
        std::erase_if(crossings, [](double x) { return !std::isfinite(x); });
        std::ranges::sort(crossings);
        for (size_t index = 1; index < crossings.size(); index += 2)
            AddStretch(family, origin, crossings[index - 1], crossings[index]);
    }
}

// from and to count from the line's origin, where its dashes begin.
void PatternFill::AddStretch(const LineFamily& family, QPointF origin, double from, double to)
{
    // A dash of 0 is a dot; it gets this much length so that there is something to stroke.
    constexpr double kDot = 0.02; // of the period
    const auto stroke = [&](double start, double end) {
        if (end <= from || start >= to) return;
        m_lines.moveTo(family.axes.map(origin + QPointF(std::max(start, from), 0)));
        m_lines.lineTo(family.axes.map(origin + QPointF(std::min(end, to), 0)));
    };
    ++m_work;
    if (!std::isnormal(family.period)) return stroke(from, to);
    // Starts at a whole period at or before from, so that the dashes keep step across separate
    // stretches: from 7 with a period of 3 starts at 6. The work limit also ends the loop if the
    // dashes are too small to move x.
    for (double x = std::floor(from / family.period) * family.period; x < to && !IsTooDense();)
        for (const double dash : family.dashes) {
            if (dash >= 0) stroke(x, x + std::max(dash, kDot * family.period));
            x += std::abs(dash);
            ++m_work;
        }
}

} // namespace

// Of a pattern that isn't in the file, or that would be a blur, only the boundary is drawn.
DxfShape HatchShape(const DxfRecord& hatch)
{
    GroupCursor groups(hatch);
    // Must come before the families are read, as it leaves the cursor behind the last loop.
    const QPainterPath boundary = HatchBoundary(groups);
    if (hatch.Number(70) != 0) return {boundary, true};
    if (hatch.Number(78) < 1) return {boundary};
    PatternFill fill(boundary);
    for (int families = groups.Count(78); families > 0 && !fill.IsTooDense(); --families)
        fill.Add(LineFamily(groups));
    // Lines already drawn are dropped when the limit was passed.
    return {fill.IsTooDense() ? boundary : fill.Lines()};
}
