/*
 * Counts the level histograms of an image and draws them as a plot with movable markers.
 * CLevelPlot draws the axes and curves and converts between pixels and levels; CRangeCtrl adds a
 * low and a high marker, and CThresholdCtrl a single one. A press notes what was hit, and the
 * moves that follow turn the mouse position into levels. The two differ in who moves the marker:
 * the range control changes its own range and then reports it, while the threshold control only
 * reports a level and waits for SetThreshold.
 */
#include "process/adjust/levelctrls.h"

#include "image/dib.h"

#include <QMouseEvent>
#include <QPainter>

using namespace Qt::StringLiterals;

// Gives one histogram for a gray image and four for a color one, luminance first, then red, green
// and blue. CLevelPlot picks its curve colors by this order.
LevelHistograms CountLevelHistograms(const PackedDib& image)
{
    const auto count = [&](HistogramChannel channel) {
        return CountedAsEightBits(DibChannelHistogram(image, channel));
    };
    LevelHistograms histograms{count(HistogramChannel::Luminance)};
    if (DibIsColor(image))
        for (const auto channel : {HistogramChannel::Red, HistogramChannel::Green, HistogramChannel::Blue})
            histograms.push_back(count(channel));
    return histograms;
}

namespace {

// Five to eight; every second has its number.
std::vector<PlotTick> LevelTicks(int topLevel)
{
    constexpr int kSteps[] = {50, 100, 200, 500, 1000, 2000, 5000, 10000};
    // Takes the first step that is large enough. A top level of 255 gives 50, as 9 * 50 = 450 is
    // above it, with ticks from 0 to 250 and numbers at 0, 100 and 200. The top level must stay
    // below 90000, or no step is found and the end iterator is read.
    const int step = *std::ranges::find_if(kSteps, [=](int candidate) { return 9 * candidate > topLevel; });
    std::vector<PlotTick> ticks;
    for (int level = 0; level <= topLevel; level += step)
        ticks.push_back({double(level), level % (2 * step) == 0 ? QString::number(level) : QString()});
    return ticks;
}

} // namespace

CLevelPlot::CLevelPlot(LevelHistograms histograms) : m_histograms(std::move(histograms))
{
    SetLabelPoints(8);
    // One maximum over the histograms, so that the curves share a vertical scale and can be
    // compared.
    for (const LevelCounts& counts : m_histograms)
        m_largest = std::max(m_largest, std::ranges::max(counts));
}

void CLevelPlot::DrawGraph(QPainter& painter)
{
    painter.setPen(GridColor());
    painter.drawRect(rect().adjusted(0, 0, -1, -1));
    DrawAxes(painter);
    const double top = View().top;
    DrawYTicks(painter,
               {{top, QString::number(m_largest)},
                {top * 0.75},
                {top / 2, QString::number(m_largest / 2)},
                {top / 4},
                {0, u"0"_s}},
               {.length = 6});
    DrawXTicks(painter, LevelTicks(TopLevel()), {.length = 6});
    for (int channel = 0; const LevelCounts& counts : m_histograms) {
        // A lone histogram is drawn in the red curve color; several take their channel from their
        // position.
        const QColor color = CurveColor(m_histograms.size() == 1 ? PlotChannel::Red : PlotChannel(channel++));
        DrawCurve(
            painter, TopLevel() + 1, [&](int level) { return double(counts[size_t(level)]); }, color);
    }
}

void CLevelPlot::DrawLevel(QPainter& painter, int level) const
{
    constexpr int kOverhang = 16;
    // Two lines side by side in different colors, set around the column of the level rather than
    // on it.
    DrawMarker(painter, X(level) - 2, CurveColor(PlotChannel::Green), kOverhang);
    DrawMarker(painter, X(level) + 1, CurveColor(PlotChannel::Blue), kOverhang);
}

bool CLevelPlot::HitsLevel(QPoint point, int level) const
{
    return HitsMarker(point, X(level), 4);
}

int CLevelPlot::LevelAt(int x) const
{
    // Positions outside the plot give the nearest end, so the result can be used as a level
    // without another check.
    return std::clamp(int(ValueAtX(x)), 0, TopLevel());
}

// ---- Range

void CRangeCtrl::SetRange(int a, int b)
{
    // The ends may come in either order, which lets a marker be dragged past the other one.
    const LevelRange range{std::min(a, b), std::max(a, b)};
    // The new range is stored and compared with the old one in one step; an equal range causes no
    // repaint and no signal.
    if (std::exchange(m_range, range) == range) return;
    update();
    emit Changed();
}

void CRangeCtrl::DrawGraph(QPainter& painter)
{
    CLevelPlot::DrawGraph(painter);
    DrawLevel(painter, m_range.low);
    DrawLevel(painter, HighMarker());
}

CRangeCtrl::Part CRangeCtrl::PartAt(QPoint point) const
{
    // The low marker is tested first and wins where the two overlap.
    if (HitsLevel(point, m_range.low)) return Part::Low;
    if (HitsLevel(point, HighMarker())) return Part::High;
    return point.x() > X(m_range.low) && point.x() < X(m_range.high) ? Part::Both : Part::None;
}

void CRangeCtrl::mousePressEvent(QMouseEvent* event)
{
    if (event->button() != Qt::LeftButton) return;
    m_drag = PartAt(event->pos());
    // The range and position at the press are kept, and moves are measured from them. Rounding
    // errors therefore don't add up, and a range pushed against an end returns with the mouse.
    m_pressedRange = m_range;
    m_pressedX = event->pos().x();
}

void CRangeCtrl::mouseMoveEvent(QMouseEvent* event)
{
    const int x = event->pos().x();
    const auto [low, high] = m_pressedRange;
    if (m_drag == Part::None) {
        const Part part = PartAt(event->pos());
        return setCursor(part == Part::None   ? Qt::ArrowCursor
                         : part == Part::Both ? Qt::SizeAllCursor
                                              : Qt::SizeHorCursor);
    }
    if (m_drag == Part::Both) {
        // The offset is limited so that the range keeps its width at the ends: 50 to 200 with a
        // top level of 255 can move by -50 to 55, so a drag by 80 gives 105 to 255.
        const int offset = std::clamp(int(ValueAtX(x) - ValueAtX(m_pressedX)), -low, TopLevel() - high);
        SetRange(low + offset, high + offset);
    } else {
        // The end that is not dragged stays fixed. With 50 to 200, dragging the low marker to 220
        // gives 200 to 220.
        SetRange(LevelAt(x), m_drag == Part::Low ? high : low); // past the other marker, it takes that one's role
    }
    // Sent for a move even if the range stayed the same, unlike Changed.
    emit Dragged();
}

// ---- Threshold

void CThresholdCtrl::SetThreshold(int level)
{
    // Sends no signal, so a handler of Dragged can call it without starting a loop.
    m_threshold = level;
    update();
}

void CThresholdCtrl::DrawGraph(QPainter& painter)
{
    CLevelPlot::DrawGraph(painter);
    DrawLevel(painter, m_threshold);
}

void CThresholdCtrl::mousePressEvent(QMouseEvent* event)
{
    // Set anew on each press, so a press with another button or away from the marker starts no
    // drag.
    m_dragging = event->button() == Qt::LeftButton && HitsLevel(event->pos(), m_threshold);
}

void CThresholdCtrl::mouseMoveEvent(QMouseEvent* event)
{
    if (m_dragging)
        emit Dragged(LevelAt(event->pos().x()));
    else
        setCursor(HitsLevel(event->pos(), m_threshold) ? Qt::SizeHorCursor : Qt::ArrowCursor);
}
