#include "objecttest.h"

#include "image/pixels.h"

namespace {

PackedDib Filled(int bitCount, auto pixelAt)
{
    PackedDib image(20, 10, bitCount);
    WithPixelType(bitCount, [&]<class Pixel>(Pixel) {
        const auto rows = EditRows<Pixel>(image);
        for (int y = 0; y < 10; ++y)
            for (int x = 0; x < 20; ++x)
                if constexpr (std::is_convertible_v<decltype(pixelAt(x, y)), Pixel>) rows[y][x] = Pixel(pixelAt(x, y));
    });
    return image;
}

} // namespace

TEST(Intensity, CountsWhatLiesInside)
{
    Desk desk;
    desk.scene.image = QRect(0, 0, 20, 10);
    desk.scene.pixels = Filled(16, [](int x, int y) { return uint16_t(1000 * y + x); });
    const auto box = desk.Draw(MeasureMode::Rectangle2, {{4, 3}, {2, 1}});
    const IntensityStats stats = *box->GetIntensityStats();
    EXPECT_EQ(stats.count, 4);
    EXPECT_EQ(stats.min, 1002u);
    EXPECT_EQ(stats.max, 2003u);
    EXPECT_DOUBLE_EQ(stats.mean, 1502.5);
    EXPECT_NEAR(stats.stdDev, 500.00025, 1e-6);
    EXPECT_NEAR(stats.sampleStdDev, 577.35056, 1e-5);

    EXPECT_TRUE(box->MoveBy({1, 0}));
    EXPECT_EQ(box->GetIntensityStats()->min, 1003u);
    box->Transform(QTransform::fromTranslate(15, 0)); // half outside
    EXPECT_EQ(box->GetIntensityStats()->count, 4);
    box->Transform(QTransform::fromTranslate(1, 0));
    EXPECT_EQ(box->GetIntensityStats()->count, 2);

    const auto ellipse = desk.Draw(MeasureMode::Ellipse2, {{0, 0}, {10, 10}});
    EXPECT_EQ(ellipse->GetIntensityStats()->count, 79); // its lowest and rightmost pixel lie on the edge
    EXPECT_FALSE(desk.Draw(MeasureMode::Rectangle2, {{1, 1}, {2, 2}})->GetIntensityStats()); // one pixel is no set
    EXPECT_FALSE(desk.Draw(MeasureMode::Line, {{1, 1}, {9, 9}})->GetIntensityStats());
    ellipse->finished = false;
    ellipse->Refresh();
    EXPECT_FALSE(ellipse->GetIntensityStats());
}

TEST(Intensity, WeighsColours)
{
    Desk desk;
    const auto meanOf = [&](PackedDib image) {
        desk.scene.pixels = std::move(image);
        return desk.Draw(MeasureMode::Rectangle2, {{0, 0}, {9, 9}})->GetIntensityStats()->mean;
    };
    EXPECT_EQ(meanOf(Filled(24, [](int, int) { return Bgr<uint8_t>{0, 0, 255}; })), 76);
    EXPECT_EQ(meanOf(Filled(48, [](int, int) { return Bgr<uint16_t>{0, 10000, 0}; })), 5870);
    for (int gray = 0; gray < 256; ++gray) {
        const auto level = uint8_t(gray);
        EXPECT_EQ(meanOf(Filled(8, [=](int, int) { return level; })), gray);
        EXPECT_EQ(meanOf(Filled(32, [=](int, int) { return RgbQuad{level, level, level, 0}; })), gray);
    }
}
