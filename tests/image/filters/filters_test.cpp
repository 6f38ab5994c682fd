/*
 * Compares the fast filters with plain versions of the same rules. Drawn builds an image from a
 * function of place and channel, Plainly runs such a function over an image for a number of
 * passes, and the tests give it the rule for one sample and expect the same bytes from the real
 * filter. The fixture finds filters by name and holds the progress object they report to. Small
 * images with results worked out by hand cover the rest, and the last test checks that refused and
 * cancelled calls change nothing.
 */
#include "image/dib.h"
#include "image/filters/equalize.h"
#include "image/filters/filters.h"
#include "image/filters/morphology.h"
#include "image/filters/rank.h"
#include "image/samples.h"

#include <gtest/gtest.h>
#include <numeric>

namespace {

// level(x, y, channel), y from the top.
PackedDib Drawn(int width, int height, int bits, const std::function<int(int, int, int)>& level)
{
    // Works for whole bytes per channel, 8 or 24 bits. Channels count as they are stored, blue
    // first, and the bottom row comes first in memory, hence height - 1 - y.
    PackedDib image(width, height, bits);
    for (int y = 0; y < height; ++y)
        for (int i = 0; i < width * bits / 8; ++i)
            image.EditBits()[(height - 1 - y) * image.Stride() + i] = uint8_t(level(i / (bits / 8), y, i % (bits / 8)));
    return image;
}

int At(const PackedDib& image, int x, int y, int channel = 0)
{
    // The stored byte: for a palette image this is the index, not the color it shows.
    return image.Row(y)[x * image.BitCount() / 8 + channel];
}

PackedDib Levels(int width, int height, int bits)
{
    // Seeded with the default, so each call yields the same sequence and a failure can be
    // repeated.
    std::mt19937 random;
    return Drawn(width, height, bits, [&](int, int, int) { return int(random() % 256); });
}

bool Inside(const PackedDib& image, int x, int y)
{
    return x >= 0 && y >= 0 && x < image.Width() && y < image.Height();
}

// The plain way to what a filter does: level(image, x, y, channel) for each sample, pass after pass.
template <class Level> PackedDib Plainly(PackedDib image, int passes, Level level)
{
    while (passes-- > 0)
        image = Drawn(image.Width(), image.Height(), image.BitCount(),
                      [&](int x, int y, int channel) { return level(image, x, y, channel); });
    return image;
}

class Filters : public testing::Test {
protected:
    bool Apply(PackedDib& image, std::string_view name, const FilterChoice& choice = {})
    {
        for (const auto family : {FilterFamily::Enhance, FilterFamily::Edge, FilterFamily::Morphology})
            for (const NamedFilter& filter : NamedFilters(family))
                if (filter.name == name) return DibApplyFilter(image, filter, choice, progress);
        // Returning false would make a misspelled name look like a filter that refused, and tests
        // that expect a refusal would pass for the wrong reason.
        throw std::out_of_range(std::string(name));
    }

    // Belongs to the fixture, which is made anew for each test, so a cancelled one doesn't affect
    // the others.
    Progress progress;
};

} // namespace

TEST_F(Filters, BuiltinKernelsHaveTheirTapsAndSums)
{
    const struct {
        const char* family;
        int smallest;
        // For sizes that grow by two from the smallest. Circle has a second row because the step
        // from 7 leads to 9, not to 11. A sum of zero means that even areas give no response; the
        // low pass of size 3 has 8 taps, one less than its square has pixels.
        std::vector<std::pair<size_t, int>> tapsAndSums;
    } rows[] = {
        {"lopass", 3, {{8, 8}, {25, 25}, {49, 49}}},
        {"hipass", 3, {{9, 1}, {21, 1}, {37, 1}}},
        {"gauss", 3, {{9, 16}, {25, 52}, {49, 140}}},
        {"higauss", 5, {{17, 1}, {33, 10}, {73, 50}}},
        {"unsharp", 3, {{9, 9}, {25, 25}, {49, 49}}},
        {"laplace", 3, {{9, 0}, {17, 0}, {49, 0}}},
        {"horzedge", 3, {{6, 0}, {20, 0}, {42, 0}}},
        {"vertedge", 3, {{6, 0}, {20, 0}, {42, 0}}},
        {"well", 3, {{9, 0}, {21, 0}, {37, 0}}},
        {"Ring", 3, {{8, 0}, {16, 0}, {28, 0}}},
        {"Circle", 5, {{21, 0}, {37, 0}}},
        {"Circle", 11, {{97, 0}}},
    };
    for (const auto& row : rows)
        for (int size = row.smallest; const auto& expected : row.tapsAndSums) {
            // exchange hands over the current size and leaves the next one for the following
            // round.
            const KERNAL& kernel = BuiltinKernel(row.family, std::exchange(size, size + 2));
            const int sum = std::accumulate(kernel.taps.begin(), kernel.taps.end(), 0,
                                            [](int total, const Tap& tap) { return total + tap.weight; });
            EXPECT_EQ(std::pair(kernel.taps.size(), sum), expected) << kernel.name.toStdString();
        }
    EXPECT_TRUE(std::ranges::all_of(BuiltinKernelTable(), &KERNAL::IsValid));
}

