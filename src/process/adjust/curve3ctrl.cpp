/*
 * Holds the tone curves of the curves dialog and the square editor that changes them with the
 * mouse. A press, a drag or a release is turned into levels from 0 to 255 and then edits either
 * the sorted points or, in freehand mode, the table of the current channel. The editor writes
 * straight into the CurveSettings it was given, so its owner sees changes at once, and Edited
 * tells the owner when to act on them. The tables that belong to the points are not touched by the
 * mouse: ComputeCurveTables must run before Tables is read in that mode.
 */
#include "process/adjust/curve3ctrl.h"

#include <QMouseEvent>
#include <QPainter>

namespace {

constexpr int kMargin = 2;
constexpr int kReach = 4;         // from how many levels away a point is hit
constexpr int kMergeDistance = 8; // a point that is dragged so near to another one goes

const std::vector<QPoint> kDiagonal{{0, 0}, {255, 255}};

} // namespace

CurveSettings::CurveSettings()
{
    points.fill(kDiagonal);
    curveTables.fill(IdentityCurve());
    handTables = curveTables;
}

// Resets the four channels together, not just the current one. The points of the other mode
// survive a reset in freehand mode, and the next ComputeCurveTables in points mode builds
// curveTables from them again.
void CurveSettings::Reset()
{
    curveTables.fill(IdentityCurve());
    if (mode == Mode::Points)
        points.fill(kDiagonal);
    else
        handTables = curveTables;
}

// Stops at the first curve that fails, so channels before it are already up to date while those
// after it keep their older tables.
bool CurveSettings::ComputeCurveTables()
{
    if (mode == Mode::FreeHand) return true;
    for (size_t i = 0; i < points.size(); ++i) {
        const auto table = CurveTableFromPoints(points[i]);
        if (!table) return false;
        curveTables[i] = *table;
    }
    return true;
}

CCurve3Ctrl::CCurve3Ctrl(CurveSettings& settings) : m_settings(settings)
{
    setFixedSize(256 + 2 * kMargin, 256 + 2 * kMargin);
    setCursor(Qt::CrossCursor);
}

QMargins CCurve3Ctrl::PlotMargins() const
{
    // The widget is 260 pixels wide; less 2 on the left and 3 on the right, that leaves 255 pixels
    // for 255 steps, one pixel a level.
    return {kMargin, kMargin, kMargin + 1, kMargin + 1}; // 256 levels are 255 steps
}

// ---- Drawing

void CCurve3Ctrl::DrawGrid(QPainter& painter) const
{
    painter.setPen(GridColor());
    for (int eighth = 1; eighth < 8; ++eighth) {
        const int at = width() * eighth / 8;
        painter.drawLine(at, 0, at, height());
        painter.drawLine(0, at, width(), at);
    }
}

void CCurve3Ctrl::DrawGraph(QPainter& painter)
{
    if (m_settings.grid) DrawGrid(painter);
    painter.setPen(TextColor());
    painter.drawRect(rect().adjusted(0, 0, -1, -1));

    const QColor color = CurveColor(PlotChannel(m_settings.channel));
    // Traced afresh from the points rather than read from curveTables, so the curve follows a drag
    // before Edited is sent. If it can't be traced, the points are still drawn without it.
    const auto table =
        IsFreeHand() ? m_settings.handTables[size_t(m_settings.channel)] : CurveTableFromPoints(Points());
    if (table)
        DrawCurve(
            painter, 256, [&](int level) { return (*table)[size_t(level)]; }, color);
    if (IsFreeHand()) return;
    for (const QPoint point : Points())
        painter.fillRect(X(point.x()) - 2, Y(point.y()) - 2, 5, 5, color);
}

// ---- The mouse

QPoint CCurve3Ctrl::LevelsAt(const QMouseEvent& event) const
{
    // A drag can leave the widget, and these levels are used as table indexes, so they are held to
    // 0 to 255.
    return {std::clamp(qRound(ValueAtX(event.pos().x())), 0, 255),
            std::clamp(qRound(ValueAtY(event.pos().y())), 0, 255)};
}

