#pragma once

#include "base/packeddib.h"

// Planar YUV 4:2:0, as video codecs take it.
struct YuvPlanes {
    uint8_t* y;
    uint8_t* u;
    uint8_t* v;
    int64_t yStride;
    int64_t uvStride; // of both
    bool fullRange;   // 0 to 255, as in JPEG; else limited range, 16 to 235
};

// Samples of more than 8 bits lose their lower ones. An odd last column or row is dropped.
void ConvertToYuv(const PackedDib& image, const YuvPlanes& planes);

// Three bytes for every pixel. The rows come in the order in which the image stores them: from the bottom.
void ConvertToBgr(const PackedDib& image, uint8_t* rows, int64_t stride);
