#include "camera/panecamera.h"
#include "capture/live/liverecorder.h"
#include "modal.h"
#include "platform/sarnix/corrections.h"
#include "waituntil.h"
#include "widgets/histogramgraph.h"
#include "widgets/numedit.h"

#include <QComboBox>
#include <QTemporaryDir>
#include <numeric>

using enum CameraOptionCode;
using namespace Qt::StringLiterals;

namespace {

PackedDib Even(uint8_t level)
{
    PackedDib image(16, 8, 24);
    std::fill_n(image.EditBits(), image.Stride() * image.Height(), level);
    return image;
}

class PixelPanels : public PaneFixture {
protected:
    using PaneFixture::PaneFixture;

    // With few pixels, and one group open.
    void OpenSimulated(const char* id, const char* group)
    {
        Open(id);
        live.OnSetLiveResolution(int(live.Model().resolutions.size()) - 1);
        if (live.Model().roiSupported) live.ApplyLiveRoi({0, 0, 128, 128});
        Click(group);
    }
    template <class Widget> Widget& Shown(const char* name = nullptr)
    {
        const auto all = pane->findChildren<Widget*>(name ? QString::fromLatin1(name) : QString());
        return **std::ranges::find_if(all, &QWidget::isVisible);
    }
    void Choose(const char* label, const QString& item)
    {
        auto& list = Beside<QComboBox>(label);
        ASSERT_GE(list.findText(item), 0) << qPrintable(item);
        list.setCurrentIndex(list.findText(item));
        emit list.activated(list.currentIndex());
    }
    static void Type(CNumEdit& edit, const char* text)
    {
        edit.selectAll();
        QTest::keyClicks(&edit, QLatin1String(text));
        QTest::keyClick(&edit, Qt::Key_Return);
    }
    int LevelShownFor(uint8_t level)
    {
        camera->Send(Even(level), 0);
        return live.GrabFrame()->image.Row(0)[0];
    }
};

class SkyPanels : public PixelPanels {
protected:
    SkyPanels() : PixelPanels(true) {}
};

} // namespace

TEST_F(PixelPanels, TheLibraryTakesTheDarkFieldOfAUsbCamera)
{
    camera->model.type = CameraDeviceType::Uvc;
    camera->settings[Gain] = {{0, 100, 0}, 0};
    camera->settings[Heat] = {{0, 1, 0}, 0};
    camera->settings[TriggerMode] = {{0, 1, 0}, 0};
    shell.GetServices().profile.WriteProfileInt(u"CameraDfc"_s, u"Num"_s, 150);
    MakePane();
    Open();
    Click("Dark Field Correction");
    EXPECT_EQ(Shown<CNumEdit>().GetInt(), 99);
    EXPECT_FALSE(Find<QAbstractButton>("Enable")->isEnabled());
    Type(Shown<CNumEdit>(), "2");
    Click("Capture");
    LevelShownFor(200);
    ASSERT_TRUE(WaitUntil([&] { return Find<QLabel>("1 / 2"); }));
    live.Put(Heat, 1);
    EXPECT_TRUE(Find<QLabel>("1 / 2")) << "the sensor doesn't notice";
    live.Put(Gain, 50);
    EXPECT_TRUE(Find<QLabel>("0 / 2")) << "it begins anew";
    LevelShownFor(200);
    ASSERT_TRUE(WaitUntil([&] { return Find<QLabel>("1 / 2"); }));
    live.OnResolutionChanged(false);
    EXPECT_TRUE(Find<QLabel>("0 / 2")) << "after a preset, too";
    LevelShownFor(10);
    live.Put(TriggerMode, 1);
    live.Put(Gain, 60); // as each step of a sequence does
    LevelShownFor(30);
    ASSERT_TRUE(WaitUntil([&] { return Find<QAbstractButton>("Enable")->isEnabled(); }));
    EXPECT_EQ(Shown<QLabel>("progress").text(), u""_s);
    EXPECT_EQ(LevelShownFor(100), 100);
    Click("Enable");
    EXPECT_EQ(LevelShownFor(100), 80);

    const QTemporaryDir folder;
    const auto choose = ChooseFile(folder.filePath(u"dark.bmp"_s));
    Click("Export...");
    live.Close();
    camera->model.name = u"Another"_s;
    Open();
    Click("Import...");
    EXPECT_EQ(shell.failures, QStringList{u"ids_dfcimportmis"_s});
    EXPECT_FALSE(Find<QAbstractButton>("Enable")->isEnabled());

    live.Close();
    camera->model.name = u"Scripted"_s;
    Open();
    EXPECT_EQ(LevelShownFor(100), 80) << "what was captured is kept";
    int switched = 0; // live EDF has to know
    QObject::connect(&live, &LiveCamera::EventReceived, &live, [&switched](const CameraEvent& event) {
        switched += event.kind == CameraEvent::CorrectionSwitched;
    });
    Click("Enable");
    Click("Import...");
    EXPECT_EQ(LevelShownFor(100), 100);
    EXPECT_EQ(switched, 1);
    Click("Enable");
    EXPECT_EQ(LevelShownFor(100), 80);
    Click("Import...");
    EXPECT_EQ(switched, 3);
    Click("Capture");
    EXPECT_EQ(switched, 4);
}

