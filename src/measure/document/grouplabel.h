#pragma once

#include "measure/document/layer.h"

class ShapePainter;

// The label of a group, in the middle of its members: its name, and the own measures that the user wants to see.
QString BuildGroupLabelText(const MeasureGroup& group);
QRectF GroupLabelRect(const MeasureGroup& group, const QFont& font, double zoom, QPointF origin); // empty: none shown
void DrawGroupLabel(ShapePainter& painter, const MeasureGroup& group, const QFont& font);
