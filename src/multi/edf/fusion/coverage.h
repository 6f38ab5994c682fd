#pragma once

#include "multi/edf/fusion/paddedframe.h"

#include <QPolygonF>
#include <QTransform>

// A slice that was moved, scaled or turned doesn't cover its whole frame. What fills the rest would pass for sharpness
// there. The transforms give for a place in the frame the one in the slice that is seen there.

// The part of a slice that counts: all but a margin on the sides that have moved into the frame. Its other sides have
// no end, since the frame goes on beyond them with what is inside.
QRectF CountedPart(QSize size, const QTransform& source, double margin);

class Coverage {
public:
    Coverage(const PaddedFrame& frame, const QTransform& source);

    // The columns that a slice covers in a row of a pyramid's level.
    struct Columns {
        int first, count;
    };
    Columns InRow(int level, int y, int width) const;

private:
    QPolygonF m_covered; // in the frame
};
