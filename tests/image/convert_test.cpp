/*
 * Checks how images change their format: to 24 bits, to eight bits per sample, to screen colors,
 * and to Qt's images and back. Noise in a range of depths is converted and then compared pixel by
 * pixel with the source or with a second way to the same color. Samples of more than eight bits
 * must lose their low bits alike on the ways within the program, while Qt may differ by one.
 */
#include "image/convert.h"
#include "samples.h"

#include <gtest/gtest.h>

// What the screen shows, what 24 bits hold and what a pixel is called agree in every format.
TEST(Convert, HighBitsCount)
{
    for (const int bits : kBitCounts) {
        SCOPED_TRACE(bits);
        const PackedDib image = Noise(11, 3, bits);
        const PackedDib plain = ExpandDibTo24(image);
        ASSERT_EQ(plain.BitCount(), 24);
        // How far a sample is shifted to leave its top eight bits: 4095 has 12 bits, which makes
        // 4. Palette entries have eight bits already, whatever the depth of the pixels.
        const int surplus = image.Palette().empty() ? std::bit_width(unsigned(SampleMax(bits))) - 8 : 0;
        uint32_t colors[8];
        // Starting at pixel 3 puts the first one inside a byte when pixels have 1 or 4 bits.
        ScreenColors(image, 3, 1, 8, colors);
        for (int i = 0; i < 8; ++i) {
            const PixelValue value = PixelAt(image, i + 3, 1);
            const auto expected =
                uint32_t(value.red >> surplus << 16 | value.green >> surplus << 8 | value.blue >> surplus);
            EXPECT_EQ(colors[i], 0xff000000 | expected);
            EXPECT_EQ(StoredPixel(plain, i + 3, 1), expected);
        }
    }
}

TEST(Convert, OnlyDeepImagesToEightBits)
{
    EXPECT_EQ(WithEightBits(Noise(2, 2, 36)).BitCount(), 24);
    // A deep grey image goes to 8 bits rather than 24, and 0xabc is cut to 0xab, not rounded.
    EXPECT_EQ(StoredPixel(WithEightBits(Row(12, {0xabc})), 0, 0), 0xabu);
    for (const int bits : {8, 24, 32})
        EXPECT_TRUE(SameImage(WithEightBits(Noise(2, 2, bits)), Noise(2, 2, bits))) << bits;
}

TEST(Convert, ToQtAndBackLosesNothing)
{
    for (const int bits : {8, 16, 24, 48}) {
        SCOPED_TRACE(bits);
        PackedDib image = Noise(7, 5, bits);
        // Two different values, so that an exchange of the axes would be noticed.
        image.SetResolution(4000, 5000);
        const PackedDib back = DibFromImage(ImageFromDib(image));
        EXPECT_TRUE(SameImage(back, image));
        EXPECT_EQ(back.Header().biYPelsPerMeter, 5000);
    }
}

TEST(Convert, GrayFromQtStaysGray)
{
    QImage picture(3, 2, QImage::Format_Grayscale8);
    picture.fill(QColor(90, 90, 90));
    const PackedDib image = DibFromImage(picture);
    EXPECT_TRUE(IsGrayscaleDib(image));
    EXPECT_EQ(StoredPixel(image, 2, 1), 90u);
}

TEST(Convert, QtShowsEveryFormat)
{
    for (const int bits : kBitCounts) {
        SCOPED_TRACE(bits);
        const PackedDib image = Noise(7, 5, bits);
        const QImage picture = ImageFromDib(image);
        uint32_t color;
        ScreenColors(image, 6, 1, 1, &color);
        const QColor shown = picture.pixelColor(6, 1);
        EXPECT_NEAR(shown.red(), qRed(color), 1); // Qt rounds deep samples
        EXPECT_NEAR(shown.green(), qGreen(color), 1);
        EXPECT_NEAR(shown.blue(), qBlue(color), 1);
    }
}

TEST(Convert, WhatShinesThroughBecomesWhite)
{
    QImage picture(2, 1, QImage::Format_ARGB32);
    picture.setPixel(0, 0, qRgba(0, 0, 0, 0));
    picture.setPixel(1, 0, qRgba(10, 20, 30, 255));
    const PackedDib image = DibFromImage(picture);
    ASSERT_EQ(image.BitCount(), 24);
    // Transparent black has to be laid over white; dropping its alpha alone would leave a black
    // pixel.
    EXPECT_EQ(StoredPixel(image, 0, 0), 0xffffffu);
    EXPECT_EQ(StoredPixel(image, 1, 0), 0x0a141eu);
    EXPECT_TRUE(DibFromImage(QImage()).IsNull());
}
