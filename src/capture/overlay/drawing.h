#pragma once

#include <QColor>
#include <QPainterPath>
#include <map>

// The outlines of a CAD drawing, in its own units, y upwards.
struct Drawing {
    std::map<QRgb, QPainterPath> paths; // by their colour
    double metresPerUnit = 1e-3;

    QRectF Bounds() const;
};

// Reads lines, arcs, circles, ellipses, polylines, splines, single-line texts and inserted blocks of a DXF file in its
// text form. Throws a Failure when it holds none of them or is damaged.
Drawing ReadDxf(const QByteArray& bytes);
