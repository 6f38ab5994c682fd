#pragma once

#include "base/packeddib.h"

// The colour picture of a grey one that was taken through such filters. The colours that a pixel lacks are the means of
// its neighbours. Grey of 8, 10, 11, 12, 14 or 16 bits becomes colour with as many for each channel.
PackedDib Demosaic(const PackedDib& mosaic, MosaicPattern pattern);
