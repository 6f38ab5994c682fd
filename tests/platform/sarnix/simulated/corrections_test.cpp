#include "base/files.h"
#include "base/md5.h"
#include "image/pixels.h"
#include "platform/sarnix/corrector.h"
#include "platform/sarnix/levels.h"
#include "platform/sarnix/simulated/effects.h"
#include "platform/sarnix/simulated/framemaker.h"
#include "testprogram.h"

#include <QImage>
#include <QTemporaryDir>
#include <cmath>

using enum CameraOptionCode;
using Scene = CameraSettings::Scene;
using namespace Qt::StringLiterals;

namespace {

using Options = std::vector<std::pair<CameraOptionCode, int>>;

// The green or grey samples, in parts of white.
std::vector<double> Greens(const PackedDib& image)
{
    std::vector<double> greens;
    const int channels = ChannelsOf(image), white = SampleMax(image.BitCount());
    for (int y = 0; y < image.Height(); ++y)
        for (int i = channels / 2; i < image.Width() * channels; i += channels)
            greens.push_back(double(white > 255 ? ReadRows<uint16_t>(image)[y][i] : image.Row(y)[i]) / white);
    return greens;
}

double Mean(const std::vector<double>& values)
{
    return std::accumulate(values.begin(), values.end(), 0.0) / double(values.size());
}

double Deviation(const std::vector<double>& values)
{
    double sum = 0;
    for (const double mean = Mean(values); const double value : values)
        sum += (value - mean) * (value - mean);
    return std::sqrt(sum / double(values.size()));
}

// Of the means of its columns, or of blocks of them; and likewise of its rows.
double Unevenness(const PackedDib& image, int block = 1)
{
    std::vector<double> columns(size_t(image.Width() / block)), rows(size_t(image.Height() / block));
    const std::vector<double> greens = Greens(image);
    for (size_t y = 0; y < rows.size() * block; ++y)
        for (size_t x = 0; x < columns.size() * block; ++x) {
            columns[x / block] += greens[y * image.Width() + x] / double(rows.size() * block * block);
            rows[y / block] += greens[y * image.Width() + x] / double(columns.size() * block * block);
        }
    return std::max(Deviation(columns), Deviation(rows));
}

// The microscope camera with a small sensor, and its corrections.
class CorrectedCamera {
public:
    explicit CorrectedCamera(const Options& options = {})
    {
        Set(options);
        settings.correct = [this](PackedDib& picture, const SensorReadout& readout, bool isFrame) {
            if (isFrame)
                corrector.ProcessFrame(picture, readout, corrector.Capturing());
            else
                corrector.Correct(picture, readout);
        };
    }
    void Set(const Options& options)
    {
        for (const auto& [option, value] : options)
            settings.Put(option, value);
    }
    PackedDib Take(Scene scene = Scene::Specimen, const StillRequest& still = {})
    {
        settings.scene = scene;
        return m_maker.Take(settings, 0, still);
    }
    void Capture(Correction correction, Scene scene)
    {
        corrector.Capture(correction, 8);
        while (corrector.Capturing())
            Take(scene);
    }

    const SimulatedModel model = [] {
        SimulatedModel small = SimulatedModels()[0];
        small.info.resolutions = small.info.stills = {{384, 256}, {192, 128}};
        return small;
    }();
    CameraSettings settings{model};
    Corrector corrector{model.info};

private:
    FrameMaker m_maker{model};
};

constexpr QSize kSensor(24, 16);
constexpr int kBlack = 951; // of 65535

// How a picture was read from that sensor, with 16 bits.
struct View {
    QSize size = kSensor;
    QPoint corner = {};
    int bin = 1;
    bool isTurned = false; // by half a turn
    double seconds = 0;

