#include "widgets/histogramgraph.h"

#include "base/failure.h"

#include <QMouseEvent>
#include <QPainter>
#include <algorithm>
#include <cmath>

namespace {

constexpr int kNarrowest = 16; // of a plot with curves
constexpr int kReach = 2;
constexpr int kHandle = 6; // the width of a marker's handle

int TickStep(int bits)
{
    constexpr std::pair<int, int> kSteps[] = {{10, 200}, {12, 800}, {14, 3000}, {16, 12000}};
    const auto found = std::ranges::find(kSteps, bits, &std::pair<int, int>::first);
    return found == std::end(kSteps) ? 50 : found->second;
}

} // namespace

CHistogramGraph::CHistogramGraph(int bits, IHistogramGraph& levels, QWidget* parent)
    : CPlot(parent), m_bits(bits), m_maxValue((1 << bits) - 1), m_levels(levels), m_counts(size_t(4) << bits)
{
    SetLabelPoints(7);
}

void CHistogramGraph::SetData(std::span<const float> counts)
{
    if (counts.size() != m_counts.size()) return; // of the depth before, still on its way
    std::ranges::copy(counts, m_counts.begin());
    update();
}

std::span<const float> CHistogramGraph::Bins(int ofChannel) const
{
    const size_t count = size_t(1) << m_bits;
    return std::span(m_counts).subspan(size_t(Luminance - ofChannel) * count, count);
}

std::pair<HistogramLevels, HistogramLevels> CHistogramGraph::Levels() const
{
    HistogramLevels low{}, high;
    high.fill(uint16_t(m_maxValue));
    m_levels.GetLevels(low, high);
    return {low, high};
}

// Puts a pair in order, with room between the two.
void CHistogramGraph::Separate(uint16_t& low, uint16_t& high) const
{
    if (high < low) std::swap(low, high);
    if (low != high) return;
    low = uint16_t(std::max(low - 1, 0));
    high = uint16_t(std::min(high + 1, m_maxValue));
}

// Heights are in pixels above the frame's bottom line.
PlotView CHistogramGraph::View() const
{
    return {0, double(m_maxValue), -1, PlotRect().height() - 1.};
}

void CHistogramGraph::DrawScale(QPainter& painter) const
{
    std::vector<PlotTick> ticks;
    const int step = TickStep(m_bits);
    for (const int value : {0, m_maxValue, step, 2 * step, 3 * step, 4 * step})
        ticks.push_back({double(value), QString::number(value)});
    DrawXTicks(painter, ticks);
}

bool CHistogramGraph::DrawBins(QPainter& painter, int ofChannel) const
{
    constexpr PlotChannel kCurves[] = {PlotChannel::Blue, PlotChannel::Green, PlotChannel::Red, PlotChannel::Luminance};
    const std::span<const float> bins = Bins(ofChannel);
    const auto scaled = [this](double count) { return linear ? count : count > 1 ? std::log10(count) : 0; };
    const double largest = scaled(std::ranges::max(bins)), height = PlotRect().height();
    if (largest <= 0) return false;
    DrawCurve(
        painter, int(bins.size()), [&](int i) { return scaled(bins[size_t(i)]) / largest * height; },
        CurveColor(kCurves[ofChannel]));
    return true;
}

void CHistogramGraph::DrawMarkers(QPainter& painter, int low, int high, const QColor& color) const
{
    const QRect plot = PlotRect();
    const auto draw = [&](int x, int inward) {
        DrawMarker(painter, x, color);
        if (!interactive) return;
        painter.setBrush(color); // a handle, which shows also where the line lies against the frame
        const int middle = plot.center().y();
        painter.drawPolygon(QPolygon({{x, middle - kHandle}, {x + inward * kHandle, middle}, {x, middle + kHandle}}));
        painter.setBrush(Qt::NoBrush);
    };
    draw(std::max(m_dragging == Marker::Low ? m_dragX : X(low), plot.left() + 1), 1);
    draw(std::min(m_dragging == Marker::High ? m_dragX : X(high), plot.right() - 1), -1);
}

