/*
 * Computes the grey statistics of the pixels in a region in a single pass over the image. The
 * region is cut to the image, its rows are summed in bands, and the sums of the bands are merged
 * into one total. Mean and deviations are derived from that total at the end, so no pixel is read
 * twice.
 */
#include "measure/objects/intensity.h"

#include "image/pixels.h"

#include <cmath>
#include <mutex>

namespace {

struct Sums {
    uint64_t count = 0, sum = 0, squares = 0;
    // These starting values lose every comparison, so merging a band in which no pixel was inside
    // leaves the total's extremes alone.
    uint32_t min = UINT32_MAX, max = 0;

    void Add(uint32_t gray)
    {
        ++count;
        sum += gray;
        squares += uint64_t(gray) * gray;
        min = std::min(min, gray);
        max = std::max(max, gray);
    }
    void Add(const Sums& other)
    {
        count += other.count;
        sum += other.sum;
        squares += other.squares;
        min = std::min(min, other.min);
        max = std::max(max, other.max);
    }
};

// In whole numbers: a grey has to keep its value, and fractions add up to a little less than it.
template <class Color> uint32_t GrayOf(Color color)
{
    return (299u * color.red + 587u * color.green + 114u * color.blue) / 1000;
}

template <class Pixel> Sums SumPixels(const PackedDib& image, const ObjectRegion& region, const QRect& box)
{
    Sums total;
    std::mutex mutex;
    ForEachBand(box.height(), int64_t(box.width()) * 8, [&](int64_t first, int64_t last) {
        const auto rows = ReadRows<Pixel>(image);
        const ColorOf colorOf(image);
        // Starts as 1 so that every pixel counts when the region has no mark. With one, it is
        // cleared for each row, since mark only sets pixels and would leave those of the row
        // before.
        std::vector<uint8_t> inside(size_t(box.width()), 1);
        Sums sums;
        for (int64_t y = box.top() + first; y < box.top() + last; ++y) {
            if (region.mark) {
                std::ranges::fill(inside, uint8_t(0));
                region.mark(box.left(), int(y), inside);
            }
            const auto row = rows[y];
            for (int x = 0; x < box.width(); ++x) {
                if (!inside[size_t(x)]) continue;
                // 16-bit pixels count with their own value, others are turned into a grey first.
                if constexpr (std::is_same_v<Pixel, uint16_t>)
                    sums.Add(row[box.left() + x]);
                else
                    sums.Add(GrayOf(colorOf(row[box.left() + x])));
            }
        }
        // Each band adds up its own sums and takes the lock once, not for every pixel.
        const std::lock_guard lock(mutex);
        total.Add(sums);
    });
    return total;
}

} // namespace

std::optional<IntensityStats> MeasureIntensity(const PackedDib& image, const ObjectRegion& region)
{
    if (!image) return std::nullopt;
    // Rows and columns are read unchecked later, so the box must lie within the image from here
    // on.
    const QRect box = region.box & QRect(0, 0, image.Width(), image.Height());
    if (box.isEmpty()) return std::nullopt;
    Sums sums;
    WithPixelType(image.BitCount(), [&]<class Pixel>(Pixel) { sums = SumPixels<Pixel>(image, region, box); });
    // The sample deviation divides by count - 1, which needs two pixels.
    if (sums.count < 2) return std::nullopt;

    const auto count = static_cast<long double>(sums.count);
    const long double mean = sums.sum / count;
    // The sum of squared deviations, without a second pass: greys 10 and 14 give 296 - 24 * 12 =
    // 8, hence deviations of 2 and about 2.83. Rounding could push it just below 0 for an even
    // area, and the root would fail.
    const double deviations = std::max(0.0, double(sums.squares - sums.sum * mean));
    return IntensityStats{int64_t(sums.count),
                          sums.min,
                          sums.max,
                          double(mean),
                          std::sqrt(deviations / double(sums.count)),
                          std::sqrt(deviations / double(sums.count - 1))};
}
