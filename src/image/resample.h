#pragma once

#include "base/jobs.h"
#include "base/packeddib.h"

#include <QSize>
#include <QTransform>

// Turning by any angle and resizing. Colours are interpolated; in a palette image each then becomes the nearest entry.

enum class Interpolation { Bilinear = 0, Bicubic = 1 };

float CubicWeight(float distance); // cubic convolution with a = -1

// Clockwise, in degrees. Right angles are exact and work on every format. Other angles need 24 bits, a
// palette or grey of any depth, and give a larger image whose corners are white, or have the highest index. False when
// nothing changed.
bool DibRotate(PackedDib& image, float angle, Interpolation quality, Progress& progress);

bool IsRightAngle(float angle); // or none at all

// Where DibRotate brings the points of an image of that size.
QTransform RotationTransform(QSize size, float angle);

// An image for the resized pixels, which are still undefined. Its resolution keeps the size on paper.
PackedDib NewResized(const PackedDib& image, QSize size);

// Fills the target, which has the format of the source: any but 32 bits. One with a palette can also be filled from 24
// bits. Their bottom left pixels lie on each other.
void DibResample(const PackedDib& source, PackedDib& target, Interpolation method, Progress& progress);
