/*
 * Computes erosion, dilation and their combinations, a distance map and a thinning to skeletons.
 * The erosions and dilations go through TakeExtreme, which hands the element's taps to FilterRows
 * and has ExtremeOfRow compute each row from the picture the pass before left. The grey operations
 * run their steps inside OnGray on a copy, so a cancelled run leaves the image alone. The distance
 * map has to measure along the rows before it combines across them. Thinning works in place and
 * needs a picture of just 0 and 255, which DibThreshold makes.
 */
#include "image/filters/morphology.h"

#include "base/processor.h"
#include "image/pixels.h"

#include <bit>

namespace {

enum class Extreme { Least, Greatest };

// Each tap's weight is added to its samples.
template <Extreme extreme>
WITH_AVX2_CLONE void ExtremeOfRow(const SampleRun& row, const std::vector<Tap>& taps, int height)
{
    uint8_t* target = row.target;
    std::fill_n(target, row.count, extreme == Extreme::Least ? 255 : 0);
    int64_t gapBegin = 0, gapEnd = row.count; // the samples that no tap reaches
    for (const Tap& tap : taps) {
        // dy counts upwards and y from the top, so the tap reads row y - dy, which has to exist.
        if (row.y - tap.dy < 0 || row.y - tap.dy >= height) continue;
        const int64_t shift = tap.dx * row.right;
        // Keeps i + shift within the row: of 10 samples, a shift of 2 allows 0 to 8 and one of -3
        // allows 3 to 10. A shift wider than the row leaves nothing to do.
        const int64_t begin = std::max<int64_t>(0, -shift), end = std::min(row.count, row.count - shift);
        const uint8_t* samples = row.source + tap.dy * row.up;
        const auto weight = uint8_t(tap.weight);
        for (int64_t i = begin; i < end; ++i) {
            const auto sample = uint8_t(samples[i + shift] + weight), before = target[i];
            target[i] = extreme == Extreme::Least ? std::min(before, sample) : std::max(before, sample);
        }
        // A tap covers the row either from its start or up to its end, so the uncovered samples
        // form a single stretch. One tap with a shift of 2 in 10 samples leaves 8 to 10.
        if (begin == 0)
            gapBegin = std::max(gapBegin, end);
        else
            gapEnd = std::min(gapEnd, begin);
    }
    // The gap still holds the fill value and would come out as 255 or 0.
    if (gapBegin < gapEnd) std::copy(row.source + gapBegin, row.source + gapEnd, target + gapBegin);
}

constexpr int kUpright = 1, kMirrored = -1;

// weightFactor: 0 for a flat element.
template <Extreme extreme>
bool TakeExtreme(PackedDib& image, const KERNAL& element, int direction, int weightFactor, int passes,
                 Progress& progress)
{
    if (!element.IsValid()) return false;
    std::vector<Tap> taps = element.taps;
    // With a factor of -1 a weight of 3 becomes -3, which ExtremeOfRow casts to 253; adding that
    // modulo 256 subtracts 3.
    for (Tap& tap : taps)
        tap = {direction * tap.dx, direction * tap.dy, weightFactor * uint8_t(tap.weight)};
    return FilterRows(image, passes, progress,
                      [&, height = image.Height()](const SampleRun& row) { ExtremeOfRow<extreme>(row, taps, height); });
}

template <Extreme first, Extreme second>
bool TakeBothExtremes(PackedDib& image, const KERNAL& element, int passes, Progress& progress)
{
    // A copy, because a cancellation in the second step would otherwise leave the image with only
    // the first one done.
    PackedDib result = image;
    if (!TakeExtreme<first>(result, element, kUpright, 0, passes, progress)) return false;
    TakeExtreme<second>(result, element, kMirrored, 0, passes, progress);
    image = std::move(result);
    return true;
}

// Runs the steps on a copy that has the grey ramp, which takes the image's place when they are through.
bool OnGray(PackedDib& image, const std::function<void(PackedDib&)>& steps)
{
    PackedDib gray = WithLevels(image);
    // A coloured palette image has 24 bits by now and is refused like any other colour image.
    if (gray.BitCount() != 8) return false;
    steps(gray);
    image = std::move(gray);
    return true;
}

// The other image must match in size and depth, since row.count bytes of its row are read.
// Differences stop at 0: for 10 and 30, min takes 10 away.
void DibSubtract(PackedDib& image, const PackedDib& other, Progress& progress)
{
    FilterRows(image, 1, progress, [&](const SampleRun& row) {
        std::transform(row.source, row.source + row.count, other.Row(row.y), row.target,
                       [](uint8_t a, uint8_t b) { return uint8_t(a - std::min(a, b)); });
    });
}

void DibThreshold(PackedDib& image, int percentage)
{
    MapPixels<uint8_t>(
        image, [level = uint8_t(percentage * 255 / 100)](uint8_t gray) { return uint8_t(gray > level ? 255 : 0); });
}

void DibInvertBytes(PackedDib& image)
{
    MapPixels<uint8_t>(image, [](uint8_t gray) { return uint8_t(255 - gray); });
}

// ---- Distance map

constexpr int kLevelsPerPixel = 10;
constexpr int kFarthest = 26; // from here on the map is white

// To the nearest background of the same row. Beyond its ends, that counts as the root of the width away.
void DistancesInRow(const SampleRun& row)
{
    const int start = int(std::sqrt(double(row.count)));
    const auto next = [](int distance, uint8_t pixel) { return pixel == 0 ? 0 : std::min(distance + 1, kFarthest); };
    // The first sweep sees the background to the left, the second that to the right. For 0 255 255
    // 255 0 they find 0 1 2 3 0 and 0 3 2 1 0, and the minimum is 0 1 2 1 0.
    int distance = start;
    for (int64_t x = 0; x < row.count; ++x)
        row.target[x] = uint8_t(distance = next(distance, row.source[x]));
    distance = start;
    for (int64_t x = row.count - 1; x >= 0; --x)
        row.target[x] = std::min(row.target[x], uint8_t(distance = next(distance, row.source[x])));
}

// Reads the output of DistancesInRow, so each source byte is a distance dx along its row. A dx of
// 3 found 4 rows away gives 9 + 16 = 25, thus 5 pixels and level 50.
WITH_AVX2_CLONE void DistancesAcrossRows(const SampleRun& row, int height)
{
    std::vector<uint16_t> squared(size_t(row.count), kFarthest * kFarthest);
    // The bounds keep row.y - dy inside the image. Rows further than 26 away can't beat the
    // starting 676, and the largest sum, 1352, fits in 16 bits.
    for (int dy = std::max(-kFarthest, row.y - height + 1); dy <= std::min(kFarthest, row.y); ++dy)
        std::transform(squared.begin(), squared.end(), row.source + dy * row.up, squared.begin(),
                       [dy](uint16_t least, uint8_t dx) { return std::min(least, uint16_t(dx * dx + dy * dy)); });
    std::ranges::transform(squared, row.target, [](uint16_t least) {
        return uint8_t(std::min(255, kLevelsPerPixel * int(std::sqrt(float(least)))));
    });
}

// ---- Thinning

// Peels objects of level 0 on a background of 255. Each sweep decides on the picture as the sweep before left it, and
// looks only where that one changed something.
class Thinning {
public:
    // CanDelete also reads the rings of the northern and western neighbours, which reach two
    // pixels away; hence the margin of 2. With a width or height of 4 or less the rectangle is
    // empty and nothing is examined.
    explicit Thinning(PackedDib& image)
        : m_bits(image.EditBits()), m_up(image.Stride()), m_inner(2, 2, image.Width() - 4, image.Height() - 4)
    {
    }

