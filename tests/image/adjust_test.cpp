/*
 * Checks brightness, contrast and gamma on rows of grey samples against tables of expected levels.
 * Small factories wrap the three routines as one function type, so a single loop can run them at
 * several depths. Palette images and neutral values have tests of their own.
 */
#include "image/adjust.h"
#include "samples.h"

#include <gtest/gtest.h>

namespace {

using Adjustment = std::function<bool(PackedDib&)>;

Adjustment Brightness(int value)
{
    // Captured by value: the function is called after this one has returned, when a reference to
    // the parameter would dangle.
    return [value](PackedDib& image) { return DibBrightness(image, value); };
}
Adjustment Contrast(int value)
{
    return [value](PackedDib& image) { return DibContrast(image, value); };
}
Adjustment Gamma(double gamma)
{
    return [gamma](PackedDib& image) { return DibGamma(image, gamma); };
}

} // namespace

TEST(Adjust, MapsSamples)
{
    // -150 takes white from 255 to 105, and with 48 bits to 26985, which is 105 * 257. In the last
    // row 60000 exceeds the 1023 of ten bits and has to be clamped after the mapping; clamped
    // before, it would end at 622 like its neighbour.
    const struct {
        const char* what;
        Adjustment adjust;
        int bits;
        std::vector<int> before, after;
    } rows[] = {
        {"darker", Brightness(-150), 24, {0, 100, 255}, {0, 42, 105}},
        {"brighter", Brightness(150), 24, {0, 100, 105, 106, 255}, {0, 242, 254, 255, 255}},
        {"brighter, 12 bits", Brightness(150), 12, {0, 1000, 4095}, {0, 2428, 4095}},
        {"darker, 48 bits", Brightness(-150), 48, {0, 40000, 65535}, {0, 16471, 26985}},
        {"more contrast", Contrast(200), 24, {0, 128, 200}, {0, 128, 255}},
        {"less contrast", Contrast(-200), 24, {0, 255}, {100, 156}},
        {"less contrast, 16-bit grey", Contrast(-200), 16, {0, 32768, 65535}, {25700, 32768, 39835}},
        {"gamma 2", Gamma(2), 24, {0, 128, 255}, {0, 64, 255}},
        {"gamma 0.5", Gamma(0.5), 24, {64, 255}, {128, 255}},
        {"gamma 2, 16 bits", Gamma(2), 16, {0, 32768, 65535}, {0, 16384, 65535}},
        {"samples beyond the bits of the image", Contrast(-200), 10, {1023, 60000}, {622, 1023}},
    };
    for (const auto& row : rows) {
        SCOPED_TRACE(row.what);
        PackedDib image = Row(row.bits, row.before);
        EXPECT_TRUE(row.adjust(image));
        for (int x = 0; x < image.Width(); ++x)
            EXPECT_EQ(RgbAt(image, x, 0), (Rgb{row.after[x], row.after[x], row.after[x]}));
    }
}

TEST(Adjust, PaletteImagesThroughTheirPalette)
{
    PackedDib image = Row(8, {100});
    EXPECT_TRUE(DibBrightness(image, -150));
    // The index stays and its palette entry moves, to the same 42 that a sample of 100 gets in the
    // table above.
    EXPECT_EQ(StoredPixel(image, 0, 0), 100u);
    EXPECT_EQ(PixelAt(image, 0, 0).red, 42);
}

TEST(Adjust, NeutralValuesChangeNothing)
{
    for (const Adjustment& adjust : {Brightness(0), Contrast(0), Gamma(1)}) {
        const PackedDib before = Noise(4, 4, 24);
        PackedDib image = before;
        EXPECT_FALSE(adjust(image));
        // Equal pixels aren't enough here: a neutral value must not cost a copy of the buffer.
        EXPECT_TRUE(image.SharesWith(before));
    }
}
