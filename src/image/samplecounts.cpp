/*
 * Tallies sample values for two uses: one reusable set of counts, and the four histograms of a
 * dialog. Both go through one loop that turns each pixel into a colour, by the palette if there is
 * one, and hands it to a small counting function. The channels lie one after another in a single
 * array of bins, so a channel's number times the bins per channel gives its start.
 */
#include "image/samplecounts.h"

#include "image/pixels.h"
#include "image/tone.h"

#include <algorithm>
#include <functional>
#include <mutex>
#include <numeric>

namespace {

// Calls count(bins, colour) for every pixel. Each band of rows has bins of its own, which are added to the total.
template <class Count> void CountPixels(const PackedDib& image, std::span<uint32_t> total, bool oneCore, Count count)
{
    WithPixelType(image.BitCount(), [&]<class Pixel>(Pixel) {
        const auto countRows = [&](uint32_t* bins, int64_t first, int64_t last) {
            const auto rows = ReadRows<Pixel>(image);
            const ColorOf colorOf(image);
            const Count local = count;
            for (int64_t y = first, width = image.Width(); y < last; ++y) {
                const auto row = rows[y];
                for (int64_t x = 0; x < width; ++x)
                    local(bins, colorOf(row[x]));
            }
        };
        // On one core the rows are counted straight into the total, which therefore has to be
        // zeroed by the caller. No bins or lock are needed.
        if (oneCore) return countRows(total.data(), 0, image.Height());
        std::mutex mutex;
        ForEachBand(image.Height(), image.Stride() / 8, [&](int64_t first, int64_t last) {
            std::vector<uint32_t> bins(total.size());
            countRows(bins.data(), first, last);
            // The lock covers only the adding up, as the counting before it touches nothing but
            // the band's own bins.
            std::lock_guard lock(mutex);
            std::ranges::transform(total, bins, total.begin(), std::plus());
        });
    });
}

bool IsGray(const PackedDib& image)
{
    if (image.Palette().empty()) return image.Kind() == PixelKind::Gray16;
    return std::ranges::all_of(image.Palette(), [](RgbQuad c) { return c.red == c.green && c.red == c.blue; });
}

} // namespace

void CountSamples(const PackedDib& image, SampleCounts& result, CountOptions options)
{
    const size_t top = size_t(ColorMax(image)), bins = top + 1; // a sample of 16 bits may exceed what its image claims
    result.bits = SurplusBits(image) + 8;
    result.mono = options.asGray || IsGray(image);
    // Zeroes the counts of the previous frame too, while a vector that was large enough keeps its
    // memory.
    result.counts.assign(bins * (result.mono ? 1 : 3), 0);
    if (result.mono)
        return CountPixels(image, result.counts, options.oneCore,
                           [=](uint32_t* counts, auto color) { ++counts[std::min<size_t>(color.green, top)]; });
    CountPixels(image, result.counts, options.oneCore, [=](uint32_t* counts, auto color) {
        ++counts[std::min<size_t>(color.red, top)];
        ++counts[bins + std::min<size_t>(color.green, top)];
        ++counts[2 * bins + std::min<size_t>(color.blue, top)];
    });
}

ImageHistograms ComputeImageHistograms(const PackedDib& image)
{
    const size_t top = size_t(ColorMax(image)), bins = top + 1;
    std::vector<uint32_t> all(4 * bins);
    CountPixels(image, all, false, [=](uint32_t* counts, auto color) {
        const auto add = [=](ImageHistograms::Channel channel, int level) {
            if constexpr (sizeof(color.red) == 1)
                ++counts[256 * channel + level]; // nothing to cut, which is three times as fast
            else
                ++counts[bins * channel + std::min<size_t>(level, top)];
        };
        // The weights add up to 100, so white keeps the highest level. The division cuts: red 10,
        // green 20 and blue 30 give 1750 / 100 = 17.
        add(ImageHistograms::Luminosity, (36 * color.red + 53 * color.green + 11 * color.blue) / 100);
        add(ImageHistograms::Red, color.red);
        add(ImageHistograms::Green, color.green);
        add(ImageHistograms::Blue, color.blue);
    });
    ImageHistograms result;
    for (size_t channel = 0; channel < 4; ++channel) {
        ImageHistograms::Levels& counts = result.counts[channel];
        counts.assign(all.begin() + bins * channel, all.begin() + bins * (channel + 1));
        // The sums must be taken before the next step, which repeats the total of a group at each
        // of its levels and would have pixels counted many times.
        std::partial_sum(counts.begin(), counts.end(), std::back_inserter(result.cumulative[channel]));
        counts = CountedAsEightBits(std::move(counts));
        result.maximum[channel] = std::ranges::max(counts);
    }
    return result;
}
