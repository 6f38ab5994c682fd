#pragma once

#include <QColor>
#include <QPainterPath>
#include <map>
#include <vector>

// A CAD drawing, in its own units, y upwards.
struct Drawing {
    struct Fill {
        QRgb color;
        QPainterPath path;
    };
    std::map<QRgb, QPainterPath> paths; // the lines, by their colour
    std::vector<Fill> fills;            // letters, arrowheads and solid hatches
    double metresPerUnit = 1e-3;

    QRectF Bounds() const;
};

// Reads lines, arcs, circles, ellipses, polylines, splines, texts, hatches, dimensions and inserted blocks of a DXF
// file in its text form. Throws a Failure when it holds none of them or is damaged.
Drawing ReadDxf(const QByteArray& bytes);
