#pragma once

#include "base/packeddib.h"

// Demosaics a grey picture that was taken through colour filters, by bilinear interpolation. Grey of 8, 10, 11, 12, 14
// or 16 bits becomes colour with as many for each channel.
PackedDib Demosaic(const PackedDib& mosaic, MosaicPattern pattern);
