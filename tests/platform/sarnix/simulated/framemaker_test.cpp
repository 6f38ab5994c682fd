/*
 * Checks the pictures of FrameMaker by measuring them rather than against stored images. Settings
 * builds the settings of a model from a list of options, Take makes a picture of them, and Sample,
 * Mean, BrightestPlace and Noise reduce it to numbers in which white is 1, whatever the bit depth.
 * Noise makes single pixels unreliable, so the checks mostly compare means or ratios of two
 * pictures within a tolerance. The last tests leave pictures aside and check the arithmetic of
 * white balance and automatic exposure on the settings alone.
 */
#include "platform/sarnix/simulated/framemaker.h"

#include "image/demosaic.h"
#include "testprogram.h"

#include <cmath>

using enum CameraOptionCode;

namespace {

// Both are taken by their position in the list, so a new order there changes what these tests look
// at.
const SimulatedModel& kMicroscope = SimulatedModels()[0];
const SimulatedModel& kTelescope = SimulatedModels()[1];

using Options = std::vector<std::pair<CameraOptionCode, int>>;

CameraSettings Settings(const SimulatedModel& model, const Options& options)
{
    CameraSettings settings(model);
    // Compares addresses, so a copy of the model would keep its default resolution. The pictures
    // of 1280 x 720 that tests below expect depend on this line.
    if (&model == &kMicroscope) settings.resolution = 2; // the smallest is enough, and quick
    for (const auto& [option, value] : options)
        settings.Put(option, value);
    return settings;
}

// Channels are in the order blue, green, red. A gray picture has one channel, and the remainder
// sends any channel number to it, so callers need not tell the two kinds apart.
double Sample(const PackedDib& image, int x, int y, int channel)
{
    const int channels = image.Kind() == PixelKind::Bgr24 || image.Kind() == PixelKind::Bgr48 ? 3 : 1;
    const int index = x * channels + channel % channels;
    // Samples of more than 8 bits lie in 16-bit words, so the row is read as words, with the same
    // index.
    return SampleMax(image.BitCount()) > 255 ? reinterpret_cast<const uint16_t*>(image.Row(y))[index]
                                             : image.Row(y)[index];
}

// The mean of a part of the picture, in parts of white.
double Mean(const PackedDib& image, const QRect& part, int channel = 1)
{
    double sum = 0;
    // QRect counts its bottom and right edges as part of itself, hence the <=. The part must lie
    // inside the picture and must not be empty, or the division below gives no number.
    for (int y = part.top(); y <= part.bottom(); ++y)
        for (int x = part.left(); x <= part.right(); ++x)
            sum += Sample(image, x, y, channel);
    return sum / part.width() / part.height() / SampleMax(image.BitCount());
}

QRect Whole(const PackedDib& image)
{
    return {0, 0, image.Width(), image.Height()};
}

double Mean(const PackedDib& image, int channel = 1)
{
    return Mean(image, Whole(image), channel);
}

double Mean(const SimulatedModel& model, const Options& options)
{
    // Each call has a FrameMaker of its own, so no picture depends on an earlier one. On color
    // models this is the mean of green.
    return Mean(FrameMaker(model).Take(Settings(model, options), 0));
}

// Blue, green and red of the square that has the most green.
std::array<double, 3> BrightestPlace(const PackedDib& image)
{
    std::array<double, 3> best{};
    // Only whole squares count; a strip narrower than 16 pixels at the right or bottom is skipped.
    // A picture without any green gives three zeros, which cannot be used as divisors.
    for (int y = 0; y + 16 <= image.Height(); y += 16)
        for (int x = 0; x + 16 <= image.Width(); x += 16) {
            const QRect place(x, y, 16, 16);
            if (Mean(image, place, 1) > best[1])
                best = {Mean(image, place, 0), Mean(image, place, 1), Mean(image, place, 2)};
        }
    return best;
}

// What differs between two pictures of the same: their noise.
double Noise(const Options& options)
{
    FrameMaker maker(kMicroscope);
    const CameraSettings settings = Settings(kMicroscope, options);
    // The same maker and settings twice: the scene cancels out and only the noise of both remains.
    // The result is therefore larger than the noise of one picture by the root of two, which does
    // not matter as callers only use ratios.
    const PackedDib a = maker.Take(settings, 0), b = maker.Take(settings, 0);
    double sum = 0;
    for (int y = 0; y < a.Height(); ++y)
        for (int x = 0; x < a.Width(); ++x)
            sum += std::pow(Sample(a, x, y, 1) - Sample(b, x, y, 1), 2);
    return std::sqrt(sum / a.Width() / a.Height()) / SampleMax(a.BitCount());
}

} // namespace

