/*
 * Changes or measures the levels of an image at any depth. Curves and range stretching become a
 * function from level to level that MapByTables applies; curves for samples above 8 bits are first
 * smoothed into lines of fractional values. Binarizing builds a new 1-bit image, unless the image
 * has 1 bit already and a new palette is enough. Median and histograms share CountLevels, which
 * counts bands of rows separately and adds them up under a lock.
 */
#include "image/tone.h"

#include "image/dib.h"
#include "image/pixels.h"

#include <cmath>
#include <mutex>
#include <numeric>

namespace {

// How often the image has each level; level(colour) gives that of a pixel.
template <class Level> LevelCounts CountLevels(const PackedDib& image, Level level)
{
    const auto top = size_t(ColorMax(image)); // a sample of 16 bits may exceed what its image claims
    LevelCounts counts(top + 1);
    std::mutex mutex;
    WithPixelType(image.BitCount(), [&]<class Pixel>(Pixel) {
        ForEachBand(image.Height(), image.Stride(), [&](int64_t first, int64_t last) {
            LevelCounts band(counts.size());
            int64_t* const bins = band.data();
            const auto rows = ReadRows<Pixel>(image);
            const ColorOf colorOf(image);
            for (int64_t y = first, width = image.Width(); y < last; ++y) {
                const auto row = rows[y];
                for (int64_t x = 0; x < width; ++x) {
                    const auto color = colorOf(row[x]);
                    ++bins[sizeof(color.red) == 1 ? size_t(level(color)) : std::min(size_t(level(color)), top)];
                }
            }
            std::lock_guard lock(mutex);
            std::ranges::transform(counts, band, counts.begin(), std::plus());
        });
    });
    return counts;
}

// A curve as deep samples see it. Where it rises by less than a level at a time, its table stays on each for a few
// steps; the line then goes through their middles, or samples that differ would become the same. Black, white and the
// edges of a jump stay where they are.
std::array<double, 256> WithoutSteps(const CurveTable& table)
{
    std::array<double, 256> line;
    double x = 0, y = uint8_t(table[0]); // up to which the line is drawn
    const auto drawTo = [&](double nextX, double nextY) {
        // Fills the whole positions from the last point to the new one, both included. When the
        // two coincide the new level is taken, which also avoids a division by zero.
        for (int i = int(std::ceil(x)); i <= nextX; ++i)
            line[size_t(i)] = nextX == x ? nextY : std::lerp(y, nextY, (i - x) / (nextX - x));
        std::tie(x, y) = std::pair(nextX, nextY);
    };
    const auto levelAt = [&](int i) { return int(uint8_t(table[size_t(i)])); };
    for (int first = 0, last = 0; first < 256; first = last) {
        const int level = levelAt(first);
        // Finds the run of entries with the same level, from first up to but without last.
        while (last < 256 && levelAt(last) == level)
            ++last;
        const bool isEnd = level == 0 || level == 255;
        const bool bendsBefore = isEnd || first == 0 || std::abs(levelAt(first - 1) - level) > 1;
        const bool bendsAfter = isEnd || last == 256 || std::abs(levelAt(last) - level) > 1;
        if (bendsBefore) drawTo(first, level);
        // If a run of 10 covers entries 30 to 32 and one of 11 covers 33 to 35, between neighbours
        // of 9 and 12, the line passes through (31, 10) and (34, 11). Entry 32 then becomes 10.33
        // and entry 33 becomes 10.67.
        if (!bendsBefore && !bendsAfter) drawTo((first + last - 1) / 2.0, level);
        // The last run ends at 256 and so bends here, which draws the line up to entry 255 and
        // leaves no entry unset.
        if (bendsAfter) drawTo(last - 1, level);
    }
    return line;
}

void ApplyDeepCurves(PackedDib& image, const CurveTables& curves)
{
    std::array<std::array<double, 256>, 4> lines;
    std::ranges::transform(curves, lines.begin(), WithoutSteps);
    const auto follow = [](const std::array<double, 256>& line, double level) {
        // Stops at 254 so that the entry after it exists; level 255 then takes exactly the last
        // entry.
        const auto below = size_t(std::min(level, 254.0));
        return std::lerp(line[below], line[below + 1], level - double(below));
    };
    const bool byChannel = DibIsColor(image);
    MapByTables(image, [&, scale = ColorMax(image) / 255.0](int sample, Channel channel) {
        // A sample is brought to the scale of the table without rounding. With 12 bits the scale
        // is 4095 / 255 = 16.06, so 2000 becomes 124.5 and falls between entries 124 and 125.
        const double master = follow(lines[0], sample / scale);
        return int((byChannel ? follow(lines[size_t(3 - channel)], master) : master) * scale + 0.5);
    });
}

} // namespace

