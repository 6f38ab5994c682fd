#include "camera/panels/panelsfixture.h"

#include <QComboBox>
#include <QRadioButton>

using enum CameraOptionCode;
using namespace Qt::StringLiterals;

TEST_F(Panels, CaptureFormatsFitTheCamera)
{
    using enum CaptureFormat;
    const struct {
        const char* what;
        std::vector<CaptureFormat> can;
        int depth, kept;
        bool wantsAllBits;
        const char *list, *chosen;
    } rows[] = {
        {"more than eight bits are taken by themselves", {Raw, Rgb48}, 12, 0, true, "RGB24 RAW RGB48", "RGB48"},
        {"unless the user doesn't want it", {Raw, Rgb48}, 12, 0, false, "RGB24 RAW RGB48", "RGB24"},
        {"his choice holds", {Raw, Rgb48}, 12, 1, true, "RGB24 RAW RGB48", "RAW"},
        {"read with eight bits", {Raw, Rgb48}, 8, 2, true, "RGB24 RAW", "RGB24"},
        {"only frames", {}, 8, 1, true, "RGB24", "RGB24"},
        {"a number that never was", {Raw}, 8, 7, true, "RGB24 RAW", "RGB24"},
    };
    for (const auto& row : rows) {
        SCOPED_TRACE(row.what);
        live.Close();
        shell.GetServices().profile.WriteProfileInt(u"CameraPreview"_s, u"eCapture"_s, row.kept);
        shell.GetServices().profile.WriteProfileInt(u"Settings"_s, u"CaptureRGB48"_s, row.wantsAllBits);
        camera->formats = row.can;
        camera->settings = {{BitDepth, {{8, 12, 8}, row.depth}}};
        Open();
        auto* formats = pane->findChild<QComboBox*>(u"format"_s);
        QStringList list;
        for (int i = 0; i < formats->count(); ++i)
            list << formats->itemText(i);
        EXPECT_EQ(list.join(u' '), QLatin1String(row.list));
        EXPECT_EQ(formats->currentText(), QLatin1String(row.chosen));
    }
}

TEST_F(Panels, OneOfTheButtonsMaySaveAtOnce)
{
    const struct {
        int button;
        const char *first, *second;
    } rows[] = {{0, "Snap", "Record"}, {1, "Snap", "Quick Save"}, {2, "Quick Save", "Record"}};
    Open();
    for (const auto& row : rows) {
        SCOPED_TRACE(row.button);
        shell.GetServices().profile.WriteProfileInt(u"CameraSidebar"_s, u"button"_s, row.button);
        emit shell.Events().PreferencesChanged();
        EXPECT_TRUE(Find<QAbstractButton>(row.first));
        EXPECT_TRUE(Find<QAbstractButton>(row.second));
    }
}

TEST_F(Panels, NothingIsLeftOfAClosedCamera)
{
    Open();
    live.BroadcastCameraState(true, Recording);
    ASSERT_TRUE(Find<QAbstractButton>("Stop"));
    live.Close();
    EXPECT_TRUE(Find<QAbstractButton>("Record"));
    for (const QString& list : {u"live"_s, u"snap"_s, u"format"_s})
        EXPECT_EQ(pane->findChild<QComboBox*>(list)->count(), 0) << list.toStdString();
}

