#pragma once

#include "base/packeddib.h"

// A picture of 20 megapixels, as cameras deliver them.
inline PackedDib Picture(int bitCount)
{
    PackedDib image(5472, 3648, bitCount);
    uint8_t* bytes = image.EditBits();
    for (int64_t i = 0; i < image.Stride() * image.Height(); ++i)
        bytes[i] = uint8_t(i * 2654435761u >> 24);
    return image;
}
