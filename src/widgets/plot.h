#pragma once

#include <QWidget>
#include <functional>
#include <vector>

// What a curve stands for. Its colour follows from that and from the background.
enum class PlotChannel { Luminance, Red, Green, Blue };

// The values at the four edges of the plot. A control zooms and pans by giving another view.
struct PlotView {
    double left = 0;
    double right = 255;
    double bottom = 0;
    double top = 255;
};

struct PlotTick {
    double value;
    QString label = {}; // none for a bare tick
};

struct TickStyle {
    int length = 4;    // of the mark outside the plot
    bool grid = false; // a dotted line across the plot
};

// The base of all graphs and histograms: it turns values into pixels and draws axes, curves and markers in colours that
// suit a light or a dark background. A control says where the plot lies, what it shows, and which ticks it has.
class CPlot : public QWidget {
    Q_OBJECT
public:
    explicit CPlot(QWidget* parent = nullptr);

    // The left edge is at x(), the right one at x() + width(); top and bottom alike.
    QRect PlotRect() const { return rect().marginsRemoved(PlotMargins()); }
    int X(double value) const; // truncated towards the left edge
    int Y(double value) const; // and towards the bottom
    double ValueAtX(int x) const;
    double ValueAtY(int y) const;

    virtual QColor BackColor() const; // that of the palette's fields
    QColor TextColor() const;
    QColor GridColor() const;
    QColor CurveColor(PlotChannel channel) const;

protected:
    virtual QMargins PlotMargins() const = 0;
    virtual PlotView View() const = 0;
    virtual void DrawGraph(QPainter& painter) = 0; // the background is filled, the pen has the text colour

    void SetLabelPoints(int points); // the size of the font

    void DrawFrame(QPainter& painter) const;
    void DrawAxes(QPainter& painter, int arrow = 0) const; // along the left and the bottom, with heads of that size

    // Ticks outside the view are skipped. Labels stay inside the control; one that would touch another is left out.
    void DrawXTicks(QPainter& painter, const std::vector<PlotTick>& ticks, TickStyle style = {}) const;
    void DrawYTicks(QPainter& painter, const std::vector<PlotTick>& ticks, TickStyle style = {}) const;

    // The line through (i, value(i)) for i below count, clipped to the plot. Its cost is that of the visible points.
    void DrawCurve(QPainter& painter, int count, const std::function<double(int)>& value, const QColor& color) const;

    // A vertical line over the plot and so far below it. A marker is hit from that many pixels away.
    void DrawMarker(QPainter& painter, int x, const QColor& color, int overhang = 0) const;
    bool HitsMarker(QPoint point, int x, int reach) const;

    void paintEvent(QPaintEvent* event) override;

private:
    bool IsDark() const;
};
