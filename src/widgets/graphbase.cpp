#include "widgets/graphbase.h"

#include "image/convert.h"

#include <QPainter>
#include <QWheelEvent>
#include <cmath>

using namespace Qt::StringLiterals;

namespace {

constexpr int kMargin = 2;
constexpr int kArrow = 5;

int ValueOf(COLORREF16 sample, PlotChannel channel)
{
    switch (channel) {
    case PlotChannel::Red:
        return sample.red;
    case PlotChannel::Green:
        return sample.green;
    case PlotChannel::Blue:
        return sample.blue;
    default:
        return sample.Gray();
    }
}

CurveStatistics ComputeSampleStatistics(const std::vector<COLORREF16>& samples, PlotChannel channel)
{
    CurveStatistics result{.minimum = INT32_MAX};
    double sum = 0, squares = 0;
    for (const COLORREF16 sample : samples) {
        const int value = ValueOf(sample, channel);
        result.maximum = std::max(result.maximum, value);
        result.minimum = std::min(result.minimum, value);
        sum += value;
        squares += double(value) * value;
    }
    result.mean = sum / double(samples.size());
    result.deviation = std::sqrt(std::max(0., squares / double(samples.size()) - result.mean * result.mean));
    return result;
}

std::vector<PlotTick> Ticks(int low, int high, int pixels)
{
    std::vector<PlotTick> ticks;
    const int step = ChooseTickStep(pixels, high - low);
    for (int value = (low + step - 1) / step * step; value <= high; value += step)
        ticks.push_back({double(value), QString::number(value)});
    return ticks;
}

} // namespace

int ChooseTickStep(int pixels, int span)
{
    constexpr struct {
        int below; // pixels for 100 units
        int step;
    } kSteps[] = {{2, 10000}, {3, 5000}, {6, 2000}, {11, 1000}, {21, 500}, {51, 200},
                  {101, 100}, {201, 50}, {501, 20}, {1001, 10}, {2001, 5}, {5001, 2}};
    for (const auto& row : kSteps)
        if (100 * pixels / span < row.below) return row.step;
    return 1;
}

CGraphBase::Range CGraphBase::Range::Shifted(int by, int limit) const
{
    const int from = std::max(0, std::min(low + by, limit - Span()));
    return {from, from + Span()};
}

CGraphBase::Range CGraphBase::Range::Fitted(int limit) const
{
    const int lack = std::max(0, limit / 100 - Span()) / 2;
    return Range{low - lack, high + lack}.Shifted(0, limit);
}

CGraphBase::CGraphBase(bool showStatistics, QWidget* parent) : CZoomPlot(parent), m_showStatistics(showStatistics)
{
    setFocusPolicy(Qt::ClickFocus);
    setMinimumSize(200, 120);
}

bool CGraphBase::SetData(GraphData data)
{
    if (data.samples.size() > kMostSamples) return false;
    if (data.maximum == 0) data.maximum = m_data.maximum;
    const bool reset = data.samples.size() != m_data.samples.size() || data.maximum != m_data.maximum;
    m_data = std::move(data);
    if (reset) {
        m_indices = {0, Limit(Qt::Horizontal)};
        m_values = {m_values.low < m_data.maximum ? m_values.low : 0, m_data.maximum};
        BeginPan(); // a drag that is going on has the old samples in mind
        emit Changed();
    }
    update();
    return reset;
}

int CGraphBase::Limit(Qt::Orientation axis) const
{
    return axis == Qt::Horizontal ? std::max(int(m_data.samples.size()) - 1, 0) : m_data.maximum;
}

bool CGraphBase::HasTicks() const
{
    return PlotRect().width() > 4 && PlotRect().height() > 4 && m_indices.Span() > 0 && m_values.Span() > 0;
}

CGraphBase::Range CGraphBase::ZoomedIn(Qt::Orientation axis) const
{
    const auto [low, high] = Visible(axis);
    const int middle = (low + high) / 2;
    return Range{low + (middle - low) / 4, high - (high - middle) / 4}.Fitted(Limit(axis));
}

bool CGraphBase::CanZoomIn(Qt::Orientation axis) const
{
    return HasTicks() && ZoomedIn(axis) != Visible(axis);
}

bool CGraphBase::CanZoomOut(Qt::Orientation axis) const
{
    return HasTicks() && Visible(axis).Span() < Limit(axis);
}

