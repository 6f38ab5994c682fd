#include "camera/panecamera.h"
#include "camera/panels/aesheet.h"
#include "widgets/numedit.h"

#include <QComboBox>
#include <QLineEdit>
#include <QRadioButton>

using enum CameraOptionCode;
using namespace Qt::StringLiterals;

namespace {
void Type(QLineEdit& edit, const char* text, int key = Qt::Key_Return)
{
    edit.setFocus();
    edit.selectAll();
    QTest::keyClicks(&edit, QLatin1String(text));
    QTest::keyClick(&edit, Qt::Key(key));
}
} // namespace

class Panels : public PaneFixture {
protected:
    void OpenPanel(const char* title, std::map<CameraOptionCode, OptionCamera::Setting> settings)
    {
        camera->settings = std::move(settings);
        Open();
        if (title) Click(title);
    }
    bool Becomes(const QLineEdit& edit, const char* text)
    {
        return QTest::qWaitFor([&] { return edit.text() == QLatin1String(text); });
    }
};

TEST_F(Panels, SliderAndFieldSetTheCamera)
{
    OpenPanel("Exposure and Gain",
              {{ExposureTime, {{100, 1'000'000, 20'000}, 20'000}}, {Gain, {{100, 1000, 100}, 100}}});
    auto& time = Beside<QLineEdit>("Exposure Time:");
    auto& slider = Beside<QSlider>("Exposure Time:");
    EXPECT_EQ(time.text(), "20ms"_L1);
    slider.setValue(500);
    EXPECT_EQ(camera->get_Option(ExposureTime), 125'000);
    EXPECT_EQ(time.text(), "125ms"_L1);

    Type(time, "0.5 s");
    EXPECT_EQ(camera->get_Option(ExposureTime), 500'000);
    EXPECT_EQ(time.text(), "500ms"_L1);
    Type(Beside<QLineEdit>("Gain:"), "250%");
    EXPECT_EQ(camera->get_Option(Gain), 250);
    Click("Defaults");
    EXPECT_EQ(camera->get_Option(ExposureTime), 20'000);
    EXPECT_EQ(camera->get_Option(Gain), 100);
    EXPECT_EQ(slider.value(), 271);
}

TEST_F(Panels, RefuseWhatTheCameraCannotTake)
{
    OpenPanel("Exposure and Gain", {{ExposureTime, {{100, 1'000'000, 20'000}, 20'000}}});
    auto& time = Beside<QLineEdit>("Exposure Time:");
    const struct {
        const char* typed;
        int key;
        QStringList failures;
    } rows[] = {
        {"2s", Qt::Key_Return, {u"ids_outofrange"_s}},
        {"4294967.396", Qt::Key_Return, {u"ids_inputv"_s}},
        {"0", Qt::Key_Return, {u"ids_outofrange"_s}},
        {"abc", Qt::Key_Return, {u"ids_inputv"_s}},
        {"abc", Qt::Key_Tab, {}}, // left without a word, the value from before is back
        {"30ms", Qt::Key_Escape, {}},
    };
    for (const auto& row : rows) {
        SCOPED_TRACE(row.typed);
        shell.failures.clear();
        Type(time, row.typed, row.key);
        EXPECT_EQ(shell.failures, row.failures);
        EXPECT_EQ(camera->get_Option(ExposureTime), 20'000);
        EXPECT_EQ(time.text(), "20ms"_L1);
    }
    Type(time, "30ms", Qt::Key_Tab);
    EXPECT_EQ(camera->get_Option(ExposureTime), 30'000);
}

TEST_F(Panels, FollowTheCameraButNotAgainstTheUser)
{
    OpenPanel("Exposure and Gain", {{Gain, {{100, 1000, 100}, 100}}});
    auto& gain = Beside<QLineEdit>("Gain:");
    auto& slider = Beside<QSlider>("Gain:");
    camera->Take(Gain, 300);
    EXPECT_TRUE(Becomes(gain, "300%"));
    EXPECT_EQ(slider.value(), 300);

    slider.setSliderDown(true);
    camera->Take(Gain, 400);
    EXPECT_TRUE(Becomes(gain, "400%"));
    EXPECT_EQ(slider.value(), 300);
    slider.setSliderDown(false);
    EXPECT_EQ(slider.value(), 400);

    gain.setFocus();
    QTest::keyClicks(&gain, u"7"_s);
    const QString typed = gain.text();
    camera->Take(Gain, 500);
    EXPECT_TRUE(QTest::qWaitFor([&] { return slider.value() == 500; }));
    EXPECT_EQ(gain.text(), typed);
}

TEST_F(Panels, AutoExposureTakesOverTimeAndGain)
{
    OpenPanel("Exposure and Gain", {{AutoExposure, {{0, 1, 0}, 0}},
                                    {AutoExposureTarget, {{16, 220, 120}, 120}},
                                    {ExposureTime, {{100, 1'000'000, 20'000}, 20'000}}});
    EXPECT_TRUE(Beside<QSlider>("Exposure Time:").isEnabled());
    EXPECT_FALSE(Beside<QSlider>("Exposure Target:").isEnabled());
    Click("Auto Exposure");
    EXPECT_EQ(camera->get_Option(AutoExposure), 1);
    EXPECT_FALSE(Beside<QSlider>("Exposure Time:").isEnabled());
    EXPECT_TRUE(Beside<QLineEdit>("Exposure Time:").isReadOnly());
    EXPECT_TRUE(Beside<QSlider>("Exposure Target:").isEnabled());
    camera->Take(AutoExposure, 0);
    EXPECT_TRUE(QTest::qWaitFor([&] { return Beside<QSlider>("Exposure Time:").isEnabled(); }));
    EXPECT_FALSE(Find<QAbstractButton>("Auto Exposure")->isChecked());
}

TEST_F(Panels, DefaultsMakeTheWhiteBalanceAutomaticAgain)
{
    camera->model.type = CameraDeviceType::Uvc;
    OpenPanel("White Balance",
              {{AutoWhiteBalance, {{0, 1, 1}, 1}}, {WhiteBalanceTemperature, {{2000, 6500, 4000}, 5000}}});
    EXPECT_FALSE(Beside<QSlider>("Color Temperature:").isEnabled());
    Click("Auto White Balance");
    EXPECT_EQ(camera->get_Option(AutoWhiteBalance), 0);
    EXPECT_TRUE(Beside<QSlider>("Color Temperature:").isEnabled());
    Click("Defaults");
    EXPECT_EQ(camera->get_Option(AutoWhiteBalance), 1);
    EXPECT_EQ(camera->get_Option(WhiteBalanceTemperature), 4000);
}

TEST_F(Panels, WhatAutoExposureLeavesAloneStaysWithTheUser)
{
    OpenPanel("Exposure and Gain", {{AutoExposure, {{0, 1, 0}, 1}},
                                    {AutoExposurePolicy, {{0, 3, 1}, 1}},
                                    {ExposureTime, {{100, 1'000'000, 20'000}, 20'000}},
                                    {Gain, {{100, 1000, 100}, 100}}});
    const struct {
        int policy;
        bool time, gain;
    } rows[] = {{0, false, true}, {1, false, false}, {2, true, false}, {3, false, false}};
    for (const auto& row : rows) {
        SCOPED_TRACE(row.policy);
        live.Put(AutoExposurePolicy, row.policy);
        EXPECT_EQ(Beside<QSlider>("Exposure Time:").isEnabled(), row.time);
        EXPECT_EQ(Beside<QSlider>("Gain:").isEnabled(), row.gain);
    }
}

TEST_F(Panels, WhiteBalanceFitsTheCamera)
{
    const OptionCamera::Setting one{{0, 1, 0}, 0}, value{{0, 255, 128}, 128};
    const std::map<CameraOptionCode, OptionCamera::Setting> colors{{WhiteBalanceTemperature, value},
                                                                   {WhiteBalanceTint, value}},
        gains{{RedGain, value}, {BlueGain, value}, {AutoWhiteBalance, {{0, 2, 1}, 2}}},
        both{{WhiteBalanceTemperature, value}, {RedGain, value}, {AutoWhiteBalance, one}, {WhiteBalancePeriod, one}};
    const struct {
        const char* what;
        CameraDeviceType type;
        std::map<CameraOptionCode, OptionCamera::Setting> settings;
        bool byGains; // as the user wants it
        QStringList shown;
    } rows[] = {
        {"by temperature", CameraDeviceType::Network, colors, true, {u"Color Temperature:"_s, u"Once"_s}},
        {"by both",
         CameraDeviceType::Standard,
         both,
         false,
         {u"Color Temperature:"_s, u"Once"_s, u"Continuous mode"_s, u"Options..."_s}},
        {"by both, gains wanted",
         CameraDeviceType::Standard,
         both,
         true,
         {u"Red:"_s, u"Once"_s, u"Continuous mode"_s, u"Options..."_s}},
        {"by a check box",
         CameraDeviceType::NetworkCheck,
         {{AutoWhiteBalance, one}, {WhiteBalanceTemperature, value}},
         false,
         {u"Color Temperature:"_s, u"Auto White Balance"_s}},
        {"in an area", CameraDeviceType::Sam, gains, false, {u"Red:"_s, u"Once"_s, u"ROI"_s}},
        {"in an area, not once", CameraDeviceType::His, gains, false, {u"Red:"_s, u"ROI"_s}},
    };
    for (const auto& row : rows) {
        SCOPED_TRACE(row.what);
        live.Close();
        shell.GetServices().profile.WriteProfileInt(u"Settings"_s, u"RGBGain"_s, row.byGains);
        MakePane(); // the setting counts from the start
        camera->model.type = row.type;
        camera->settings = row.settings;
        Open();
        if (!Find<QAbstractButton>("White Balance")->isChecked()) Click("White Balance");
        for (const char* text : {"Color Temperature:", "Red:"})
            EXPECT_EQ(Find<QLabel>(text) != nullptr, row.shown.contains(QLatin1String(text))) << text;
        for (const char* text : {"Once", "Auto White Balance", "Continuous mode", "ROI", "Options..."})
            EXPECT_EQ(Find<QAbstractButton>(text) != nullptr, row.shown.contains(QLatin1String(text))) << text;
    }
}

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

TEST_F(Panels, StillsMayHaveSizesOfTheirOwn)
{
    camera->model.stills = {{640, 480}, {1280, 960}};
    Open();
    auto* stills = pane->findChild<QComboBox*>(u"snap"_s);
    EXPECT_EQ(stills->currentText(), u"640 × 480"_s);
    EXPECT_EQ(live.StillSize(), -1) << "the frames have that size";
    QTest::keyClick(stills, Qt::Key_Down);
    EXPECT_EQ(stills->currentText(), u"1280 × 960"_s);
    EXPECT_EQ(live.StillSize(), 1);
    live.BroadcastCameraState(true, Recording);
    EXPECT_FALSE(Find<QAbstractButton>("Snap")->isEnabled()) << "it would interrupt the frames";
    QTest::keyClick(stills, Qt::Key_Up);
    EXPECT_EQ(live.StillSize(), -1);
    EXPECT_TRUE(Find<QAbstractButton>("Snap")->isEnabled());
}

TEST_F(Panels, CancelBringsTheLimitsOfAutoExposureBack)
{
    OpenPanel(nullptr, {{AutoExposureMaxTime, {{1000, 1'000'000, 350'000}, 200'000}},
                        {AutoExposureMaxGain, {{100, 1000, 500}, 700}}});
    for (const bool accept : {false, true}) {
        CAeSheet dialog(shell, live, nullptr);
        for (auto* slider : dialog.findChildren<QSlider*>())
            slider->setValue(slider->maximum());
        EXPECT_EQ(camera->get_Option(AutoExposureMaxGain), 1000);
        accept ? dialog.accept() : dialog.reject();
        EXPECT_EQ(camera->get_Option(AutoExposureMaxTime), accept ? 1'000'000 : 200'000);
        EXPECT_EQ(camera->get_Option(AutoExposureMaxGain), accept ? 1000 : 700);
    }
}

TEST_F(Panels, OkRefusesInvalidInput)
{
    OpenPanel(nullptr, {{AutoExposureThreshold, {{2, 15, 5}, 5}}});
    CAeSheet dialog(shell, live, nullptr);
    dialog.show();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&dialog));
    auto* edit = dialog.findChild<QLineEdit*>(u"Threshold:"_s);
    const auto typeAndAccept = [&](const QString& text) {
        edit->setFocus();
        edit->selectAll();
        QTest::keyClicks(edit, text);
        edit->clearFocus(); // as the click on OK does
        dialog.accept();
        return std::exchange(shell.failures, {}).join(u' ');
    };
    EXPECT_EQ(typeAndAccept(u"99"_s), u"ids_outofrange"_s);
    EXPECT_EQ(typeAndAccept(u"many"_s), u"ids_inputv"_s);
    EXPECT_TRUE(dialog.isVisible());
    EXPECT_EQ(typeAndAccept(u"12"_s), QString());
    EXPECT_FALSE(dialog.isVisible());
    EXPECT_EQ(camera->get_Option(AutoExposureThreshold), 12);
}

TEST_F(Panels, OverexposureMayBeMetWithAPercentage)
{
    OpenPanel(nullptr, {{OverExposurePolicy, {{0, 1000, 0}, 1}}});
    CAeSheet dialog(shell, live, nullptr);
    auto* percent = dialog.findChild<CNumEdit*>(u"OverPolicy"_s);
    EXPECT_TRUE(dialog.findChild<QRadioButton*>(u"Ratio"_s)->isChecked());
    EXPECT_EQ(percent->GetInt(), 50);
    EXPECT_FALSE(percent->isEnabled());
    dialog.findChild<QRadioButton*>(u"Percent"_s)->click();
    percent->SetValue(35);
    EXPECT_EQ(camera->get_Option(OverExposurePolicy), 350);
    dialog.findChild<QRadioButton*>(u"Minimum"_s)->click();
    EXPECT_EQ(camera->get_Option(OverExposurePolicy), 0);
    EXPECT_EQ(percent->GetInt(), 35) << "kept for the next time";
}

TEST_F(Panels, KeepTheSizeOfWhatIsBeingRecorded)
{
    OpenPanel("Rotate", {{Rotation, {{0, 270, 0}, 90}}});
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
    live.BroadcastCameraState(false, Recording);
    EXPECT_EQ(canBeChosen(), u"0° 90° 180° 270°"_s);
    EXPECT_TRUE(sizes->isEnabled());

    QTest::keyClick(sizes, Qt::Key_Down);
    EXPECT_EQ(camera->get_Resolution(), 1);
}
