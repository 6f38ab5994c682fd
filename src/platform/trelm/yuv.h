#pragma once

#include "base/packeddib.h"

// A picture as video codecs take it: brightness for every pixel, the two colour differences for every four.
struct YuvPlanes {
    uint8_t* y;
    uint8_t* u;
    uint8_t* v;
    int64_t yStride;
    int64_t uvStride; // of both
    bool fullRange;   // 0 to 255, as in JPEG; else 16 to 235, as in films
};

// Samples of more than 8 bits lose their lower ones. An odd last column or row has no place.
void ConvertToYuv(const PackedDib& image, const YuvPlanes& planes);

// Three bytes for every pixel. The rows come in the order in which the image stores them: from the bottom.
void ConvertToBgr(const PackedDib& image, uint8_t* rows, int64_t stride);