void CGraphBase::ZoomIn(Qt::Orientation axis)
{
    Visible(axis) = ZoomedIn(axis);
    Redraw();
}

void CGraphBase::ZoomOut(Qt::Orientation axis)
{
    Range& range = Visible(axis);
    const int limit = Limit(axis), span = range.Span();
    const int grow = std::max(2, std::min(span / (axis == Qt::Horizontal ? 4 : 2), limit - span));
    range = Range{std::max(0, range.low - grow / 2), std::min(limit, range.high + grow / 2)}.Fitted(limit);
    Redraw();
}

void CGraphBase::ResetView()
{
    m_indices = {0, Limit(Qt::Horizontal)};
    m_values = {0, m_data.maximum};
    Redraw();
}

PlotView CGraphBase::View() const
{
    return {double(m_indices.low), double(m_indices.high), double(m_values.low), double(m_values.high)};
}

void CGraphBase::BeginPan()
{
    m_panIndices = m_indices;
    m_panValues = m_values;
}

void CGraphBase::ApplyDrag(QPoint from, QPoint to)
{
    const QRect plot = PlotRect();
    if (plot.isEmpty()) return;
    const int64_t dx = std::clamp(to.x(), plot.left(), plot.right()) - from.x();
    const int64_t dy = std::clamp(to.y(), plot.top(), plot.bottom()) - from.y();
    m_indices = m_panIndices.Shifted(-int(m_panIndices.Span() * dx / plot.width()), Limit(Qt::Horizontal));
    m_values = m_panValues.Shifted(int(m_panValues.Span() * dy / plot.height()), m_data.maximum);
    update();
}

void CGraphBase::wheelEvent(QWheelEvent* event)
{
    m_wheel += event->angleDelta().y();
    const int notches = m_wheel / QWheelEvent::DefaultDeltasPerStep;
    m_wheel %= QWheelEvent::DefaultDeltasPerStep;
    m_values = m_values.Shifted(notches * (m_values.Span() / 10), m_data.maximum);
    update();
}

void CGraphBase::SetBkColor(const QColor& color)
{
    m_backColor = color;
    update();
}

void CGraphBase::SetShowStatistics(bool show)
{
    m_showStatistics = show;
    Redraw();
}

std::vector<PlotChannel> CGraphBase::Channels() const
{
    if (IsGrayProfile(m_data.samples)) return {PlotChannel::Luminance};
    return {PlotChannel::Red, PlotChannel::Green, PlotChannel::Blue, PlotChannel::Luminance};
}

QString CGraphBase::Statistics() const
{
    if (!HasData()) return {};
    std::vector<CurveStatistics> curves;
    for (const PlotChannel channel : Channels())
        curves.push_back(ComputeSampleStatistics(m_data.samples, channel));
    return StatisticsText(curves);
}

PackedDib CGraphBase::CreateImage()
{
    QImage picture(size(), QImage::Format_RGB32);
    render(&picture);
    return ExpandDibTo24(DibFromImage(picture));
}

int CGraphBase::StatisticsHeight() const
{
    return m_showStatistics ? fontMetrics().lineSpacing() + 8 : 0;
}

QMargins CGraphBase::PlotMargins() const
{
    const QFontMetrics metrics = fontMetrics();
    return QMargins(metrics.horizontalAdvance(u"65535"_s) + 8, 2 * kArrow, 2 * kArrow,
                    metrics.lineSpacing() + 4 + StatisticsHeight()) +
           kMargin;
}

void CGraphBase::DrawGraph(QPainter& painter)
{
    const QRect plot = PlotRect();
    if (plot.isEmpty()) return;
    DrawAxes(painter, kArrow);
    if (!HasTicks()) return;
    constexpr TickStyle kGrid{.length = 0, .grid = true};
    DrawXTicks(painter, Ticks(m_indices.low, m_indices.high, plot.width()), kGrid);
    DrawYTicks(painter, Ticks(m_values.low, m_values.high, plot.height()), kGrid);
    if (m_showStatistics)
        DrawStatistics(painter, {plot.x(), height() - kMargin - StatisticsHeight(), plot.width(), StatisticsHeight()},
                       Statistics());
    for (const PlotChannel channel : Channels())
        DrawCurve(
            painter, int(m_data.samples.size()), [&](int i) { return ValueOf(m_data.samples[size_t(i)], channel); },
            CurveColor(channel));
}
