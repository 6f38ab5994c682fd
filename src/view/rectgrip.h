#pragma once

#include <QColor>
#include <QRectF>
#include <Qt>

class QPainter;

// How the mouse drags a rectangle on an image: by an edge, by a corner or as a whole. A grip is the set of edges that
// move; 0 is none.
enum GripEdge { GripLeft = 1, GripTop = 2, GripRight = 4, GripBottom = 8, GripAll = 15 };

int GripAt(const QRectF& client, QPointF point); // both in the view's coordinates
Qt::CursorShape GripCursor(int grip);
void PaintGrips(QPainter& painter, const QRectF& frame);

// A rectangle to drag, with its name at a corner: visible on every picture.
void PaintMarkedRect(QPainter& painter, const QRectF& client, const QString& text, const QColor& color,
                     Qt::Alignment corner = Qt::AlignTop | Qt::AlignLeft);

struct RectDrag {
    int grip = 0;
    QRectF start;    // in image pixels, as all below
    QPointF pressed; // where the mouse began

    // The rectangle when the mouse has come to a point. It stays inside the image and on whole pixels; edges may pass
    // each other.
    QRectF To(QPointF point, QSizeF image, bool square) const;
};

// Rounds halves up, also negative ones, so that moving back by the same distance gives the same pixel.
QPointF RoundedUp(QPointF point);
