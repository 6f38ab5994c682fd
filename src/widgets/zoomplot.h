#pragma once

#include "widgets/plot.h"

#include <optional>

class QToolBar;

// What the line of statistics of a plot says about one of its curves.
struct CurveStatistics {
    int maximum = 0;
    int minimum = 0;
    double mean = 0;
    double deviation = 0;
};
QString StatisticsText(const std::vector<CurveStatistics>& curves);

// A plot whose axes are zoomed one by one and that is panned with the left button. How far is up to each control.
class CZoomPlot : public CPlot {
    Q_OBJECT
public:
    using CPlot::CPlot;

    virtual bool HasData() const = 0;
    virtual bool CanZoomIn(Qt::Orientation axis) const = 0;
    virtual bool CanZoomOut(Qt::Orientation axis) const = 0;
    virtual void ZoomIn(Qt::Orientation axis) = 0;
    virtual void ZoomOut(Qt::Orientation axis) = 0;
    virtual void ResetView() = 0;

    // Buttons for these, which enable themselves.
    void AddResetButton(QToolBar& bar);
    void AddZoomButtons(QToolBar& bar);

signals:
    void Changed(); // whether there is data, or how it can be zoomed

protected:
    virtual bool CanPanAt(QPoint point) const = 0;
    virtual void BeginPan() = 0;
    virtual void ApplyDrag(QPoint from, QPoint to) = 0; // from: where it began

    void Redraw(); // and tells of the change
    void DrawStatistics(QPainter& painter, const QRect& strip, const QString& text) const;

    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;

private:
    void AddButton(QToolBar& bar, const char* icon, const QString& tip, std::function<void()> run,
                   std::function<bool()> enabled);
    void ShowCursor(QPoint point);

    std::optional<QPoint> m_panStart;
};