TEST(FrameMaker, BrightnessFollowsTimeAndGainUntilItIsWhite)
{
    const double once = Mean(kMicroscope, {{BitDepth, 12}, {ExposureTime, 1000}});
    // A picture that is almost black would make the ratios below meaningless.
    EXPECT_GT(once, 0.02);
    const struct {
        int time, gain;
        double times;
    } rows[] = {{2000, 100, 2}, {1000, 200, 2}, {8000, 100, 8}, {500, 1600, 8}};
    for (const auto& row : rows)
        EXPECT_NEAR(Mean(kMicroscope, {{BitDepth, 12}, {ExposureTime, row.time}, {Gain, row.gain}}) / once, row.times,
                    row.times * 0.01);
    EXPECT_GT(Mean(kMicroscope, {{ExposureTime, 15'000'000}}), 0.999);
}

TEST(FrameMaker, GainBringsNoise)
{
    const double low = Noise({{BitDepth, 12}, {ExposureTime, 8000}, {Gain, 100}});
    const double high = Noise({{BitDepth, 12}, {ExposureTime, 500}, {Gain, 1600}}); // as bright, from less light
    // A sixteenth of the light has a quarter of the noise before the gain of 16 raises it, so four
    // times as much is left.
    EXPECT_NEAR(high / low, 4, 0.5);
    // Binning 2 x 2 takes the mean of four pixels, which halves their independent noise.
    EXPECT_NEAR(Noise({{BitDepth, 12}, {ExposureTime, 8000}, {DigitalBin, 2}}) / low, 0.5, 0.05);
}

TEST(FrameMaker, AWarmSensorIsBrighterInTheDark)
{
    const Options dark = {{BitDepth, 16}, {ExposureTime, 60'000'000}};
    const QRect sky(200, 200, 8, 8);
    const auto level = [&](int temperature) {
        CameraSettings settings = Settings(kTelescope, dark);
        settings.Put(SensorTemperature, temperature);
        return Mean(FrameMaker(kTelescope).Take(settings, 0), sky);
    };
    // The differences remove what does not depend on temperature, such as the light of the sky. If
    // the dark signal doubles every 60 units, it is d, 2d and 4d, and (4d - 2d) / (2d - d) is 2.
    EXPECT_NEAR((level(250) - level(190)) / (level(190) - level(130)), 2, 0.3);
}

TEST(FrameMaker, ShowsTheRightPart)
{
    constexpr int kCells = 8; // in each direction, compared by their means
    // Cells scale with the picture: 160 x 90 pixels in the whole one, 90 x 160 when turned, 80 x
    // 45 when binned. Their means can thus be compared across all of these.
    const auto cell = [](const PackedDib& image, int x, int y) {
        const QSize size(image.Width() / kCells, image.Height() / kCells);
        return Mean(image, {QPoint(x * size.width(), y * size.height()), size});
    };
    FrameMaker maker(kMicroscope);
    const PackedDib all = maker.Take(Settings(kMicroscope, {}), 5);
    const struct {
        const char* what;
        Options options;
        QRect region;
        QSize size;
        // For the clockwise turn, cell (0, 0) comes from (0, 7): the bottom left moves to the top
        // left. The row with both options fixes their order, since turning before flipping would
        // give (7 - y, 7 - x).
        QPoint (*source)(int x, int y); // the cell of the whole picture that a cell must look like
    } rows[] = {
        {"flipped", {{FlipHorizontal, 1}}, {}, {1280, 720}, [](int x, int y) { return QPoint(7 - x, y); }},
        {"upside down", {{FlipVertical, 1}}, {}, {1280, 720}, [](int x, int y) { return QPoint(x, 7 - y); }},
        {"clockwise", {{Rotation, 90}}, {}, {720, 1280}, [](int x, int y) { return QPoint(y, 7 - x); }},
        {"flipped, then turned back",
         {{FlipHorizontal, 1}, {Rotation, 270}},
         {},
         {720, 1280},
         [](int x, int y) { return QPoint(y, x); }},
        {"binned", {{DigitalBin, 2}}, {}, {640, 360}, [](int x, int y) { return QPoint(x, y); }},
    };
    for (const auto& row : rows) {
        SCOPED_TRACE(row.what);
        const PackedDib image = maker.Take(Settings(kMicroscope, row.options), 5);
        // Stops here on a wrong size, since the cells would then cover other places and every
        // comparison would fail.
        ASSERT_EQ(QSize(image.Width(), image.Height()), row.size);
        for (int i = 0; i < kCells * kCells; ++i) {
            const QPoint source = row.source(i % kCells, i / kCells);
            EXPECT_NEAR(cell(image, i % kCells, i / kCells), cell(all, source.x(), source.y()), 0.01);
        }
    }

    CameraSettings settings = Settings(kMicroscope, {{FlipHorizontal, 1}, {Rotation, 90}, {DigitalBin, 2}});
    // The region is in pixels of the sensor, before flip, turn and binning: 640 x 360 is turned to
    // 360 x 640 and binned to 180 x 320.
    settings.region = {320, 90, 640, 360};
    const PackedDib part = maker.Take(settings, 5);
    ASSERT_EQ(QSize(part.Width(), part.Height()), QSize(180, 320));
    // Its top left was the bottom right, and is a quarter of the region's width and height.
    EXPECT_NEAR(Mean(part, {0, 0, 45, 80}), Mean(all, {800, 360, 160, 90}), 0.01);
}

