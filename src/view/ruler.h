#pragma once

#include "view/zoom.h"

#include <QLabel>
#include <optional>

class CScopeView;
class RulerUnit;

// The distance of the ruler's ticks in image pixels: 1, 2 or 5 x 10^n, wide enough to be told apart. Every tenth tick
// is a major one, which has a number and where the automatic grid has its lines.
int ComputeRulerTickStep(const ViewMap& map);

// 1, 2 or 5 x 10^n.
struct RoundLength {
    int digit = 1;
    int exponent = 0;
    double Value() const;
};
RoundLength NearestRoundLength(double length);

// How a view is divided by its rulers, in pixels or in a unit of length.
struct RulerTicks {
    double distance = 1; // of two ticks, in image pixels
    double major = 10;   // from one major tick to the next, in the unit
    int decimals = 0;    // that its numbers need

    QString Number(int tick) const;
};
RulerTicks ComputeRulerTicks(const CScopeView& view, const RulerUnit& unit);
bool RulerUsesPixels(const CScopeView& view, const RulerUnit& unit);

// A ruler along the top or the left edge of a view, with a mark where the pointer is.
class CScopeRuler : public QWidget {
    Q_OBJECT
public:
    CScopeRuler(Qt::Orientation orientation, CScopeView* view, const RulerUnit& unit, QWidget* parent = nullptr);
    static constexpr int kWidth = 20;

protected:
    void paintEvent(QPaintEvent*) override;

private:
    void MoveMark(std::optional<QPointF> image);
    QRect MarkRect() const;
    void DrawNumber(QPainter& painter, double position, const QString& number) const;

    const bool m_horizontal;
    CScopeView* m_view;
    const RulerUnit& m_unit;
    std::optional<double> m_mark; // the middle of the pixel below the pointer, in the ruler's coordinates
};

// Where the rulers meet stands their unit; nothing for pixels.
class CRulerCorner : public QLabel {
    Q_OBJECT
public:
    CRulerCorner(const CScopeView& view, const RulerUnit& unit);

private:
    void ShowUnit();
    const CScopeView& m_view;
    const RulerUnit& m_unit;
};
