#pragma once

#include "image/tone.h"
#include "widgets/plot.h"

// The curves of the curves dialog. Each mode has its own four: for all channels, red, green, blue.
struct CurveSettings {
    enum class Mode { Points, FreeHand };

    CurveSettings();
    void Reset(); // the curves of the mode

    // Brings the tables up to date with the points. False when a curve can't be traced: its table stays as it was.
    bool ComputeCurveTables();
    const CurveTables& Tables() const { return mode == Mode::Points ? curveTables : handTables; }

    bool grid = true;
    Mode mode = Mode::Points;
    int channel = 0;
    std::array<std::vector<QPoint>, 4> points; // input and output level, sorted by the input; at least two
    CurveTables curveTables;
    CurveTables handTables;
};

// The editor of the current curve, with one pixel for each level.
class CCurve3Ctrl : public CPlot {
    Q_OBJECT
public:
    explicit CCurve3Ctrl(CurveSettings& settings);

signals:
    void Edited(); // a button was released after a change, or a point removed

protected:
    QMargins PlotMargins() const override;
    PlotView View() const override { return {}; }
    void DrawGraph(QPainter& painter) override;

    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;

private:
    std::vector<QPoint>& Points() { return m_settings.points[size_t(m_settings.channel)]; }
    bool IsFreeHand() const { return m_settings.mode == CurveSettings::Mode::FreeHand; }
    QPoint LevelsAt(const QMouseEvent& event) const;
    std::optional<size_t> PointInColumn(int input);
    void PressAt(QPoint levels);
    void DragPoint(QPoint levels);
    void DrawByHand(QPoint levels);
    void RemovePoint(size_t index);
    void DrawGrid(QPainter& painter) const;

    CurveSettings& m_settings;
    std::optional<size_t> m_selected; // while it is dragged
    QPoint m_last;                    // the last point of a freehand curve
    bool m_changed = false;           // since the button went down
};