    SensorReadout Readout() const
    {
        return {.toSensor = PictureToSensor(size, kSensor, corner, bin, {isTurned, isTurned}),
                .black = kBlack / 65535.0,
                .seconds = seconds};
    }
    double MeanAt(int x, int y, auto valueAt) const // of the pixels of the sensor that are read as one
    {
        const QPoint place = isTurned ? QPoint(size.width() - 1 - x, size.height() - 1 - y) : QPoint(x, y);
        double sum = 0;
        for (int i = 0; i < bin * bin; ++i)
            sum += valueAt(corner.x() + place.x() * bin + i % bin, corner.y() + place.y() * bin + i / bin);
        return sum / (bin * bin);
    }
    PackedDib Take(auto valueAt) const
    {
        PackedDib picture(size.width(), size.height(), 16);
        const auto rows = EditRows<uint16_t>(picture);
        for (int y = 0; y < size.height(); ++y)
            for (int x = 0; x < size.width(); ++x)
                rows[y][x] = uint16_t(std::lround(MeanAt(x, y, valueAt)));
        return picture;
    }
};

// Takes the data from one frame, switches it on and brings it back from its file.
ReferenceFrame Captured(Corrector& corrector, Correction correction, const View& view, PackedDib frame)
{
    corrector.Capture(correction, 1);
    corrector.ProcessFrame(frame, view.Readout(), corrector.Capturing());
    corrector.Enable(correction, true);
    const QTemporaryDir folder;
    const QString path = folder.filePath(u"a.dat"_s);
    WriteReference(path, *corrector.Export(correction), correction, u"M"_s);
    return ReadReference(path, correction, u"M"_s);
}

} // namespace

