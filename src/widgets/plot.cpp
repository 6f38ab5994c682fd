#include "widgets/plot.h"

#include <QPainter>
#include <algorithm>
#include <cmath>

namespace {

constexpr int kLabelGap = 4;

// How many of the pixels lie between from and the value. Far outside the plot the exact number doesn't matter.
int Pixels(double value, double from, double to, int pixels)
{
    constexpr double kFar = 1 << 24;
    return to == from ? 0 : int(std::clamp((value - from) * pixels / (to - from), -kFar, kFar));
}

// Gathers a polyline. Of the points in one column only the first, the extremes and the last are kept: the picture is
// the same, and 65536 bins are drawn as fast as 256.
class ThinnedLine {
public:
    void Add(QPoint point)
    {
        if (m_points.isEmpty() || point.x() != m_points.last().x()) {
            CloseColumn();
            m_points << point;
            m_lowest = m_highest = point.y();
        }
        m_lowest = std::min(m_lowest, point.y());
        m_highest = std::max(m_highest, point.y());
        m_last = point.y();
    }

    const QPolygon& Finish()
    {
        CloseColumn();
        return m_points;
    }

private:
    void CloseColumn()
    {
        if (m_lowest == m_highest) return;
        const int x = m_points.last().x();
        m_points << QPoint(x, m_lowest) << QPoint(x, m_highest) << QPoint(x, m_last);
    }

    QPolygon m_points;
    int m_lowest = 0;
    int m_highest = 0;
    int m_last = 0;
};

// Draws labels one after the other, moved into the bounds, unless they would touch one that is there.
class LabelWriter {
public:
    LabelWriter(QPainter& painter, const QRect& bounds) : m_painter(painter), m_bounds(bounds) {}

    QRect Measure(const QString& text) const { return {{}, m_painter.fontMetrics().size(Qt::TextSingleLine, text)}; }

    void Write(const QString& text, QRect box)
    {
        box.moveLeft(std::max(m_bounds.left(), std::min(box.left(), m_bounds.right() + 1 - box.width())));
        box.moveTop(std::max(m_bounds.top(), std::min(box.top(), m_bounds.bottom() + 1 - box.height())));
        const QRect room = box.adjusted(-kLabelGap, 2, kLabelGap, -2);
        if (std::ranges::any_of(m_taken, [&](const QRect& taken) { return taken.intersects(room); })) return;
        m_taken.push_back(box);
        m_painter.drawText(box, Qt::AlignCenter | Qt::TextSingleLine, text);
    }

private:
    QPainter& m_painter;
    QRect m_bounds;
    std::vector<QRect> m_taken;
};

} // namespace

CPlot::CPlot(QWidget* parent) : QWidget(parent)
{
    setAttribute(Qt::WA_OpaquePaintEvent);
    setMouseTracking(true);
    setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Expanding);
}

int CPlot::X(double value) const
{
    const QRect plot = PlotRect();
    const PlotView view = View();
    return plot.x() + Pixels(value, view.left, view.right, plot.width());
}

int CPlot::Y(double value) const
{
    const QRect plot = PlotRect();
    const PlotView view = View();
    return plot.y() + plot.height() - Pixels(value, view.bottom, view.top, plot.height());
}

double CPlot::ValueAtX(int x) const
{
    const QRect plot = PlotRect();
    const PlotView view = View();
    return view.left + (x - plot.x()) * (view.right - view.left) / std::max(plot.width(), 1);
}

double CPlot::ValueAtY(int y) const
{
    const QRect plot = PlotRect();
    const PlotView view = View();
    return view.bottom + (plot.y() + plot.height() - y) * (view.top - view.bottom) / std::max(plot.height(), 1);
}

QColor CPlot::BackColor() const
{
    return palette().color(QPalette::Active, QPalette::Base);
}

bool CPlot::IsDark() const
{
    return qGray(BackColor().rgb()) < 110;
}

QColor CPlot::TextColor() const
{
    return IsDark() ? QColor(230, 230, 230) : QColor(Qt::black);
}

QColor CPlot::GridColor() const
{
    return IsDark() ? QColor(120, 120, 120) : QColor(150, 150, 150);
}

QColor CPlot::CurveColor(PlotChannel channel) const
{
    // Pure red and blue drown in a dark background.
    switch (channel) {
    case PlotChannel::Red:
        return IsDark() ? QColor(255, 80, 80) : QColor(255, 0, 0);
    case PlotChannel::Green:
        return {0, 255, 0};
    case PlotChannel::Blue:
        return IsDark() ? QColor(90, 140, 255) : QColor(0, 0, 255);
    default:
        return TextColor();
    }
}