    void Run(Progress& progress)
    {
        for (int y = m_inner.top(); y <= m_inner.bottom(); ++y) {
            progress.ThrowIfCancelled();
            for (int x = m_inner.left(); x <= m_inner.right(); ++x)
                Examine({x, y});
        }
        while (!m_marked.empty()) {
            const std::vector<QPoint> deleted = std::exchange(m_marked, {});
            // All marked pixels go before the next one is examined, or the result would depend on
            // their order in the list.
            for (const QPoint point : deleted)
                *At(point) = kBackground;
            for (const QPoint point : deleted) {
                progress.ThrowIfCancelled();
                ExamineAround(point);
            }
        }
    }

private:
    // A marked pixel differs from kBackground, so Ring counts it as an object until its sweep is
    // over.
    static constexpr uint8_t kObject = 0, kMarked = 1, kBackground = 255;
    static constexpr uint8_t kNorth = 1, kWest = 4, kSouth = 16, kEast = 64; // bits of a ring

    uint8_t* At(QPoint point) const { return m_bits + point.y() * m_up + point.x(); } // y counts stored rows

    // A bit for each neighbour that is an object, counterclockwise from the north.
    uint8_t Ring(const uint8_t* pixel) const
    {
        // The order must match the bits above: index 2 is kWest = 4, index 6 is kEast = 64. North
        // is one stride forward, as rows are stored from the bottom up.
        const int64_t offsets[] = {m_up, m_up - 1, -1, -m_up - 1, -m_up, -m_up + 1, 1, m_up + 1};
        uint8_t ring = 0;
        for (int bit = 0; bit < 8; ++bit)
            ring |= uint8_t((pixel[offsets[bit]] != kBackground) << bit);
        return ring;
    }

