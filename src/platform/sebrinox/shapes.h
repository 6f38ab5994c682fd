#pragma once

#include "platform/sebrinox/runs.h"

class Progress;

// Separates touching round objects: cuts a connected set of pixels at its necks. No pixel is lost.
std::vector<PixelRuns> SeparateGrains(PixelRuns component, const Progress& progress);

// The perimeter of the smooth shape that the pixels approximate, including that of its holes.
double Perimeter(const PixelRuns& object);
