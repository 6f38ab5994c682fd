/*
 * Checks the routines that move, cut or recolor whole images, in place on a PackedDib. Copies of
 * an image share their pixels until one is changed, so the tests keep the source in a second
 * variable and compare with it afterwards. A routine returns whether it changed anything, and when
 * it returns false the image has to be as it was. Coordinates count from the top, although the
 * rows are stored from the bottom up.
 */
#include "image/dib.h"
#include "image/rotate.h"
#include "samples.h"

#include <gtest/gtest.h>

// Every routine that moves pixels, on every format, in a size that fills no byte and no band evenly.
TEST(MovePixels, EveryPixelComesFromItsPlace)
{
    // Thirteen pixels of one bit take two bytes and leave three bits over. Both are constexpr
    // because the lambdas below use them without a capture, which they need to convert to plain
    // function pointers.
    constexpr int w = 13, h = 5;
    const struct {
        const char* what;
        bool (*routine)(PackedDib&);
        int width, height;
        // Goes from the result back to the source. After a clockwise quarter turn the top left
        // pixel is from(0, 0) = (0, 4), the bottom left one of the source.
        QPoint (*from)(int x, int y);
    } rows[] = {
        {"flip horizontal", DibFlipHorizontal, w, h, [](int x, int y) { return QPoint(w - 1 - x, y); }},
        {"flip vertical", DibFlipVertical, w, h, [](int x, int y) { return QPoint(x, h - 1 - y); }},
        {"quarter turn clockwise", DibRotate90, h, w, [](int x, int y) { return QPoint(y, h - 1 - x); }},
        {"half turn", DibRotate180, w, h, [](int x, int y) { return QPoint(w - 1 - x, h - 1 - y); }},
        {"quarter turn back", DibRotate270, h, w, [](int x, int y) { return QPoint(w - 1 - y, x); }},
        {"crop, cut to the image",
         [](PackedDib& image) {
             // 100 columns from column 3 on are more than there are: DibCrop cuts the rectangle to
             // the ten that remain.
             return DibCrop(image, {3, 1, 100, 3});
         },
         w - 3, 3, [](int x, int y) { return QPoint(x + 3, y + 1); }},
    };
    for (const auto& row : rows)
        for (const int bits : kBitCounts) {
            SCOPED_TRACE(testing::Message() << row.what << ", " << bits << " bits");
            const PackedDib before = Noise(w, h, bits);
            PackedDib after = before;
            ASSERT_TRUE(row.routine(after));
            ASSERT_EQ(after.Width(), row.width);
            ASSERT_EQ(after.Height(), row.height);
            ASSERT_EQ(after.BitCount(), bits);
            // Moving pixels must not reorder the palette, or equal indices would show other
            // colors.
            EXPECT_TRUE(std::ranges::equal(after.Palette(), before.Palette()));
            for (int y = 0; y < row.height; ++y)
                for (int x = 0; x < row.width; ++x) {
                    const QPoint from = row.from(x, y);
                    ASSERT_EQ(StoredPixel(after, x, y), StoredPixel(before, from.x(), from.y())) << x << ", " << y;
                }
            if (bits >= 8) continue;
            // Shifts the used bits out of the last byte. With 13 pixels of one bit the last one is
            // bit 12, in byte 1, and 12 % 8 + 1 = 5 bits are in use, so the lower three remain and
            // must be zero.
            const uint8_t spare = uint8_t(after.Row(0)[(row.width * bits - 1) / 8] << ((row.width * bits - 1) % 8 + 1));
            EXPECT_EQ(spare, 0) << "files would have what was in memory";
        }
}

// Large enough that all cores take part and turning goes over many squares.
TEST(MovePixels, LargeImages)
{
    for (const int bits : {1, 8, 16, 24, 48}) {
        SCOPED_TRACE(bits);
        const PackedDib image = Noise(1501, 1003, bits);
        // Two quarter turns equal a flip in both directions, so two independent routines check
        // each other; the half turn then leads back to the source.
        PackedDib turned = image, flipped = image;
        DibRotate90(turned);
        EXPECT_FALSE(SameImage(turned, image));
        DibRotate90(turned);
        DibFlipHorizontal(flipped);
        DibFlipVertical(flipped);
        EXPECT_TRUE(SameImage(turned, flipped));
        DibRotate180(turned);
        EXPECT_TRUE(SameImage(turned, image));
    }
}

TEST(DibRotate, ExchangesTheResolutions)
{
    PackedDib image = Noise(4, 2, 24);
    image.SetResolution(1000, 3000);
    DibRotate90(image);
    // A pixel that was wider than high is higher than wide after the turn, so the values have to
    // go with the axes.
    EXPECT_EQ(image.Header().biXPelsPerMeter, 3000);
    EXPECT_EQ(image.Header().biYPelsPerMeter, 1000);
}

TEST(DibCopyRect, OnlyInsideTheImage)
{
    const PackedDib image = Noise(6, 4, 8);
    EXPECT_TRUE(SameImage(DibCopyRect(image, {0, 0, 6, 4}), image));
    // One column too many, a start left of the image, no width, and a row below the last: unlike
    // DibCrop, this routine refuses such rectangles instead of cutting them.
    for (const QRect& rect : {QRect(0, 0, 7, 4), QRect(-1, 0, 2, 2), QRect(2, 2, 0, 1), QRect(0, 4, 1, 1)})
        EXPECT_TRUE(DibCopyRect(image, rect).IsNull()) << rect.x() << " " << rect.y();
}

