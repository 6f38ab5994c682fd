#include "image/dib.h"
#include "samples.h"

#include <gtest/gtest.h>

namespace {

std::vector<int> RedOf(const PackedDib& image)
{
    std::vector<int> values;
    for (int x = 0; x < image.Width(); ++x)
        values.push_back(PixelAt(image, x, 0).red);
    return values;
}

} // namespace

TEST(AutoLevel, StretchesTheUsedRange)
{
    const struct {
        const char* what;
        int bits;
        double low, high;
        std::vector<int> before, after;
    } rows[] = {
        {"a tenth cut off at each end",
         24,
         0.1,
         0.9,
         {20, 20, 40, 60, 100, 100, 101, 101, 120, 120},
         {0, 0, 51, 103, 206, 206, 208, 208, 255, 255}},
        {"nothing cut off", 24, 0, 1, {50, 100, 151}, {0, 127, 255}},
        {"12-bit grey in its own range", 12, 0, 1, {1000, 2000, 3001}, {0, 2047, 4095}},
        {"16 bits, whose products need more than 32", 48, 0, 1, {0, 40000, 50001}, {0, 52428, 65535}},
    };
    for (const auto& row : rows) {
        SCOPED_TRACE(row.what);
        for (const auto routine : {DibAutoLevel, DibAutoContrast}) { // equal channels make no difference between them
            PackedDib image = Row(row.bits, row.before);
            EXPECT_TRUE(routine(image, row.low, row.high));
            EXPECT_EQ(RedOf(image), row.after);
        }
    }
}

TEST(AutoLevel, LeavesWhatHasNothingToStretch)
{
    const struct {
        const char* what;
        int bits;
        std::vector<int> samples;
    } rows[] = {
        {"one value", 24, {90, 90, 90}},
        {"one value, 16-bit grey", 16, {900, 900, 900}},
        {"black", 8, {0, 0, 0}},
        {"one palette colour", 8, {90, 90, 90}},
        {"black and white", 8, {0, 255, 255, 0}},
        {"the full range of 12 bits", 12, {0, 2000, 4095}},
    };
    for (const auto& row : rows) {
        SCOPED_TRACE(row.what);
        for (const auto routine : {DibAutoLevel, DibAutoContrast}) {
            PackedDib image = Row(row.bits, row.samples);
            EXPECT_FALSE(routine(image, 0.005, 0.995));
            EXPECT_TRUE(SameImage(image, Row(row.bits, row.samples)));
        }
    }
}

TEST(AutoLevel, EachChannelForItselfAutoContrastAllAlike)
{
    PackedDib image(2, 1, 24);
    std::ranges::copy(std::array{100, 50, 0, 201, 101, 0}, image.EditBits()); // blue 100..201, green 50..101, no red
    PackedDib contrast = image;
    ASSERT_TRUE(DibAutoLevel(image, 0, 1));
    EXPECT_EQ(StoredPixel(image, 0, 0), 0x000000u);
    EXPECT_EQ(StoredPixel(image, 1, 0), 0x00ffffu);
    ASSERT_TRUE(DibAutoContrast(contrast, 0, 1)); // 0..200 for all
    EXPECT_EQ(StoredPixel(contrast, 0, 0), 0x003f7fu);
    EXPECT_EQ(StoredPixel(contrast, 1, 0), 0x0080ffu);
}

// Unused palette entries don't count, and the new colours needn't have been in the palette.
TEST(AutoLevel, PaletteImages)
{
    for (const auto routine : {DibAutoLevel, DibAutoContrast}) {
        PackedDib image = Row(8, {7, 8, 9});
        for (RgbQuad& color : image.EditPalette())
            color = {255, 255, 255};
        for (uint8_t index = 7; const uint8_t level : {50, 100, 151})
            image.EditPalette()[index++] = {level, level, level};
        ASSERT_TRUE(routine(image, 0, 1));
        EXPECT_EQ(RedOf(image), (std::vector{0, 127, 255}));
    }
}