TEST_F(Filters, EdgeKernelsAnswerToBrighteningDownwardsAndToTheRight)
{
    for (int size = 0; size < 3; ++size)
        for (const bool down : {false, true}) {
            // Seven by seven leaves (3, 3) as the one pixel around which the largest kernel fits.
            // The ramp has to give a positive answer, as a kernel turned round would give a
            // negative one, which is clamped to 0.
            PackedDib image = Drawn(7, 7, 8, [=](int x, int y, int) { return down ? y : x; });
            Apply(image, down ? "Horizontal" : "Vertical", {size});
            // Size 3 by hand: the rows above and below differ by 2, and weights of 1, 2, 1 make 2
            // * 4 = 8.
            EXPECT_EQ(At(image, 3, 3), (std::array{8, 30, 84}[size]));
        }
    PackedDib slope = Drawn(3, 3, 8, [](int x, int y, int) { return x + y; });
    Apply(slope, "Sculpt");
    EXPECT_EQ(At(slope, 1, 1), 132);
}

TEST_F(Filters, ConvolutionIsExactAndKeepsTheBorder)
{
    // Offsets outside the middle, a negative sum of weights and a negative boost in one kernel.
    const KERNAL lopsided{{}, 3, 2, 0, 1, -20, {{0, 0, -3}, {2, 1, -4}}};
    // The weights alone add up to more than 32 bits hold, so the filter has to sum in 64 bits.
    const KERNAL heavy{{}, 2, 1, 1, 0, 0, {{0, 0, INT32_MAX}, {-1, 0, 1000000007}}};
    for (const KERNAL& kernel : {BuiltinKernel("gauss 3x3"), BuiltinKernel("gauss 7x7"), BuiltinKernel("higauss 9x9"),
                                 BuiltinKernel("sculpt "), lopsided, heavy})
        for (const auto& [width, bits, strength] : {std::array{700, 24, 10}, {13, 8, 3}}) {
            PackedDib image = Levels(width, 10, bits);
            const PackedDib expected = Plainly(image, 2, [&](const PackedDib& from, int x, int y, int channel) {
                const int own = At(from, x, y, channel), left = x - kernel.xOffset, top = y - kernel.yOffset;
                // Where the kernel's rectangle leaves the image the sample stays as it is, without
                // the boost, even if the taps themselves would fit.
                if (!Inside(from, left, top) || !Inside(from, left + kernel.width - 1, top + kernel.height - 1))
                    return own;
                int64_t sum = 0, weights = 0;
                for (const Tap& tap : kernel.taps) {
                    // dy of a tap counts upwards and y downwards, hence the minus.
                    sum += int64_t(tap.weight) * At(from, x + tap.dx, y - tap.dy, channel);
                    weights += tap.weight;
                }
                // The strength is the share in tenths of the way to the filtered value: from 100
                // to 50 with strength 3 is -50 * 3 / 10 = -15, which gives 85. Sums of weights
                // that are zero don't divide. Clamping comes last, after the boost.
                return std::clamp(own + int((weights ? sum / weights : sum) - own) * strength / 10 + kernel.boost, 0,
                                  255);
            });
            ASSERT_TRUE(DibConvolve(image, kernel, 2, strength, progress));
            EXPECT_TRUE(SameImage(image, expected)) << kernel.width << " " << bits;
        }
}

