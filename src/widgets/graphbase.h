#pragma once

#include "image/lineprofile.h"
#include "widgets/zoomplot.h"

// The samples of a graph.
struct GraphData {
    std::vector<COLORREF16> samples;
    int maximum = 255;  // the largest value that one can have
    uint64_t extra = 0; // the owner's; only kept
};

// Samples against their index, as curves of red, green, blue and luminance, or one of grey: the line profile's graph.
// It is dragged with the mouse; the wheel scrolls the values.
class CGraphBase : public CZoomPlot {
    Q_OBJECT
public:
    static constexpr size_t kMostSamples = 524288;

    explicit CGraphBase(bool showStatistics, QWidget* parent = nullptr);

    // True when the view was reset, because count or maximum is another. Maximum 0 keeps the one before. More than
    // kMostSamples change nothing.
    bool SetData(GraphData data);
    const GraphData& GetData() const { return m_data; }
    bool HasData() const override { return !m_data.samples.empty(); }

    bool CanZoomIn(Qt::Orientation axis) const override;
    bool CanZoomOut(Qt::Orientation axis) const override;
    void ZoomIn(Qt::Orientation axis) override;
    void ZoomOut(Qt::Orientation axis) override;
    void ResetView() override;
    PlotView View() const override;

    QColor GetBkColor() const { return BackColor(); }
    void SetBkColor(const QColor& color);
    bool GetShowStatistics() const { return m_showStatistics; }
    void SetShowStatistics(bool show);
    QString Statistics() const; // of all samples, not only the visible ones

    PackedDib CreateImage(); // 24 bits
    QColor BackColor() const override { return m_backColor.isValid() ? m_backColor : CZoomPlot::BackColor(); }
    QSize sizeHint() const override { return {900, 320}; } // room for the statistics of three 16-bit channels

protected:
    QMargins PlotMargins() const override;
    void DrawGraph(QPainter& painter) override;
    bool CanPanAt(QPoint point) const override { return PlotRect().contains(point); }
    void BeginPan() override;
    void ApplyDrag(QPoint from, QPoint to) override;
    void wheelEvent(QWheelEvent* event) override;
    void resizeEvent(QResizeEvent*) override { emit Changed(); }

private:
    struct Range {
        int low = 0, high = 0;
        int Span() const { return high - low; }
        Range Shifted(int by, int limit) const; // as far as it stays within 0 and the limit
        Range Fitted(int limit) const;          // at least a hundredth of that, and within it
        bool operator==(const Range&) const = default;
    };
    Range& Visible(Qt::Orientation axis) { return axis == Qt::Horizontal ? m_indices : m_values; }
    Range Visible(Qt::Orientation axis) const { return axis == Qt::Horizontal ? m_indices : m_values; }
    int Limit(Qt::Orientation axis) const;
    Range ZoomedIn(Qt::Orientation axis) const;
    bool HasTicks() const;
    std::vector<PlotChannel> Channels() const;
    int StatisticsHeight() const;

    GraphData m_data;
    Range m_indices, m_values{0, 255}; // that are visible
    Range m_panIndices, m_panValues;   // when the drag began
    QColor m_backColor;                // none: the palette's
    bool m_showStatistics;
    int m_wheel = 0; // what is left of the last turns, below a notch
};

// The distance of the ticks of a graph's axis that shows so many units on so many pixels.
int ChooseTickStep(int pixels, int span);
