#pragma once

#include <QPoint>
#include <array>
#include <optional>
#include <span>
#include <vector>

// Tone curves through control points: a uniform cubic B-spline that interpolates them.

using CurveTable = std::array<int, 256>; // a level for each input level

CurveTable IdentityCurve();

// The curve through the points, in their order, as a chain of neighbouring pixels. Empty when it can't be traced.
std::vector<QPoint> TraceCurve(std::vector<QPointF> points);

// The output levels of the curve through (input level, output level) points that are sorted by their input.
std::optional<CurveTable> CurveTableFromPoints(std::span<const QPoint> points);
