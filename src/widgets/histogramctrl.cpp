#include "widgets/histogramctrl.h"

#include "base/text.h"

#include <QCoreApplication>
#include <QMouseEvent>
#include <QPainter>
#include <algorithm>
#include <cmath>

using namespace Qt::StringLiterals;

namespace {

constexpr size_t kLiveBuffers = 3;

CurveStatistics StatisticsOf(std::span<const uint32_t> counts)
{
    CurveStatistics result;
    double total = 0, sum = 0, squares = 0;
    for (int bin = 0; const uint32_t count : counts) {
        if (count > 0) {
            if (total == 0) result.minimum = bin;
            result.maximum = bin;
            total += count;
            sum += double(bin) * count;
            squares += double(bin) * bin * count;
        }
        ++bin;
    }
    if (total == 0) return result;
    result.mean = sum / total;
    result.deviation = std::sqrt(std::max(0., squares / total - result.mean * result.mean));
    return result;
}

int TickStep(double pixelsFor100Bins)
{
    constexpr struct {
        int atMost, step;
    } kSteps[] = {{2, 5000}, {4, 2000}, {10, 1000}, {50, 500},  {80, 200}, {200, 100},
                  {400, 50}, {800, 20}, {1000, 10}, {10000, 5}, {20000, 2}};
    for (const auto& row : kSteps)
        if (pixelsFor100Bins <= row.atMost) return row.step;
    return 1;
}

} // namespace

CHistogramCtrl::CHistogramCtrl(QWidget* parent) : CZoomPlot(parent)
{
    SetLabelPoints(7);
    setMinimumSize(120, 80);
}

void CHistogramCtrl::SetFormat(int bits, bool mono, bool live)
{
    m_current = {bits, mono, {}};
    const size_t size = bits == 0 ? 0 : size_t(Bins() * Channels());
    std::deque<Buffer> buffers(live && size > 0 ? kLiveBuffers : 0, Buffer(size));
    if (!live) m_current.counts.resize(size);
    {
        std::lock_guard lock(m_mutex);
        m_liveFormat = live ? std::optional(Format{bits, mono}) : std::nullopt;
        m_wanted.reset();
        m_free.swap(buffers);
        m_filled.clear();
        ++m_generation;
    }
    ResetView();
}

void CHistogramCtrl::PushHistogram(std::span<const uint32_t> counts)
{
    if (counts.size() == m_current.counts.size()) std::ranges::copy(counts, m_current.counts.begin());
    update();
}

void CHistogramCtrl::CameraHistogramCallback(const SampleCounts& histogram)
{
    std::unique_lock lock(m_mutex);
    if (!m_liveFormat) return;
    if (const Format format{histogram.bits, histogram.mono}; format != *m_liveFormat) {
        m_wanted = format;
    } else {
        if (m_free.empty() || m_free.front().size() != histogram.counts.size()) return;
        Buffer buffer = std::move(m_free.front());
        m_free.pop_front();
        const int generation = m_generation;
        lock.unlock();
        std::ranges::copy(histogram.counts, buffer.begin());
        lock.lock();
        if (generation != m_generation) return;
        m_filled.push_back(std::move(buffer));
    }
    lock.unlock();
    QCoreApplication::postEvent(this, new QEvent(QEvent::User));
}

void CHistogramCtrl::customEvent(QEvent*)
{
    std::unique_lock lock(m_mutex);
    const std::optional<Format> wanted = m_wanted;
    lock.unlock();
    if (wanted) SetFormat(wanted->bits, wanted->mono, true);
    Redraw();
}

void CHistogramCtrl::TakeOldest()
{
    std::lock_guard lock(m_mutex);
    if (m_filled.empty()) return;
    // The first one enables the buttons, and one that still waits needs a painting of its own.
    if (!HasData() || m_filled.size() > 1) QCoreApplication::postEvent(this, new QEvent(QEvent::User));
    if (HasData()) m_free.push_back(std::move(m_current.counts));
    m_current.counts = std::move(m_filled.front());
    m_filled.pop_front();
}

void CHistogramCtrl::SetOptions(bool linear, bool showStatistics)
{
    m_linear = linear;
    m_showStatistics = showStatistics;
    ClampScrolls();
    update();
}

void CHistogramCtrl::SetZoom(Qt::Orientation axis, int zoom)
{
    Axis& changed = axis == Qt::Horizontal ? m_x : m_y;
    zoom = std::clamp(zoom, 100, kMaxZoom);
    if (!HasData() || zoom == changed.zoom) return;
    const int half = (axis == Qt::Horizontal ? PlotRect().width() : PlotRect().height()) / 2;
    const int centre = MulDiv(half + changed.scroll, 100, changed.zoom);
    changed = {zoom, MulDiv(centre, zoom, 100) - half};
    ClampScrolls();
    Redraw();
}

void CHistogramCtrl::ResetView()
{
    m_x = m_y = {};
    Redraw();
}