TEST_F(Filters, GradientsAreExactAlsoInAPanorama)
{
    std::mt19937 random;
    // A row has 66000 bytes, more than 16 bits can count. The range of the noise grows with x and
    // starts over after 256 pixels, so weak gradients occur as well as those cut at 255.
    const PackedDib source = Drawn(22000, 4, 24, [&](int x, int, int) { return int(random() % (x % 256 + 1)); });
    for (const bool sobel : {true, false}) {
        PackedDib image = source;
        ASSERT_TRUE(Apply(image, sobel ? "Sobel" : "Roberts"));
        EXPECT_TRUE(
            SameImage(image, Plainly(source, 1, [=](const PackedDib& from, int x, int y, int channel) {
                          // Border pixels take the result of the nearest pixel whose neighbours
                          // all exist. Sobel needs one on each side, so its rows are 1 to 2 and
                          // its columns 1 to 21998; Roberts looks right and down, so it can start
                          // at 0.
                          const uint8_t* pixel =
                              from.Row(std::clamp(y, int(sobel), 2)) + 3 * std::clamp(x, int(sobel), 21998) + channel;
                          // 66000 is also the stride, being divisible by four. Adding it leads to
                          // the row above, as rows are stored from the bottom up, so a positive dy
                          // points upwards.
                          const auto s = [pixel](int dx, int dy) { return int(pixel[3 * dx + 66000 * dy]); };
                          const int a = sobel ? s(1, -1) + 2 * s(1, 0) + s(1, 1) - s(-1, -1) - 2 * s(-1, 0) - s(-1, 1)
                                              : s(0, 0) - s(1, -1);
                          const int b = sobel ? s(-1, -1) + 2 * s(0, -1) + s(1, -1) - s(-1, 1) - 2 * s(0, 1) - s(1, 1)
                                              : s(0, -1) - s(1, 0);
                          // The root is cut to a whole number before the limit applies, and the
                          // filter has to cut in the same way to be exact.
                          return std::min(255, int(std::sqrt(a * a + b * b)));
                      })));
    }
}

TEST_F(Filters, RankIsThatOfTheSortedWindow)
{
    for (const auto& [window, rank, bits] : {std::array{3, 0, 8}, {3, 100, 24}, {5, 30, 8}, {7, 50, 24}}) {
        PackedDib image = Levels(45, 11, bits);
        const PackedDib expected = Plainly(image, 2, [&](const PackedDib& from, int x, int y, int channel) {
            const int r = window / 2;
            // Like the convolution, the filter leaves pixels alone whose window isn't complete.
            if (!Inside(from, x - r, y - r) || !Inside(from, x + r, y + r)) return At(from, x, y, channel);
            std::vector<int> samples;
            for (int i = 0; i < window * window; ++i)
                samples.push_back(At(from, x - r + i % window, y - r + i / window, channel));
            std::ranges::sort(samples);
            // Rank 0 is the smallest and 100 the largest. For a window of 5 and rank 30 the index
            // is 24 * 30 / 100 = 7, the eighth of 25; for 7 and 50 it is 24, the median of 49.
            return samples[(samples.size() - 1) * rank / 100];
        });
        ASSERT_TRUE(DibRankFilter(image, window, 2, rank, progress));
        EXPECT_TRUE(SameImage(image, expected)) << window;
    }
}

TEST_F(Filters, ErosionAndDilationSkipTapsOutside)
{
    // In an image 3 wide both taps miss at every column. In one 6 wide columns 0 and 1 can reach
    // four to the right, 4 and 5 four to the left, and 2 and 3 nothing.
    const KERNAL far{{}, 9, 3, 4, 1, 0, {{4, 1}, {-4, 0}}}; // leaves pixels without any tap
    for (const KERNAL& element : {BuiltinKernel("Square 2x2"), BuiltinKernel("Circle 11x11"), far})
        for (const bool erode : {true, false})
            for (const int width : {3, 6, 40}) {
                PackedDib image = Levels(width, 14, erode ? 24 : 8);
                const PackedDib expected = Plainly(image, 2, [&](const PackedDib& from, int x, int y, int channel) {
                    std::vector<int> samples;
                    for (const Tap& tap : element.taps)
                        if (Inside(from, x + tap.dx, y - tap.dy))
                            samples.push_back(At(from, x + tap.dx, y - tap.dy, channel));
                    if (samples.empty()) return At(from, x, y, channel);
                    return erode ? std::ranges::min(samples) : std::ranges::max(samples);
                });
                DibApplyElement(image, erode ? MorphType::Erode : MorphType::Dilate, element, 2, progress);
                EXPECT_TRUE(SameImage(image, expected)) << element.width << " " << width;
            }
    PackedDib dot = Drawn(5, 5, 8, [](int x, int y, int) { return x == 2 && y == 2 ? 0 : 255; });
    // The ring leaves out its middle, so the black dot doesn't see itself and vanishes among its
    // white neighbours. An element that included the pixel itself would keep it and spread it.
    DibErode(dot, BuiltinKernel("Ring 3x3"), 1, progress);
    EXPECT_EQ(At(dot, 2, 2), 255);
}