TEST(FrameMaker, SharpOnlyInFocus)
{
    // Sums the squared steps between neighbors in a row, which blur makes smaller. The sum grows
    // with the size of the picture, so it is only compared within one model. Noise adds to it in
    // focus and out of focus alike.
    const auto edges = [](const SimulatedModel& model, int focus) {
        const PackedDib image = FrameMaker(model).Take(Settings(model, {{Focus, focus}}), 0);
        double sum = 0;
        for (int y = 0; y < image.Height(); ++y)
            for (int x = 1; x < image.Width(); ++x)
                sum += std::pow(Sample(image, x, y, 1) - Sample(image, x - 1, y, 1), 2);
        return sum;
    };
    for (const SimulatedModel* model : {&kMicroscope, &kTelescope}) {
        EXPECT_GT(edges(*model, 500), 1.2 * edges(*model, 300));
        EXPECT_GT(edges(*model, 500), 1.2 * edges(*model, 700));
    }
}

TEST(FrameMaker, WhiteBalanceMakesTheLampWhite)
{
    FrameMaker maker(kMicroscope);
    // Starts from a balance that is far off, so that a neutral result must come from BalanceTo.
    CameraSettings settings = Settings(kMicroscope, {{WhiteBalanceTemperature, 3000}, {WhiteBalanceTint, 1600}});
    maker.Take(settings, 0);
    settings.BalanceTo(maker.LampColor(settings));
    // Channels that are cut off are all equally white, and the ratios below would be 1 with any
    // balance.
    settings.Put(ExposureTime, 5000); // nothing is cut off at white
    const PackedDib image = maker.Take(settings, 0);
    const std::array<double, 3> brightest = BrightestPlace(image);
    EXPECT_NEAR(brightest[0] / brightest[1], 1, 0.03);
    EXPECT_NEAR(brightest[2] / brightest[1], 1, 0.03);
}

