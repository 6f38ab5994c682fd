#include "image/samplecounts.h"

#include "image/lineprofile.h"
#include "image/samples.h"

#include <gtest/gtest.h>
#include <numeric>

TEST(CountSamples, AgreesWithThePixelsOfEveryDepth)
{
    for (const int bitCount : kBitCounts)
        for (const bool oneCore : {false, true}) {
            SCOPED_TRACE(bitCount);
            const PackedDib image = Noise(bitCount == 24 ? 1501 : 37, bitCount == 24 ? 1000 : 21, bitCount);
            SampleCounts counted{.counts = {1, 2, 3}}; // from the frame before
            CountSamples(image, counted, {.oneCore = oneCore});
            EXPECT_EQ(counted.bits, bitCount <= 8 || bitCount == 32 ? 8 : bitCount <= 16 ? bitCount : bitCount / 3);
            const size_t bins = size_t(1) << counted.bits, channels = counted.mono ? 1 : 3;
            std::vector<uint32_t> expected(bins * channels);
            for (int y = 0; y < image.Height(); ++y)
                for (int x = 0; x < image.Width(); ++x)
                    for (size_t channel = 0; channel < channels; ++channel)
                        ++expected.at(channel * bins + size_t(RgbAt(image, x, y)[channel]));
            EXPECT_EQ(counted.counts, expected);
        }
}

TEST(CountSamples, KnowsGreyAndSurvivesSamplesBeyondTheDepth)
{
    SampleCounts counted;
    CountSamples(Row(8, {7}), counted);
    EXPECT_TRUE(counted.mono);
    CountSamples(OneColor(8, 1, 2, 3), counted);
    EXPECT_FALSE(counted.mono);
    CountSamples(Row(24, {7}), counted, {.asGray = true});
    EXPECT_EQ(counted.counts.size(), 256u);
    CountSamples(Row(12, {65535}), counted);
    EXPECT_EQ(counted.counts.at(4095), 1u);
}

TEST(ImageHistograms, CountEveryGreyAtItsOwnLevel)
{
    std::vector<int> levels(256);
    std::iota(levels.begin(), levels.end(), 0);
    const ImageHistograms ramp = ComputeImageHistograms(Row(24, levels));
    EXPECT_EQ(ramp.maximum[ImageHistograms::Luminosity], 1);
    EXPECT_EQ(ramp.cumulative[ImageHistograms::Luminosity][106], 107);

    const ImageHistograms color = ComputeImageHistograms(OneColor(8, 200, 100, 10));
    for (size_t channel = 0; const size_t level : {126, 200, 100, 10})
        EXPECT_EQ(color.counts[channel++][level], 1);
    for (const int bits : {12, 48}) {
        const ImageHistograms deep = ComputeImageHistograms(Row(bits, {3000}));
        for (const ImageHistograms::Levels& counts : deep.counts)
            EXPECT_EQ(counts.at(3000), 1) << bits;
    }
}

TEST(ImageHistograms, OfADeepPictureAreAsHighAsOfItsEightBits)
{
    const ImageHistograms deep = ComputeImageHistograms(Row(48, {0x1000, 0x1001, 0x10ff, 0x1100, 0xffff, 0xffff}));
    const ImageHistograms::Levels& red = deep.counts[ImageHistograms::Red];
    EXPECT_EQ(std::vector({red[0x0fff], red[0x1000], red[0x10ff], red[0x1100], red[0xffff]}),
              (std::vector<int64_t>{0, 3, 3, 1, 2}));
    EXPECT_EQ(deep.maximum[ImageHistograms::Red], 3);
    EXPECT_EQ(deep.cumulative[ImageHistograms::Red][0x1000], 1);
}

TEST(SampleAlong, TakesEachPixelOnTheWayOnce)
{
    PackedDib image(10, 10, 8); // a pixel's value is its row and its column
    for (int y = 0; y < 10; ++y)
        std::iota(image.EditBits() + (9 - y) * image.Stride(), image.EditBits() + (9 - y) * image.Stride() + 10,
                  10 * y);
    const struct {
        ProfileLine line;
        std::vector<int> expected;
    } rows[] = {
        {{QPolygon({{3, 1}, {0, 1}})}, {13, 12, 11, 10}},
        {{QPolygon({{0, 0}, {1, 3}})}, {0, 10, 21, 31}},
        {{QPolygon({{0, 0}, {2, 0}, {2, 2}})}, {0, 1, 2, 12, 22}},
        {{QPolygon({{0, 0}, {2, 0}, {2, 2}}), true}, {0, 1, 2, 12, 22, 11}},
        {{QPolygon({{8, 9}, {12, 9}})}, {98, 99}},
        {{QPolygon({{-5, -1}, {20, -1}})}, {}},
    };
    for (const auto& row : rows) {
        std::vector<int> sampled;
        for (const COLORREF16 sample : SampleAlong(image, row.line))
            sampled.push_back(sample.Gray());
        EXPECT_EQ(sampled, row.expected);
    }
}
