#pragma once

#include "image/filters/kernel.h"
#include "image/filters/neighbourhood.h"

constexpr int kFullStrength = 10;

// Each sample becomes the weighted sum of the taps, divided by the sum of the weights unless that is 0. strength: how
// many tenths of the change are taken. Pixels at which the kernel's box doesn't fit keep their values.
bool DibConvolve(PackedDib& image, const KERNAL& kernel, int passes, int strength, Progress& progress);

// The magnitude of the gradient, for each channel. The outermost pixels repeat their inner neighbours.
bool DibSobel(PackedDib& image, Progress& progress);
bool DibRoberts(PackedDib& image, Progress& progress);