TEST(FrameMaker, AutoExposureTakesWholePeriodsOfTheLamp)
{
    CameraSettings settings = Settings(kMicroscope, {{LightSource, 1}, {ExposureTime, 27'000}});
    AdjustExposure(settings, 0.4, 0.033);
    EXPECT_EQ(settings[ExposureTime], 20'000);
    // The shorter time alone would need a gain of 135 to keep the old brightness, as 135 x 20'000
    // is 100 x 27'000. The picture was too dark, so the gain has to go beyond that.
    EXPECT_GT(settings[Gain] * 20'000, 100 * 27'000); // which makes up for the rest
}

TEST(FrameMaker, ToneOfThePicture)
{
    const PackedDib plain = FrameMaker(kMicroscope).Take(Settings(kMicroscope, {}), 0);
    const auto picture = [](CameraOptionCode option, int value) {
        return FrameMaker(kMicroscope).Take(Settings(kMicroscope, {{option, value}}), 0);
    };
    const PackedDib gray = picture(Gray, 1);
    // Exactly equal, noise included: the channels must be merged after the noise is in them, or
    // each would keep its own.
    EXPECT_EQ(Sample(gray, 40, 40, 0), Sample(gray, 40, 40, 1));
    EXPECT_EQ(Sample(gray, 40, 40, 2), Sample(gray, 40, 40, 1));
    // Inverting each sample turns a mean of m into 1 - m.
    EXPECT_NEAR(Mean(picture(Negative, 1)), 1 - Mean(plain), 0.01);
    EXPECT_GT(Mean(picture(Brightness, 50)), Mean(plain) + 0.05);
    EXPECT_GT(Mean(picture(Gamma, 150)), Mean(plain) + 0.05);
    // The slide is pink: turned by a third of the circle, its strongest color is another one.
    EXPECT_GT(Mean(plain, 2), Mean(plain, 1) + 0.05);
    EXPECT_LT(Mean(picture(Hue, 120), 2), Mean(picture(Hue, 120), 1));
}

TEST(FrameMaker, DepthOfTheSamples)
{
    const auto bitCount = [](const SimulatedModel& model, int depth) {
        return FrameMaker(model).Take(Settings(model, {{BitDepth, depth}}), 0).BitCount();
    };
    EXPECT_EQ(bitCount(kMicroscope, 8), 24);
    // Samples of 12 bits are stored in 16, three to a pixel.
    EXPECT_EQ(bitCount(kMicroscope, 12), 48);
    EXPECT_EQ(bitCount(kTelescope, 8), 8);
    EXPECT_EQ(bitCount(kTelescope, 16), 16);
}

TEST(FrameMaker, ToneOfGrayPicturesAndOfOtherRanges)
{
    for (const int depth : {8, 16})
        EXPECT_NEAR(Mean(kTelescope, {{BitDepth, depth}, {Negative, 1}}), 1 - Mean(kTelescope, {{BitDepth, depth}}),
                    0.01);
    const auto models = SimulatedModels();
    const SimulatedModel& fbs =
        *std::ranges::find(models, CameraDeviceType::Fbs, [](const SimulatedModel& each) { return each.info.type; });
    const double plain = Mean(fbs, {{ExposureTime, 4000}}); // its defaults leave the picture as it is
    // This model has another scale: gain 10 doubles the light here, where the microscope needs
    // 200. Likewise gamma 63 already brightens.
    EXPECT_NEAR(Mean(fbs, {{ExposureTime, 4000}, {Gain, 10}}) / plain, 2, 0.05);
    EXPECT_GT(Mean(fbs, {{ExposureTime, 4000}, {Gamma, 63}}), 1.3 * plain);
}

// What the filters let through must give the colours of the frame back.
TEST(FrameMaker, ARawStillIsAMosaicOfTheFrame)
{
    const struct {
        const char* what;
        int depth;
        QRect region;
        int rawBits;
    } rows[] = {{"8 bits", 8, {}, 8}, {"all bits, a part that is turned", 12, {310, 200, 480, 320}, 12}};
    for (const auto& row : rows) {
        SCOPED_TRACE(row.what);
        // The flip applies to the raw picture as well, yet its mosaic must still begin with red,
        // because Demosaic is told Rggb in both rows.
        CameraSettings settings =
            Settings(kMicroscope, {{BitDepth, row.depth}, {FlipHorizontal, 1}, {ExposureTime, 5000}, {Negative, 1}});
        settings.region = row.region;
        FrameMaker maker(kMicroscope);
        const PackedDib raw = maker.Take(settings, 0, {CaptureFormat::Raw});
        ASSERT_EQ(raw.BitCount(), row.rawBits);
        settings.Put(Negative, 0); // of which the sensor knows nothing
        const PackedDib frame = maker.Take(settings, 0), colors = Demosaic(raw, MosaicPattern::Rggb);
        ASSERT_EQ(QSize(colors.Width(), colors.Height()), QSize(frame.Width(), frame.Height()));
        // Demosaicing guesses the missing colors from neighbors, so single pixels differ from the
        // frame. Means over squares of 16 pixels even that out, along with the noise.
        for (int y = 0; y + 16 <= frame.Height(); y += 16)
            for (int x = 0; x + 16 <= frame.Width(); x += 16)
                for (int c = 0; c < 3; ++c)
                    ASSERT_NEAR(Mean(colors, {x, y, 16, 16}, c), Mean(frame, {x, y, 16, 16}, c), 0.02)
                        << x << ' ' << y << ' ' << c;

        // Both can come out of one exposure.
        settings.Put(WhiteBalanceTemperature, 4000);
        // Makes sure that the new balance really changes the colors. Only then does the equal mean
        // of sensorData and the earlier raw picture show that sensor data is taken before the
        // balance.
        ASSERT_GT(std::ranges::max(settings.BalanceGains()), 1.2);
        PackedDib sensorData;
        // Two exposures with different noise, so their means may differ slightly. Asking for the
        // sensor data must not change the format or the colors of the frame.
        const PackedDib alone = maker.Take(settings, 0), beside = maker.Take(settings, 0, {}, &sensorData);
        ASSERT_EQ(sensorData.BitCount(), row.rawBits);
        EXPECT_NEAR(Mean(sensorData), Mean(raw), 0.002);
        EXPECT_EQ(beside.BitCount(), alone.BitCount());
        for (int c = 0; c < 3; ++c)
            EXPECT_NEAR(Mean(beside, c), Mean(alone, c), 0.003) << c;
    }
    const PackedDib gray = FrameMaker(kTelescope).Take(Settings(kTelescope, {{BitDepth, 16}}), 0, {CaptureFormat::Raw});
    EXPECT_EQ(gray.BitCount(), 16);
}

TEST(FrameMaker, MeasuresWithinTheArea)
{
    CameraSettings settings =
        Settings(kMicroscope, {{FlipHorizontal, 1}, {Rotation, 90}, {DigitalBin, 2}, {ExposureTime, 4000}});
    FrameMaker maker(kMicroscope);
    const PackedDib image = maker.Take(settings, 5);
    const struct {
        QRect area, shown; // in pixels of the sensor, and of the picture
    } rows[] = {{{}, Whole(image)}, {{100, 40, 80, 120}, {280, 550, 60, 40}}, {{1100, 600, 60, 60}, {30, 60, 30, 30}}};
    for (const auto& row : rows) {
        // Set after the picture was taken: Brightness takes the area from the settings it is
        // given, so one picture serves all rows.
        settings.areas[CameraArea::AutoExposure] = row.area;
        const double shown = (Mean(image, row.shown, 0) + Mean(image, row.shown, 1) + Mean(image, row.shown, 2)) / 3;
        EXPECT_NEAR(maker.Brightness(settings), shown, 0.01);
    }
    settings.areas.clear();
    const double all = maker.Brightness(settings);
    settings.Put(AutoExposurePeak, 1);
    EXPECT_GT(maker.Brightness(settings), all * 1.1);
}

TEST(CameraSettings, TemperatureAndGainsSayTheSame)
{
    CameraSettings byTemperature(kMicroscope), byGains(kMicroscope);
    byTemperature.Put(WhiteBalanceTemperature, 4000);
    byTemperature.Put(WhiteBalanceTint, 1300);
    // The gains arrive one by one, so temperature and tint only have to agree once the third is
    // in.
    for (const CameraOptionCode gain : {RedGain, GreenGain, BlueGain})
        byGains.Put(gain, byTemperature[gain]);
    EXPECT_NEAR(byGains[WhiteBalanceTemperature], 4000, 40);
    EXPECT_NEAR(byGains[WhiteBalanceTint], 1300, 20);
    EXPECT_GT(byTemperature.BalanceGains()[0], 1.5); // blue, of which warm light has little
    for (size_t c = 0; c < 3; ++c)
        EXPECT_NEAR(byGains.BalanceGains()[c], byTemperature.BalanceGains()[c], 0.02);
}

TEST(AdjustExposure, ChangesWhatItsPolicyAllows)
{
    const struct {
        const char* what;
        int policy;
        bool longer, higher; // time and gain afterwards
    } rows[] = {{"time only", 0, true, false},
                {"time first", 1, true, false},
                {"gain only", 2, false, true},
                {"gain first", 3, false, true}};
    for (const auto& row : rows) {
        SCOPED_TRACE(row.what);
        CameraSettings settings(kMicroscope);
        settings.Put(AutoExposurePolicy, row.policy);
        // 0.1 is a dark picture. One step needs only the quantity that its policy names first, so
        // the other has to stay where it was, also for the two policies that may use both.
        AdjustExposure(settings, 0.1, 1);
        EXPECT_EQ(settings[ExposureTime] > 10'000, row.longer);
        EXPECT_EQ(settings[Gain] > 100, row.higher);
    }
    const struct {
        int overExposure, time;                                 // what follows a white picture
    } whites[] = {{0, 50}, {1, 8342}, {2, 3500}, {1000, 8342}}; // never a longer one
    for (const auto& row : whites) {
        CameraSettings settings(kMicroscope);
        settings.Put(OverExposurePolicy, row.overExposure);
        // A measured 1 is plain white, which does not tell how far the light is above it. The
        // policy decides how far to go down: 0 drops to 50 at once, 1 takes a small step to 8342,
        // and 1000 does the same as 1.
        AdjustExposure(settings, 1, 0.033);
        EXPECT_EQ(settings[ExposureTime], row.time) << row.overExposure;
    }
}
