/*
 * Reworks a picture after the tone: its edges, noise, tone curve and false colours. Four of the
 * effects are the same box filter with other amounts, radii and limits; they meet in FilterDetail,
 * which picks the sample type, while Filtered sums the squares row by row in parallel bands. Tone
 * mapping and pseudo colour do without the filter. PartOfRange reads a range without testing for
 * it, so its effects may run only on models that have the option.
 */
#include "base/processor.h"
#include "image/colormaps.h"
#include "image/convert.h"
#include "image/pixels.h"
#include "platform/sarnix/levels.h"
#include "platform/sarnix/referenceframe.h"
#include "platform/sarnix/simulated/effects.h"

#include <algorithm>
#include <cmath>

// What a simulated camera does to its picture after the tone.

using enum CameraOptionCode;

namespace {

// Detail is what a sample differs from the mean of the square around it. Where it lies between the two limits, in
// levels of 8 bits, it is added once more, times the amount: above 0 that sharpens, below it smooths.
struct DetailFilter {
    int radius = 1;
    float amount = 0;
    float least = 0, most = 256;
};

template <class Sample> WITH_AVX2_CLONE void AddRow(int* __restrict sums, const Sample* __restrict row, int count)
{
    for (int i = 0; i < count; ++i)
        sums[i] += row[i];
}

// With amount 1, a sample of 110 in a mean of 100 becomes 120; with amount -1 it becomes the mean.
// Limits grow with white, so a threshold of 4 is 1028 in 16 bits.
template <class Sample>
WITH_AVX2_CLONE void FilterRow(const Sample* __restrict from, const int* __restrict sums, Sample* __restrict to,
                               int count, const DetailFilter filter, float white)
{
    const float share = 1 / float((2 * filter.radius + 1) * (2 * filter.radius + 1));
    const float least = filter.least * white / 255, most = filter.most * white / 255;
    for (int i = 0; i < count; ++i) {
        const float sample = from[i], detail = sample - float(sums[i]) * share, size = std::abs(detail);
        const float amount = (size >= least) & (size <= most) ? filter.amount : 0.0f;
        to[i] = Sample(int(std::min(std::max(sample + amount * detail + 0.5f, 0.0f), white)));
    }
}

template <class Sample> PackedDib Filtered(const PackedDib& image, const DetailFilter& filter)
{
    // The result needs rows of its own, since the rows around each line must still be unfiltered
    // when they are summed.
    PackedDib result = image.NewLike();
    const auto from = ReadRows<Sample>(image);
    const auto to = EditRows<Sample>(result);
    const int channels = ChannelsOf(image), count = image.Width() * channels, rim = filter.radius * channels;
    ForEachBand(image.Height(), image.Stride() * filter.radius, [&](int64_t first, int64_t last) {
        std::vector<int> columns, squares;
        for (int64_t y = first; y < last; ++y) {
            columns.assign(size_t(count + 2 * rim), 0);
            squares.assign(size_t(count), 0);
            for (int64_t line = y - filter.radius; line <= y + filter.radius; ++line)
                AddRow(&columns[rim], from[std::clamp<int64_t>(line, 0, image.Height() - 1)], count);
            for (int i = 0; i < rim; ++i) { // the edges go on
                // Works outwards from the picture, each step copying the sum one pixel further in,
                // so the edge pixel is repeated with its channels in place.
                columns[rim - 1 - i] = columns[rim - 1 - i + channels];
                columns[rim + count + i] = columns[rim + count + i - channels];
            }
            // Steps by whole pixels, so channels don't mix: radius 1 with three channels gives the
            // shifts 0, 3 and 6, which are the left, the own and the right pixel.
            for (int shift = 0; shift <= 2 * rim; shift += channels)
                AddRow(squares.data(), &columns[shift], count);
            FilterRow(from[y], squares.data(), to[y], count, filter, float(SampleMax(image.BitCount())));
        }
    });
    return result;
}

void FilterDetail(PackedDib& image, const DetailFilter& filter)
{
    if (filter.amount == 0) return;
    image = IsDeep(image) ? Filtered<uint16_t>(image, filter) : Filtered<uint8_t>(image, filter);
}

float PartOfRange(const CameraSettings& settings, CameraOptionCode option)
{
    return float(settings[option]) / float(settings.Range(option)->max);
}

QRgb ColorOfOption(OptionValue color)
{
    // The lowest byte is red: 0x010203 gives red 3, green 2 and blue 1. qRgb masks off the higher
    // bits.
    return qRgb(int(color), int(color >> 8), int(color >> 16));
}

} // namespace

// The sensor is drawn in full colour, so all that is left of the better methods is their crisper edges.
void ApplyDemosaicMethod(PackedDib& image, const CameraSettings& settings)
{
    // Indexed by the option's value, so that must stay within 0 to 4. Methods 0 and 2 leave the
    // picture as it is.
    constexpr float kCrispness[] = {0, 0.3f, 0, 0.6f, 0.45f};
    FilterDetail(image, {.amount = kCrispness[settings[DemosaicMethod]]});
}

void ReduceNoise(PackedDib& image, const CameraSettings& settings)
{
    const float level = PartOfRange(settings, settings.Range(NoiseReduction) ? NoiseReduction : DenoiseLevel);
    // At level 0.5 half of the detail goes, where it is no more than 20 levels; at level 1 a
    // sample becomes the mean of its square.
    FilterDetail(image, {.radius = 2, .amount = -level, .most = 8 + 24 * level}); // edges stay
}

void ApplyUnsharpMask(PackedDib& image, const CameraSettings& settings)
{
    FilterDetail(image, {.radius = int(settings[SharpenRadius]),
                         .amount = float(settings[SharpenStrength]) / 100,
                         .least = float(settings[SharpenThreshold])});
}

void ApplySharpness(PackedDib& image, const CameraSettings& settings)
{
    // The full setting adds twice the detail, so a sample then differs from its surroundings three
    // times as much.
    FilterDetail(image, {.amount = 2 * PartOfRange(settings, Sharpness)});
}

// The scene is drawn as the logarithmic mapping shows it; the others lift the shadows less.
void ApplyToneMapping(PackedDib& image, const CameraSettings& settings)
{
    constexpr int kLogarithmic = 2;
    // Must return here: the bend would be 0 and the curve 0/0.
    if (settings[ToneMapping] == kLogarithmic) return;
    const double white = SampleMax(image.BitCount()), bend = 0.7 * double(kLogarithmic - settings[ToneMapping]);
    MapCameraSamples(image, [=](int sample, int) {
        // Black and white stay put. With mapping 0 the bend is 1.4, and half of white falls to
        // about a third.
        return int(white * std::expm1(bend * sample / white) / std::expm1(bend) + 0.5);
    });
}

void ApplyPseudoColor(PackedDib& image, const CameraSettings& settings)
{
    if (settings[PseudoColorMap] == 0) return;
    if (ChannelsOf(image) == 1) image = ExpandDibTo24(image);
    DibPseudoColor(image, {int(settings[PseudoColorMap]), ColorOfOption(settings[PseudoColorStart]),
                           ColorOfOption(settings[PseudoColorEnd])});
}
