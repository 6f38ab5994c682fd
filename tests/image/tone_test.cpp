#include "image/dib.h"
#include "image/quantize.h"
#include "image/samples.h"
#include "image/tone.h"

#include <gtest/gtest.h>
#include <numeric>

namespace {

CurveTable Through(const std::vector<QPoint>& points)
{
    return CurveTableFromPoints(points).value();
}

} // namespace

TEST(Curves, TablesFromPoints)
{
    EXPECT_EQ(Through({{0, 0}, {255, 255}}), IdentityCurve());
    EXPECT_EQ(Through({{0, 0}, {64, 64}, {64, 64}, {255, 255}}), IdentityCurve());
    EXPECT_EQ(Through({{0, 0}, {128, 200}, {255, 255}})[128], 200);

    const CurveTable overshoot = Through({{0, 0}, {30, 250}, {60, 0}, {255, 255}});
    for (size_t level = 26; level <= 29; ++level)
        EXPECT_EQ(overshoot[level], 255) << level;
    EXPECT_EQ(overshoot[70], 0);

    const CurveTable steep = Through({{0, 0}, {10, 255}, {255, 255}});
    EXPECT_EQ(steep[0], 122) << "the mean of its column";
    EXPECT_EQ(steep[1], 245);

    const CurveTable inner = Through({{50, 20}, {200, 220}});
    EXPECT_EQ(inner[0], 20);
    EXPECT_EQ(inner[255], 220);
}

TEST(Curves, MasterFirstThenTheChannel)
{
    CurveTables curves;
    curves.fill(IdentityCurve());
    std::ranges::transform(curves[0], curves[0].begin(), [](int level) { return level / 2; });
    std::ranges::reverse(curves[1]);
    for (const int bits : {8, 24}) {
        PackedDib image = OneColor(bits, 30, 20, 10);
        ASSERT_TRUE(DibApplyCurves(image, curves));
        EXPECT_EQ(RgbAt(image, 0, 0), (Rgb{240, 10, 5})) << bits;
    }
    PackedDib gray = Row(8, {55});
    DibInvert(gray);
    DibApplyCurves(gray, curves);
    EXPECT_EQ(RgbAt(gray, 0, 0), (Rgb{100, 100, 100})) << "it stays grey, and inverted";
}

// A curve that rises slowly stays on each of its 256 levels for a while; deep samples may not.
TEST(Curves, DeepSamplesLieBetweenTheLevels)
{
    CurveTables curves;
    curves.fill(IdentityCurve());
    for (const int bits : {12, 16, 30, 48}) {
        PackedDib image = Noise(40, 30, bits);
        DibApplyCurves(image, curves);
        EXPECT_TRUE(SameImage(image, Noise(40, 30, bits))) << bits;
    }
    curves[0] = Through({{0, 20}, {255, 122}}); // rises by 0.4
    std::vector<int> samples(4096);
    std::iota(samples.begin(), samples.end(), 0);
    PackedDib image = Row(12, samples);
    DibApplyCurves(image, curves);
    for (int x = 0; x < 4096; ++x)
        EXPECT_NEAR(RgbAt(image, x, 0)[0], (20 + 0.4 * x * 255 / 4095) * 4095 / 255, 5) << x;

    curves[0].fill(0);
    std::fill(curves[0].begin() + 128, curves[0].end(), 255);
    image = Row(16, {127 * 257, 128 * 257});
    DibApplyCurves(image, curves);
    EXPECT_TRUE(SameImage(image, Row(16, {0, 65535}))) << "a jump stays one";
}

TEST(Range, Stretches)
{
    PackedDib image = Row(24, {50, 100, 150, 200, 201}), cut = Row(24, {49, 50, 51});
    DibMapRange(image, {100, 200});
    EXPECT_TRUE(SameImage(image, Row(24, {0, 0, 127, 255, 255})));
    DibMapRange(cut, {50, 50});
    EXPECT_TRUE(SameImage(cut, Row(24, {0, 0, 255})));
    for (const int bits : {12, 36}) {
        PackedDib deep = Row(bits, {999, 1500, 3001});
        DibMapRange(deep, {1000, 3000});
        EXPECT_TRUE(SameImage(deep, Row(bits, {0, 1023, 4095}))) << bits;
    }
}

