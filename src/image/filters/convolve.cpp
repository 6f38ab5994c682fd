/*
 * Computes weighted neighbourhood sums and gradient magnitudes, one run of samples at a time. The
 * public functions turn a kernel or a fixed operator into a border and a run routine, and hand
 * both to FilterInterior. Convolution gathers the taps in a local array of sums, then divides,
 * blends with the source and clamps. The two gradient filters share one more step, which fills the
 * outermost pixels once the interior is done.
 */
#include "image/filters/convolve.h"

#include "base/processor.h"
#include "image/pixels.h"

#include <cstring>

namespace {

// Adds the first n taps, which have one weight and so share a multiplication. Gives the others.
template <int n, class Sum>
WITH_AVX2_CLONE std::span<const Tap> AddTaps(const SampleRun& run, std::span<const Tap> taps, Sum* __restrict sums)
{
    // One pointer per tap, already moved by its offset, so the inner loop needs a plain index. The
    // offsets can reach outside the run, which the border given to FilterInterior has to cover.
    const uint8_t* samples[n];
    for (int k = 0; k < n; ++k)
        samples[k] = run.source + taps[k].dx * run.right + taps[k].dy * run.up;
    const Sum weight = Sum(taps[0].weight);
    for (int64_t i = 0, count = run.count; i < count; ++i) {
        // At most 4 * 255 = 1020 with the n used here, so 16 bits hold it before the
        // multiplication.
        uint16_t sum = 0;
        for (int k = 0; k < n; ++k)
            sum += samples[k][i];
        sums[i] += Sum(weight * sum);
    }
    return taps.subspan(n);
}

// The taps are sorted by weight. Sum: the narrowest type that holds every sum, since that sets how many samples one
// instruction takes.
template <class Sum>
WITH_AVX2_CLONE void ConvolveRun(const SampleRun& run, const KERNAL& kernel, Sum divisor, int strength)
{
    const int64_t count = run.count;
    Sum sums[kMaxRun];
    std::fill_n(sums, count, 0);
    for (std::span taps(kernel.taps); !taps.empty();) {
        // Comparing the two ends is enough because the taps are sorted: what lies between them is
        // equal too. Nine equal taps go as 4, 4 and 1.
        const auto alike = [&](size_t n) { return n <= taps.size() && taps[n - 1].weight == taps[0].weight; };
        taps = alike(4)   ? AddTaps<4>(run, taps, sums)
               : alike(2) ? AddTaps<2>(run, taps, sums)
                          : AddTaps<1>(run, taps, sums);
    }
    // Vectors can't divide integers; below 2^24 the quotient of floats has the same whole part.
    using Quotient = std::conditional_t<sizeof(Sum) <= 4, float, Sum>;
    if (divisor != 0 && divisor != 1)
        for (int64_t i = 0; i < count; ++i)
            sums[i] = Sum(Quotient(sums[i]) / Quotient(divisor));

    using Wide = std::common_type_t<Sum, int>;
    const uint8_t* source = run.source;
    uint8_t* target = run.target;
    const int boost = kernel.boost;
    const auto store = [&](auto blended) {
        for (int64_t i = 0; i < count; ++i)
            target[i] = uint8_t(std::clamp<Wide>(blended(i) + boost, 0, 255));
    };
    // The blend goes part of the way from the source: 100 with a sum of 200 and strength 5 gives
    // 100 + 100 * 5 / 10 = 150. store adds boost afterwards, so strength doesn't scale it.
    if (strength == kFullStrength)
        store([&](int64_t i) { return sums[i]; });
    else
        store([&](int64_t i) { return source[i] + (sums[i] - source[i]) * strength / kFullStrength; });
}

// The whole part of the length of (a, b), at most 255. Bit by bit, which vectors can do and std::sqrt keeps them from.
inline uint8_t Magnitude(int16_t a, int16_t b)
{
    // Cut at 255 before squaring, since 255 * 255 = 65025 still fits 16 bits.
    const auto square = [](int16_t value) {
        const auto limited = uint16_t(std::min<int16_t>(std::max<int16_t>(value, int16_t(-value)), 255));
        return uint16_t(limited * limited);
    };
    const uint16_t first = square(a);
    // ~first is 65535 - first, the room that is left, so the addition stops at 65535 instead of
    // wrapping.
    const auto sum = uint16_t(first + std::min(square(b), uint16_t(~first)));
    uint16_t root = 0;
#pragma GCC unroll 8
    // A bit stays if the square with it doesn't pass the sum. For (3, 4) the sum is 25: 8 is too
    // much, 4 stays, 6 is too much, 5 fits exactly.
    for (int bit = 7; bit >= 0; --bit) {
        const auto tried = uint16_t(root | 1 << bit);
        root = uint16_t(tried * tried) <= sum ? tried : root;
    }
    return uint8_t(root);
}

WITH_AVX2_CLONE void SobelRun(const SampleRun& run)
{
    const uint8_t *middle = run.source, *above = middle + run.up, *below = middle - run.up;
    uint8_t* target = run.target;
    const int64_t count = run.count, step = run.right;
#pragma GCC ivdep
    for (int64_t i = 0; i < count; ++i) {
        const int64_t left = i - step, right = i + step;
        target[i] = Magnitude(
            int16_t(above[right] + 2 * middle[right] + below[right] - above[left] - 2 * middle[left] - below[left]),
            int16_t(below[left] + 2 * below[i] + below[right] - above[left] - 2 * above[i] - above[right]));
    }
}

// Takes the differences along both diagonals of the 2x2 square that has the pixel at its top left.
// Hence DibRoberts needs a border on the right and at the bottom alone.
WITH_AVX2_CLONE void RobertsRun(const SampleRun& run)
{
    const uint8_t *row = run.source, *below = row - run.up;
    uint8_t* target = run.target;
    const int64_t count = run.count, right = run.right;
    for (int64_t i = 0; i < count; ++i)
        target[i] = Magnitude(int16_t(row[i] - below[i + right]), int16_t(below[i] - row[i + right]));
}

// border: at most one pixel on each side.
bool FilterGradient(PackedDib& image, const QMargins& border, Progress& progress, void (*filter)(const SampleRun&))
{
    if (!FilterInterior(image, border, 1, progress, filter)) return false;
    const auto rows = EditRows<uint8_t>(image);
    const size_t pixel = size_t(image.BitCount() / 8), bytes = size_t(image.Width()) * pixel;
    const int bottom = image.Height() - 1;
    // Columns come before rows, so that the rows copied below bring finished corner pixels with
    // them.
    for (int y = 0; y <= bottom; ++y) {
        if (border.left()) std::memcpy(rows[y], rows[y] + pixel, pixel);
        if (border.right()) std::memcpy(rows[y] + bytes - pixel, rows[y] + bytes - 2 * pixel, pixel);
    }
    if (border.top()) std::memcpy(rows[0], rows[1], bytes);
    if (border.bottom()) std::memcpy(rows[bottom], rows[bottom - 1], bytes);
    return true;
}

} // namespace

