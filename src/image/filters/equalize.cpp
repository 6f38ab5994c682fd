/*
 * Remaps levels by cumulative histograms, either over the whole image or tile by tile. Both paths
 * work on the copy from WithLevels and move it into the image at the end, so a refused call leaves
 * the image as it was. MapByHistogram merges the histograms of bands, builds one table and applies
 * it to the samples. ForEachTile gives each tile its own histogram and lets a callback change the
 * pixels through Tile::Map. The public functions supply the mapping: a transfer curve or a linear
 * stretch between two levels.
 */
#include "image/filters/equalize.h"

#include "image/dib.h"
#include "image/pixels.h"

#include <numbers>
#include <numeric>

namespace {

using Color = Bgr<uint8_t>;
constexpr double kDarkShare = 0.03, kBrightShare = 0.97;

double LuminanceOf(Color color)
{
    return 0.299 * color.red + 0.587 * color.green + 0.114 * color.blue;
}

uint8_t Limited(double level)
{
    return uint8_t(std::clamp(level, 0.0, 255.0));
}

// For each level, how many pixels have it or a lower one.
class CumulativeHistogram {
public:
    CumulativeHistogram() = default;
    // Counts single levels first; the running sum at the end makes them cumulative. Pixels that
    // aren't 8 bits wide are read as three-byte colours and counted by luminance. part has to lie
    // in the image.
    CumulativeHistogram(const PackedDib& image, const QRect& part)
    {
        for (int y = part.top(); y <= part.bottom(); ++y) {
            const uint8_t* row = image.Row(y);
            if (image.BitCount() == 8)
                for (int x = part.left(); x <= part.right(); ++x)
                    ++m_counts[row[x]];
            else
                for (int x = part.left(); x <= part.right(); ++x)
                    ++m_counts[Limited(LuminanceOf(reinterpret_cast<const Color*>(row)[x]))];
        }
        std::partial_sum(m_counts.begin(), m_counts.end(), m_counts.begin());
    }

    void Add(const CumulativeHistogram& other)
    {
        // Cumulative counts of separate parts can be added level by level, and the result is again
        // cumulative.
        std::ranges::transform(m_counts, other.m_counts, m_counts.begin(), std::plus());
    }

    // The first level whose share of the pixels is above the given one, or reaches it.
    int FirstAbove(double share) const { return Level(std::ranges::upper_bound(m_counts, share, {}, ShareOf())); }
    // Both searches are binary and rely on the counts not falling from one level to the next. With
    // counts 3, 3, 10 and a share of 0.3, this gives level 0 and FirstAbove gives level 2.
    int FirstReaching(double share) const { return Level(std::ranges::lower_bound(m_counts, share, {}, ShareOf())); }

    // What each level becomes.
    std::array<double, 256> Through(EqualizeCurve curve) const
    {
        std::array<double, 256> levels;
        // Levels below the darkest one present stay 0, even for the logarithmic curve, which gives
        // 1 - e at a share of 0. The results can leave 0..255, so callers limit them.
        double level = 0;
        for (size_t i = 0; i < levels.size(); ++i) {
            if (m_counts[i] != (i > 0 ? m_counts[i - 1] : 0)) level = Transfer(curve, ShareOf()(m_counts[i]));
            levels[i] = level;
        }
        return levels;
    }

private:
    using Counts = std::array<int64_t, 256>;
    struct Share {
        double total;
        double operator()(int64_t count) const { return double(count) / total; }
    };
    Share ShareOf() const { return {double(m_counts.back())}; }
    int Level(Counts::const_iterator count) const { return int(count - m_counts.begin()); }

    static double Transfer(EqualizeCurve curve, double share)
    {
        using std::numbers::e;
        // A share of 0.5 becomes about 220 here, 127.5 on the linear curve and about 13 on the
        // logarithmic one. A share of 1 gives slightly more than 255, which Limited cuts.
        if (curve == EqualizeCurve::Exponential) return 50 * std::log(163.3133 * share + 1);
        if (curve == EqualizeCurve::Linear || share == 1) return 255 * share; // rounding must not cost white
        return std::exp(std::log(e + 255) * share) - e;
    }

    Counts m_counts{};
};

// Maps every sample through the table that tableFor(histogram of the whole image) gives as a function of the level.
template <class TableFor> bool MapByHistogram(PackedDib& image, TableFor tableFor)
{
    PackedDib result = WithLevels(image);
    if (!result) return false;
    CumulativeHistogram whole;
    std::mutex mutex;
    // Each band is counted without the lock, which guards just the short addition to the shared
    // histogram.
    ForEachBand(result.Height(), result.Stride(), [&](int64_t first, int64_t last) {
        const CumulativeHistogram band(result, {0, int(first), result.Width(), int(last - first)});
        const std::lock_guard lock(mutex);
        whole.Add(band);
    });
    const auto table = tableFor(whole);
    if (result.BitCount() == 8) // its pixels, so that it keeps the ramp
        MapPixels<uint8_t>(result, table);
    else
        MapByTables(result, [&](int level, Channel) { return table(uint8_t(level)); });
    image = std::move(result);
    return true;
}

// Level: a whole one, or a luminance.
template <class Level> Level Stretched(Level level, int low, int high)
{
    if (level < low) return 0;
    if (level > high) return 255;
    // Past the two tests low can't exceed high, so equality is the one case that would divide by
    // 0. With low 50 and high 150, 100 becomes 127 as an int and 127.5 as a double.
    return low == high ? level : (level - low) * 255 / (high - low);
}

// The pixels of one tile, which are changed where they are.
struct Tile {
    PixelRows<uint8_t, uint8_t> rows;
    bool gray;
    QRect rect;