void CHistogramCtrl::ClampScrolls()
{
    const auto clamp = [](Axis& axis, int size) {
        axis.scroll = std::max(0, std::min(axis.scroll, MulDiv(size, axis.zoom, 100) - size));
    };
    clamp(m_x, PlotRect().width());
    clamp(m_y, PlotRect().height());
}

bool CHistogramCtrl::CanPanAt(QPoint point) const
{
    return (m_x.zoom > 100 || m_y.zoom > 100) && PlotRect().contains(point);
}

void CHistogramCtrl::ApplyDrag(QPoint from, QPoint to)
{
    m_x.scroll = m_panScroll.x() + from.x() - to.x();
    m_y.scroll = m_panScroll.y() + to.y() - from.y();
    ClampScrolls();
    update();
}

void CHistogramCtrl::mouseMoveEvent(QMouseEvent* event)
{
    CZoomPlot::mouseMoveEvent(event);
    m_cursor = event->pos();
    if (m_showStatistics) update();
}

void CHistogramCtrl::leaveEvent(QEvent*)
{
    m_cursor.reset();
    update();
}

QMargins CHistogramCtrl::PlotMargins() const
{
    const int labels = fontMetrics().height() + 4;
    return {0, m_showStatistics ? labels : 0, 0, labels};
}

// Bins across; heights in pixels above the frame's bottom line.
PlotView CHistogramCtrl::View() const
{
    const QRect plot = PlotRect();
    const double shown = Bins() * 100. / m_x.zoom, first = shown * m_x.scroll / std::max(plot.width(), 1);
    return {first, first + shown, m_y.scroll - 1., m_y.scroll + plot.height() - 1.};
}

std::span<const uint32_t> CHistogramCtrl::Counts(int channel) const
{
    return std::span(m_current.counts).subspan(size_t(channel * Bins()), size_t(Bins()));
}

double CHistogramCtrl::Scaled(uint32_t count) const
{
    return m_linear ? count : count >= 2 ? std::log10(count) : 0;
}

std::optional<int> CHistogramCtrl::BinUnderCursor() const
{
    if (!m_cursor || !PlotRect().adjusted(1, 1, 0, 0).contains(*m_cursor)) return std::nullopt;
    const int bin = int(std::lround(ValueAtX(m_cursor->x())));
    return bin < Bins() ? std::optional(bin) : std::nullopt;
}

QString CHistogramCtrl::Statistics() const
{
    if (!HasData()) return {};
    const std::optional<int> bin = BinUnderCursor();
    std::vector<CurveStatistics> curves;
    QStringList atCursor;
    for (int channel = 0; channel < Channels(); ++channel) {
        curves.push_back(StatisticsOf(Counts(channel)));
        if (!bin) continue;
        const uint32_t count = Counts(channel)[size_t(*bin)];
        atCursor << (m_linear ? QString::number(count) : NumberToText(Scaled(count), 2));
    }
    if (!bin) return StatisticsText(curves);
    return (m_current.mono ? u"%1; X: %2, Y: %3"_s : u"%1; X: %2; Y: %3"_s)
        .arg(StatisticsText(curves), QString::number(*bin), JoinNumbers(atCursor));
}

std::vector<PlotTick> CHistogramCtrl::Ticks() const
{
    const PlotView view = View();
    const int width = PlotRect().width(), step = TickStep(double(m_x.zoom) * width / Bins());
    const QString end = width + m_x.scroll >= width * m_x.zoom / 100 ? QString::number(Bins() - 1) : QString();
    std::vector<PlotTick> ticks;
    if (m_x.scroll == 0) ticks.push_back({0, u"0"_s});
    if (!end.isEmpty()) ticks.push_back({view.right, end});
    for (int bin = std::max(1, int(std::ceil(view.left / step))) * step; bin < Bins() && bin <= view.right;
         bin += step) {
        const bool nearEnd =
            !end.isEmpty() && bin + step >= Bins() && X(bin) + fontMetrics().horizontalAdvance(end) + 100 >= width;
        ticks.push_back({double(bin), nearEnd ? QString() : QString::number(bin)});
    }
    return ticks;
}

void CHistogramCtrl::DrawGraph(QPainter& painter)
{
    TakeOldest();
    const QRect plot = PlotRect();
    const double largest = HasData() && plot.width() >= 16 ? Scaled(std::ranges::max(m_current.counts)) : 0;
    for (int channel = 0; largest > 0 && channel < Channels(); ++channel) {
        constexpr PlotChannel kColors[] = {PlotChannel::Red, PlotChannel::Green, PlotChannel::Blue};
        const double height = plot.height() * m_y.zoom / 100.;
        const uint32_t* counts = Counts(channel).data();
        DrawCurve(
            painter, Bins(), [&](int bin) { return Scaled(counts[bin]) / largest * height; },
            CurveColor(m_current.mono ? PlotChannel::Luminance : kColors[channel]));
    }
    if (HasData() && plot.width() > 100) {
        DrawXTicks(painter, Ticks());
        if (largest > 0 && m_showStatistics) DrawStatistics(painter, {0, 0, width(), plot.y()}, Statistics());
    }
    DrawFrame(painter);
}
