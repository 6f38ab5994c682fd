#include "image/pixels.h"
#include "image/resample.h"
#include "image/rotate.h"
#include "image/samples.h"

#include <gtest/gtest.h>

namespace {

PackedDib Turned(PackedDib image, float angle, Interpolation quality = Interpolation::Bilinear)
{
    Progress progress;
    return DibRotate(image, angle, quality, progress) ? image : PackedDib();
}

PackedDib Resampled(const PackedDib& image, QSize size, Interpolation method)
{
    Progress progress;
    PackedDib result = NewResized(image, size);
    DibResample(image, result, method, progress);
    return result;
}

} // namespace

TEST(Rotate, RightAnglesAreExactInBothDirections)
{
    const std::pair<float, bool (*)(PackedDib&)> rows[] = {
        {450, DibRotate90}, {-270, DibRotate90}, {-180, DibRotate180}, {-90.005f, DibRotate270}};
    for (const auto& [angle, routine] : rows) {
        PackedDib expected = Noise(4, 3, 24);
        routine(expected);
        EXPECT_TRUE(SameImage(Turned(Noise(4, 3, 24), angle), expected)) << angle;
    }
    for (const float none : {0.0f, 720.0f, 0.005f})
        EXPECT_FALSE(Turned(Noise(4, 3, 24), none));
    EXPECT_FALSE(Turned(Noise(4, 3, 32), 45));
}

TEST(Rotate, ASpotGoesWhereTheTransformSays)
{
    PackedDib gray(100, 50, 8);
    std::fill_n(gray.EditBits(), gray.Stride() * 50, uint8_t(40));
    for (int y = 9; y <= 11; ++y)
        std::fill_n(gray.EditBits() + gray.Stride() * (49 - y) + 79, 3, uint8_t(200));
    PackedDib deep(100, 50, 12);
    ConvertPixels(100, 50, ReadRows<uint8_t>(gray), EditRows<uint16_t>(deep), [](int level) { return level * 16; });
    for (const PackedDib& image : {gray, ExpandDibTo24(gray), deep})
        for (const auto quality : {Interpolation::Bilinear, Interpolation::Bicubic})
            for (const float angle : {30.0f, -150.0f}) {
                const PackedDib turned = Turned(image, angle, quality);
                ASSERT_EQ(QSize(turned.Width(), turned.Height()), QSize(112, 93));
                const QPointF spot = RotationTransform({100, 50}, angle).map(QPointF(80.5, 10.5));
                const int white = ColorMax(image), ground = white == 255 ? 40 : 640;
                EXPECT_GE(RgbAt(turned, int(spot.x()), int(spot.y()))[1], 5 * ground) << angle;
                EXPECT_EQ(RgbAt(turned, 56, 46), (Rgb{ground, ground, ground}));
                EXPECT_EQ(RgbAt(turned, 0, 0), (Rgb{white, white, white}));
            }
}

TEST(Rotate, CornersAreWhiteWhateverThePalette)
{
    for (const int bits : {1, 4, 8})
        for (const bool hasWhite : {true, false}) {
            PackedDib image = Noise(9, 7, bits);
            if (hasWhite) image.EditPalette()[1] = {255, 255, 255};
            const PackedDib turned = Turned(image, 30);
            EXPECT_EQ(RgbAt(turned, 0, 0), (Rgb{255, 255, 255})) << bits;
            EXPECT_EQ(turned.BitCount(), hasWhite ? bits : 24);
        }
}

TEST(Resample, InterpolatesUpToTheEdge)
{
    for (const int bits : {8, 12, 24, 48}) {
        const PackedDib image = Row(bits, {0, 100, 200, 40});
        EXPECT_TRUE(SameImage(Resampled(image, {8, 1}, Interpolation::Bilinear),
                              Row(bits, {0, 50, 100, 150, 200, 120, 40, 40})));
        EXPECT_TRUE(SameImage(Resampled(image, {8, 1}, Interpolation::Bicubic),
                              Row(bits, {0, 37, 100, 182, 200, 132, 40, 20})));
    }
}

TEST(Resample, FlatImagesOfAnySizeStayFlat)
{
    for (const int bits : {1, 4, 8, 12, 24, 36})
        for (const auto method : {Interpolation::Bilinear, Interpolation::Bicubic}) {
            const PackedDib dot = Noise(1, 1, bits), large = Resampled(dot, {13, 7}, method);
            for (const PackedDib& image : {large, Resampled(large, {5, 9}, method)})
                for (int x = 0; x < image.Width(); ++x)
                    EXPECT_EQ(RgbAt(image, x, x % 7), RgbAt(dot, 0, 0)) << bits;
        }
}