std::optional<size_t> CCurve3Ctrl::PointInColumn(int input)
{
    const auto found =
        std::ranges::find_if(Points(), [=](QPoint point) { return std::abs(point.x() - input) <= kReach; });
    if (found == Points().end()) return std::nullopt;
    return size_t(found - Points().begin());
}

void CCurve3Ctrl::mousePressEvent(QMouseEvent* event)
{
    if (event->button() != Qt::LeftButton) return;
    m_last = LevelsAt(*event);
    if (!IsFreeHand()) PressAt(m_last);
    update();
}

// A column has one point at most: a press above or below it does nothing.
void CCurve3Ctrl::PressAt(QPoint levels)
{
    std::vector<QPoint>& points = Points();
    if (const auto index = PointInColumn(levels.x())) {
        if (std::abs(points[*index].y() - levels.y()) <= kReach) m_selected = index;
        return;
    }
    m_changed = true;
    // Keeps the points sorted by input. Between two points a new one is inserted and selected, so
    // the same press can drag it on. Outside them the end point moves instead: with the first
    // point at 20, a press at 5 takes it to 5.
    const auto next = std::ranges::upper_bound(points, levels.x(), {}, &QPoint::x);
    if (next == points.begin()) {
        points.front() = levels;
    } else if (next == points.end()) {
        points.back() = levels;
    } else {
        m_selected = size_t(next - points.begin());
        points.insert(next, levels);
    }
}

void CCurve3Ctrl::mouseMoveEvent(QMouseEvent* event)
{
    if (!(event->buttons() & Qt::LeftButton)) return;
    if (IsFreeHand())
        DrawByHand(LevelsAt(*event));
    else if (m_selected)
        DragPoint(LevelsAt(*event));
    update();
}

void CCurve3Ctrl::DragPoint(QPoint levels)
{
    std::vector<QPoint>& points = Points();
    const size_t index = *m_selected;
    // With the previous point at 100, a drag to 109 is kept and one to 108 removes the point. A
    // jump past a neighbor gives a negative distance and counts as well, so the order by input
    // can't break.
    const bool meetsPrevious = index > 0 && levels.x() - points[index - 1].x() <= kMergeDistance;
    const bool meetsNext = index + 1 < points.size() && points[index + 1].x() - levels.x() <= kMergeDistance;
    if (meetsPrevious || meetsNext) return RemovePoint(index);
    points[index] = levels;
    m_changed = true;
}

void CCurve3Ctrl::DrawByHand(QPoint levels)
{
    CurveTable& table = m_settings.handTables[size_t(m_settings.channel)];
    // Fills the columns between two mouse positions, as a fast move skips some. From (10, 100) to
    // (14, 120), columns 10 to 13 get 100, 105, 110 and 115. Without a sideways move the loop is
    // empty, which also avoids a division by zero.
    const QPoint from = std::exchange(m_last, levels), way = levels - from;
    if (way.x() == 0) table[size_t(levels.x())] = levels.y();
    for (int x = std::min(from.x(), levels.x()); x < std::max(from.x(), levels.x()); ++x)
        table[size_t(x)] = from.y() + way.y() * (x - from.x()) / way.x();
    m_changed = true;
}

void CCurve3Ctrl::RemovePoint(size_t index)
{
    // A curve needs at least two points, so the last two stay.
    if (Points().size() < 3) return;
    Points().erase(Points().begin() + ptrdiff_t(index));
    m_selected.reset();
    update();
    emit Edited();
}

void CCurve3Ctrl::mouseReleaseEvent(QMouseEvent* event)
{
    if (event->button() == Qt::LeftButton) {
        m_selected.reset();
        // A click that changed nothing sends no signal, and the flag is cleared for the next
        // press.
        if (std::exchange(m_changed, false)) emit Edited();
    } else if (event->button() == Qt::RightButton && !IsFreeHand()) {
        const QPoint levels = LevelsAt(*event);
        const auto index = PointInColumn(levels.x());
        if (index && std::abs(Points()[*index].y() - levels.y()) <= kReach) RemovePoint(*index);
    }
}