TEST_F(SkyPanels, ADarkFieldThatDoesNotSuitThePictureIsToldOfAndNothingMoves)
{
    OpenSimulated("simulated-telescope", "Dark Field Correction");
    const auto height = [&] {
        QTest::qWait(0); // until all is laid out
        return Find<QAbstractButton>("Capture")->parentWidget()->height();
    };
    const int heightBefore = height();
    live.Put(ExposureTime, 10'000);
    Type(Shown<CNumEdit>(), "1");
    Click("Capture");
    ASSERT_TRUE(WaitUntil([&] { return Find<QAbstractButton>("Enable")->isEnabled(); }));
    Click("Enable");
    const auto isTold = [&](const char* text) { return WaitUntil([&] { return Find<QLabel>(text); }); };
    live.Put(ExposureTime, 100'000);
    EXPECT_TRUE(isTold("Captured with another exposure time: 10ms"));
    EXPECT_EQ(height(), heightBefore);
    live.ApplyLiveRoi({});
    constexpr auto kCoversPart = "Not applied: it was captured on a part of this picture only.";
    EXPECT_TRUE(isTold(kCoversPart));
    EXPECT_EQ(height(), heightBefore);
    Click("Enable");
    EXPECT_FALSE(Find<QLabel>(kCoversPart));
}

TEST_F(SkyPanels, TheShutterIsClosedForAllDarkFrames)
{
    OpenSimulated("simulated-telescope", "Dark Field Correction");
    live.Put(ExposureTime, 10'000'000);
    Click("Capture");
    EXPECT_EQ(live.Get(MechanicalShutter), 1);
    live.Put(DigitalBin, 2); // has the panel read its state
    EXPECT_EQ(live.Get(MechanicalShutter), 1);
    live.Put(ExposureTime, 1000);
    EXPECT_TRUE(WaitUntil([&] { return live.Get(MechanicalShutter) == 0; }));
    EXPECT_TRUE(Find<QAbstractButton>("Enable")->isEnabled());
}

TEST_F(SkyPanels, AShutterThatTheUserHasClosedStaysClosed)
{
    OpenSimulated("simulated-telescope", "Dark Field Correction");
    live.Put(MechanicalShutter, 1);
    live.Put(DigitalBin, 2);
    live.ApplyLiveRoi({0, 0, 64, 64});
    EXPECT_EQ(live.Get(MechanicalShutter), 1);
    live.Put(ExposureTime, 1000);
    Click("Capture");
    EXPECT_TRUE(WaitUntil([&] { return Find<QAbstractButton>("Enable")->isEnabled(); }));
    EXPECT_EQ(live.Get(MechanicalShutter), 1);
}

TEST_F(SkyPanels, OtherCapturesGetTheShutterThatTheyNeed)
{
    OpenSimulated("simulated-telescope", "Dark Field Correction");
    live.Put(ExposureTime, 10'000'000);
    Click("Capture");
    Click("Dark Field Correction");
    Click("Flat Field Correction");
    Click("Capture");
    EXPECT_EQ(live.Get(MechanicalShutter), 0) << "the dark frames were given up";

    live.Put(MechanicalShutter, 1); // by hand, as for a fixed pattern
    live.Put(ExposureTime, 1000);
    ASSERT_TRUE(WaitUntil([&] { return Find<QAbstractButton>("Enable")->isEnabled(); }));
    EXPECT_EQ(live.Get(MechanicalShutter), 1);
}

TEST_F(PixelPanels, LevelsAreTypedForTheChannelsThatAreShown)
{
    OpenSimulated("simulated-microscope", "Histogram");
    ILevels& levels = *live.Query<ILevels>();
    Type(Shown<CNumEdit>("right"), "150");
    Type(Shown<CNumEdit>("left"), "200");
    EXPECT_EQ(levels.get_Levels(), (CameraLevels{{150, 150, 150, 0}, {200, 200, 200, 255}}));
    live.Put(Gray, 1);
    EXPECT_EQ(Shown<CHistogramGraph>().channel, CHistogramGraph::Luminance);
    Type(Shown<CNumEdit>("left"), "40");
    Type(Shown<CNumEdit>("right"), "30");
    EXPECT_EQ(levels.get_Levels(), (CameraLevels{{150, 150, 150, 30}, {200, 200, 200, 40}}));
    PressButton(*Shown<CHistogramGraph>().parentWidget(), "defaults");
    EXPECT_EQ(levels.get_Levels(), CameraLevels());
    PressButton(*Shown<CHistogramGraph>().parentWidget(), "auto");
    EXPECT_TRUE(WaitUntil([&] { return Shown<CNumEdit>("left").GetInt() > 0; }));
    levels.put_Levels({});
    EXPECT_TRUE(WaitUntil([&] { return Shown<CNumEdit>("left").GetInt() == 0; }));
}

TEST_F(SkyPanels, TheStackStandsInForTheFramesUntilTheCameraCloses)
{
    camera->settings = {{DigitalBin, {{1, 8, 1}, 1}}};
    Open();
    Click("Digital Binning");
    const QComboBox& binning = Beside<QComboBox>("Number:");
    Click("Live Stacking");
    ASSERT_TRUE(QTest::qWaitForWindowActive(pane.get()));
    auto& number = Shown<CNumEdit>();
    number.setFocus();
    number.selectAll();
    QTest::keyClicks(&number, u"0"_s);
    Click("Align Frames");
    EXPECT_EQ(shell.failures, QStringList{u"ids_intminmax"_s});
    EXPECT_TRUE(number.hasFocus()) << "to type another one";
    Click("Enable");
    EXPECT_FALSE(binning.isEnabled());
    EXPECT_FALSE(Find<QAbstractButton>("Average")->isEnabled());
    Type(number, "3");
    EXPECT_TRUE(WaitUntil([&] { return LevelShownFor(20) == 60 && Find<QLabel>("Stacking"); }));
    live.Close();
    EXPECT_FALSE(Find<QAbstractButton>("Enable")->isChecked());
    Open();
    EXPECT_EQ(LevelShownFor(20), 20);
}

TEST_F(SkyPanels, LevelsLeaveNoTraceInTheStack)
{
    OpenSimulated("simulated-telescope", "Live Stacking");
    live.Put(ExposureTime, 5000);
    live.Put(BlackLevel, 31);
    const auto frame = [&] { return live.GrabFrame().value_or(CameraFrame()); };
    ASSERT_TRUE(WaitUntil([&] { return frame().image && frame().image.Row(0)[0] > 20; }));
    Click("Align Frames");
    Click("Average");
    Type(Shown<CNumEdit>(), "99");
    Click("Enable");

    const auto meanAfter20Frames = [&](const CameraLevels& levels) {
        live.Query<ILevels>()->put_Levels(levels);
        const uint32_t first = frame().number;
        EXPECT_TRUE(WaitUntil([&] { return frame().number >= first + 20; }));
        const PackedDib image = frame().image;
        return std::accumulate(image.Bits(), image.Bits() + 128 * 128, 0.0) / (128 * 128);
    };
    const double before = meanAfter20Frames({});
    EXPECT_GT(meanAfter20Frames({.high = {60, 60, 60, 60}}), 2 * before);
    EXPECT_NEAR(meanAfter20Frames({}), before, 0.02 * before);
}

TEST_F(PixelPanels, TheColorTableStaysWhileAnSerFileOfGreyFramesIsRecorded)
{
    camera->model.monochrome = true;
    camera->settings = {{PseudoColorMap, {{-1, 27, 0}, 0}}, {PseudoColorStart, {}}, {PseudoColorEnd, {}}};
    Open();
    Click("Pseudo Color");
    const QComboBox& table = Beside<QComboBox>("Color Table:");
    const QTemporaryDir folder;
    for (const auto& [name, isFree] : {std::pair("a.ser", false), {"a.avi", true}}) {
        live.Recorder().Start(folder.filePath(QLatin1String(name)), {});
        EXPECT_EQ(table.isEnabled(), isFree) << name;
        camera->Send(Even(1), 0);
        live.Recorder().Stop();
        EXPECT_TRUE(WaitUntil([&] { return live.State() == 0 && table.isEnabled(); }));
    }
}

TEST_F(PixelPanels, PseudoColorAndDigitalBinningSetTheCamera)
{
    OpenSimulated("simulated-microscope", "Pseudo Color");
    const auto colorsAreEnabled = [&] { return Find<QLabel>("Start Color:")->isEnabled(); };
    live.Put(PseudoColorMap, 5);
    EXPECT_EQ(Beside<QComboBox>("Color Table:").currentText(), u"Winter"_s);
    EXPECT_FALSE(colorsAreEnabled());
    Choose("Color Table:", u"Custom"_s);
    EXPECT_TRUE(live.Get(PseudoColorMap) == -1 && colorsAreEnabled());

    Click("Digital Binning");
    for (const QString& method : {u"Sum"_s, u"Mean"_s}) {
        Choose("Number:", u"2×2"_s);
        Choose("Method:", method);
        Choose("Number:", u"1×1"_s);
        live.Close();
        Open("simulated-microscope");
        Choose("Number:", u"3×3"_s);
        EXPECT_EQ(Beside<QComboBox>("Method:").currentText(), method);
        EXPECT_TRUE(live.Get(DigitalBin) == 3 && live.Get(DigitalBinAverage) == (method == u"Mean"));
    }
}

TEST_F(SkyPanels, TheBlackLevelFollowsTheFormat)
{
    OpenSimulated("simulated-telescope-color", "Black Level");
    live.Put(PixelFormat, int(PixelFormatCode::Raw12));
    EXPECT_TRUE(WaitUntil([&] { return Beside<QSlider>("Level:").maximum() == 496; }));
    EXPECT_TRUE(Find<QLabel>("496"));
}

TEST_F(SkyPanels, LowNoiseHalvesTheHighestFrameRate)
{
    OpenSimulated("simulated-telescope-color", "Miscellaneous");
    const OptionRange usual = *live.Range(FrameRateLimit);
    Click("Low Noise (slower)");
    EXPECT_EQ(live.Range(FrameRateLimit)->min, usual.min);
    EXPECT_EQ(live.Range(FrameRateLimit)->max, usual.max / 2);
    Click("Low Noise (slower)");
    EXPECT_EQ(live.Get(FrameRateLimit), usual.max);
}

TEST_F(PixelPanels, AnHdrFormatLocksTheConversionGain)
{
    camera->settings = {{ConversionGain, {{0, 1, 0}, 0}}, {PixelFormat, {{0, 20, 0}, 0}}};
    Open();
    Click("Conversion Gain");
    Click("HCG");
    EXPECT_EQ(live.Get(ConversionGain), 1);
    for (const PixelFormatCode format : {PixelFormatCode::Hdr12, PixelFormatCode::Raw12}) {
        live.Put(PixelFormat, int(format));
        EXPECT_EQ(Find<QAbstractButton>("HCG")->isEnabled(), format == PixelFormatCode::Raw12);
    }
}

TEST_F(PixelPanels, DefaultsOfTheMiscellaneousPanelDifferByFamily)
{
    camera->settings = {{Negative, {{0, 1, 0}, 1}},  {Sharpness, {{0, 7, 3}, 0}},   {LowPower, {{0, 2, 2}, 0}},
                        {TailLight, {{0, 1, 0}, 0}}, {ToneMapping, {{0, 2, 0}, 0}}, {Gray, {{0, 1, 0}, 0}}};
    const auto original = camera->settings;
    const struct {
        CameraDeviceType type;
        std::array<OptionValue, 5> values;
    } rows[] = {{CameraDeviceType::Fbs, {1, 3, 0, 0, 0}},
                {CameraDeviceType::Network, {0, 3, 0, 0, 0}},
                {CameraDeviceType::Standard, {0, 0, 2, 1, 2}}};
    for (const auto& row : rows) {
        live.Close();
        camera->settings = original;
        camera->model.type = row.type;
        Open();
        Click("Miscellaneous");
        Click("Defaults");
        EXPECT_EQ((std::array{live.Get(Negative), live.Get(Sharpness), live.Get(LowPower), live.Get(TailLight),
                              live.Get(ToneMapping)}),
                  row.values)
            << int(row.type);
    }
}
