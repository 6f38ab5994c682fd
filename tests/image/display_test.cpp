/*
 * Checks what DisplayImage draws for a part of an image in a given size. The tests hand it an
 * image, ask Render for a rectangle in image coordinates and compare the result with slow
 * reference code, which looks up single pixels for enlargements and takes area means for
 * reductions. Others make sure that scarce memory, scrolling, a new image or a partial repaint
 * don't change what is seen.
 */
#include "base/memory.h"
#include "image/display.h"
#include "samples.h"

#include <gtest/gtest.h>

namespace {

// The reference for all depths: ScreenColors resolves palettes and cuts deep samples, so the
// comparisons needn't know the format.
uint32_t ColorAt(const PackedDib& image, int x, int y)
{
    uint32_t color;
    ScreenColors(image, x, y, 1, &color);
    return color;
}

// The mean of what lies under a rectangle, pixel by pixel: slow and plain.
double MeanRed(const PackedDib& image, const QRectF& rect)
{
    // Pixels cut by the edge count by the part that is covered. From 1.1 to 2.2, pixel 1 counts
    // 0.9 and pixel 2 counts 0.2. The rectangle has to touch the image, or the area is zero and
    // the result no number.
    double sum = 0, area = 0;
    const QRect touched = rect.toAlignedRect() & QRect(0, 0, image.Width(), image.Height());
    for (int y = touched.top(); y <= touched.bottom(); ++y)
        for (int x = touched.left(); x <= touched.right(); ++x) {
            const QRectF covered = rect & QRectF(x, y, 1, 1);
            sum += covered.width() * covered.height() * qRed(ColorAt(image, x, y));
            area += covered.width() * covered.height();
        }
    return sum / area;
}

} // namespace

TEST(DisplayImage, ShowsPixelsAsTheyAre)
{
    const struct {
        const char* what;
        double zoom;
        QPointF origin;
    } rows[] = {
        {"1/1", 1, {2, 3}},
        {"1/1 from inside a pixel", 1, {2.25, 3.25}},
        {"whole squares", 4, {1, 1}},
        {"squares cut by the edge of the window", 4, {1.25, 2.5}},
        {"sides of different length", 1.5, {0, 0}},
    };
    for (const auto& row : rows)
        for (const int bits : {1, 8, 12, 24, 32, 48}) {
            SCOPED_TRACE(testing::Message() << row.what << ", " << bits << " bits");
            const PackedDib image = Noise(40, 30, bits);
            DisplayImage display;
            display.SetImage(image);
            const QSize size(24, 18);
            // The rectangle is the window's size divided by the zoom, so that a pixel on the
            // screen covers 1 / zoom of one in the image.
            const QImage& shown = display.Render({row.origin, QSizeF(size) / row.zoom}, size);
            ASSERT_EQ(shown.size(), size);
            for (int y = 0; y < size.height(); ++y)
                for (int x = 0; x < size.width(); ++x)
                    ASSERT_EQ(shown.pixel(x, y), ColorAt(image, int(row.origin.x() + (x + 0.5) / row.zoom),
                                                         int(row.origin.y() + (y + 0.5) / row.zoom)))
                        << x << ", " << y;
        }
}

TEST(DisplayImage, AveragesWhatItReduces)
{
    PackedDib slope(161, 95, 8); // odd: the last pixels of the half-size copies cover less
    for (int y = 0; y < 95; ++y)
        for (int x = 0; x < 161; ++x)
            slope.EditBits()[(94 - y) * slope.Stride() + x] = uint8_t(x + y);
    const struct {
        const char* what;
        PackedDib image;
        double step; // image pixels for each on the screen
    } rows[] = {
        {"a little smaller", Noise(161, 95, 24), 1.1},
        {"half", Noise(161, 95, 24), 2},
        {"a quarter, deep", Noise(161, 95, 48), 4},
        {"between two halves", slope, 3.3},
        {"far away", slope, 11},
    };
    for (const auto& row : rows) {
        SCOPED_TRACE(row.what);
        DisplayImage display;
        display.SetImage(row.image);
        // Rounded down, so that the rectangle asked for stays inside the image and no border comes
        // into the means.
        const QSize size(int(161 / row.step), int(95 / row.step));
        const QImage& shown = display.Render({QPointF(0, 0), QSizeF(size) * row.step}, size);
        for (int y = 0; y < size.height(); ++y)
            for (int x = 0; x < size.width(); ++x) {
                const QRectF covered(x * row.step, y * row.step, row.step, row.step);
                // Means taken from copies that were rounded before can be off a little, so a
                // difference of 2 is allowed.
                ASSERT_NEAR(qRed(shown.pixel(x, y)), MeanRed(row.image, covered), 2) << x << ", " << y;
                ASSERT_EQ(qAlpha(shown.pixel(x, y)), 255);
            }
    }
}

