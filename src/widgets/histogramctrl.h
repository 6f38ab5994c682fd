#pragma once

#include "image/samplecounts.h"
#include "widgets/zoomplot.h"

#include <deque>
#include <mutex>

// The histogram of a still or of the live camera: one curve of grey or three of colour, with statistics, zoom and pan.
// Live histograms come through three buffers, so that their thread never waits for painting; when all three are in use,
// new ones are dropped.
class CHistogramCtrl : public CZoomPlot {
    Q_OBJECT
public:
    static constexpr int kMaxZoom = 10000; // per cent

    explicit CHistogramCtrl(QWidget* parent = nullptr);

    void SetFormat(int bits, bool mono, bool live);       // empties it and resets the view; bits 0: no format
    void PushHistogram(std::span<const uint32_t> counts); // of a still, in that format

    // From any thread. A histogram of another format is dropped, and the control takes that format for the next one.
    // Nothing is taken unless the control is live.
    void CameraHistogramCallback(const SampleCounts& histogram);

    const SampleCounts& Current() const { return m_current; }
    bool HasData() const override { return !m_current.counts.empty(); }
    QString Statistics() const; // with the bin under the mouse

    bool IsLinear() const { return m_linear; }
    bool ShowsStatistics() const { return m_showStatistics; }
    void SetOptions(bool linear, bool showStatistics);

    int ZoomOf(Qt::Orientation axis) const { return AxisOf(axis).zoom; }
    bool CanZoomIn(Qt::Orientation axis) const override { return HasData() && ZoomOf(axis) < kMaxZoom; }
    bool CanZoomOut(Qt::Orientation axis) const override { return HasData() && ZoomOf(axis) > 100; }
    void ZoomIn(Qt::Orientation axis) override { SetZoom(axis, ZoomOf(axis) * 3 / 2); }
    void ZoomOut(Qt::Orientation axis) override { SetZoom(axis, ZoomOf(axis) * 2 / 3); }
    void ResetView() override;
    PlotView View() const override;
    QSize sizeHint() const override { return {400, 180}; }

protected:
    QMargins PlotMargins() const override;
    void DrawGraph(QPainter& painter) override;
    bool CanPanAt(QPoint point) const override;
    void BeginPan() override { m_panScroll = {m_x.scroll, m_y.scroll}; }
    void ApplyDrag(QPoint from, QPoint to) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void leaveEvent(QEvent*) override;
    void resizeEvent(QResizeEvent*) override { ClampScrolls(); }
    void customEvent(QEvent*) override; // a live histogram came

private:
    struct Axis {
        int zoom = 100; // per cent
        int scroll = 0; // pixels
    };
    struct Format {
        int bits = 0;
        bool mono = false;
        bool operator==(const Format&) const = default;
    };
    using Buffer = std::vector<uint32_t>;

    const Axis& AxisOf(Qt::Orientation axis) const { return axis == Qt::Horizontal ? m_x : m_y; }
    int Bins() const { return 1 << m_current.bits; }
    int Channels() const { return m_current.mono ? 1 : 3; }
    std::span<const uint32_t> Counts(int channel) const;
    double Scaled(uint32_t count) const;
    void SetZoom(Qt::Orientation axis, int zoom);
    void ClampScrolls();
    void TakeOldest();
    std::optional<int> BinUnderCursor() const;
    std::vector<PlotTick> Ticks() const;

    SampleCounts m_current;
    bool m_linear = false;
    bool m_showStatistics = false;
    Axis m_x, m_y;
    QPoint m_panScroll;
    std::optional<QPoint> m_cursor;

    std::mutex m_mutex;                 // for all below; never held during a copy or while drawing
    std::optional<Format> m_liveFormat; // none: not live
    std::optional<Format> m_wanted;     // that the camera sends instead
    std::deque<Buffer> m_free, m_filled;
    int m_generation = 0; // a buffer that was being filled while the format changed is known by it
};
