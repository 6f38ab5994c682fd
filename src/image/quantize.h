#pragma once

#include "base/jobs.h"
#include "base/packeddib.h"

// Converts an image of 1, 4, 8 or 24 bits to another of these depths. The palette is learnt from the image, by
// NeuQuant. False, and no change, for other depths and for the one that the image has.
bool DibColorQuantize(PackedDib& image, int bits, Progress& progress);
