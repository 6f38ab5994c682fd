#pragma once

#include "view/zoom.h"

#include <QWidget>
#include <optional>

class CScopeView;

// The distance of the ruler's ticks in image pixels: 1, 2 or 5 x 10^n, wide enough to be told apart. Every tenth tick
// is a major one, which has a number and where the automatic grid has its lines.
int ComputeRulerTickStep(const ViewMap& map);

// A ruler in image pixels along the top or the left edge of a view, with a mark where the pointer is.
class CScopeRuler : public QWidget {
    Q_OBJECT
public:
    CScopeRuler(Qt::Orientation orientation, CScopeView* view, QWidget* parent = nullptr);
    static constexpr int Width = 20;

protected:
    void paintEvent(QPaintEvent*) override;

private:
    void MoveMark(std::optional<QPointF> image);
    QRect MarkRect() const;
    void DrawNumber(QPainter& painter, double position, const QString& number) const;

    const bool m_horizontal;
    CScopeView* m_view;
    std::optional<int> m_mark; // in the ruler's coordinates
};
