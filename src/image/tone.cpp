#include "image/tone.h"

#include "image/dib.h"
#include "image/pixels.h"

#include <mutex>
#include <numeric>

namespace {

float FloatLuminance(auto color)
{
    return 0.3f * color.red + 0.59f * color.green + 0.11f * color.blue;
}

// Calls routine(rows, color): the rows of the image, and what gives the colour of one of their pixels.
template <class Routine> void WithByteColors(const PackedDib& image, Routine routine)
{
    if (!IsPaletteOr24(image)) return;
    WithPixelType(image.BitCount(), [&]<class Pixel>(Pixel) {
        if constexpr (std::is_empty_v<Pixel> || sizeof(Pixel) == 1 || sizeof(Pixel) == 3)
            routine(ReadRows<Pixel>(image), ColorOf(image));
    });
}

template <class Level> LevelCounts CountLevels(const PackedDib& image, Level level)
{
    LevelCounts counts{};
    std::mutex mutex;
    WithByteColors(image, [&](auto rows, ColorOf color) {
        ForEachBand(image.Height(), image.Stride(), [&, width = image.Width()](int64_t first, int64_t last) {
            LevelCounts band{};
            for (int64_t y = first; y < last; ++y)
                for (int x = 0; x < width; ++x)
                    ++band[size_t(level(color(rows[y][x])))];
            std::lock_guard lock(mutex);
            std::ranges::transform(counts, band, counts.begin(), std::plus());
        });
    });
    return counts;
}

} // namespace

bool DibApplyCurves(PackedDib& image, const CurveTables& curves)
{
    if (!IsPaletteOr24(image)) return false;
    const bool byChannel = image.BitCount() >= 8 && DibIsColor(image);
    MapByTables(image, [&](int level, Channel channel) {
        const auto master = uint8_t(curves[0][level]);
        return byChannel ? uint8_t(curves[3 - channel][master]) : master;
    });
    return true;
}

bool DibMapRange(PackedDib& image, LevelRange range)
{
    if (!IsPaletteOr24(image)) return false;
    if (range.high == range.low) ++range.high;
    MapByTables(image, [range](int level, Channel) {
        if (level < range.low) return 0;
        return level > range.high ? 255 : (level - range.low) * 255 / (range.high - range.low);
    });
    return true;
}

bool DibBinarize(PackedDib& image, int threshold)
{
    if (!IsPaletteOr24(image)) return false;
    const bool tieIsWhite = threshold >= (image.BitCount() == 1 ? 128 : 129);
    const auto isWhite = [tieIsWhite, limit = float(threshold)](auto color) {
        return tieIsWhite ? FloatLuminance(color) >= limit : FloatLuminance(color) > limit;
    };
    if (image.BitCount() == 1) {
        for (RgbQuad& color : image.EditPalette())
            color.red = color.green = color.blue = isWhite(color) ? 255 : 0;
        return true;
    }
    PackedDib result = image.NewLike(image.Width(), image.Height(), 1);
    const auto bytes = EditRows<uint8_t>(result);
    WithByteColors(image, [&](auto rows, ColorOf color) {
        ForEachBand(image.Height(), image.Stride(), [&, width = image.Width()](int64_t first, int64_t last) {
            for (int64_t y = first; y < last; ++y)
                for (int x = 0; x < width; x += 8) {
                    int byte = 0;
                    for (int bit = 0, count = std::min(8, width - x); bit < count; ++bit)
                        byte |= isWhite(color(rows[y][x + bit])) << (7 - bit);
                    bytes[y][x / 8] = uint8_t(byte);
                }
        });
    });
    image = std::move(result);
    return true;
}

int DibMedianLuminance(const PackedDib& image)
{
    LevelCounts below = CountLevels(image, [](auto color) { return int(FloatLuminance(color)); });
    std::partial_sum(below.begin(), below.end(), below.begin());
    const int64_t half = below.back() / 2;
    const auto above = std::upper_bound(below.begin() + 1, below.end(), half);
    if (above == below.end()) return 0;
    return int(above - below.begin()) - (std::abs(above[-1] - half) < *above - half);
}

LevelCounts DibChannelHistogram(const PackedDib& image, HistogramChannel channel)
{
    switch (channel) {
    case HistogramChannel::Red:
        return CountLevels(image, [](auto color) { return color.red; });
    case HistogramChannel::Green:
        return CountLevels(image, [](auto color) { return color.green; });
    case HistogramChannel::Blue:
        return CountLevels(image, [](auto color) { return color.blue; });
    case HistogramChannel::Luminance:
        return CountLevels(image, [](auto color) { return Luminance(color); });
    }
    return {};
}