TEST_F(Panels, StillsKeepASizeOfTheirOwn)
{
    camera->model.stills = {{640, 480}, {1280, 960}};
    camera->settings = {{TriggerMode, {{0, 1, 0}, 0}}};
    Open();
    auto *sizes = pane->findChild<QComboBox*>(u"live"_s), *stills = pane->findChild<QComboBox*>(u"snap"_s);
    EXPECT_EQ(live.StillSize(), -1) << "the frames have that size";
    QTest::keyClick(sizes, Qt::Key_Down);
    EXPECT_EQ(Entries(*stills), u"640 × 480|1280 × 960"_s);
    EXPECT_EQ(stills->currentIndex(), 0);
    EXPECT_EQ(live.StillSize(), 0);
    QTest::keyClick(sizes, Qt::Key_Up);
    QTest::keyClick(stills, Qt::Key_Down);
    EXPECT_EQ(live.StillSize(), 1);
    for (const int mode : {1, 0}) {
        live.Put(TriggerMode, mode);
        EXPECT_EQ(stills->currentIndex(), mode ? 0 : 1) << "triggered frames have the live size";
    }
    live.BroadcastCameraState(true, Recording);
    EXPECT_FALSE(Find<QAbstractButton>("Snap")->isEnabled()) << "it would interrupt the frames";
    QTest::keyClick(stills, Qt::Key_Up);
    EXPECT_EQ(live.StillSize(), -1);
    EXPECT_TRUE(Find<QAbstractButton>("Snap")->isEnabled());
}

TEST_F(Panels, OnlyAStillThatInterruptsTheFramesLocksTheFormat)
{
    camera->model.stills = {{640, 480}, {1280, 960}};
    Open();
    for (const int size : {0, 1}) {
        live.SetStillSize(size);
        live.BroadcastCameraState(true, TakingStill);
        EXPECT_EQ(pane->findChild<QComboBox*>(u"format"_s)->isEnabled(), size == 0);
        live.BroadcastCameraState(false, TakingStill);
    }
}

TEST_F(Panels, TheSnapListFitsTheCamera)
{
    using enum CameraDeviceType;
    const struct {
        const char* what;
        CameraDeviceType type;
        std::vector<QSize> stills;
        QString list; // at the smaller live size
        bool isEnabled;
        int shown, stillSize, afterDown;
    } rows[] = {
        {"without stills it mirrors the live list", Standard, {}, u"640 × 480|320 × 240"_s, false, 1, -1, -1},
        {"one still, or a frame", Standard, {{640, 480}}, u"640 × 480|320 × 240"_s, true, 0, 0, -1},
        {"a fixed size", Network, {{1920, 1080}}, u"1920 × 1080"_s, true, 0, 0, 0},
        {"each size once", Uvc, {{800, 600}, {800, 600}, {64, 48}}, u"800 × 600|64 × 48"_s, true, 0, 0, 2},
    };
    for (const auto& row : rows) {
        SCOPED_TRACE(row.what);
        camera->model.stills = row.stills;
        camera->put_Resolution(0);
        Reopen(row.type, "Capture and Resolution", {});
        live.OnSetLiveResolution(1);
        auto* stills = pane->findChild<QComboBox*>(u"snap"_s);
        EXPECT_EQ(Entries(*stills), row.list);
        EXPECT_EQ(stills->isEnabled(), row.isEnabled);
        EXPECT_EQ(stills->currentIndex(), row.shown);
        EXPECT_EQ(live.StillSize(), row.stillSize);
        QTest::keyClick(stills, Qt::Key_Down);
        EXPECT_EQ(live.StillSize(), row.afterDown);
        live.Close();
    }
}

TEST_F(Panels, BitDepthChangesTheCaptureFormatsAndAPresetResetsThem)
{
    camera->formats = {CaptureFormat::Raw, CaptureFormat::Rgb48};
    Reopen(CameraDeviceType::Standard, "Bit Depth", {{BitDepth, {{8, 12, 8, 4}, 8}}});
    auto* formats = pane->findChild<QComboBox*>(u"format"_s);
    Click("12 bits");
    EXPECT_EQ(camera->get_Option(BitDepth), 12);
    EXPECT_EQ(formats->currentText(), u"RGB48"_s);
    live.OnResolutionChanged(true);
    EXPECT_EQ(formats->currentText(), u"RGB24"_s);
    Click("8 bits");
    EXPECT_EQ(Entries(*formats), u"RGB24|RAW"_s);
}