bool DibConvolve(PackedDib& image, const KERNAL& kernel, int passes, int strength, Progress& progress)
{
    if (!kernel.IsValid()) return false;
    // largestSum bounds the partial sums too, whatever the signs of the weights, so the type
    // chosen from it can't overflow on the way.
    int64_t divisor = 0, largestSum = 0;
    for (const Tap& tap : kernel.taps) {
        divisor += tap.weight;
        largestSum += 255 * std::abs(int64_t(tap.weight));
    }
    KERNAL sorted = kernel;
    std::ranges::sort(sorted.taps, {}, &Tap::weight);
    const QMargins border(kernel.xOffset, kernel.yOffset, kernel.width - 1 - kernel.xOffset,
                          kernel.height - 1 - kernel.yOffset);
    return FilterInterior(image, border, passes, progress, [&](const SampleRun& run) {
        // Absolute weights that add up to 128 give 128 * 255 = 32640 and fit 16 bits; 129 give
        // 32895 and don't. The divisor is no larger than that total, so its cast loses nothing.
        if (largestSum <= INT16_MAX)
            ConvolveRun(run, sorted, int16_t(divisor), strength);
        else if (largestSum < 1 << 24)
            ConvolveRun(run, sorted, int32_t(divisor), strength);
        else
            ConvolveRun(run, sorted, divisor, strength);
    });
}

bool DibSobel(PackedDib& image, Progress& progress)
{
    return FilterGradient(image, {1, 1, 1, 1}, progress, SobelRun);
}

bool DibRoberts(PackedDib& image, Progress& progress)
{
    return FilterGradient(image, {0, 0, 1, 1}, progress, RobertsRun);
}
