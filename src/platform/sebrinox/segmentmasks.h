#pragma once

#include "image/pixels.h"
#include "platform/sebrinox/runs.h"
#include "platform/sebrinox/segmentation.h"

// The pixels of a region that a method selects.
PixelRuns FindPixels(const PackedDib& image, const QRect& region, const CountMethodParam& method);

using Channels = std::array<int, 3>;

// Value, saturation and hue, each from 0 to the maximum of the red, green and blue.
inline Channels ToHsv(Channels rgb, int maximum)
{
    const auto [red, green, blue] = rgb;
    const int value = std::max({red, green, blue}), chroma = value - std::min({red, green, blue});
    if (chroma == 0) return {value, 0, 0};
    const int sixths = value == red     ? green - blue + (green < blue ? 6 * chroma : 0)
                       : value == green ? blue - red + 2 * chroma
                                        : red - green + 4 * chroma;
    return {value, int(float(chroma) * float(maximum) / float(value) + 0.5f),
            int(float(sixths) * float(maximum) / float(6 * chroma) + 0.5f)};
}

template <class Pixel> int Brightness(Pixel pixel)
{
    return (4899 * pixel.red + 9617 * pixel.green + 1868 * pixel.blue + 8192) >> 14; // 0.299, 0.587, 0.114
}

// Calls routine(rows, color): the rows of the image, and what gives the colour of one of their pixels.
template <class Routine> void WithColors(const PackedDib& image, Routine routine)
{
    WithPixelType(image.BitCount(), [&]<class Pixel>(Pixel) { routine(ReadRows<Pixel>(image), ColorOf(image)); });
}
