#pragma once

#include "base/packeddib.h"

#include <cmath>

// A picture of 20 megapixels, as cameras deliver them.
inline PackedDib Picture(int bitCount)
{
    PackedDib image(5472, 3648, bitCount);
    uint8_t* bytes = image.EditBits();
    for (int64_t i = 0; i < image.Stride() * image.Height(); ++i)
        bytes[i] = uint8_t(i * 2654435761u >> 24);
    return image;
}

// Soft structures under a little noise, as cameras deliver them.
inline PackedDib Photo()
{
    PackedDib image(5472, 3648, 24);
    uint8_t* bits = image.EditBits();
    uint32_t noise = 1;
    for (int64_t y = 0; y < image.Height(); ++y)
        for (int64_t x = 0; x < image.Width() * 3; ++x) {
            noise = noise * 1664525 + 1013904223;
            const double wave = std::sin(double(x) / 97) * std::cos(double(y) / (41 + 9 * double(x % 3)));
            bits[y * image.Stride() + x] = uint8_t(128 + 100 * wave + (noise >> 30));
        }
    return image;
}