TEST_F(Filters, OpeningAndClosingLeaveTheRestInPlace)
{
    for (const int ink : {200, 0}) {
        // A block large enough to survive, while the single pixel at (12, 12) is what the filter
        // has to remove: a bright one by opening, a dark one by closing.
        const auto block = [ink](int x, int y, int) { return QRect(4, 4, 4, 4).contains(x, y) ? ink : 100; };
        PackedDib image =
            Drawn(16, 16, 8, [&](int x, int y, int) { return x == 12 && y == 12 ? ink : block(x, y, 0); });
        Apply(image, ink ? "Open" : "Close", {.passes = 2});
        // The second half of the filter has to mirror the element. With one that has no middle,
        // such as 2 by 2, erosion and dilation with the same taps would move the block by a pixel
        // in each pass.
        EXPECT_TRUE(SameImage(image, Drawn(16, 16, 8, block))) << ink;
    }
}

TEST_F(Filters, GradientAndDistance)
{
    PackedDib step = Row(8, {0, 0, 0, 200, 200, 200});
    Apply(step, "Gradient");
    // The largest minus the smallest level nearby: the two pixels at the step see both 0 and 200,
    // the others see one level.
    EXPECT_TRUE(SameImage(step, Row(8, {0, 0, 200, 200, 0, 0})));

    // 127 and 128 lie on the two sides of the threshold, so one pixel is the object and the
    // distances start from it.
    PackedDib image = Drawn(700, 60, 8, [](int x, int y, int) { return x == 40 && y == 28 ? 127 : 128; });
    Apply(image, "Distance");
    EXPECT_TRUE(SameImage(image, Drawn(700, 60, 8, [](int x, int y, int) {
                              // The distance is cut before it is multiplied: a diagonal neighbour
                              // is 1.41 away and gets 10, not 14. From 26 pixels on the result
                              // stays at 255.
                              return std::min(255, 10 * int(std::sqrt((x - 40) * (x - 40) + (y - 28) * (y - 28))));
                          })));
}

TEST_F(Filters, ThinningEqualsFullSweeps)
{
    PackedDib image = Levels(48, 40, 8);
    DibConvolve(image, BuiltinKernel("gauss 7x7"), 2, 10, progress); // blobs
    PackedDib expected =
        Plainly(image, 1, [](const PackedDib& from, int x, int y, int) { return At(from, x, y) >= 123 ? 255 : 0; });
    // A sweep that removes nothing gives the same image again, so sweeps beyond the last useful
    // one do no harm.
    expected = Plainly(expected, 20, [](const PackedDib& from, int x, int y, int) {
        // Two border pixels stay, because arcs() is also asked about direct neighbours and then
        // reads two pixels away.
        if (!At(from, x, y) || !Inside(from, x - 2, y - 2) || !Inside(from, x + 2, y + 2)) return At(from, x, y);
        // Goes round the pixel in order, from north by way of west. arcs() compares successive
        // entries, so the order matters.
        constexpr QPoint kRing[] = {{0, -1}, {-1, -1}, {-1, 0}, {-1, 1}, {0, 1}, {1, 1}, {1, 0}, {1, -1}};
        const auto b = [&](QPoint at) { return At(from, x + at.x(), y + at.y()) != 0; };
        const auto arcs = [&](QPoint at) {
            int count = 0;
            for (int i = 0; i < 8; ++i)
                count += !b(at + kRing[i]) && b(at + kRing[(i + 1) % 8]);
            return count;
        };
        const QPoint north = kRing[0], west = kRing[2], south = kRing[4], east = kRing[6];
        const auto neighbours = std::ranges::count_if(kRing, b);
        // Fewer than two neighbours make the end of a line, more than six the inside of a shape.
        // The last two conditions keep a line two pixels thick from vanishing in one sweep: in a
        // horizontal one the lower row has north, east and west set and stays, while the upper row
        // has no north and goes.
        const bool stays = neighbours < 2 || neighbours > 6 || arcs({}) != 1 ||
                           (b(north) && b(east) && b(west) && arcs(north) == 1) ||
                           (b(north) && b(west) && b(south) && arcs(west) == 1);
        return stays ? 255 : 0;
    });
    DibThin(image, 52, progress);
    EXPECT_TRUE(SameImage(image, expected));
}

