/*
 * Finds the part of a rectangle that the mouse is on, draws the rectangle with its grips and name,
 * and computes where a drag takes it. GripAt gives the edges as a set of bits, which chooses the
 * cursor and tells RectDrag::To what moves. To works from the rectangle and the point at the
 * press, not from the last result, so rounding doesn't add up during a drag.
 */
#include "view/rectgrip.h"

#include <QPainter>
#include <algorithm>
#include <cmath>

static constexpr double kReach = 6; // of the mouse, to each side of an edge

// Which of the edges along one axis is near a position. Small rectangles keep their middle free for moving.
static int NearEdge(double position, double low, double high, int lowEdge, int highEdge)
{
    // Inside, the reach is at most a quarter of the length: edges 12 apart get 3 each, which
    // leaves 6 between them.
    const double inside = std::min(kReach, (high - low) / 4);
    if (position >= low - kReach && position <= low + inside) return lowEdge;
    if (position <= high + kReach && position >= high - inside) return highEdge;
    return 0;
}

int GripAt(const QRectF& client, QPointF point)
{
    // NearEdge looks at one axis alone: without this, a point far above the rectangle but level
    // with its left edge would grip it.
    if (!client.adjusted(-kReach, -kReach, kReach, kReach).contains(point)) return 0;
    const int grip = NearEdge(point.x(), client.left(), client.right(), GripLeft, GripRight) |
                     NearEdge(point.y(), client.top(), client.bottom(), GripTop, GripBottom);
    // Near no edge can only mean the middle here, as points outside have been sorted out above.
    return grip ? grip : GripAll;
}

Qt::CursorShape GripCursor(int grip)
{
    switch (grip) {
    case 0:
        return Qt::CrossCursor;
    case GripAll:
        return Qt::SizeAllCursor;
    case GripLeft:
    case GripRight:
        return Qt::SizeHorCursor;
    case GripTop:
    case GripBottom:
        return Qt::SizeVerCursor;
    case GripLeft | GripTop:
    case GripRight | GripBottom:
        return Qt::SizeFDiagCursor;
    // The two other corners, right top and left bottom.
    default:
        return Qt::SizeBDiagCursor;
    }
}

void PaintGrips(QPainter& painter, const QRectF& frame)
{
    painter.setBrush(Qt::white);
    const QPointF centre = frame.center();
    // Three by three places without the centre: the corners and the middles of the edges.
    for (double x : {frame.left(), centre.x(), frame.right()})
        for (double y : {frame.top(), centre.y(), frame.bottom()})
            if (QPointF(x, y) != centre) painter.drawRect(QRectF(std::round(x) - 3, std::round(y) - 3, 6, 6));
}

// Outside the rectangle, or in it where the view has no more room.
static QRectF LabelPlace(const QRectF& frame, QSizeF size, Qt::Alignment corner, const QRectF& view)
{
    QRectF label(frame.topLeft(), size);
    if (corner & Qt::AlignRight) label.moveRight(frame.right());
    const bool above = corner & Qt::AlignTop;
    label.moveTop(above ? frame.top() - size.height() : frame.bottom());
    // With the frame's top at 10, a label 16 high would begin at -6, above a view that starts at
    // 0, so it goes to 10 inside the frame.
    if (above && label.top() < view.top()) label.moveTop(frame.top());
    if (!above && label.bottom() > view.bottom()) label.moveBottom(frame.bottom());
    return label;
}

void PaintMarkedRect(QPainter& painter, const QRectF& client, const QString& text, const QColor& color,
                     Qt::Alignment corner)
{
    // A thin outline also covers the pixels at its right and bottom coordinates, hence the 1 less:
    // a span from 10.3 to 20.2 gives 10 to 20.
    const QRectF frame(QPointF(std::floor(client.left()), std::floor(client.top())),
                       QPointF(std::ceil(client.right()) - 1, std::ceil(client.bottom()) - 1));
    const QFontMetrics metrics(painter.font());
    const QSizeF size(metrics.horizontalAdvance(text) + 8, metrics.height() + 2);
    const QRectF label = LabelPlace(frame, size, corner, painter.viewport());
    painter.fillRect(label, QColor(0, 0, 0, 150));
    painter.setPen(Qt::white); // the colours of the frames are too dark to read
    painter.drawText(label, Qt::AlignCenter, text);
    painter.setBrush(Qt::NoBrush);
    // A wide dark line under the coloured one sets the frame off from a light picture.
    painter.setPen(QPen(QColor(0, 0, 0, 120), 3));
    painter.drawRect(frame);
    painter.setPen(color);
    painter.drawRect(frame);
    PaintGrips(painter, frame);
}

QPointF RoundedUp(QPointF point)
{
    // -2.5 becomes -2 and 2.5 becomes 3, where std::round would give -3 for the first.
    return {std::floor(point.x() + 0.5), std::floor(point.y() + 0.5)};
}

QRectF RectDrag::To(QPointF point, QSizeF image, bool square) const
{
    // The way is rounded, not the result, so the edges are on whole pixels only if those of start
    // were.
    const QPointF way = RoundedUp(point - pressed);
    if (grip == GripAll) {
        // Takes start to lie within the image, or the limits would cross. In a width of 100, a
        // rectangle from 20 to 50 can move by -20 to 50.
        return start.translated(std::clamp(way.x(), -start.left(), image.width() - start.right()),
                                std::clamp(way.y(), -start.top(), image.height() - start.bottom()));
    }
    const bool fromRight = grip & GripLeft, fromBottom = grip & GripTop;
    const QPointF fixed(fromRight ? start.right() : start.left(), fromBottom ? start.bottom() : start.top());
    QPointF moving(fromRight ? start.left() : start.right(), fromBottom ? start.top() : start.bottom());
    if (grip & (GripLeft | GripRight)) moving.setX(std::clamp(moving.x() + way.x(), 0.0, image.width()));
    if (grip & (GripTop | GripBottom)) moving.setY(std::clamp(moving.y() + way.y(), 0.0, image.height()));

    const bool isCorner = grip & (GripLeft | GripRight) && grip & (GripTop | GripBottom);
    if (square && isCorner) {
        const QPointF size = moving - fixed;
        const double roomX = size.x() < 0 ? fixed.x() : image.width() - fixed.x();
        const double roomY = size.y() < 0 ? fixed.y() : image.height() - fixed.y();
        // The longer side counts, as far as the image has room. From a fixed corner at (10, 10) to
        // (90, 40) in an image of 100 by 60, the side would be 80, but only 50 fit below, so the
        // corner goes to (60, 60).
        const double side = std::min({std::max(std::abs(size.x()), std::abs(size.y())), roomX, roomY});
        moving = fixed + QPointF(std::copysign(side, size.x()), std::copysign(side, size.y()));
    }
    // An edge dragged past its opposite gives a negative size, which this turns round.
    return QRectF(fixed, moving).normalized();
}
