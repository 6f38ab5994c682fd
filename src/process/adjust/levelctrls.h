#pragma once

#include "image/tone.h"
#include "widgets/plot.h"

// Of the luminance and, for a colour image, of red, green and blue.
using LevelHistograms = std::vector<LevelCounts>;
LevelHistograms CountLevelHistograms(const PackedDib& image);

// Histograms on which levels are marked and dragged.
class CLevelPlot : public CPlot {
public:
    explicit CLevelPlot(LevelHistograms histograms);
    int TopLevel() const { return int(m_histograms.front().size()) - 1; }
    QSize sizeHint() const override { return {530, 200}; }
    QSize minimumSizeHint() const override { return {530, 100}; }

protected:
    QMargins PlotMargins() const override { return {72, 6, 16, 20}; }
    PlotView View() const override { return {.right = double(TopLevel()), .top = double(m_largest)}; }
    void DrawGraph(QPainter& painter) override;

    void DrawLevel(QPainter& painter, int level) const;
    bool HitsLevel(QPoint point, int level) const;
    int LevelAt(int x) const;

private:
    const LevelHistograms m_histograms;
    int64_t m_largest = 0;
};

// A low and a high marker, dragged one by one, or together from between them.
class CRangeCtrl : public CLevelPlot {
    Q_OBJECT
public:
    using CLevelPlot::CLevelPlot;
    LevelRange Range() const { return m_range; }
    void SetRange(int a, int b); // in any order

signals:
    void Changed();
    void Dragged(); // after Changed, when the mouse did it

protected:
    void DrawGraph(QPainter& painter) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent*) override { m_drag = Part::None; }

private:
    enum class Part { None, Low, High, Both };
    Part PartAt(QPoint point) const;
    int HighMarker() const { return std::max(m_range.high, m_range.low + 1); }

    LevelRange m_range{0, TopLevel()};
    Part m_drag = Part::None;
    LevelRange m_pressedRange;
    int m_pressedX = 0;
};

class CThresholdCtrl : public CLevelPlot {
    Q_OBJECT
public:
    using CLevelPlot::CLevelPlot;
    void SetThreshold(int level);

signals:
    void Dragged(int level);

protected:
    void DrawGraph(QPainter& painter) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent*) override { m_dragging = false; }

private:
    int m_threshold = TopLevel();
    bool m_dragging = false;
};
