#include "measure/objects/line2.h"

#include "measure/objects/record.h"
#include "measure/objects/shapepainter.h"

using M = MeasureMode;

namespace {

constexpr size_t kRecordPoints = 8; // there is always room for as many

enum LineOption : uint32_t { kCumulative = 1 };

QLineF ParallelThrough(const QLineF& line, QPointF point)
{
    return line.translated(point - line.center());
}

QPointF FootOn(const QLineF& line, QPointF point)
{
    return FootOfPerpendicular(line.p1(), line.p2(), point);
}

bool IsFlat(const QLineF& line)
{
    return std::abs(line.dx()) > std::abs(line.dy());
}

// Truncates as existing files expect it, but a value that misses a whole number only by rounding errors counts as
// whole.
QPoint TruncateToPixel(QPointF place)
{
    const auto cut = [](double value) {
        constexpr double kInexact = 1e-6;
        const double nearest = std::round(value);
        return int(std::abs(value - nearest) < kInexact ? nearest : value);
    };
    return {cut(place.x()), cut(place.y())};
}

// Where the line through a point has the typed x, or y. Nothing for a line that runs along the other axis, or that gets
// there only beyond any image.
std::optional<QPoint> PointOnLine(QPoint through, QPointF direction, QPoint typed, bool isX)
{
    const double step = isX ? direction.x() : direction.y();
    if (step == 0) return std::nullopt;
    const QPointF point = through + direction * ((isX ? typed.x() - through.x() : typed.y() - through.y()) / step);
    if (std::max(std::abs(point.x()), std::abs(point.y())) > Mobj::kMaxCoordinate) return std::nullopt;
    return point.toPoint();
}

} // namespace

const Line2::Shape& Line2::GetShape() const
{
    static constexpr Shape kShapes[] = {
        {M::Parallel2, Others::Parallel},
        {M::Parallel4, Others::Parallel},
        {M::Parallel3, Others::Parallel, true},
        {M::ParallelAny, Others::Parallel, true},
        {M::Vertical4, Others::Perpendicular},
        {M::Vertical3, Others::Perpendicular, true},
        {M::VerticalAny, Others::Perpendicular, true},
        {M::ProfileDegree, Others::Free},
        {M::FlatnessRatio, Others::Free},
    };
    return *std::ranges::find(kShapes, GetMeasureMode(), &Shape::mode);
}

Line2::Line2(const ObjectScene& scene, MeasureMode mode) : Mobj(scene, mode)
{
    if (GetShape().others == Others::Free) TakeAuxiliaryLines(LookType::Parallel); // shows none, but records have them
}

void Line2::TakeAuxiliaryLines(LookType type)
{
    const ObjectLook& from = Scene().settings.defaults.Of(type);
    look.auxiliaryLines = from.auxiliaryLines;
    look.auxiliaryPen = from.auxiliaryPen;
}

// ---- While it is drawn

Mobj::DrawingEnd Line2::RemoveLastPoint()
{
    if (!HasVariableCount()) return DrawingEnd::GoesOn; // it ends by itself
    if (m_points.size() <= 3) return DrawingEnd::TooFew;
    m_points.pop_back();
    Refresh();
    return DrawingEnd::Finished;
}

bool Line2::IsComplete() const
{
    return int(m_points.size()) >= (HasVariableCount() ? 3 : Kind().points);
}

// ---- Changes

std::vector<ObjectHandle> Line2::GetHandles() const
{
    std::vector<ObjectHandle> handles = Mobj::GetHandles();
    if (HasFoot()) handles.push_back({m_foot});
    return handles;
}

bool Line2::DragHandle(int handle, QPoint to, Qt::KeyboardModifiers keys)
{
    if (size_t(handle) == m_points.size() && HasFoot()) return SlideFoot(ClampToImage(to));
    if (HasVariableCount() && (handle == 0 || handle == 1)) {
        const QPoint other = m_points[size_t(1 - handle)];
        if (keys & Qt::ControlModifier)
            to.setY(other.y());
        else if (keys & Qt::ShiftModifier)
            to.setX(other.x());
    }
    return Mobj::DragHandle(handle, to, keys);
}

// The perpendicular keeps its length. At the edge of the image it stops.
bool Line2::SlideFoot(QPoint to)
{
    const QPoint step = FootOn(Line(0), to).toPoint() - m_foot, point = m_points[2] + step;
    if (step.isNull() || point != ClampToImage(point)) return false;
    m_foot += step;
    m_points[2] = point;
    Refresh();
    return true;
}