void CPlot::SetLabelPoints(int points)
{
    QFont labels = font();
    labels.setPointSize(points);
    setFont(labels);
}

void CPlot::DrawFrame(QPainter& painter) const
{
    painter.setPen(TextColor());
    painter.setBrush(Qt::NoBrush);
    painter.drawRect(PlotRect().adjusted(0, 0, -1, -1));
}

void CPlot::DrawAxes(QPainter& painter, int arrow) const
{
    const QRect plot = PlotRect();
    const int right = plot.x() + plot.width(), bottom = plot.y() + plot.height();
    painter.setPen(TextColor());
    painter.drawLine(plot.x(), bottom, right + arrow, bottom);
    painter.drawLine(plot.x(), bottom, plot.x(), plot.y() - arrow);
    for (int k = 0; k < arrow; ++k) {
        painter.drawLine(right + k, bottom - arrow + k, right + k, bottom + arrow - k);
        painter.drawLine(plot.x() - k, plot.y() - arrow + k, plot.x() + k, plot.y() - arrow + k);
    }
}

void CPlot::DrawXTicks(QPainter& painter, const std::vector<PlotTick>& ticks, TickStyle style) const
{
    const QRect plot = PlotRect();
    const int bottom = plot.y() + plot.height();
    LabelWriter labels(painter, rect().adjusted(2, 0, -2, 0));
    for (const PlotTick& tick : ticks) {
        const int x = X(tick.value);
        if (x < plot.x() || x > plot.x() + plot.width()) continue;
        painter.setPen(QPen(GridColor(), 0, Qt::DotLine));
        if (style.grid && x > plot.x()) painter.drawLine(x, bottom - 1, x, plot.y());
        painter.setPen(TextColor());
        if (style.length > 0) painter.drawLine(x, bottom, x, bottom + style.length - 1);
        if (tick.label.isEmpty()) continue;
        const QRect box = labels.Measure(tick.label);
        labels.Write(tick.label, box.translated(x - box.width() / 2, bottom + std::max(style.length, kLabelGap)));
    }
}

void CPlot::DrawYTicks(QPainter& painter, const std::vector<PlotTick>& ticks, TickStyle style) const
{
    const QRect plot = PlotRect();
    const int bottom = plot.y() + plot.height();
    LabelWriter labels(painter, rect());
    for (const PlotTick& tick : ticks) {
        const int y = Y(tick.value);
        if (y < plot.y() || y > bottom) continue;
        painter.setPen(QPen(GridColor(), 0, Qt::DotLine));
        if (style.grid && y < bottom) painter.drawLine(plot.x() + 1, y, plot.x() + plot.width(), y);
        painter.setPen(TextColor());
        if (style.length > 0) painter.drawLine(plot.x() - style.length, y, plot.x(), y);
        if (tick.label.isEmpty()) continue;
        const QRect box = labels.Measure(tick.label);
        const int right = plot.x() - std::max(style.length + 2, kLabelGap + 1);
        labels.Write(tick.label, box.translated(right - box.width(), y - box.height() / 2));
    }
}

void CPlot::DrawCurve(QPainter& painter, int count, const std::function<double(int)>& value, const QColor& color) const
{
    const QRect plot = PlotRect();
    const PlotView view = View();
    const int first = std::max(0, int(std::floor(view.left))), last = std::min(count - 1, int(std::ceil(view.right)));
    ThinnedLine line;
    for (int i = first; i <= last; ++i)
        line.Add({plot.x() + Pixels(i, view.left, view.right, plot.width()),
                  plot.y() + plot.height() - Pixels(value(i), view.bottom, view.top, plot.height())});
    painter.save();
    painter.setClipRect(plot.adjusted(0, 0, 1, 1), Qt::IntersectClip);
    painter.setPen(QPen(color, 0));
    painter.drawPolyline(line.Finish());
    painter.restore();
}

void CPlot::DrawMarker(QPainter& painter, int x, const QColor& color, int overhang) const
{
    const QRect plot = PlotRect();
    painter.setPen(QPen(color, 0));
    painter.drawLine(x, plot.y(), x, plot.bottom() + overhang);
}

bool CPlot::HitsMarker(QPoint point, int x, int reach) const
{
    const QRect plot = PlotRect();
    return std::abs(point.x() - x) <= reach && point.y() >= plot.y() && point.y() <= plot.y() + plot.height();
}

void CPlot::paintEvent(QPaintEvent*)
{
    QPainter painter(this);
    painter.fillRect(rect(), BackColor());
    painter.setPen(TextColor());
    DrawGraph(painter);
}