TEST_F(Panels, PixelFormatsAreThoseThatTheCameraAnnounces)
{
    using enum PixelFormatCode;
    camera->model.formats = {Raw8, Raw10Packed};
    camera->model.ownFormats = {Hdr12};
    Reopen(CameraDeviceType::Standard, "Pixel Format", {{PixelFormat, {{0, 20, 0}, 0}}});
    Click("10 bits(packed)");
    EXPECT_EQ(camera->get_Option(PixelFormat), int(Raw10Packed));
    Click("16 bits (HDR12HL)");
    EXPECT_EQ(camera->get_Option(PixelFormat), int(Hdr12));

    live.Close();
    camera->model.formats = {Yuv444, Raw14, Raw12Packed, Rgb888, Raw8};
    for (const PixelFormatCode taken : {Hdr12, Yuv444, Raw12Packed, Rgb888, Raw8})
        camera->lists[PixelFormat].push_back({int(taken), {}});
    Reopen(CameraDeviceType::Standard, "Pixel Format", {{PixelFormat, {{0, 20, 0}, int(Rgb888)}}});
    const auto lists = pane->findChildren<QComboBox*>();
    QComboBox& list = **std::ranges::find(lists, u"RGB888"_s, &QComboBox::currentText);
    EXPECT_EQ(Entries(list), u"8 bits|12 bits (packed)|RGB888|YUV444|16 bits (HDR12HL)"_s);
    QTest::keyClick(&list, Qt::Key_Up);
    EXPECT_EQ(camera->get_Option(PixelFormat), int(Raw12Packed));
}

TEST_F(Panels, ColorAdjustmentFitsTheCamera)
{
    const Settings settings{{Brightness, {{-255, 255, 0}, 0}}, {Gamma, {{20, 400, 100}, 100}}};
    const struct {
        CameraDeviceType type;
        bool monochrome;
        int kept, highest;
        const char* gamma;
    } rows[] = {{CameraDeviceType::Standard, false, 100, 180, "1.00"},
                {CameraDeviceType::Standard, true, 300, 300, "1.00"},
                {CameraDeviceType::Network, false, 100, 400, "1.00"},
                {CameraDeviceType::Uvc, false, 100, 400, "100"}};
    for (const auto& row : rows) {
        SCOPED_TRACE(int(row.type));
        shell.GetServices().profile.WriteProfileInt(u"Settings"_s, u"MaxGamma"_s, row.kept);
        camera->model.monochrome = row.monochrome;
        Reopen(row.type, "Color Adjustment", settings);
        EXPECT_EQ(Shown("Gamma:"), QLatin1String(row.gamma));
        EXPECT_EQ(Beside<QSlider>("Gamma:").maximum(), row.highest);
        EXPECT_EQ(Beside<QSlider>("Brightness:").isEnabled(), !row.monochrome);
        EXPECT_FALSE(Beside<QSlider>("Hue:").isEnabled()) << "it has none";
    }
    Reopen(CameraDeviceType::Uvc, "Color Adjustment", {{Saturation, {{0, 100, 50}, 70}}});
    Reopen(CameraDeviceType::Uvc, "Color Adjustment", settings);
    EXPECT_EQ(Shown("Saturation:"), u"128"_s) << "not what the camera before had";
}

TEST_F(Panels, WhatACameraLacksIsNotShownAsTheOneBeforeHadIt)
{
    using enum CameraDeviceType;
    const struct {
        CameraDeviceType type;
        const char* group;
        CameraOptionCode option;
        const char* button;
    } rows[] = {
        {Uvc, "White Balance", AutoWhiteBalance, "Auto White Balance"},
        {Uvc, "Power Frequency (Anti-flicker)", LightSource, "AC (50 Hz)"},
        {Standard, "Miscellaneous", LowPower, "Low Power Consumption"},
    };
    for (const auto& row : rows) {
        SCOPED_TRACE(row.button);
        Reopen(row.type, row.group, {{row.option, {{0, 2, 0}, 1}}});
        EXPECT_TRUE(Find<QAbstractButton>(row.button)->isChecked());
        Reopen(row.type == Uvc ? UvcWithoutBalance : row.type, row.group, {});
        EXPECT_FALSE(Find<QAbstractButton>(row.button)->isChecked());
    }
}