TEST(Corrections, AreWhatTheirSavedFilesGive)
{
    const auto darkAt = [](int x, int y) { return kBlack + 500 + (7 * x + 13 * y) % 50; };
    const auto lampAt = [](int x, int y) { return 30'000 - 40 * ((x - 12) * (x - 12) + (y - 8) * (y - 8)); };
    const auto skyAt = [=](int x, int y) { return darkAt(x, y) + lampAt(x, y) / 100; };
    Corrector corrector({});
    const ReferenceFrame darks = Captured(corrector, Correction::DarkField, {}, View().Take(darkAt));
    const ReferenceFrame flats = Captured(corrector, Correction::FlatField, {},
                                          View().Take([=](int x, int y) { return darkAt(x, y) + lampAt(x, y); }));
    const auto savedIn = [](const ReferenceFrame& reference) {
        return [rows = ReadRows<uint16_t>(reference.samples)](int x, int y) { return rows[y][x]; };
    };
    const std::pair<const char*, View> views[] = {
        {"all", {}},
        {"a region", {{10, 8}, {6, 4}}},
        {"turned", {kSensor, {}, 1, true}},
        {"a region, turned and binned", {{8, 6}, {6, 4}, 2, true}},
    };
    for (const auto& [what, view] : views) {
        SCOPED_TRACE(what);
        const PackedDib light = view.Take(skyAt);
        PackedDib corrected = light;
        corrector.ProcessFrame(corrected, view.Readout(), {});
        const auto before = ReadRows<uint16_t>(light), after = ReadRows<uint16_t>(corrected);
        for (int y = 0; y < view.size.height(); ++y)
            for (int x = 0; x < view.size.width(); ++x) {
                const double dark = view.MeanAt(x, y, savedIn(darks));
                const double gain = view.MeanAt(x, y, savedIn(flats)) / ReferenceFrame::kUnitGain;
                ASSERT_NEAR(after[y][x], (before[y][x] - dark) * gain + kBlack, 1.2) << x << ' ' << y;
                ASSERT_NEAR(after[y][x], after[0][0], 3) << "the sky is even";
            }
    }
}

TEST(Corrections, OnlyWhatCoversThePictureIsApplied)
{
    using enum CorrectionFit;
    const View region{{10, 8}, {6, 4}};
    const struct {
        const char* what;
        View measured, shown;
        CorrectionFit fit;
    } rows[] = {
        {"a region of it", {}, region, Fits},
        {"more than the region", region, {}, CoversPart},
        {"the region beside it", region, {{10, 8}, {12, 4}}, CoversPart},
        {"binning left out a rim", {{8, 4}, {}, 3}, {}, Fits},
        {"exposed a little longer", {.seconds = 0.1}, {.seconds = 0.11}, Fits},
        {"exposed clearly shorter", {.seconds = 1}, {.seconds = 0.1}, OtherExposure},
        {"exposed clearly longer", {.seconds = 1}, {.seconds = 2}, OtherExposure},
        {"an exposure that isn't known", {}, {.seconds = 2}, Fits},
    };
    for (const auto& row : rows) {
        SCOPED_TRACE(row.what);
        Corrector corrector({});
        Captured(corrector, Correction::DarkField, row.measured, row.measured.Take([](int, int) { return 1000; }));
        const PackedDib light = row.shown.Take([](int, int) { return 5000; });
        PackedDib corrected = light;
        EXPECT_EQ(corrector.ProcessFrame(corrected, row.shown.Readout(), {}).has_value(), row.fit != Fits);
        EXPECT_EQ(corrector.State(Correction::DarkField).fit, row.fit);
        EXPECT_EQ(SameImage(corrected, light), row.fit == CoversPart);
    }
}

// The data is taken once, of plain frames, and must serve however the sensor is read afterwards.
TEST(Corrections, RemoveTheFlawsFromFramesAndStills)
{
    const struct {
        const char* what;
        Options options = {};
        StillRequest still = {};
        QRect region = {};
    } views[] = {
        {"frames"},
        {"a deep still", {{BitDepth, 8}}, {CaptureFormat::Rgb48}},
        {"a smaller still", {}, {CaptureFormat::Rgb24, 1}},
        {"turned and flipped", {{Rotation, 90}, {FlipHorizontal, 1}}},
        {"a binned region, upside down", {{DigitalBin, 2}, {FlipVertical, 1}}, {}, {10, 20, 200, 100}},
        {"more gain", {{Gain, 800}}},
    };
    const struct {
        Correction correction;
        Scene scene;
        Options options;
        double (*flaw)(const PackedDib&);
    } kinds[] = {
        {Correction::DarkField, Scene::Covered, {}, [](const PackedDib& image) { return Deviation(Greens(image)); }},
        {Correction::FlatField, Scene::Blank, {}, [](const PackedDib& image) { return Unevenness(image, 16); }},
        {Correction::FixedPattern,
         Scene::Covered,
         {{ExposureTime, 50}},
         [](const PackedDib& image) { return Unevenness(image); }},
    };
    for (const auto& kind : kinds)
        for (const auto& view : views) {
            SCOPED_TRACE(std::to_string(int(kind.correction)) + ", " + view.what);
            CorrectedCamera camera({{BitDepth, 12}, {Gain, 400}, {BlackLevel, 20}, {ExposureTime, 12'000}});
            camera.Set(kind.options);
            camera.Capture(kind.correction, kind.scene);
            camera.Set(view.options);
            camera.settings.region = view.region;
            const double before = kind.flaw(camera.Take(kind.scene, view.still));
            camera.corrector.Enable(kind.correction, true);
            EXPECT_LT(kind.flaw(camera.Take(kind.scene, view.still)), before / 3);
        }
}

TEST(Corrections, HotPixelsAreNotTakenForAPattern)
{
    CorrectedCamera camera({{BitDepth, 12}, {Gain, 400}, {BlackLevel, 20}, {ExposureTime, 2'000'000}});
    camera.Capture(Correction::FixedPattern, Scene::Covered);
    camera.Set({{ExposureTime, 50}});
    const double before = Unevenness(camera.Take(Scene::Covered));
    camera.corrector.Enable(Correction::FixedPattern, true);
    EXPECT_LT(Unevenness(camera.Take(Scene::Covered)), before / 3);
}

TEST(Corrections, ServeRawStillsAndKeepBlackLevelAndWhite)
{
    CorrectedCamera camera({{BitDepth, 12}, {BlackLevel, 31}, {ExposureTime, 50'000}, {WhiteBalanceTint, 2000}});
    const StillRequest raw{CaptureFormat::Raw};
    const double hottest = std::ranges::max(Greens(camera.Take(Scene::Covered, raw)));
    camera.Capture(Correction::DarkField, Scene::Covered);
    camera.Capture(Correction::FixedPattern, Scene::Covered);
    camera.Capture(Correction::FlatField, Scene::Blank);
    for (const Correction correction : {Correction::DarkField, Correction::FixedPattern, Correction::FlatField})
        camera.corrector.Enable(correction, true);
    const std::vector<double> dark = Greens(camera.Take(Scene::Covered, raw));
    EXPECT_LT(std::ranges::max(dark), hottest / 10);
    EXPECT_NEAR(Mean(dark), 31 / 4096.0, 0.0005);
    camera.Set({{ExposureTime, 15'000'000}});
    EXPECT_GT(Mean(Greens(camera.Take())), 0.999);
}

TEST(Corrections, RemoveTheGlowOfTheTailLightWhereverItsCornerIs)
{
    CorrectedCamera camera({{ExposureTime, 10'000'000}, {Gain, 400}});
    camera.Capture(Correction::DarkField, Scene::Covered);
    const auto glow = [&] {
        const PackedDib image = camera.Take(Scene::Covered);
        return ReadRows<Bgr<uint8_t>>(image)[1][382].green - ReadRows<Bgr<uint8_t>>(image)[1][1].green;
    };
    camera.Set({{FlipHorizontal, 1}, {TailLight, 0}});
    EXPECT_NEAR(glow(), 0, 10);
    camera.Set({{TailLight, 1}});
    EXPECT_GT(glow(), 25);
    camera.corrector.Enable(Correction::DarkField, true);
    EXPECT_NEAR(glow(), 0, 10);
}

TEST(Corrections, SurviveTheirFilesAndRefuseOthers)
{
    CorrectedCamera first, second;
    first.Capture(Correction::DarkField, Scene::Covered);
    const QTemporaryDir folder;
    const QString bitmap = folder.filePath(u"dark.bmp"_s), own = folder.filePath(u"dark.dfc"_s);
    for (const QString& path : {bitmap, own}) {
        WriteReference(path, *first.corrector.Export(Correction::DarkField), Correction::DarkField, u"One"_s);
        second.corrector.Import(Correction::DarkField,
                                std::make_shared<ReferenceFrame>(ReadReference(path, Correction::DarkField, u"One"_s)));
    }
    EXPECT_EQ(QImage(bitmap).size(), QSize(384, 256));
    const double before = std::ranges::max(Greens(second.Take(Scene::Covered)));
    second.corrector.Enable(Correction::DarkField, true);
    EXPECT_LT(std::ranges::max(Greens(second.Take(Scene::Covered))), before / 5);

    const auto import = [&](const QString& model, Correction correction) {
        return FailureKeyOf([&] { ReadReference(own, correction, model); });
    };
    EXPECT_EQ(import(u"Another"_s, Correction::DarkField), "ids_othermodel");
    EXPECT_EQ(import(u"One"_s, Correction::FlatField), "ids_errordata");
    const QByteArray bytes = ReadWholeFile(own);
    constexpr int kExposureAt = 8 + 1 + 4 + 4 + 80; // after the tag, the correction, the model and ten numbers
    const QByteArray earlier = bytes.chopped(16).replace(0, 8, "CORRECT1").remove(kExposureAt, 8);
    ReplaceFile(own, earlier + Md5Of(earlier));
    const ReferenceFrame old = ReadReference(own, Correction::DarkField, u"One"_s);
    EXPECT_TRUE(SameImage(old.samples, first.corrector.Export(Correction::DarkField)->samples));
    EXPECT_EQ(old.readout.seconds, 0);
    for (const QByteArray& damaged :
         {QByteArray(), bytes.left(9), bytes.chopped(1), QByteArray(bytes).replace(500, 1, "\x7f")}) {
        ReplaceFile(own, damaged);
        EXPECT_EQ(import(u"One"_s, Correction::DarkField), "ids_errordata");
    }
}

TEST(Corrections, ACaptureBeginsAnewWhenTheFramesChange)
{
    CorrectedCamera camera;
    camera.corrector.Capture(Correction::DarkField, 10);
    for (int i = 0; i < 3; ++i)
        camera.Take(Scene::Covered);
    EXPECT_EQ(camera.corrector.State(Correction::DarkField), (CorrectionState{.captured = 3, .wanted = 10}));
    camera.Set({{FlipVertical, 1}});
    camera.Take(Scene::Covered);
    EXPECT_EQ(camera.corrector.State(Correction::DarkField).captured, 1);
    const auto before = camera.corrector.Capturing();
    camera.corrector.Capture(Correction::DarkField, 10);
    camera.corrector.Collect(before, PackedDib(8, 8, 24), {});
    EXPECT_EQ(camera.corrector.State(Correction::DarkField).captured, 0) << "it was exposed with other settings";
}

TEST(Leveller, StretchesEachChannelAndFindsItsLevels)
{
    Leveller leveller;
    leveller.put_Levels({{0, 50, 0, 100}, {255, 150, 100, 200}});
    CameraFrame color{.image = PackedDib(1, 1, 48)}, gray{.image = PackedDib(100, 1, 8)};
    EditRows<Bgr<uint16_t>>(color.image)[0][0] = {75 * 257, 75 * 257, 75 * 257};
    leveller.Process(color, leveller.get_Levels(), false);
    const auto [blue, green, red] = ReadRows<Bgr<uint16_t>>(color.image)[0][0];
    EXPECT_EQ((std::array<int, 3>{blue, green, red}), (std::array{75 * 257, 16384, 49151}));

    std::iota(gray.image.EditBits(), gray.image.EditBits() + 100, 60);
    leveller.AutoLevelsOnce();
    for (int i = 0; i < 2; ++i)
        leveller.Process(gray, i ? leveller.get_Levels() : CameraLevels(), true);
    EXPECT_EQ(std::pair(gray.image.Row(0)[0], gray.image.Row(0)[99]), (std::pair<uint8_t, uint8_t>(0, 255)));
    EXPECT_EQ(gray.unlevelled.image.Row(0)[99], 159);
    EXPECT_EQ(leveller.get_Levels().low[3], 60);
}

TEST(SimulatedEffects, DoWhatTheirNamesSay)
{
    const auto brightness = +[](const PackedDib& image) { return Mean(Greens(image)); };
    const auto roughness = +[](const PackedDib& image) {
        std::vector<double> steps = Greens(image);
        std::adjacent_difference(steps.begin(), steps.end(), steps.begin());
        return Deviation(steps);
    };
    const struct {
        Options options;
        double (*measure)(const PackedDib&);
        double least, most; // times as much as without
    } rows[] = {
        {{{BlackLevel, 31}}, brightness, 1.2, 3},
        {{{ToneMapping, 0}}, brightness, 0.3, 0.8},
        {{{DigitalBin, 2}}, brightness, 0.97, 1.03},
        {{{DigitalBin, 2}, {DigitalBinAverage, 0}}, brightness, 3.8, 4.2},
        {{{PseudoColorMap, -1}, {PseudoColorStart, 0xFF00}, {PseudoColorEnd, 0xFF00}}, brightness, 5, 20},
        {{{SharpenStrength, 200}}, roughness, 2, 4},
        {{{SharpenStrength, 200}, {SharpenThreshold, 255}}, roughness, 0.95, 1.05},
        {{{NoiseReduction, 100}}, roughness, 0, 0.6},
    };
    const auto take = [](const Options& options) {
        CorrectedCamera camera({{ExposureTime, 100}, {Gain, 1600}});
        camera.Set(options);
        PackedDib picture = camera.Take();
        ApplyEffects(picture, camera.settings, EffectStage::Levelled);
        return picture;
    };
    const PackedDib plain = take({});
    for (const auto& row : rows) {
        const double times = row.measure(take(row.options)) / row.measure(plain);
        EXPECT_TRUE(times > row.least && times < row.most)
            << CameraOptionName(row.options.back().first) << ' ' << times;
    }
}