TEST(DisplayImage, ShowsWhatLeavesNoMemoryForCopies)
{
    // Set up before the first simulation, because a failed ASSERT leaves the function at once and
    // the tests after it would run with the simulated memory.
    const auto real = qScopeGuard([] { SimulateAvailableMemory({}); });
    const PackedDib image = Noise(8000, 6000, 1); // its first copy would have 48 megabytes
    const QSize size(40, 30);
    for (const double step : {2.0, 8.0, 90.0}) { // the first are means of whole pixels, with copies and without
        const auto show = [&](int64_t megabytes) {
            SimulateAvailableMemory(megabytes << 20);
            // A new object for each run, since one that had made its copies before would keep
            // using them.
            DisplayImage display;
            display.SetImage(image);
            return display.Render({QPointF(0, 0), QSizeF(size) * step}, size).copy();
        };
        const QImage scarce = show(130), usual = show(1024); // the memory of a copy would be kept for the next one
        for (int y = 0; y < size.height(); ++y)
            for (int x = 0; x < size.width(); ++x)
                ASSERT_NEAR(qRed(scarce.pixel(x, y)), qRed(usual.pixel(x, y)), 3) << step;
    }
}

// What scrolls must not shimmer: a pixel looks the same wherever it stands in the window.
TEST(DisplayImage, LooksTheSameAfterScrolling)
{
    DisplayImage display;
    display.SetImage(Noise(900, 700, 24));
    for (const double zoom : {0.07, 0.29, 0.5, 0.66, 1.0, 3.0}) {
        const auto render = [&](int x, int y) {
            // Render returns a reference, and the next call may draw into the same image, so the
            // pixels are copied out. Dividing by the zoom makes x and y whole screen pixels.
            return display.Render({QPointF(x, y) / zoom, QSizeF(40, 30) / zoom}, {40, 30}).copy();
        };
        const QImage before = render(0, 0), after = render(7, 5);
        // After scrolling by 7 and 5, what stood at (7, 5) stands at (0, 0); 33 by 25 pixels are
        // visible both times. They must be equal to the bit, so the sampling may not depend on
        // where the window starts.
        EXPECT_EQ(before.copy(7, 5, 33, 25), after.copy(0, 0, 33, 25)) << zoom;
    }
}

TEST(DisplayImage, FollowsTheImage)
{
    const QRectF all(0, 0, 64, 64);
    DisplayImage display;
    EXPECT_TRUE(display.Render(all, {8, 8}).isNull());
    for (const int level : {200, 50}) { // the second takes over the buffers of the first
        PackedDib image(64, 64, 8);
        // Fills 64 bytes a row without looking at the stride, which works because 64 is a multiple
        // of four and the rows have no padding.
        std::fill_n(image.EditBits(), 64 * 64, uint8_t(level));
        display.SetImage(image);
        EXPECT_EQ(display.Render(all, {8, 8}).pixel(7, 7), qRgb(level, level, level));
    }
    display.SetImage(Noise(3, 1, 24));
    EXPECT_FALSE(display.Render({-5, -5, 50, 50}, {5, 5}).isNull()); // more than there is
    display.Clear();
    EXPECT_TRUE(display.Render(all, {8, 8}).isNull());
}

TEST(DisplayImage, InterpolatesAsItIsTold)
{
    PackedDib edge(12, 3, 8);
    // Columns 0 to 5 are dark and the rest bright, so at zoom 2 the edge lies before screen pixel
    // 12.
    for (int y = 0; y < 3; ++y)
        for (int x = 0; x < 12; ++x)
            edge.EditBits()[y * edge.Stride() + x] = x < 6 ? 50 : 150;
    const struct {
        DisplayInterpolation interpolation;
        // With Bilinear, screen pixel 11 has its middle at 5.75, a quarter of the way from the
        // middle of column 5 to that of column 6: 50 + 100 / 4 = 75. Bicubic and Lanczos swing
        // below 50 first, which is what makes edges look sharper.
        std::vector<int> before; // the four screen pixels before the edge, at a zoom of 2
    } rows[] = {
        {DisplayInterpolation::Nearest, {50, 50, 50, 50}},  {DisplayInterpolation::Area, {50, 50, 50, 50}},
        {DisplayInterpolation::Bilinear, {50, 50, 50, 75}}, {DisplayInterpolation::Bicubic, {50, 48, 43, 70}},
        {DisplayInterpolation::Lanczos, {53, 44, 40, 71}},
    };
    for (const auto& row : rows) {
        SCOPED_TRACE(int(row.interpolation));
        DisplayImage display;
        display.SetImage(edge);
        display.SetInterpolation(row.interpolation);
        const QImage whole = display.Render({0, 0, 12, 3}, {24, 6}).copy();
        for (int i = 0; i < 4; ++i)
            EXPECT_EQ(qRed(whole.pixel(8 + i, 0)), row.before[size_t(i)]);
        EXPECT_EQ(whole.pixel(23, 5), qRgb(150, 150, 150)) << "the border doesn't darken";
        // The part starts at column 5 and row 1, thus at (10, 2) on the screen. Its own pixels
        // aren't enough for the wider kernels: they have to read the image beyond the rectangle.
        EXPECT_EQ(display.Render({5, 1, 2, 1}, {4, 2}), whole.copy(10, 2, 4, 2)) << "repainted parts leave no seam";
        // Six columns go into one pixel, all of them 50 or 0x32. The mask admits 48 to 63, as the
        // kernels may differ a little.
        EXPECT_EQ(display.Render({0, 0, 12, 3}, {2, 1}).pixel(0, 0) & 0xf0, 0x30u) << "reduced";
    }
}
