#pragma once

#include <QPainterPath>
#include <vector>

// The curves of CAD drawings, y upwards.

QPainterPath UnitArc(double from, double to); // of the unit circle, anticlockwise, in degrees

// bulge: the tangent of a quarter of the arc's angle; 0 for a straight line.
void BulgeTo(QPainterPath& path, QPointF to, double bulge);

QPainterPath CurveThrough(const std::vector<QPointF>& points);

struct Spline {
    struct Point {
        double x, y, w; // w: its weight
    };
    size_t degree = 0;
    std::vector<Point> points;
    std::vector<double> knots;

    QPainterPath Path() const; // empty when the numbers of points and knots don't match the degree
    QPointF At(size_t span, double t) const;
};
