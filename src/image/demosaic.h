#pragma once

#include "base/packeddib.h"

// How the colour filters lie on a sensor: the first two of its first row, then those below them. Besides red, green
// and blue there are filters of cyan, yellow and magenta.
enum class MosaicPattern { Rggb, Grbg, Gbrg, Bggr, Cyym, Ycmy, Ymcy, Myyc };

// The colour picture of a grey one that was taken through such filters. The colours that a pixel lacks are the means of
// its neighbours. Grey of 8, 10, 11, 12, 14 or 16 bits becomes colour with as many for each channel.
PackedDib Demosaic(const PackedDib& mosaic, MosaicPattern pattern);
