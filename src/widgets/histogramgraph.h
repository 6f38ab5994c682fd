#pragma once

#include "widgets/plot.h"

#include <array>
#include <span>

using HistogramLevels = std::array<uint16_t, 4>; // blue, green, red, luminance

// Whoever keeps the black and white points that a histogram graph shows.
class IHistogramGraph {
public:
    virtual ~IHistogramGraph() = default;
    virtual void GetLevels(HistogramLevels& low, HistogramLevels& high) = 0;
    virtual void SetLevels(const HistogramLevels& low, const HistogramLevels& high) = 0; // after a drag
};

// A histogram with markers for the black and the white point of a channel, which the user can drag.
class CHistogramGraph : public CPlot {
    Q_OBJECT
public:
    enum Channel { Blue, Green, Red, Luminance, Colors };
    enum class Marker { None, Low, High };

    // The levels' source outlives the graph. Data of another depth needs another graph.
    CHistogramGraph(int bits, IHistogramGraph& levels, QWidget* parent = nullptr);

    void SetData(std::span<const float> counts); // 2^bits each of luminance, red, green and blue
    Marker HitTest(QPoint point) const;
    QSize sizeHint() const override { return {260, 130}; }

    // The host sets these and calls update.
    int channel = Colors;
    bool mono = false;         // then only luminance can be dragged; else all but that
    bool interactive = false;  // markers can be dragged
    bool curveVisible = false; // curves and markers are drawn
    bool showAll = false;      // the three colours, whatever the channel
    bool linear = true;        // else logarithmic

protected:
    QMargins PlotMargins() const override { return {0, 0, 0, fontMetrics().height() + 4}; }
    PlotView View() const override;
    void DrawGraph(QPainter& painter) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;

private:
    std::span<const float> Bins(int ofChannel) const;
    std::pair<HistogramLevels, HistogramLevels> Levels() const;
    bool MayDrag() const { return mono == (channel == Luminance); }
    void Separate(uint16_t& low, uint16_t& high) const;
    void DrawScale(QPainter& painter) const;
    bool DrawBins(QPainter& painter, int ofChannel) const; // false when there is nothing in them
    void DrawMarkers(QPainter& painter, int low, int high, const QColor& color) const;
    void DrawOneChannel(QPainter& painter) const;
    void DrawColors(QPainter& painter) const;

    const int m_bits;
    const int m_maxValue;
    IHistogramGraph& m_levels;
    std::vector<float> m_counts;
    Marker m_dragging = Marker::None;
    int m_dragX = 0;
};
