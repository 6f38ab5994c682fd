#include "image/dib.h"

#include "image/pixels.h"
#include "image/tone.h"

#include <mutex>

namespace {

// How many pixels have each value, for every channel. Grey of 9 to 16 bits and palette indices have only one.
using Histogram = std::vector<std::vector<int64_t>>;

template <class Row> void CountRow(Histogram& histogram, Row row, int width)
{
    int64_t* const blue = histogram.front().data();
    if constexpr (requires { row[0].blue; }) {
        int64_t *const green = histogram[kGreen].data(), *const red = histogram[kRed].data();
        for (int x = 0; x < width; ++x) {
            ++blue[row[x].blue];
            ++green[row[x].green];
            ++red[row[x].red];
        }
    } else {
        for (int x = 0; x < width; ++x)
            ++blue[row[x]];
    }
}

Histogram CountPixels(const PackedDib& image)
{
    const bool colors = PaletteEntries(image.BitCount()) == 0 && image.Kind() != PixelKind::Gray16;
    const Histogram empty(colors ? 3 : 1, std::vector<int64_t>(TableSize(image)));
    Histogram result = empty;
    std::mutex mutex;
    WithPixelType(image.BitCount(), [&]<class Pixel>(Pixel) {
        ForEachBand(image.Height(), image.Stride(), [&, rows = ReadRows<Pixel>(image)](int64_t first, int64_t last) {
            Histogram band = empty;
            for (int64_t y = first; y < last; ++y)
                CountRow(band, rows[y], image.Width());
            std::lock_guard lock(mutex);
            for (size_t channel = 0; channel < band.size(); ++channel)
                std::ranges::transform(result[channel], band[channel], result[channel].begin(), std::plus());
        });
    });
    return result;
}

// The same for what the indices of a palette image mean.
Histogram CountColors(const PackedDib& image)
{
    const Histogram counted = CountPixels(image);
    const auto palette = image.Palette();
    if (palette.empty()) return counted;
    Histogram result(3, std::vector<int64_t>(256));
    for (size_t i = 0; i < palette.size(); ++i) {
        result[kBlue][palette[i].blue] += counted[0][i];
        result[kGreen][palette[i].green] += counted[0][i];
        result[kRed][palette[i].red] += counted[0][i];
    }
    return result;
}

// The values that become black and white. Where white doesn't lie above black there is nothing to stretch.
struct Bounds {
    int black, white;

    bool Changes(int max) const { return white > black && (black > 0 || white < max); }
    int Stretch(int value, int max) const
    {
        if (value < black) return 0;
        return value > white ? max : int(int64_t(value - black) * max / (white - black));
    }
};

// black: the first value that more than blackCount pixels don't exceed. white: the last one that at most whiteCount
// pixels don't exceed; -1 for a channel that is all but unused.
Bounds FindBounds(const std::vector<int64_t>& counts, int64_t blackCount, int64_t whiteCount)
{
    Bounds bounds{0, -1};
    int64_t total = 0;
    for (const int64_t count : counts) {
        total += count;
        bounds.black += total <= blackCount;
        bounds.white += total <= whiteCount;
    }
    return bounds;
}

std::vector<Bounds> FindBounds(const Histogram& channels, int64_t blackCount, int64_t whiteCount)
{
    std::vector<Bounds> result;
    for (const auto& counts : channels)
        result.push_back(FindBounds(counts, blackCount, whiteCount));
    return result;
}

Bounds JointBounds(const std::vector<Bounds>& channels)
{
    return {std::ranges::min(channels, {}, &Bounds::black).black, std::ranges::max(channels, {}, &Bounds::white).white};
}

// Whether any of the values that occur gets another one.
bool ChangesAny(const std::vector<int64_t>& counts, Bounds bounds, int max)
{
    if (!bounds.Changes(max)) return false;
    for (int value = 0; const int64_t count : counts) {
        if (count > 0 && bounds.Stretch(value, max) != value) return true;
        ++value;
    }
    return false;
}

// alike: all channels by the same bounds.
bool Stretch(PackedDib& image, double lowFraction, double highFraction, bool alike)
{
    if (!image) return false;
    const int64_t pixels = int64_t(image.Width()) * image.Height();
    const Histogram counts = CountColors(image);
    // With nothing to cut off, the brightest pixels still bound white.
    std::vector<Bounds> channels = FindBounds(counts, int64_t(double(pixels) * lowFraction),
                                              std::min(int64_t(double(pixels) * highFraction), pixels - 1));
    if (alike) std::ranges::fill(channels, JointBounds(channels));

    const int max = ColorMax(image);
    if (std::ranges::equal(counts, channels, [max](auto& c, Bounds bounds) { return !ChangesAny(c, bounds, max); }))
        return false;
    MapByTables(image, [&](int sample, Channel channel) {
        const Bounds bounds = channels[channel];
        return bounds.Changes(max) ? bounds.Stretch(sample, max) : sample;
    });
    return true;
}

} // namespace

bool DibAutoLevel(PackedDib& image, double lowFraction, double highFraction)
{
    return Stretch(image, lowFraction, highFraction, false);
}

bool DibAutoContrast(PackedDib& image, double lowFraction, double highFraction)
{
    return Stretch(image, lowFraction, highFraction, true);
}

LevelRange DibAutoRange(const PackedDib& image)
{
    if (!image) return {};
    const int64_t pixels = int64_t(image.Width()) * image.Height();
    const Bounds all = JointBounds(FindBounds(CountColors(image), pixels * 5 / 1000, pixels * 995 / 1000));
    const int max = ColorMax(image);
    return all.white > all.black ? LevelRange{all.black, std::min(all.white, max)} : LevelRange{0, max};
}
