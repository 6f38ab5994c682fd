#pragma once

#include "base/packeddib.h"

#include <QRect>

// The grey values of a part of an image, in the image's own range.
struct GrayStatistics {
    int64_t count = 0;
    uint64_t sum = 0;
    double mean = 0;
    double deviation = 0; // of all these pixels, not of a sample
};

// Of the part of the rectangle that lies in the image. Colours count with their luminance.
GrayStatistics MeasureGray(const PackedDib& image, const QRect& rect);
