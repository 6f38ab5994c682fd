/*
 * Checks the routines that shift or replace colors: offsets in four color models, separate offsets
 * for dark, middle and bright samples, the built-in color maps and the coloring by luminance. Most
 * checks make an image of one color or one row, run a routine on it and compare a pixel with a
 * value worked out by hand. Noise serves where a pixel's result must not depend on its neighbours.
 */
#include "image/adjust.h"
#include "image/colormaps.h"
#include "image/samples.h"

#include <gtest/gtest.h>

TEST(AdjustColor, Models)
{
    using enum ColorModel;
    // Some results by hand: without saturation 200, 100, 60 become their mean, 120. Intensity + 20
    // adds a fifth of 255, so grey 100 becomes 151. Where 200, 80, 40 gets too bright, all three
    // are scaled by 255 / 200 to 255, 102, 51; clamping them one by one would change the hue.
    const struct {
        const char* what;
        ColorModel model;
        // Inside this test Rgb means the color model and hides the type of that name, so the
        // colors are spelled as arrays.
        std::array<int, 3> values, color, expected;
    } rows[] = {
        {"offsets are clamped", Rgb, {100, 0, -5}, {200, 20, 10}, {255, 20, 5}},
        {"cyan takes red", Cmyk, {50, 0, -5}, {30, 20, 10}, {0, 20, 15}},
        {"a third of the circle on", Hsi, {120, 0, 0}, {200, 100, 50}, {50, 200, 100}},
        {"and back", Hsi, {-120, 0, 0}, {200, 100, 50}, {100, 50, 200}},
        {"no saturation", Hsi, {0, -100, 0}, {200, 100, 60}, {120, 120, 120}},
        {"grey follows the intensity with any hue", Hsi, {40, 50, 20}, {100, 100, 100}, {151, 151, 151}},
        {"brighter than fits keeps the hue", Hsi, {0, 0, 100}, {200, 80, 40}, {255, 102, 51}},
        {"a third on", Hls, {120, 0, 0}, {200, 100, 50}, {50, 200, 100}},
        {"half as light", Hls, {0, -50, 0}, {200, 100, 50}, {100, 50, 25}},
        {"saturated", Hls, {0, 0, 100}, {150, 100, 50}, {200, 100, 0}},
        {"grey gets no tint", Hls, {0, 0, 50}, {128, 128, 128}, {128, 128, 128}},
    };
    for (const auto& row : rows)
        for (const int bits : {8, 24}) {
            PackedDib image = OneColor(bits, row.color[0], row.color[1], row.color[2]);
            ASSERT_TRUE(DibAdjustColor(image, row.model, row.values[0], row.values[1], row.values[2]));
            EXPECT_EQ(RgbAt(image, 0, 0), row.expected) << row.what << ", " << bits;
        }
}

TEST(AdjustColor, EachPixelOfARowComesOutAsIfItStoodAlone)
{
    // Eleven is no multiple of 2, 4 or 8, so a routine that takes pixels in blocks also has to get
    // the remainder right.
    const PackedDib before = Noise(11, 2, 24);
    for (const ColorModel model : {ColorModel::Hsi, ColorModel::Hls}) {
        PackedDib image = before;
        DibAdjustColor(image, model, -77, 20, -10);
        for (int x = 0; x < image.Width(); ++x) {
            const auto [red, green, blue] = RgbAt(before, x, 1);
            PackedDib alone = OneColor(24, red, green, blue);
            DibAdjustColor(alone, model, -77, 20, -10);
            EXPECT_EQ(RgbAt(image, x, 1), RgbAt(alone, 0, 0)) << x;
        }
    }
}

TEST(AdjustHms, EachThirdHasItsOwnOffset)
{
    // The last offset is for samples up to 84, the middle one for 85 to 170 and the first for
    // those above: 84 - 10 = 74, 85 + 5 = 90, 171 + 20 = 191, and 250 + 20 is clamped to 255. With
    // 16 bits limits and offsets are 257 times as large.
    PackedDib image = Row(24, {84, 85, 170, 171, 250});
    ASSERT_TRUE(DibAdjustHms(image, 20, 5, -10));
    EXPECT_TRUE(SameImage(image, Row(24, {74, 90, 175, 191, 255})));
    PackedDib gray = Row(16, {84 * 257, 85 * 257, 170 * 257, 171 * 257, 250 * 257});
    ASSERT_TRUE(DibAdjustHms(gray, 20, 5, -10));
    EXPECT_TRUE(SameImage(gray, Row(16, {74 * 257, 90 * 257, 175 * 257, 191 * 257, 65535})));
    PackedDib deep = Row(48, {5});
    EXPECT_FALSE(DibAdjustHms(deep, 1, 1, 1));
}

TEST(ColorMaps, Entries)
{
    const struct {
        int map;
        size_t entry;
        Rgb expected;
    } rows[] = {{1, 0, {63, 67, 77}},    {1, 128, {0, 205, 0}},     {1, 254, {255, 0, 0}},  {3, 0, {0, 127, 102}},
                {7, 0, {0, 0, 127}},     {8, 255, {170, 0, 255}},   {14, 102, {254, 1, 0}}, {15, 0, {52, 41, 134}},
                {19, 0, {68, 1, 84}},    {19, 255, {253, 231, 36}}, {22, 0, {47, 19, 55}},  {25, 255, {0, 255, 0}},
                {27, 128, {137, 255, 0}}};
    for (const auto& row : rows) {
        const ColorMapTable table = BuildColorMapTable({row.map}, 256, 255);
        // at() throws if a table is too short, where [] would read beyond its end.
        const Rgb color{table.red.at(row.entry), table.green.at(row.entry), table.blue.at(row.entry)};
        for (size_t i = 0; i < 3; ++i)
            EXPECT_NEAR(color[i], row.expected[i], row.map == 14 ? 2 : 0) << row.map << " at " << row.entry;
    }
    // An unknown number gives an empty table, which callers can tell from a real one.
    EXPECT_TRUE(BuildColorMapTable({28}, 256, 255).red.empty());
}

TEST(PseudoColor, GoesByLuminanceAtEveryDepth)
{
    const ColorGradient blueToRed{ColorGradient::kTwoColors, qRgb(0, 0, 255), qRgb(255, 0, 0)};
    for (const auto& [bits, max] : {std::pair{8, 255}, {24, 255}, {30, 1023}, {48, 65535}}) {
        PackedDib image = OneColor(bits, 0, 200, 0);
        ASSERT_TRUE(DibPseudoColor(image, blueToRed));
        // Green counts 59 percent, so 200 has a luminance of 118. The gradient trades blue for red
        // level by level, which leaves max - 118 of the blue.
        EXPECT_EQ(RgbAt(image, 0, 0), (Rgb{118, 0, max - 118})) << bits;
    }
    PackedDib gray = Row(12, {118});
    ASSERT_TRUE(DibPseudoColor(gray, blueToRed));
    EXPECT_EQ(RgbAt(gray, 0, 0), (Rgb{118, 0, 4095 - 118}));
}