// The typed coordinate is kept and the line keeps its direction: the other coordinate follows, or else the other end.
void Line2::SetTypedPoint(int point, QPoint to)
{
    if (HasFoot() && point == 3) return SetTypedFoot(to);
    if (size_t(point) >= m_points.size() || !IsComplete()) return;
    if (GetShape().ofPoints || GetShape().others == Others::Free) return Mobj::SetTypedPoint(point, to);

    QPoint &edited = m_points[size_t(point)], &partner = m_points[size_t(point ^ 1)];
    if (to == edited) return;
    const QPointF direction = Related(point, m_direction);
    const bool isX = to.x() != edited.x();
    if ((isX ? direction.x() : direction.y()) == 0) {
        partner += to - edited;
        edited = to;
    } else if (const auto onLine = PointOnLine(partner, direction, to, isX)) {
        edited = *onLine;
    }
}

// The perpendicular slides along the first line.
void Line2::SetTypedFoot(QPoint to)
{
    const auto foot = PointOnLine(m_points[0], m_points[1] - m_points[0], to, to.x() != m_foot.x());
    if (!foot || to == m_foot) return;
    m_points[2] += *foot - m_foot;
    m_foot = *foot;
}

// The dimension line moves along its side and stays on the image.
bool Line2::MovePart(int part, QPoint offset)
{
    if (part != kDimensionLine) return Mobj::MovePart(part, offset);
    QPoint& moved = labelOffsets[kAuxiliaryOffset];
    const QPoint before = moved;
    moved += IsFlat(Side(0)) ? QPoint(offset.x(), 0) : QPoint(0, offset.y());
    if (!Contains(QRectF(Scene().image), DimensionStart())) moved = before;
    return moved != before;
}

void Line2::Transform(const QTransform& moved)
{
    const QPoint foot = moved.map(m_foot); // not found anew: its perpendicular keeps its length
    Mobj::Transform(moved);
    if (qFuzzyCompare(std::abs(moved.determinant()), 1)) m_foot = foot; // a resize would enlarge its rounding
    m_direction = moved.map(m_direction) - moved.map(QPointF());
}

int Line2::PartOf(int point) const
{
    return GetShape().ofPoints ? point > 1 : point / 2;
}

bool Line2::IsInPart(int point, int part) const
{
    return part < kCenterLines ? PartOf(point) == part : point / 4 == part - kCenterLines;
}

// Turns a direction of the first line into that of a point's own line, and back.
QPointF Line2::Related(int point, QPointF direction) const
{
    return point > 1 && GetShape().others == Others::Perpendicular ? QPointF(-direction.y(), direction.x()) : direction;
}

QPoint Line2::ProjectToParallel(int point, QPointF to) const
{
    const QPointF partner = m_points[size_t(point ^ 1)], along = Related(point, m_direction);
    const QLineF line = LineAcrossRect(QRectF(Scene().image), partner, {along.y(), -along.x()});
    const QPointF way = line.p2() - line.p1(), foot = FootOfPerpendicular(partner, partner + along, to);
    const double length = QPointF::dotProduct(way, way);
    if (length == 0) return foot.toPoint(); // it lies outside already
    return line.pointAt(std::clamp(QPointF::dotProduct(foot - line.p1(), way) / length, 0.0, 1.0)).toPoint();
}

// A point slides on its line, so that the line keeps its direction. While the first line is drawn there is none to
// keep, and with Ctrl all lines turn together.
void Line2::ApplyConstraints(int moved, Qt::KeyboardModifiers keys)
{
    if (HasFoot()) m_foot = TruncateToPixel(FootOn(Line(0), m_points[2]));
    const auto [mode, others, ofPoints] = GetShape();
    const size_t point = size_t(moved), partner = point ^ 1;
    if (moved < 0 || partner >= m_points.size() || others == Others::Free || ofPoints) return;

    const bool turns = finished && (keys & Qt::ControlModifier) && m_dragStart.size() == m_points.size() &&
                       m_dragStart[point] != m_dragStart[partner];
    if (!turns && !m_direction.isNull() && m_points.size() > 2) {
        m_points[point] = ProjectToParallel(moved, m_points[point]);
    } else if (m_points[point] != m_points[partner]) {
        m_direction = Related(moved, m_points[point] - m_points[partner]);
        if (turns) RotateOtherLines(moved);
    }
}

