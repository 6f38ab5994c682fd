#pragma once

#include "platform/sebrinox/runs.h"

class Progress;

// Cuts a connected set of pixels at its necks, where round things touch. No pixel is lost.
std::vector<PixelRuns> SeparateGrains(PixelRuns component, const Progress& progress);

// The length of the smooth outline that the pixels stand for, with that of their holes.
double Perimeter(const PixelRuns& object);
