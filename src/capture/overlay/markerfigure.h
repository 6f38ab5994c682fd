#pragma once

#include "capture/live/markers.h"

#include <QSize>

class QPainter;

// Paints the marker over a picture of that size. tick: the distance of the graduation's ticks in pixels.
void PaintMarker(QPainter& painter, const MarkerGeometry& marker, QSize size, double tick);

// The line width of overlays: wide enough to be seen when the picture is fitted into a window.
int OverlayLineWidth(QSize size);