TEST_F(Filters, HistogramModesMapLevels)
{
    // The local window is as large as the image, so both ways have to agree.
    for (const bool local : {false, true})
        for (const auto& [mode, dark] : {std::pair{HistogramMode::Linear, 127},
                                         {HistogramMode::Exponential, 220},
                                         {HistogramMode::Logarithmic, 13}}) {
            // Half of the pixels have level 10 and half 200. The dark ones thus reach half of the
            // total, which is 255 / 2 = 127 in linear mode, and the bright ones the full 255.
            PackedDib image = Drawn(2, 2, 8, [](int x, int, int) { return x ? 200 : 10; });
            Apply(image, "Equalization", {.mode = mode, .local = local, .windowSize = 2});
            EXPECT_TRUE(SameImage(image, Drawn(2, 2, 8, [&](int x, int, int) { return x ? 255 : dark; })));
        }
    for (const bool local : {false, true}) {
        PackedDib image = Drawn(101, 101, 8, [](int x, int, int) { return 50 + x; });
        local ? DibLocalStretch(image, 101, progress) : DibStretch(image);
        // The levels run from 50 to 150, and a few at both ends are given up: the results are
        // those of spreading 53 to 146 over 0 to 255. Level 54 becomes 255 / 93 = 2 and level 100
        // becomes 47 * 255 / 93 = 128.
        EXPECT_EQ((std::array{At(image, 3, 0), At(image, 4, 0), At(image, 50, 0), At(image, 96, 0)}),
                  (std::array{0, 2, 128, 255}));
    }
}

TEST_F(Filters, TilesTakeTheRestAndKeepTheHue)
{
    PackedDib image = Drawn(5, 3, 8, [](int x, int, int) { return x; });
    DibLocalEqualize(image, EqualizeCurve::Linear, 2, progress);
    // Tiles of two fit twice into five columns, and the last one takes the odd column too. Its
    // three levels become thirds, 85, 170 and 255, while the first tile has halves.
    EXPECT_TRUE(SameImage(image, Drawn(5, 3, 8, [](int x, int, int) {
                              return std::array{127, 255, 85, 170, 255}[x];
                          })));

    // Channel 0 is blue, so the left column has blue 10, green 20 and red 40.
    const PackedDib color = Drawn(2, 2, 24, [](int x, int, int channel) { return x ? 250 : 10 << channel; });
    // The assignment restores the source and yields image itself, so the filter works on a fresh
    // copy each time.
    DibLocalEqualize(image = color, EqualizeCurve::Linear, 2, progress);
    EXPECT_EQ(RgbAt(image, 0, 0), (Rgb{205, 102, 51})); // luminance 24.84 becomes 127.5
    DibEqualize(image = color, EqualizeCurve::Linear);
    // The filter for the whole image doesn't keep the proportions of the channels, as the one for
    // tiles does.
    EXPECT_EQ(RgbAt(image, 0, 0), (Rgb{127, 0, 0}));

    const PackedDib flat = Drawn(8, 8, 8, [](int x, int, int) { return 100 + x / 2; });
    DibLocalStretch(image = flat, 8, progress);
    // Four neighbouring levels are too few to stretch: spread over the full range, they would turn
    // an even area into stripes.
    EXPECT_TRUE(SameImage(image, flat));
}

TEST_F(Filters, PalettesCountByWhatTheyShow)
{
    PackedDib inverted = Row(8, {0, 0, 200, 0});
    DibInvert(inverted);
    DibErode(inverted, BuiltinKernel("Row 3x1"), 1, progress);
    // The row shows 255, 255, 55, 255 after inverting. Erosion has to take the darkest level shown
    // and not the smallest index, so 55 spreads to both sides.
    EXPECT_TRUE(SameImage(inverted, Row(8, {255, 55, 55, 55})));

    PackedDib indexed = Noise(9, 9, 8), expanded = ExpandDibTo24(indexed);
    // A mean of palette indices would be some unrelated color, so the result has to be that of the
    // expanded image.
    Apply(indexed, "Low Pass");
    Apply(expanded, "Low Pass");
    EXPECT_TRUE(SameImage(indexed, expanded));
}

TEST_F(Filters, RefusedOrCancelledLeavesTheImage)
{
    const PackedDib source = Levels(6, 2, 24);
    PackedDib image = source, deep = Noise(9, 9, 48);
    EXPECT_FALSE(Apply(deep, "Low Pass"));
    // Two rows are too few for Sobel, which needs one above and one below the pixel.
    EXPECT_FALSE(DibSobel(image, progress));
    EXPECT_FALSE(DibLocalStretch(image, 3, progress));
    EXPECT_FALSE(Apply(image, "Thinning"));
    EXPECT_FALSE(Apply(image, "Watershed"));
    EXPECT_FALSE(Apply(image, "Erode", {.elementIndex = -1}));
    // Comes last, as the progress object stays cancelled and the calls before it would throw
    // instead of refusing.
    progress.Cancel();
    EXPECT_THROW(Apply(image, "Open"), Cancelled);
    // The pixels are still shared with the source after all these calls, so a cancelled filter
    // hands over no half-finished result.
    EXPECT_TRUE(image.SharesWith(source));
}