bool DibApplyCurves(PackedDib& image, const CurveTables& curves)
{
    if (!image) return false;
    if (ColorMax(image) > 255) {
        ApplyDeepCurves(image, curves);
        return true;
    }
    const bool byChannel = image.BitCount() >= 8 && DibIsColor(image);
    MapByTables(image, [&](int level, Channel channel) {
        const auto master = uint8_t(curves[0][level]);
        // The channel's curve is read at the result of the common one, so their order matters. The
        // tables hold red, green and blue at 1 to 3 while channels count from blue at 0, hence the
        // subtraction.
        return byChannel ? uint8_t(curves[3 - channel][master]) : master;
    });
    return true;
}

bool DibMapRange(PackedDib& image, LevelRange range)
{
    if (!image) return false;
    // Keeps the division below from dividing by zero. A range of 100 to 100 sends 100 to black and
    // 101 to the highest level.
    if (range.high == range.low) ++range.high;
    // The highest level is held in 64 bits because its product with a 16-bit level can exceed an
    // int.
    MapByTables(image, [range, max = int64_t(ColorMax(image))](int level, Channel) {
        if (level < range.low) return 0;
        return int(level > range.high ? max : (level - range.low) * max / (range.high - range.low));
    });
    return true;
}

bool DibBinarize(PackedDib& image, int threshold)
{
    if (!image) return false;
    const int middle = (ColorMax(image) + 1) / 2;
    // A luminance equal to the threshold is white only for thresholds in the upper half. With a
    // highest level of 255, grey 130 at threshold 130 gives 13000 > 12999 and is white, while grey
    // 100 at threshold 100 gives 10000 > 10000 and is black.
    const bool tieIsWhite = threshold >= (image.BitCount() == 1 ? middle : middle + 1);
    const auto isWhite = [black = 100 * threshold - (tieIsWhite ? 1 : 0)](auto color) {
        return 30 * color.red + 59 * color.green + 11 * color.blue > black; // in whole numbers, or grey misses its ties
    };
    if (image.BitCount() == 1) {
        for (RgbQuad& color : image.EditPalette())
            color.red = color.green = color.blue = isWhite(color) ? 255 : 0;
        return true;
    }
    PackedDib result = image.NewLike(image.Width(), image.Height(), 1);
    const auto bytes = EditRows<uint8_t>(result);
    WithPixelType(image.BitCount(), [&]<class Pixel>(Pixel) {
        const auto rows = ReadRows<Pixel>(image);
        const ColorOf color(image);
        ForEachBand(image.Height(), image.Stride(), [&, width = image.Width()](int64_t first, int64_t last) {
            for (int64_t y = first; y < last; ++y)
                for (int x = 0; x < width; x += 8) {
                    int byte = 0;
                    // The leftmost pixel goes into the highest bit. In a row of 10 pixels the
                    // second byte holds two, in bits 7 and 6, and its other bits stay 0.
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
    LevelCounts below = CountLevels(image, [](auto color) { return Luminance(color); });
    std::partial_sum(below.begin(), below.end(), below.begin());
    // After the summing, each entry holds the number of pixels up to and with its level, and the
    // last one holds them all.
    const int64_t half = below.back() / 2;
    const auto above = std::upper_bound(below.begin() + 1, below.end(), half);
    if (above == below.end()) return 0;
    // Steps back one level if the count there is nearer to half; a tie keeps the higher level.
    // Counts of 4, 5 and 1 add up to 4, 9 and 10: half is 5, the search stops at level 1, and 4 is
    // nearer than 9, so the result is 0.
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

LevelCounts CountedAsEightBits(LevelCounts counts)
{
    // The number of levels must be a multiple of 256; with fewer than 256 the group would be 0 and
    // the loop would never advance. 4096 levels form groups of 16, while 256 levels come back
    // unchanged.
    const auto group = std::ssize(counts) / 256;
    for (auto first = counts.begin(); first != counts.end(); first += group)
        std::fill_n(first, group, std::accumulate(first, first + group, int64_t(0)));
    return counts;
}