// By the same angle, each around the end that corresponds to the one that stays.
void Line2::RotateOtherLines(int moved)
{
    const auto lineTo = [](const std::vector<QPoint>& points, int end) {
        return QLineF(points[size_t(end ^ 1)], points[size_t(end)]);
    };
    const double angle = lineTo(m_dragStart, moved).angleTo(lineTo(m_points, moved));
    for (int i = moved % 2; i < int(m_points.size()); i += 2) {
        if (i == moved) continue;
        QLineF line = lineTo(m_dragStart, i);
        line.setAngle(line.angle() + angle);
        m_points[size_t(i)] = ProjectToParallel(i, line.p2());
    }
}

// ---- Lines

// Runs in the middle between two lines, whichever way each of them was drawn.
QLineF Line2::CenterLine(size_t pair) const
{
    const QLineF a = Line(2 * pair);
    QLineF b = Line(2 * pair + 1);
    if (QPointF::dotProduct(a.p2() - a.p1(), b.p2() - b.p1()) < 0) b = {b.p2(), b.p1()};
    return {(a.p1() + b.p1()) / 2, (a.p2() + b.p2()) / 2};
}

QLineF Line2::Side(size_t side) const
{
    return GetMeasureMode() == M::Parallel4 ? CenterLine(side) : Line(side);
}

std::vector<QLineF> Line2::Lines() const
{
    std::vector<QLineF> lines{Line(0)};
    const auto [mode, others, ofPoints] = GetShape();
    if (!ofPoints)
        for (size_t i = 1; 2 * i + 1 < m_points.size(); ++i)
            lines.push_back(Line(i));
    else if (others == Others::Parallel)
        for (size_t i = 2; i < m_points.size(); ++i)
            lines.push_back(ParallelThrough(lines[0], m_points[i]));
    return lines;
}

std::vector<QLineF> Line2::CenterLines() const
{
    std::vector<QLineF> lines;
    if (GetMeasureMode() == M::Parallel4 && look.auxiliaryLines)
        for (size_t pair = 0; 4 * pair + 3 < m_points.size(); ++pair)
            lines.push_back(CenterLine(pair));
    return lines;
}

std::vector<Line2::Distance> Line2::Distances() const
{
    if (GetShape().ofPoints) {
        std::vector<Distance> distances;
        QLineF line = Line(0);
        for (size_t i = 2; i < m_points.size(); ++i) {
            const QPointF point = m_points[i];
            distances.push_back({{point, HasFoot() ? QPointF(m_foot) : FootOn(line, point)}, line});
            if (GetMeasureMode() == M::ParallelAny && !look.cumulative) line = ParallelThrough(line, point);
        }
        return distances;
    }
    if (!IsBetweenLines() || !IsComplete()) return {};
    const QLineF second = Side(1);
    if (Side(0).isNull() || second.isNull()) return {};
    const QPointF from = DimensionStart();
    return {{{from, FootOn(second, from)}, second}};
}

// In the middle of the first side, or where the user has moved it.
QPointF Line2::DimensionStart() const
{
    const QLineF side = Side(0);
    const QPoint moved = labelOffsets[kAuxiliaryOffset];
    return side.pointAt(0.5 + (IsFlat(side) ? moved.x() / side.dx() : moved.y() / side.dy()));
}

// ---- Drawing

std::vector<Line2::Stroke> Line2::Strokes() const
{
    const bool isLoneParallel = GetMeasureMode() == M::Parallel3; // its distance is drawn like itself
    std::vector<Stroke> strokes;
    const auto add = [&](const QLineF& line, Pen pen) {
        if (pen != Pen::Auxiliary || look.auxiliaryLines) strokes.push_back({line, pen});
    };
    // Where a place lies beyond the end of a line, the line is continued to it.
    const auto extend = [&](const QLineF& line, QPointF to) {
        if (IsBetween(to, line.p1(), line.p2())) return;
        const bool isFirst = PointDistance(to, line.p1()) <= PointDistance(to, line.p2());
        add({isFirst ? line.p1() : line.p2(), to}, isLoneParallel ? Pen::Dotted : Pen::Auxiliary);
    };

    for (const QLineF& line : Lines())
        add(line, Pen::Main);
    for (const QLineF& line : CenterLines())
        add(line, Pen::Auxiliary);
    for (const auto& [way, line] : Distances()) {
        add(way, isLoneParallel || GetShape().others == Others::Perpendicular ? Pen::Main : Pen::Auxiliary);
        extend(line, way.p2());
        if (IsBetweenLines()) extend(Side(0), way.p1());
    }
    if (HasFoot()) add(ParallelThrough(Line(0), m_points[2]), Pen::Auxiliary);
    if (GetMeasureMode() == M::Vertical4 && IsComplete()) {
        const QPointF crossing = FootOn(Line(0), m_points[2]);
        extend(Line(0), crossing);
        extend(Line(1), crossing);
    }
    return strokes;
}

