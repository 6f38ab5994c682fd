/*
 * Turns a PackedDib into YUV planes or into plain 8-bit BGR rows. ConvertTo picks the sample type
 * and step by pixel kind, and the type of its target decides which Convert runs. For YUV, pairs of
 * rows are worked off in blocks: Separate splits a stretch of both rows into 8-bit colours,
 * Brightness writes the luma of each, and Difference makes one chroma sample of each 2 x 2 square.
 * Each pair writes to its own rows of the planes, so bands share no output.
 */
#include "platform/trelm/yuv.h"

#include "base/failure.h"
#include "base/parallel.h"
#include "base/processor.h"

namespace {
// The weights of BT.601 as fractions of 256. Sums stay within 16 bits, which lets the compiler vectorise.
struct Weights {
    uint8_t black;
    uint16_t yBlue, yGreen, yRed;
    int16_t uBlue, uGreen, uRed;
    int16_t vBlue, vGreen, vRed;
};
// The luma weights add up to 256 and 220: white gives 65408 >> 8 = 255, or 56228 >> 8 = 219, which
// black raises to 235. Those for u and for v add up to 0, so grey gives 128. Changed weights must
// keep these sums.
constexpr Weights kFull{0, 29, 150, 77, 128, -85, -43, -21, -107, 128};
constexpr Weights kVideo{16, 25, 129, 66, 112, -74, -38, -18, -94, 112};

// Must stay even, or a 2 x 2 square would be split between two blocks and x / 2 would miss its
// chroma sample.
constexpr int kBlock = 256; // pixels whose colours stay in the L1 cache
using Colors = uint8_t[3][kBlock];

// With Step 1 the single grey sample goes to all three colours. The shift keeps the top 8 bits:
// 4095 of 12 bits becomes 4095 >> 4 = 255.
template <class Sample, int Step>
WITH_AVX2_CLONE void Separate(const Sample* __restrict pixels, int count, int shift, Colors& __restrict colors)
{
    for (int x = 0; x < count; ++x)
        for (int color = 0; color < 3; ++color)
            colors[color][x] = uint8_t(pixels[x * Step + (Step > 1 ? color : 0)] >> shift);
}

WITH_AVX2_CLONE void Brightness(const Colors& __restrict from, int count, const Weights& w, uint8_t* __restrict y)
{
    const auto [blue, green, red] = std::array{w.yBlue, w.yGreen, w.yRed};
    for (int x = 0; x < count; ++x) {
        const auto sum = uint16_t(blue * from[0][x] + green * from[1][x] + red * from[2][x] + 128);
        y[x] = uint8_t(w.black + (sum >> 8));
    }
}

// Chroma is subsampled 2 x 2.
WITH_AVX2_CLONE void Difference(const Colors& __restrict upper, const Colors& __restrict lower, int count, int16_t blue,
                                int16_t green, int16_t red, uint8_t* __restrict out)
{
    for (int x = 0; x < count / 2; ++x) {
        const auto mean = [&](int color) {
            const uint8_t *a = upper[color] + 2 * x, *b = lower[color] + 2 * x;
            return int16_t((a[0] + a[1] + b[0] + b[1] + 2) >> 2);
        };
        // Rounds with 127, not 128, because 128 * 255 + 127 = 32767 just fits into int16_t. That
        // extreme gives 128 + 127 = 255, the opposite one 128 + (-32513 >> 8) = 0.
        const auto sum = int16_t(blue * mean(0) + green * mean(1) + red * mean(2) + 127);
        out[x] = uint8_t(128 + (sum >> 8));
    }
}

template <class Sample, int Step> void Convert(const PackedDib& image, int sampleBits, const YuvPlanes& planes)
{
    const Weights& w = planes.fullRange ? kFull : kVideo;
    const int width = image.Width() & ~1;
    ForEachBand(image.Height() / 2, 2 * image.Stride(), [&](int64_t first, int64_t last) {
        Colors colors[2];
        for (int64_t pair = first; pair < last; ++pair)
            for (int x = 0; x < width; x += kBlock) {
                const int count = std::min(kBlock, width - x);
                for (int i = 0; i < 2; ++i) {
                    const int64_t row = 2 * pair + i;
                    const auto* pixels = reinterpret_cast<const Sample*>(image.Row(int(row)));
                    Separate<Sample, Step>(pixels + x * Step, count, sampleBits - 8, colors[i]);
                    Brightness(colors[i], count, w, planes.y + row * planes.yStride + x);
                }
                const int64_t at = pair * planes.uvStride + x / 2;
                Difference(colors[0], colors[1], count, w.uBlue, w.uGreen, w.uRed, planes.u + at);
                Difference(colors[0], colors[1], count, w.vBlue, w.vGreen, w.vRed, planes.v + at);
            }
    });
}

struct BgrRows {
    uint8_t* rows;
    int64_t stride;
};

// Goes through Bits by the stride instead of Row, which keeps the rows in their stored order.
template <class Sample, int Step> void Convert(const PackedDib& image, int sampleBits, const BgrRows& to)
{
    ForEachBand(image.Height(), image.Stride(), [&](int64_t first, int64_t last) {
        for (int64_t row = first; row < last; ++row) {
            const auto* pixels = reinterpret_cast<const Sample*>(image.Bits() + row * image.Stride());
            uint8_t* out = to.rows + row * to.stride;
            for (int x = 0; x < image.Width(); ++x)
                for (int color = 0; color < 3; ++color)
                    *out++ = uint8_t(pixels[x * Step + (Step > 1 ? color : 0)] >> (sampleBits - 8));
        }
    });
}

template <class Target> void ConvertTo(const Target& target, const PackedDib& image)
{
    const int bits = image.BitCount();
    switch (image.Kind()) {
    case PixelKind::Indexed8:
        return Convert<uint8_t, 1>(image, 8, target);
    case PixelKind::Gray16:
        return Convert<uint16_t, 1>(image, bits, target);
    case PixelKind::Bgr24:
        return Convert<uint8_t, 3>(image, 8, target);
    case PixelKind::Bgrx32:
        return Convert<uint8_t, 4>(image, 8, target);
    case PixelKind::Bgr48:
        // Here the bit count covers all three samples: 48 means 16 for each.
        return Convert<uint16_t, 3>(image, bits / 3, target);
    default:
        throw Failure("ids_unsupportformat");
    }
}
} // namespace

void ConvertToYuv(const PackedDib& image, const YuvPlanes& planes)
{
    ConvertTo(planes, image);
}

void ConvertToBgr(const PackedDib& image, uint8_t* rows, int64_t stride)
{
    ConvertTo(BgrRows{rows, stride}, image);
}