TEST_F(Panels, MainsFrequencySwitchesAutoExposureOnWhereTheCameraNeedsIt)
{
    for (const bool needsIt : {false, true}) {
        if (needsIt) camera->model.flags = {CameraFlag::LightSetsExposure};
        Reopen(CameraDeviceType::Network, "Power Frequency (Anti-flicker)",
               {{LightSource, {{0, 2, 2}, 0}}, {AutoExposure, {{0, 1, 0}, 0}}});
        Click("DC");
        EXPECT_EQ(camera->get_Option(AutoExposure), 0);
        Click("AC (50 Hz)");
        EXPECT_EQ(camera->get_Option(LightSource), 1);
        EXPECT_EQ(camera->get_Option(AutoExposure), needsIt);
    }
}

TEST_F(Panels, KeepTheSizeOfWhatIsBeingRecorded)
{
    Reopen(CameraDeviceType::Standard, "Rotate", {{Rotation, {{0, 270, 0}, 90}}});
    const auto canBeChosen = [&] {
        QStringList angles;
        for (auto* button : pane->findChildren<QRadioButton*>())
            if (button->isVisible() && button->isEnabled()) angles << button->text();
        return angles.join(u' ');
    };
    auto* sizes = pane->findChild<QComboBox*>(u"live"_s);
    EXPECT_EQ(canBeChosen(), u"0° 90° 180° 270°"_s);
    live.BroadcastCameraState(true, Recording);
    EXPECT_EQ(canBeChosen(), u"90° 270°"_s);
    EXPECT_FALSE(sizes->isEnabled());
    live.BroadcastCameraState(true, TriggerRunning);
    EXPECT_EQ(canBeChosen(), QString());
    live.BroadcastCameraState(false, TriggerRunning);
    live.BroadcastCameraState(false, Recording);
    EXPECT_EQ(canBeChosen(), u"0° 90° 180° 270°"_s);
    EXPECT_TRUE(sizes->isEnabled());

    QTest::keyClick(sizes, Qt::Key_Down);
    EXPECT_EQ(camera->get_Resolution(), 1);
}

TEST_F(Panels, ALiveSessionKeepsThePictureAsItLies)
{
    Reopen(CameraDeviceType::Standard, "Rotate", {{Rotation, {{0, 270, 0}, 0}}, {FlipVertical, {{0, 1, 0}, 0}}});
    Click("Flip");
    const auto buttons = pane->findChildren<QRadioButton*>();
    const QRadioButton& turnedOver = **std::ranges::find(buttons, u"180°"_s, &QRadioButton::text);
    const struct {
        CameraStateBits work;
        bool canFlip, canTurnOver;
    } rows[] = {{Recording, true, true}, {LiveStitching, false, false}, {LiveDepthOfField, false, false}};
    for (const auto& row : rows) {
        SCOPED_TRACE(row.work);
        live.BroadcastCameraState(true, row.work);
        EXPECT_EQ(Find<QAbstractButton>("Vertical")->isEnabled(), row.canFlip);
        EXPECT_EQ(Find<QAbstractButton>("Vertical")->toolTip().isEmpty(), row.canFlip) << "it says why";
        EXPECT_EQ(turnedOver.isEnabled(), row.canTurnOver);
        live.BroadcastCameraState(false, row.work);
        EXPECT_TRUE(Find<QAbstractButton>("Vertical")->isEnabled());
        EXPECT_TRUE(Find<QAbstractButton>("Vertical")->toolTip().isEmpty());
    }
}
