#pragma once

#include "measure/objects/look.h"

#include <QPainter>
#include <QPolygonF>

// Draws shapes given in image pixels: on the screen at any zoom, and into pictures that are saved. Lines get wider with
// the zoom, but never thinner than one pixel; upright and level ones are sharp on every screen.
class ShapePainter {
public:
    ShapePainter(QPainter& painter, double zoom, QPointF origin, bool forSaving, int thinnestLine = 1);

    QPainter& Painter() { return m_painter; }
    QPointF Map(QPointF image) const { return image * m_zoom + m_origin; }
    double Zoom() const { return m_zoom; }
    bool ForSaving() const { return m_forSaving; }

    void SetPen(const ObjectPen& pen);
    void SetDotted();                     // the same pen, with dots
    void SetFill(const ObjectLook& look); // or none

    void DrawLine(QPointF from, QPointF to);
    void DrawArrowLine(QPointF from, QPointF to, int arrow1, int arrow2); // styles as in ObjectLook
    void DrawPolyline(const QPolygonF& points);
    void DrawPolygon(const QPolygonF& points);
    void DrawEllipse(QPointF center, double radiusX, double radiusY, double angle = 0); // radians, clockwise
    void DrawRing(QPointF center, double radius1, double radius2);                      // filled between them
    void DrawArc(QPointF center, double radius, double start, double span); // radians, clockwise from the right
    void DrawPointMarkers(const QPolygonF& points);                         // a small X at each

private:
    QPointF Sharp(QPointF image) const;
    QPolygonF Sharp(QPolygonF points) const;
    QPointF Smooth(QPointF image) const; // for the middle of what is round
    void StrokeLine(const QPolygonF& line);
    void DrawArrowHead(QPointF tip, QPointF step, int style);

    QPainter& m_painter;
    double m_zoom;
    QPointF m_origin;
    bool m_forSaving;
    double m_thinnestLine;
    QTransform m_toDevice, m_fromDevice;
    double m_half = 0; // a line that is an odd number of device pixels wide lies on their middle
};
