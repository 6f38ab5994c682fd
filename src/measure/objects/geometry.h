#pragma once

#include <QLineF>
#include <QPoint>
#include <QPolygonF>
#include <QRectF>
#include <optional>
#include <span>

// The geometry that kinds of objects share. Lengths are image pixels, angles radians; y grows downwards. Places that
// come out as whole pixels are rounded.

double PointDistance(QPointF a, QPointF b);
double LineAngle(QPointF from, QPointF to);                                 // 0 to pi, anticlockwise from the right
double VertexAngle(QPointF from, QPointF vertex, QPointF to);               // 0 where two of them coincide
double PointLineDistance(QPointF point, QPointF a, QPointF b);              // from the endless line
QPointF FootOfPerpendicular(QPointF a, QPointF b, QPointF point);           // of the point on the endless line
QLineF ProjectSegmentToParallel(QPointF a, QPointF b, QPointF through);     // moved square to itself, to the point
std::optional<QPointF> IntersectLines(const QLineF& a, const QLineF& b);    // endless ones; nothing for parallels
bool IsBetween(QPointF point, QPointF a, QPointF b);                        // of a point on their line
QPoint SnapToLine(QPoint a, QPoint b, QPoint point);                        // along x or y, whichever changes less
QPoint SnapToPerpendicular(QPoint a, QPoint b, QPoint point);               // onto the one through b, likewise
QLineF LineAcrossRect(const QRectF& rect, QPointF through, QPointF normal); // square to a direction, cut at the edges

double PolygonArea(std::span<const QPoint> points);
double PolylineLength(std::span<const QPoint> points, bool closed);
double EllipsePerimeter(double radius1, double radius2);

// Like QRectF's own, but a flat or empty rectangle has edges and corners too.
bool Contains(const QRectF& rect, QPointF point);
QRectF BoxOf(std::span<const QPoint> points);

// An offset as far as a box can follow it without leaving the area. One that reaches out of it already may move in what
// both cover.
QPoint ClampOffsetToRect(QPoint offset, const QRectF& box, const QRectF& area);

// How close to a line counts as on it.
struct HitMargins {
    int halfPen = 0;      // image pixels
    double tolerance = 0; // the least extent of anything that can be hit
};
bool HitTestRect(const QRectF& rect, QPointF at, HitMargins margins);
bool HitTestSegment(QPointF from, QPointF to, QPointF at, HitMargins margins);
bool HitTestPolyline(const QPolygonF& points, QPointF at, HitMargins margins);
