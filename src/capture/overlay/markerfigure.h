#pragma once

#include "capture/live/markers.h"

#include <QSize>

class QPainter;

// Paints the marker over a picture of that size. tick: the distance of the graduation's ticks in pixels.
void PaintMarker(QPainter& painter, const MarkerGeometry& marker, QSize size, double tick);

// The width of the overlays' lines, which still shows when the picture is fitted into a window.
int OverlayLineWidth(QSize size);