void CHistogramGraph::DrawOneChannel(QPainter& painter) const
{
    if (!DrawBins(painter, channel)) return;
    auto [low, high] = Levels();
    Separate(low[channel], high[channel]);
    DrawMarkers(painter, low[channel], high[channel], Qt::magenta);
}

void CHistogramGraph::DrawColors(QPainter& painter) const
{
    for (const int color : {Blue, Green, Red})
        DrawBins(painter, color);
    if (std::ranges::max(Bins(Red)) <= 0) return;
    const auto [low, high] = Levels();
    QImage lines(size(), QImage::Format_ARGB32_Premultiplied); // gathered first: two in one place must not cancel out
    lines.fill(Qt::transparent);
    QPainter linePainter(&lines);
    for (const int color : {Blue, Green, Red})
        if (channel == Colors || channel == color) DrawMarkers(linePainter, low[color], high[color], Qt::white);
    linePainter.end();
    painter.setCompositionMode(QPainter::CompositionMode_Difference);
    painter.drawImage(0, 0, lines);
    painter.setCompositionMode(QPainter::CompositionMode_SourceOver);
}

void CHistogramGraph::DrawGraph(QPainter& painter)
{
    if (width() > 100) DrawScale(painter);
    if (curveVisible && width() >= kNarrowest)
        channel == Colors || showAll ? DrawColors(painter) : DrawOneChannel(painter);
    DrawFrame(painter);
}

CHistogramGraph::Marker CHistogramGraph::HitTest(QPoint point) const
{
    if (!interactive || width() < kNarrowest) return Marker::None;
    const auto [low, high] = Levels();
    const bool all = channel == Colors;
    const int lowX = X(all ? std::min({low[Blue], low[Green], low[Red]}) : low[channel]);
    const int highX = X(all ? std::max({high[Blue], high[Green], high[Red]}) : high[channel]);
    if (HitsMarker(point, lowX, kReach)) return Marker::Low;
    if (HitsMarker(point, highX, kReach)) return Marker::High;
    // On the frame a marker can be met from one side only, so there it reaches as far as its handle at any height.
    const bool atHandles = std::abs(point.y() - PlotRect().center().y()) <= kHandle;
    const auto hitsWide = [&](int x, bool onFrame) {
        return (atHandles || onFrame) && HitsMarker(point, x, kHandle + kReach);
    };
    if (hitsWide(lowX, lowX <= X(0) + kReach)) return Marker::Low;
    if (hitsWide(highX, highX >= X(m_maxValue) - kReach)) return Marker::High;
    return Marker::None;
}

void CHistogramGraph::mousePressEvent(QMouseEvent* event)
{
    if (event->button() != Qt::LeftButton || !MayDrag()) return;
    m_dragging = HitTest(event->pos());
    m_dragX = event->pos().x();
}

void CHistogramGraph::mouseMoveEvent(QMouseEvent* event)
{
    if (m_dragging == Marker::None)
        return setCursor(MayDrag() && HitTest(event->pos()) != Marker::None ? Qt::SizeHorCursor : Qt::ArrowCursor);
    if (!interactive) return;
    m_dragX = std::clamp(event->pos().x(), 0, width());
    update();
}

void CHistogramGraph::mouseReleaseEvent(QMouseEvent* event)
{
    if (event->button() != Qt::LeftButton) return;
    const Marker marker = std::exchange(m_dragging, Marker::None);
    update();
    if (marker == Marker::None || !interactive) return;
    auto [low, high] = Levels();
    HistogramLevels& moved = marker == Marker::Low ? low : high;
    const auto level = uint16_t(std::clamp(int(ValueAtX(event->pos().x())), 0, m_maxValue));
    if (channel == Colors) {
        moved[Blue] = moved[Green] = moved[Red] = level;
    } else {
        moved[channel] = level;
        Separate(low[channel], high[channel]);
    }
    Guarded([&] { m_levels.SetLevels(low, high); });
}