TEST(Range, BestFitSparesTheBrightestChannel)
{
    std::vector<int> levels(25600);
    std::ranges::generate(levels, [i = 0]() mutable { return i++ % 256; });
    PackedDib image = Row(24, levels);
    EXPECT_EQ(DibAutoRange(image), (LevelRange{1, 253}));
    DibFilterColor(image, ColorChannel::Blue);
    EXPECT_EQ(DibAutoRange(image), (LevelRange{0, 253}));
    EXPECT_EQ(DibAutoRange(Row(24, {9, 9})), LevelRange());
    EXPECT_EQ(DibAutoRange(Row(12, {9, 9})), (LevelRange{0, 4095}));
}

TEST(Binarize, TiesAndRowsThatEndInsideAByte)
{
    for (const int bits : {8, 24})
        for (const int threshold : {128, 200, 228}) {
            PackedDib image = Row(bits, {0, 0, 0, 0, 0, 0, 0, threshold - 1, threshold + 1, threshold});
            ASSERT_TRUE(DibBinarize(image, threshold));
            ASSERT_EQ(image.BitCount(), 1);
            EXPECT_EQ(RgbAt(image, 7, 0)[0], 0);
            EXPECT_EQ(RgbAt(image, 8, 0)[0], 255);
            EXPECT_EQ(RgbAt(image, 9, 0)[0], threshold > 128 ? 255 : 0);
        }
    for (const int bits : {12, 36}) {
        PackedDib deep = Row(bits, {2999, 3001, 3000});
        ASSERT_TRUE(DibBinarize(deep, 3000));
        EXPECT_EQ((Rgb{RgbAt(deep, 0, 0)[0], RgbAt(deep, 1, 0)[0], RgbAt(deep, 2, 0)[0]}), (Rgb{0, 255, 255})) << bits;
    }
    EXPECT_EQ(DibMedianLuminance(Row(16, {100, 40000, 50000})), 39999);
    EXPECT_EQ(DibMedianLuminance(Row(24, {0, 0, 255, 255})), 254);
    EXPECT_EQ(DibMedianLuminance(Row(24, {0, 0, 0, 255, 255})), 1);
}

TEST(ChannelHistogram, CountsColorsAndNotIndices)
{
    const PackedDib image = OneColor(8, 200, 100, 10);
    for (const auto& [channel, level] : {std::pair{1, 200}, {2, 100}, {3, 10}, {4, 120}})
        EXPECT_EQ(DibChannelHistogram(image, HistogramChannel(channel))[size_t(level)], 1) << channel;
}

// At these widths the rows end in padding, which must not slip into the colours.
TEST(Quantize, LearnsTheColorsOfTheImage)
{
    Progress progress;
    for (const int bits : {1, 4, 8})
        for (const int width : {401, 402}) {
            PackedDib image(width, 100, 24);
            uint8_t* bytes = image.EditBits();
            std::fill_n(bytes, image.Stride() * 100, uint8_t(0));
            for (int y = 0; y < 100; ++y)
                for (int x = 0; x < width; ++x)
                    bytes[y * image.Stride() + 3 * x + (x < 200 ? 2 : 0)] = 255;
            ASSERT_TRUE(DibColorQuantize(image, bits, progress));
            ASSERT_EQ(image.BitCount(), bits);
            for (size_t i = 0; i < 3; ++i) {
                EXPECT_NEAR(RgbAt(image, 0, 0)[i], i == 0 ? 255 : 0, 3) << bits;
                EXPECT_NEAR(RgbAt(image, 400, 99)[i], i == 2 ? 255 : 0, 3) << bits;
            }
        }
}

TEST(Quantize, GreyGetsTheRamp)
{
    Progress progress;
    PackedDib gray = Noise(40, 30, 24);
    DibToGray(gray);
    PackedDib image = ExpandDibTo24(gray), lines = Row(1, {0x55});
    ASSERT_TRUE(DibColorQuantize(image, 8, progress) && DibColorQuantize(lines, 8, progress));
    EXPECT_TRUE(SameImage(image, gray));
    EXPECT_TRUE(IsGrayscaleDib(lines));
}

TEST(Quantize, TinyImagesAndRefusals)
{
    Progress progress;
    for (const int side : {1, 4, 20}) {
        PackedDib image = Noise(side, side, 24);
        ASSERT_TRUE(DibColorQuantize(image, 8, progress));
        const PackedDib indexed = image;
        EXPECT_FALSE(DibColorQuantize(image, 8, progress));
        EXPECT_FALSE(DibColorQuantize(image, 16, progress));
        EXPECT_TRUE(image.SharesWith(indexed));
        ASSERT_TRUE(DibColorQuantize(image, 24, progress));
        EXPECT_EQ(RgbAt(image, side - 1, 0), RgbAt(indexed, side - 1, 0));
    }
}
