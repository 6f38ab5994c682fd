/*
 * Places the eight handles of a box and says which point's coordinates each one drags.
 */
#include "measure/objects/box.h"

std::vector<ObjectHandle> BoxHandles(QPointF first, QPointF second)
{
    // Clockwise from the first corner. A side moves one coordinate only.
    const QPointF middle = (first + second) / 2;
    // An index of -1 leaves that coordinate alone: for corners (0,0) and (10,6), the handle at
    // (5,0) changes only the y of point 0.
    return {{first, 0, 0, 0, Qt::SizeFDiagCursor},
            {{middle.x(), first.y()}, -1, 0, 0, Qt::SizeVerCursor},
            {{second.x(), first.y()}, 1, 0, 0, Qt::SizeBDiagCursor},
            {{second.x(), middle.y()}, 1, -1, 0, Qt::SizeHorCursor},
            {second, 1, 1, 0, Qt::SizeFDiagCursor},
            {{middle.x(), second.y()}, -1, 1, 0, Qt::SizeVerCursor},
            {{first.x(), second.y()}, 0, 1, 0, Qt::SizeBDiagCursor},
            {{first.x(), middle.y()}, 0, -1, 0, Qt::SizeHorCursor}};
}
