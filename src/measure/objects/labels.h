#pragma once

#include "measure/objects/mobj.h"

#include <QFont>

class ShapePainter;

// The texts beside objects: what stands in them, where they are, and drawing them.

// A label as it stands on the screen or in a picture.
struct PlacedLabel {
    QString text;
    QRectF rect;    // in the painter's coordinates
    int offset = 0; // which of the object's labelOffsets moves it
};

// With a soft edge that can be read on any image. at: the top left corner.
void DrawLabelText(QPainter& canvas, QPointF at, const QString& text, QRgb color, const QFont& font,
                   TextLayoutCache& texts);

bool IsLabelShown(const Mobj& object);
std::vector<PlacedLabel> PlaceLabels(const Mobj& object, const QFont& font, double zoom, QPointF origin);
void DrawLabels(ShapePainter& painter, const Mobj& object, const QFont& font, bool framed); // framed: it is selected

QString LengthText(const Mobj& object, double length); // in the current unit, which stands behind it
QFont LabelFont(const MeasureSettings& settings, double pixelsPerPoint);
