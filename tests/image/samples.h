#pragma once

#include "image/convert.h"

#include <array>
#include <random>

// Small images for tests, and a look at their bytes that goes its own way.

inline constexpr int kBitCounts[] = {1, 4, 8, 9, 12, 16, 24, 30, 32, 33, 36, 42, 48};

// The pixel as it is stored: its bits as one number, for three samples of 16 bits blue first.
inline uint64_t StoredPixel(const PackedDib& image, int x, int y)
{
    const int bits = image.Kind() == PixelKind::Bgr48 ? 48 : image.Kind() == PixelKind::Gray16 ? 16 : image.BitCount();
    const uint8_t* row = image.Bits() + (image.Height() - 1 - y) * image.Stride();
    if (bits < 8) return row[x * bits / 8] >> (8 - bits - x * bits % 8) & ((1 << bits) - 1);
    uint64_t value = 0;
    for (int byte = bits / 8; byte-- > 0;)
        value = value << 8 | row[x * (bits / 8) + byte];
    return value;
}

// An image of noise within the range of its bit count.
inline PackedDib Noise(int width, int height, int bitCount)
{
    PackedDib image(width, height, bitCount);
    std::mt19937 random{unsigned(bitCount)};
    const std::span bytes(image.EditBits(), size_t(image.Stride() * height));
    std::ranges::generate(bytes, [&] { return uint8_t(random()); });
    const int top = SampleMax(bitCount) >> 8; // of the high byte of a sample
    if (image.Kind() == PixelKind::Gray16 || image.Kind() == PixelKind::Bgr48)
        for (size_t i = 1; i < bytes.size(); i += 2)
            bytes[i] &= uint8_t(top);
    for (RgbQuad& color : image.EditPalette())
        color = {uint8_t(random()), uint8_t(random()), uint8_t(random()), 0};
    return image;
}

// One row of pixels, each with the same value in all its channels.
inline PackedDib Row(int bitCount, const std::vector<int>& samples)
{
    PackedDib image(int(samples.size()), 1, bitCount);
    const int channels = image.Kind() == PixelKind::Bgr24 || image.Kind() == PixelKind::Bgr48 ? 3 : 1;
    uint8_t* bytes = image.EditBits();
    for (const int sample : samples)
        for (int i = 0; i < channels; ++i) {
            *bytes++ = uint8_t(sample);
            if (SampleMax(bitCount) > 255) *bytes++ = uint8_t(sample >> 8);
        }
    return image;
}

// One pixel of a colour, in the palette of images that have one.
inline PackedDib OneColor(int bitCount, int red, int green, int blue)
{
    PackedDib image(1, 1, bitCount);
    if (bitCount == 8) {
        image.EditBits()[0] = 9;
        image.EditPalette()[9] = {uint8_t(blue), uint8_t(green), uint8_t(red)};
        return image;
    }
    uint8_t* bytes = image.EditBits();
    for (const int sample : {blue, green, red}) {
        *bytes++ = uint8_t(sample);
        if (SampleMax(bitCount) > 255) *bytes++ = uint8_t(sample >> 8);
    }
    return image;
}

using Rgb = std::array<int, 3>;
inline Rgb RgbAt(const PackedDib& image, int x, int y)
{
    const PixelValue value = PixelAt(image, x, y);
    return {value.red, value.green, value.blue};
}
