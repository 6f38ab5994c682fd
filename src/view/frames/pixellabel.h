#pragma once

#include <QRectF>

class CScopeView;
class QPainter;

// The pixel's position and value beside the pointer, for a layer that picks colours.
void DrawPixelReadoutLabel(QPainter& painter, const CScopeView& view, QPointF image);

// To the right of the anchor, unless it would leave the image there.
QRectF PlacePixelReadoutLabel(QPointF anchor, QSizeF text, const QRectF& image);
