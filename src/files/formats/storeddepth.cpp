/*
 * Gives pictures with samples of two bytes a depth that suits their values. No sample is scaled:
 * Reinterpreted copies the bits and only declares another range. FitDisplayDepth lowers the depth
 * by what the samples use, WithSampleBits raises it.
 */
#include "files/formats/storeddepth.h"

#include "image/pixels.h"

#include <atomic>
#include <cstring>
#include <numeric>

namespace {
int Channels(const PackedDib& image)
{
    return image.Kind() == PixelKind::Gray16 ? 1 : 3;
}

// The bits that are set in any sample.
unsigned UsedBits(const PackedDib& image)
{
    const auto rows = ReadRows<uint16_t>(image);
    const int64_t samples = int64_t(image.Width()) * Channels(image);
    std::atomic<unsigned> used = 0;
    ForEachBand(image.Height(), image.Stride(), [&](int64_t first, int64_t last) {
        // Once bit 14 or 15 is set, FitDisplayDepth arrives at 16 anyway, so the remaining rows
        // are skipped.
        for (int64_t y = first; y < last && used >> 14 == 0; ++y)
            used |= std::accumulate(rows[y], rows[y] + samples, 0u, std::bit_or());
    });
    return used;
}

PackedDib Reinterpreted(const PackedDib& image, int sampleBits)
{
    PackedDib result = image.NewLike(image.Width(), image.Height(), sampleBits * Channels(image));
    // The strides must agree, so both depths have to keep a sample in two bytes.
    std::memcpy(result.EditBits(), image.Bits(), size_t(image.Stride() * image.Height()));
    return result;
}
} // namespace

int SampleBits(int bitCount)
{
    return std::max(8, int(std::bit_width(unsigned(SampleMax(bitCount)))));
}

void FitDisplayDepth(PackedDib& image, ImageInfo& info)
{
    if (SampleBits(image) != 16 || info.storedBits == 16) return;
    // At least 10, rounded up to an even number: a largest sample of 5000 needs 13 bits and gives
    // 14. An earlier storedBits keeps the depth from falling.
    const int bits = (std::max({10, info.storedBits, int(std::bit_width(UsedBits(image)))}) + 1) / 2 * 2;
    if (bits < 16) image = Reinterpreted(image, bits);
    info.storedBits = 16;
}

PackedDib WithSampleBits(const PackedDib& image, int bits)
{
    const int present = SampleBits(image);
    if (present <= 8 || present >= bits) return image;
    const bool exists = PixelKindOf(bits * Channels(image)) == image.Kind(); // colour doesn't come in every depth
    return Reinterpreted(image, exists ? bits : 16);
}

PackedDib OverCommonRange(const PackedDib& image, const ImageInfo& info, int bits)
{
    return info.storedBits >= bits ? WithSampleBits(image, bits) : image;
}
