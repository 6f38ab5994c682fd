#pragma once

#include "platform/quandril/quandril.h"
#include "testprogram.h"

#include <random>

inline std::span<const uint8_t> BytesOf(const QByteArray& bytes)
{
    return {reinterpret_cast<const uint8_t*>(bytes.constData()), size_t(bytes.size())};
}

// Noise and ramps over the whole range of the bit count, black and white in the corners. The same one every time.
inline PackedDib TestPicture(int width, int height, int bitCount)
{
    PackedDib image(width, height, bitCount);
    const bool isDeep = image.Kind() == PixelKind::Gray16 || image.Kind() == PixelKind::Bgr48;
    const int largest = isDeep ? SampleMax(bitCount) : 255;
    const int64_t samples = image.Stride() / (isDeep ? 2 : 1);
    std::minstd_rand random(1);
    uint8_t* bits = image.EditBits();
    for (int64_t i = 0; i < samples * height; ++i) {
        const int64_t x = i % samples;
        const auto noise = int64_t(random() % unsigned(largest / 8 + 1));
        const int64_t value = i == 0                      ? 0
                              : i == samples * height - 1 ? largest
                                                          : (x * largest / samples + noise) % (largest + 1);
        if (isDeep)
            reinterpret_cast<uint16_t*>(bits)[i] = uint16_t(value);
        else
            bits[i] = uint8_t(value);
    }
    return image;
}

// The same with a palette of colours.
inline PackedDib TestPalettePicture(int width, int height, int bitCount)
{
    PackedDib image = TestPicture(width, height, bitCount);
    int i = 0;
    for (RgbQuad& color : image.EditPalette()) {
        color = {uint8_t(i * 7), uint8_t(255 - i), uint8_t(i * 3 + 1), 0};
        ++i;
    }
    return image;
}

// Between two samples of one place; 256 when the pictures aren't alike in kind and size. For 8, 24 and 32 bits.
inline int LargestDifference(const PackedDib& a, const PackedDib& b)
{
    if (a.Width() != b.Width() || a.Height() != b.Height() || a.BitCount() != b.BitCount()) return 256;
    int largest = 0;
    for (int y = 0; y < a.Height(); ++y)
        for (int i = 0; i < a.Width() * a.BitCount() / 8; ++i)
            largest = std::max(largest, std::abs(a.Row(y)[i] - b.Row(y)[i]));
    return largest;
}

// The kind of file that is named when one is refused as unsupported.
inline std::string UnsupportedKindOf(const std::function<void()>& open)
{
    try {
        open();
    } catch (const Failure& failure) {
        return qstrcmp(failure.Key(), "ids_unsupportformat") == 0 ? failure.Detail().toStdString() : failure.Key();
    }
    return {};
}