    // Keeps the first bit of each run in the circle: 00000111 leaves one, 00000101 two, and
    // 10000001 one, as the run wraps. An empty or a full ring leaves none and gives false.
    static bool IsOneArc(uint8_t ring) { return std::has_single_bit(uint8_t(ring & ~std::rotl(ring, 1))); }

    bool CanDelete(const uint8_t* pixel) const
    {
        const uint8_t ring = Ring(pixel);
        // With several arcs the pixel may be what connects them. With a single neighbour it is the
        // end of a line and stays.
        if (!IsOneArc(ring) || std::popcount(ring) < 2 || std::popcount(ring) > 6) return false;
        // Of a line two pixels wide, one side has to stay.
        const auto has = [ring](int neighbours) { return (ring & neighbours) == neighbours; };
        // In a horizontal line two pixels high, the lower pixel has objects north, east and west
        // and a northern neighbour with one arc, so it stays while the upper one goes. The second
        // test keeps the right column of a vertical line.
        return !(has(kNorth | kEast | kWest) && IsOneArc(Ring(pixel + m_up))) &&
               !(has(kNorth | kWest | kSouth) && IsOneArc(Ring(pixel - 1)));
    }

    void Examine(QPoint point)
    {
        uint8_t* pixel = At(point);
        // Refusing marked pixels also keeps a point from entering the list twice when surroundings
        // overlap.
        if (*pixel != kObject || !CanDelete(pixel)) return;
        *pixel = kMarked;
        m_marked.push_back(point);
    }

    // The pixels that have the point in their own ring, or in that of their northern or western neighbour.
    void ExamineAround(QPoint point)
    {
        // For a point at (10, 10) these are columns 9 to 12 and rows 8 to 11. The pixel in row 8
        // is affected through its northern neighbour in row 9.
        for (int y = std::max(point.y() - 2, m_inner.top()); y <= std::min(point.y() + 1, m_inner.bottom()); ++y)
            for (int x = std::max(point.x() - 1, m_inner.left()); x <= std::min(point.x() + 2, m_inner.right()); ++x)
                Examine({x, y});
    }

    uint8_t* const m_bits;
    const int64_t m_up;
    const QRect m_inner; // the two outer rows and columns stay
    std::vector<QPoint> m_marked;
};

} // namespace

bool DibErode(PackedDib& image, const KERNAL& element, int passes, Progress& progress)
{
    return TakeExtreme<Extreme::Least>(image, element, kUpright, 0, passes, progress);
}

bool DibDilate(PackedDib& image, const KERNAL& element, int passes, Progress& progress)
{
    return TakeExtreme<Extreme::Greatest>(image, element, kUpright, 0, passes, progress);
}

bool DibOpen(PackedDib& image, const KERNAL& element, int passes, Progress& progress)
{
    return TakeBothExtremes<Extreme::Least, Extreme::Greatest>(image, element, passes, progress);
}

bool DibClose(PackedDib& image, const KERNAL& element, int passes, Progress& progress)
{
    return TakeBothExtremes<Extreme::Greatest, Extreme::Least>(image, element, passes, progress);
}

bool DibGrayErode(PackedDib& image, const KERNAL& element, Progress& progress)
{
    return OnGray(image,
                  [&](PackedDib& gray) { TakeExtreme<Extreme::Least>(gray, element, kUpright, -1, 1, progress); });
}

bool DibGrayDilate(PackedDib& image, const KERNAL& element, Progress& progress)
{
    return OnGray(image,
                  [&](PackedDib& gray) { TakeExtreme<Extreme::Greatest>(gray, element, kMirrored, 1, 1, progress); });
}

bool DibMorphGradient(PackedDib& image, const KERNAL& element, Progress& progress)
{
    return OnGray(image, [&](PackedDib& gray) {
        // Both steps must start from the same picture, and the dilation overwrites gray.
        PackedDib eroded = gray;
        DibGrayErode(eroded, element, progress);
        DibGrayDilate(gray, element, progress);
        DibSubtract(gray, eroded, progress);
    });
}

bool DibDistanceMap(PackedDib& image, int percentage, Progress& progress)
{
    return OnGray(image, [&](PackedDib& gray) {
        DibThreshold(gray, percentage);
        FilterRows(gray, 1, progress, DistancesInRow);
        FilterRows(gray, 1, progress,
                   [height = gray.Height()](const SampleRun& row) { DistancesAcrossRows(row, height); });
    });
}

bool DibThin(PackedDib& image, int percentage, Progress& progress)
{
    return OnGray(image, [&](PackedDib& gray) {
        // Thinning expects objects at 0. At 20 percent the level is 51: a grey of 204 becomes 51
        // and then 0, an object, while 203 becomes 52 and then 255. The last inversion turns the
        // skeleton white.
        DibInvertBytes(gray);
        DibThreshold(gray, percentage);
        Thinning(gray).Run(progress);
        DibInvertBytes(gray);
    });
}