    // newLevel(level) takes a grey as an int, a luminance as a double.
    template <class NewLevel> void Map(NewLevel newLevel) const
    {
        for (int y = rect.top(); y <= rect.bottom(); ++y)
            for (int x = rect.left(); x <= rect.right(); ++x) {
                if (gray) {
                    rows[y][x] = Limited(newLevel(int(rows[y][x])));
                    continue;
                }
                Color& color = reinterpret_cast<Color*>(rows[y])[x];
                const double luminance = LuminanceOf(color);
                // One factor for the three channels keeps their proportions until one is cut at
                // 255. Black has no luminance to divide by and stays black.
                const double factor = luminance > 0 ? newLevel(luminance) / luminance : 0;
                color = {Limited(color.blue * factor), Limited(color.green * factor), Limited(color.red * factor)};
            }
    }
};

bool ForEachTile(PackedDib& image, int size, Progress& progress,
                 const std::function<void(const Tile&, const CumulativeHistogram&)>& change)
{
    PackedDib result = WithLevels(image);
    const int width = result.Width(), height = result.Height();
    if (size < 1 || size > std::min(width, height)) return false;
    const auto pixels = EditRows<uint8_t>(result);
    // The last tile takes the rest when less than two sizes remain: a width of 100 with size 30
    // gives tiles of 30, 30 and 40.
    const auto extent = [size](int start, int end) { return end - start < 2 * size ? end - start : size; };
    // Counts finished tile rows rather than using their index, since bands may finish in a
    // different order.
    std::atomic<int> done = 0;
    ForEachBand(height / size, 4 * size * result.Stride(), [&](int64_t first, int64_t last) {
        for (int top = int(first) * size; top < last * size; top += size) {
            progress.ThrowIfCancelled();
            for (int left = 0; left + size <= width; left += size) {
                const QRect rect(left, top, extent(left, width), extent(top, height));
                // The histogram is complete before change starts to write, and tiles don't
                // overlap, so no tile sees the new levels of another.
                change({pixels, result.BitCount() == 8, rect}, {result, rect});
            }
            progress.Report(++done, height / size);
        }
    });
    image = std::move(result);
    return true;
}

} // namespace

bool DibEqualize(PackedDib& image, EqualizeCurve curve)
{
    return MapByHistogram(image, [curve](const CumulativeHistogram& histogram) {
        return [levels = histogram.Through(curve)](uint8_t level) { return Limited(levels[level]); };
    });
}

bool DibStretch(PackedDib& image)
{
    // Whether the image has colour is asked here, before MapByHistogram converts and replaces it.
    return MapByHistogram(image, [color = DibIsColor(image)](const CumulativeHistogram& histogram) {
        // The two choices differ where a share is met exactly. With one pixel at each level from 0
        // to 99, grey stretches 3..95 and colour 2..96.
        const int low = color ? histogram.FirstReaching(kDarkShare) : histogram.FirstAbove(kDarkShare);
        const int beyond = color ? histogram.FirstAbove(kBrightShare) : histogram.FirstReaching(kBrightShare);
        // If level 0 alone reaches the bright share, low is 0 as well, and a high of 255 leaves
        // the levels unchanged.
        return [low, high = beyond > 0 ? beyond - 1 : 255](uint8_t level) {
            return uint8_t(Stretched<int>(level, low, high));
        };
    });
}

bool DibLocalEqualize(PackedDib& image, EqualizeCurve curve, int tileSize, Progress& progress)
{
    return ForEachTile(image, tileSize, progress, [curve](const Tile& tile, const CumulativeHistogram& histogram) {
        const std::array<double, 256> levels = histogram.Through(curve);
        // The table is indexed by the whole level, but its entry is passed on as a double, so a
        // colour's factor keeps the fraction.
        tile.Map([&](double level) { return levels[Limited(level)]; });
    });
}

bool DibLocalStretch(PackedDib& image, int tileSize, Progress& progress)
{
    return ForEachTile(image, tileSize, progress, [](const Tile& tile, const CumulativeHistogram& histogram) {
        // Also keeps the divisor in Stretched well above 0 and skips tiles whose high falls below
        // low.
        constexpr int kLeastSpread = 5;
        const int low = histogram.FirstAbove(kDarkShare), high = histogram.FirstReaching(kBrightShare) - 1;
        if (high - low >= kLeastSpread) tile.Map([=](auto level) { return Stretched(level, low, high); });
    });
}