TEST(DibCrop, LeavesTheImageWhenThereIsNothingToCut)
{
    const PackedDib image = Noise(6, 4, 8);
    // The whole image, more than the image, a place beside it, and an empty rectangle. None may
    // even cause a copy of the pixels.
    for (const QRect& rect : {QRect(0, 0, 6, 4), QRect(-5, -5, 50, 50), QRect(10, 0, 2, 2), QRect()}) {
        PackedDib cropped = image;
        EXPECT_FALSE(DibCrop(cropped, rect));
        EXPECT_TRUE(cropped.SharesWith(image));
    }
}

TEST(DibInvert, EveryFormatInItsRange)
{
    for (const int bits : kBitCounts) {
        SCOPED_TRACE(bits);
        const PackedDib before = Noise(7, 3, bits);
        PackedDib after = before;
        ASSERT_TRUE(DibInvert(after));
        // Palette entries range to 255 at any depth, samples to the maximum of theirs.
        const int white = before.Palette().empty() ? SampleMax(bits) : 255;
        for (int y = 0; y < 3; ++y)
            for (int x = 0; x < 7; ++x) {
                const auto [red, green, blue] = RgbAt(before, x, y);
                ASSERT_EQ(RgbAt(after, x, y), (Rgb{white - red, white - green, white - blue}));
            }
        // The first call had to make a copy because before shares the pixels. This one takes the
        // other path, and inverting twice must restore the source.
        DibInvert(after); // this time in place: nobody shares it
        EXPECT_TRUE(SameImage(after, before));
    }
}

TEST(DibInvert, KeepsTheByteWithoutColor)
{
    PackedDib image(1, 1, 32);
    // Stored as blue, green, red and a fourth byte. The colors become 245, 235 and 225, and 77
    // stays, which read as one number is 0x4de1ebf5.
    std::ranges::copy(std::array{10, 20, 30, 77}, image.EditBits());
    DibInvert(image);
    EXPECT_EQ(StoredPixel(image, 0, 0), 0x4d'e1'eb'f5u);
}

TEST(DibToGray, WeighsTheColors)
{
    // The weights are 30, 59 and 11 percent, and the result is cut, not rounded: 255 * 0.3 = 76.5
    // gives 76, and the color 1, 2, 3 gives 1.81 and so 1. Plain 24 and 32 bits shrink to 8, deep
    // colors keep their format.
    const struct {
        int bits, red, green, blue, gray, bitsAfter;
    } rows[] = {
        {24, 255, 0, 0, 76, 8}, {24, 0, 255, 0, 150, 8},      {24, 0, 0, 255, 28, 8},     {32, 1, 2, 3, 1, 8},
        {8, 255, 0, 0, 76, 8},  {48, 65535, 0, 0, 19660, 48}, {36, 0, 4095, 0, 2416, 36},
    };
    for (const auto& row : rows) {
        SCOPED_TRACE(testing::Message() << row.bits << " bits, grey " << row.gray);
        PackedDib image = OneColor(row.bits, row.red, row.green, row.blue);
        ASSERT_TRUE(DibToGray(image));
        EXPECT_EQ(image.BitCount(), row.bitsAfter);
        EXPECT_EQ(RgbAt(image, 0, 0), (Rgb{row.gray, row.gray, row.gray}));
        if (row.bits != 8 && row.bitsAfter == 8) {
            EXPECT_TRUE(IsGrayscaleDib(image));
            EXPECT_FALSE(DibToGray(image)) << "grey already";
        }
    }
}

TEST(DibColor, FilterTakesAndExtractKeepsOneChannel)
{
    for (const int bits : {4, 8, 12, 24, 32, 36, 48}) {
        SCOPED_TRACE(bits);
        const PackedDib before = Noise(5, 4, bits);
        PackedDib filtered = before, extracted = before;
        ASSERT_TRUE(DibFilterColor(filtered, ColorChannel::Green));
        ASSERT_TRUE(DibExtractColor(extracted, ColorChannel::Green));
        // A grey image of 12 bits has one sample for each pixel. Once a channel is taken away the
        // three differ, so it needs three samples of 12 bits.
        const int deep = bits == 12 ? 36 : bits; // samples keep their depth
        EXPECT_EQ(filtered.BitCount(), deep);
        EXPECT_EQ(extracted.BitCount(), bits == 24 || bits == 32 ? 8 : deep);
        for (int x = 0; x < 5; ++x) {
            const auto [red, green, blue] = RgbAt(before, x, 2);
            EXPECT_EQ(RgbAt(filtered, x, 2), (Rgb{red, 0, blue}));
            EXPECT_EQ(RgbAt(extracted, x, 2), (Rgb{0, green, 0}));
        }
    }
    PackedDib color = Noise(5, 4, 24);
    EXPECT_FALSE(DibFilterColor(color, ColorChannel(4)));
    EXPECT_FALSE(DibExtractColor(color, ColorChannel(0)));
    // Noise gives the same pixels for the same arguments, so a second call can stand for the
    // source.
    EXPECT_TRUE(SameImage(color, Noise(5, 4, 24)));
}

TEST(NoImage, IsNeverChanged)
{
    PackedDib none;
    for (const auto routine :
         {DibFlipHorizontal, DibFlipVertical, DibRotate90, DibRotate180, DibRotate270, DibToGray, DibInvert})
        EXPECT_FALSE(routine(none));
    EXPECT_FALSE(DibCrop(none, {0, 0, 1, 1}));
    EXPECT_FALSE(DibAutoLevel(none, 0, 1));
    EXPECT_FALSE(DibAutoContrast(none, 0, 1));
    EXPECT_TRUE(DibCopyRect(none, {0, 0, 1, 1}).IsNull());
}
