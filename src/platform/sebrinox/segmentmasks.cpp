#include "platform/sebrinox/segmentmasks.h"

#include <numeric>
#include <opencv2/imgproc.hpp>

namespace {

using Gray = cv::Mat_<uint16_t>; // of the region, from the top
using Counts = std::vector<int64_t>;

bool Contains(const CountColorBox& box, Channels color)
{
    return (color[0] >= box.rmin) & (color[0] <= box.rmax) & (color[1] >= box.gmin) & (color[1] <= box.gmax) &
           (color[2] >= box.bmin) & (color[2] <= box.bmax);
}

template <class Test> PixelRuns FindColors(const PackedDib& image, const QRect& region, Test test)
{
    PixelRuns runs;
    WithColors(image, [&](auto rows, ColorOf colorOf) {
        runs = FindRuns(region, [&](int y, uint8_t* flags) {
            const auto row = rows[y];
            for (int x = region.left(); x <= region.right(); ++x) {
                const auto color = colorOf(row[x]);
                *flags++ = test(Channels{color.red, color.green, color.blue});
            }
        });
    });
    return runs;
}

Gray GrayOf(const PackedDib& image, const QRect& region)
{
    Gray gray(region.height(), region.width());
    WithColors(image, [&](auto rows, ColorOf colorOf) {
        ForEachBand(gray.rows, int64_t(gray.cols) * 5, [&](int64_t first, int64_t last) {
            for (int y = int(first); y < last; ++y) {
                const auto row = rows[region.top() + y];
                for (int x = region.left(); uint16_t & level : std::span(gray[y], size_t(gray.cols)))
                    level = uint16_t(Brightness(colorOf(row[x++])));
            }
        });
    });
    return gray;
}

Counts CountLevels(const Gray& gray, size_t levels)
{
    Counts counts(levels);
    std::mutex mutex;
    ForEachBand(gray.rows, int64_t(gray.cols) * 2, [&](int64_t first, int64_t last) {
        Counts own(levels);
        for (const uint16_t level : std::span(gray[int(first)], size_t((last - first) * gray.cols)))
            ++own[level];
        const std::lock_guard lock(mutex);
        std::ranges::transform(counts, own, counts.begin(), std::plus());
    });
    return counts;
}

// The level up to which the dark side goes, such that the sides differ most in valueOf(level): Otsu's rule. Nothing
// when there is only one level.
template <class ValueOf> std::optional<int> OtsuThreshold(const Counts& counts, ValueOf valueOf)
{
    double total = 0, totalSum = 0;
    for (size_t level = 0; level < counts.size(); ++level) {
        total += double(counts[level]);
        totalSum += double(counts[level]) * valueOf(int(level));
    }
    std::optional<int> best;
    double dark = 0, darkSum = 0, bestVariance = 0;
    for (size_t level = 0; level < counts.size(); ++level) {
        dark += double(counts[level]);
        darkSum += double(counts[level]) * valueOf(int(level));
        if (counts[level] == 0 || dark == total) continue;
        const double variance =
            dark * (total - dark) * std::pow(darkSum / dark - (totalSum - darkSum) / (total - dark), 2);
        if (variance <= bestVariance) continue;
        bestVariance = variance;
        best = int(level);
    }
    return best;
}

double Itself(int level)
{
    return level;
}

PixelRuns FindSide(const Gray& gray, const QRect& region, std::optional<int> threshold, bool bright)
{
    if (!threshold) return {};
    return FindRuns(region, [&, limit = *threshold](int y, uint8_t* flags) {
        for (const uint16_t level : std::span(gray[y - region.top()], size_t(gray.cols)))
            *flags++ = (level > limit) == bright;
    });
}

// How much of the region's edge lies in one connected part: the background is the side with more.
int64_t LongestEdge(const PixelRuns& side, const QRect& region)
{
    int64_t longest = 0;
    for (const PixelRuns& part : Components(side, Connectivity::Four))
        longest = std::max(longest, PixelsAtEdge(part, region));
    return longest;
}

int Median(const Counts& counts, int first, int last)
{
    int64_t left = std::accumulate(counts.begin() + first, counts.begin() + last + 1, int64_t(0)) / 2;
    while ((left -= counts[size_t(first)]) >= 0)
        ++first;
    return first;
}

// The pixels of the foreground, whether it is darker or brighter than the background.
PixelRuns FindForeground(Gray gray, const QRect& region, size_t levels)
{
    cv::GaussianBlur(gray, gray, {5, 5}, 1); // against noise
    const Counts counts = CountLevels(gray, levels);
    const std::optional<int> middle = OtsuThreshold(counts, Itself);
    if (!middle) return {};
    const PixelRuns brightSide = FindSide(gray, region, middle, true);
    const bool bright = LongestEdge(brightSide, region) <= LongestEdge(Complement(brightSide, region), region);
    const int background = bright ? Median(counts, 0, *middle) : Median(counts, *middle + 1, int(levels) - 1);
    const auto contrast = [=](int level) { return bright ? level - background : background - level; };

    // Objects differ far more among themselves than the background does, and a few strong ones would pull the
    // threshold past the faint ones. A power below 1 evens that out.
    const auto compressed = [&](int level) { return std::pow(std::max(0, contrast(level)), 0.75); };
    const int faint = contrast(OtsuThreshold(counts, compressed).value_or(*middle)) + bright;

    // That threshold takes in the glow around strong objects, which joins them. An edge lies at half the contrast of
    // the object behind it; only beside a glaring spot that would cut into the object itself.
    const int certain = contrast(*middle) * 3 / 2;
    Gray peaks;
    cv::morphologyEx(gray, peaks, bright ? cv::MORPH_DILATE : cv::MORPH_ERODE, cv::Mat::ones(7, 7, CV_8U));
    return FindRuns(region, [&](int y, uint8_t* flags) {
        const uint16_t *levelRow = gray[y - region.top()], *peakRow = peaks[y - region.top()];
        for (int x = 0; x < gray.cols; ++x) {
            const int own = contrast(levelRow[x]);
            flags[x] = (own >= faint) & ((2 * own >= contrast(peakRow[x])) | (own > certain));
        }
    });
}

} // namespace

PixelRuns FindPixels(const PackedDib& image, const QRect& region, const CountMethodParam& method)
{
    const CountColorBox box = method.box;
    switch (method.method) {
    case CountMethod::RgbHistogram:
        return FindColors(image, region, [box](Channels color) { return Contains(box, color); });
    case CountMethod::HsvHistogram:
        return FindColors(image, region, [box, maximum = ColorMax(image)](Channels color) {
            return Contains(box, ToHsv(color, maximum));
        });
    case CountMethod::ColorCube:
        return FindColors(image, region, [&](Channels color) {
            for (auto sample = method.samples.rbegin(); sample != method.samples.rend(); ++sample)
                if (Contains(sample->box, color)) return !sample->invert;
            return false;
        });
    case CountMethod::Watershed:
        return FindForeground(GrayOf(image, region), region, TableSize(image));
    case CountMethod::OtsuDark:
    case CountMethod::OtsuBright: {
        const Gray gray = GrayOf(image, region);
        return FindSide(gray, region, OtsuThreshold(CountLevels(gray, TableSize(image)), Itself),
                        method.method == CountMethod::OtsuBright);
    }
    }
    return {};
}