void Line2::Draw(ShapePainter& painter) const
{
    for (const auto& [line, pen] : Strokes()) {
        painter.SetPen(pen == Pen::Auxiliary ? look.auxiliaryPen : look.pen);
        if (pen == Pen::Dotted) painter.SetDotted();
        painter.DrawLine(line.p1(), line.p2());
    }
}

QRectF Line2::Extent() const
{
    const double more = std::max(look.pen.width, look.auxiliaryPen.width) + 1 / Scene().zoom;
    QRectF extent = Mobj::Extent();
    for (const Stroke& stroke : Strokes())
        extent |= QRectF(stroke.line.p1(), stroke.line.p2()).normalized().adjusted(-more, -more, more, more);
    return extent;
}

// ---- What is hit

bool Line2::IsOn(const QLineF& line, QPointF at) const
{
    return HitTestSegment(line.p1(), line.p2(), at, Margins());
}

bool Line2::HitTest(QPointF at) const
{
    const auto isHit = [&](const Stroke& stroke) { return stroke.pen == Pen::Main && IsOn(stroke.line, at); };
    return std::ranges::any_of(Strokes(), isHit) || HitTestPart(at) >= kCenterLines;
}

int Line2::HitTestPart(QPointF at) const
{
    const std::vector<QLineF> lines = GetShape().ofPoints ? std::vector{Line(0)} : Lines(), centers = CenterLines();
    for (size_t i = 0; i < lines.size(); ++i)
        if (IsOn(lines[i], at)) return int(i);
    for (size_t i = 0; i < centers.size(); ++i)
        if (IsOn(centers[i], at)) return kCenterLines + int(i);
    if (IsBetweenLines() && look.auxiliaryLines)
        for (const auto& [way, line] : Distances())
            if (IsOn(way, at)) return kDimensionLine;
    return -1;
}

// ---- Records

void Line2::Save(ByteWriter& record, QPoint origin) const
{
    std::vector<QPoint> points = HasVariableCount() ? std::vector<QPoint>() : m_points;
    if (HasFoot()) points.push_back(m_foot);
    record.Write(int32_t(Kind().subtype));
    record.Write(int32_t(points.size()));
    points.resize(kRecordPoints);
    for (QPoint point : points)
        WritePoint(record, point, origin);
    record.Write(int32_t(look.auxiliaryLines));
    WritePen(record, look.auxiliaryPen);
    WritePoint(record, labelOffsets[kAuxiliaryOffset]);
    if (HasVariableCount()) {
        record.Write(int32_t(m_points.size()));
        for (QPoint point : m_points)
            WritePoint(record, point, origin);
    }
    record.Write(uint32_t(look.cumulative * kCumulative));
}

void Line2::Load(ByteReader& record, int version, size_t)
{
    SetKind(ObjectClass::Line2, record.Read<int32_t>());
    auto count = record.Read<uint32_t>();
    m_points = ReadPoints(record, version < 2 ? kRecordPoints / 2 : kRecordPoints);
    m_points.resize(kRecordPoints);
    if (version < 2) {
        TakeAuxiliaryLines(LookType::Parallel);
    } else {
        look.auxiliaryLines = record.Read<int32_t>() != 0;
        look.auxiliaryPen = ReadPen(record);
    }
    if (version >= 4) labelOffsets[kAuxiliaryOffset] = ReadPoint(record);
    if (HasVariableCount()) {
        count = version >= 4 ? record.Read<uint32_t>() : 0;
        m_points = ReadPoints(record, count);
    }
    look.cumulative = version >= 18 && (record.Read<uint32_t>() & kCumulative);

    const bool endsWithFoot = GetMeasureMode() == M::Vertical3;
    if (HasVariableCount() ? count < 3 : count != uint32_t(Kind().points + endsWithFoot)) FailBlobRead();
    if (endsWithFoot) m_foot = m_points[3];
    m_points.resize(count - endsWithFoot);
    TakeDirection();
}

// From the longest line, which has it most exactly.
void Line2::TakeDirection()
{
    double longest = 0;
    for (size_t i = 1; i < m_points.size() && !GetShape().ofPoints; i += 2) {
        const QPointF direction = m_points[i] - m_points[i - 1];
        const double length = PointDistance({}, direction);
        if (length > longest) m_direction = Related(int(i), direction);
        longest = std::max(longest, length);
    }
}
