#include "camera/markbuttons.h"
#include "camera/panecamera.h"
#include "capture/live/focuslayer.h"
#include "modal.h"
#include "platform/sarnix/filterwheel.h"
#include "platform/sarnix/lens.h"
#include "waituntil.h"
#include "widgets/dialogs.h"
#include "widgets/listctrlcy.h"
#include "widgets/numedit.h"

#include <QComboBox>
#include <cerrno>

using enum CameraOptionCode;
using namespace Qt::StringLiterals;

namespace {

struct TestWheel : CameraPart, IFilterWheel {
    bool builtIn = false, knows = false, lost = false, refuses = false;
    int count = 0;
    std::optional<int> slot = 0;
    QStringList moves;

    void Check() const
    {
        if (lost || refuses) throw SystemFailure(EIO);
    }
    bool IsBuiltIn() override { return builtIn; }
    bool IsLost() override { return lost; }
    bool KnowsSlotCount() override { return knows; }
    int SlotCount() override { return count; }
    void SetSlotCount(int wanted) override { count = wanted; }
    std::optional<int> Slot() override { return Check(), slot; }
    void MoveTo(int to, bool unidirectional) override
    {
        Check();
        moves << QString::number(to) + (unidirectional ? u">"_s : QString());
        slot.reset();
    }
    void Calibrate() override { moves << u"calibrate"_s; }
};

struct TestLens : CameraPart, ILens {
    LensStatus status{u"Prime"_s, false, 35, 0, 100, 98, FNumbersBetween(10, 18), 7};
    LensAfMode mode = LensAfMode::Manual;
    WorkingDistance distance;
    std::vector<int> sent;

    LensStatus get_LensStatus() override { return status; }
    LensAfMode get_LensAfMode() override { return mode; }
    void put_LensAfMode(LensAfMode wanted, const WorkingDistance& limits) override
    {
        mode = wanted;
        distance = limits;
    }
    void put_LensFocus(int position) override { sent.push_back(position); }
    void put_LensFNumber(int index) override { sent.push_back(index); }
};

struct CameraWithParts : OptionCamera {
    TestWheel wheel;
    TestLens lens;
    std::vector<CameraPart*> Parts() override { return {&wheel, &lens}; }
};

void TypeNumber(CNumEdit& edit, const char* text)
{
    edit.selectAll();
    QTest::keyClicks(&edit, QLatin1String(text));
}

} // namespace

class DevicePanels : public PaneFixture {
protected:
    DevicePanels() { camera = m_parts; }

    void OpenWith(CameraDeviceType type, std::set<CameraFlag> flags, const char* title,
                  std::map<CameraOptionCode, OptionCamera::Setting> settings = {})
    {
        camera->model.type = type;
        camera->model.flags = std::move(flags);
        camera->settings = std::move(settings);
        Open();
        if (!Find<QAbstractButton>(title)->isChecked()) Click(title);
    }
    template <class Widget = QAbstractButton> Widget& Named(const char* name)
    {
        for (Widget* widget : pane->findChildren<Widget*>(QLatin1String(name)))
            if (widget->isVisible()) return *widget;
        throw std::invalid_argument(name);
    }
    // Types into the dialog that the readout opens; what it refuses is cancelled.
    QString Enter(const char* readout, const char* text)
    {
        const WithDialogs<QDialog> typing([text](QDialog& dialog) {
            TypeNumber(*dialog.findChild<CNumEdit*>(), text);
            QTest::keyClick(&dialog, Qt::Key_Return);
            if (dialog.isVisible()) dialog.reject();
        });
        Named(readout).click();
        return std::exchange(shell.failures, {}).join(u' ');
    }
    Profile& Settings() { return shell.GetServices().profile; }

    std::shared_ptr<CameraWithParts> m_parts = std::make_shared<CameraWithParts>();
    TestWheel& wheel = m_parts->wheel;
    TestLens& lens = m_parts->lens;
};

TEST_F(DevicePanels, FocusIsSetByStepsPositionOrDistance)
{
    OpenWith(CameraDeviceType::His, {CameraFlag::AutoFocusLens}, "Autofocus",
             {{Focus, {{100, 1100, 600}, 1100}}, {FocusMode, {{0, 3}, 0}}, {FocusDistance, {{-5000, 15'000}, 0}}});
    EXPECT_EQ(Named("distance").text(), "15.00mm"_L1);
    Named("Focus+").click();
    Named("Focus-").click();
    EXPECT_EQ(camera->get_Option(Focus), 1099);
    const struct {
        const char *readout, *typed, *failure;
        int position;
        const char* distance;
    } rows[] = {
        {"distance", "12.5", "", 975, "12.50mm"},
        {"distance", "12mm", "ids_inputv", 975, "12.50mm"},
        {"distance", "15.1", "ids_outofrange", 975, "12.50mm"},
        {"distance", "-5", "", 100, "-5.00mm"},
        {"FocusReadout", "350", "", 350, "0.00mm"},
        {"FocusReadout", "99", "ids_outofrange", 350, "0.00mm"},
        {"FocusReadout", "3.5", "ids_integerinvalid", 350, "0.00mm"},
    };
    for (const auto& row : rows) {
        SCOPED_TRACE(row.typed);
        EXPECT_EQ(Enter(row.readout, row.typed), QLatin1String(row.failure));
        EXPECT_EQ(camera->get_Option(Focus), row.position);
        EXPECT_EQ(Named("distance").text(), QLatin1String(row.distance));
    }

    Click("Auto");
    EXPECT_EQ(camera->get_Option(FocusMode), 1);
    EXPECT_FALSE(Named<QSlider>("Focus").isEnabled() || Named("once").isEnabled() || Named("distance").isEnabled());
    camera->Take(Focus, 777);
    EXPECT_TRUE(WaitUntil([&] { return Named("FocusReadout").text() == "777"_L1; }));
    Click("Conjugate Calibration");
    EXPECT_EQ(camera->get_Option(FocusMode), 3);
    EXPECT_TRUE(Find<QAbstractButton>("Manual")->isChecked() && Named("once").isEnabled());
}

TEST_F(DevicePanels, ALockedLensIgnoresCommands)
{
    OpenWith(CameraDeviceType::Network, {CameraFlag::AutoFocusLens}, "Autofocus",
             {{Focus, {{0, 100, 50, 1, true}, 50}}, {FocusMode, {{0, 3, 0, 1, true}, 0}}});
    Named("Focus+").click();
    Click("Auto");
    EXPECT_EQ(camera->get_Option(Focus), 50);
    EXPECT_EQ(Named<QSlider>("Focus").value(), 50);
    EXPECT_EQ(camera->get_Option(FocusMode), 0);
    EXPECT_TRUE(Find<QAbstractButton>("Manual")->isChecked());
}

TEST_F(DevicePanels, ZoomingGoesToAutoAndResetEndsAtTheDefault)
{
    OpenWith(CameraDeviceType::NetworkGain, {CameraFlag::ZoomLens}, "Autofocus",
             {{Focus, {{0, 100, 50}, 20}}, {FocusMode, {{0, 3}, 0}}, {ZoomFactor, {{7, 50, 10}, 7}}});
    EXPECT_EQ(Named("ZoomFactorReadout").text(), "0.7X"_L1);
    EXPECT_EQ(Enter("ZoomFactorReadout", "2.3"), QString());
    EXPECT_EQ(camera->get_Option(ZoomFactor), 23);
    EXPECT_TRUE(Find<QAbstractButton>("Auto")->isChecked());
    EXPECT_EQ(camera->get_Option(FocusMode), 0) << "the lens isn't told";

    Click("Reset");
    EXPECT_EQ(camera->get_Option(FocusMode), 3);
    EXPECT_EQ(Named("ZoomFactorReadout").text(), "1.0X"_L1);
    EXPECT_FALSE(Named("reset").isEnabled() || Named("ZoomFactor+").isEnabled() || Named("Focus+").isEnabled());
    camera->Take(Focus, 50);
    EXPECT_TRUE(WaitUntil([&] { return Named("reset").isEnabled(); }));
    EXPECT_TRUE(Find<QAbstractButton>("Manual")->isChecked() && Named("Focus+").isEnabled());
}

TEST_F(DevicePanels, TheMotorStepsWithinItsRange)
{
    OpenWith(CameraDeviceType::Standard, {CameraFlag::FocusMotor}, "Focus", {{Focus, {{0, 100, 50}, 14}}});
    for (const auto& [button, position] :
         {std::pair("Coarse+", 4), {"Medium-", 7}, {"Fine-", 8}, {"Coarse+", 0}, {"Coarse-", 10}}) {
        Named(button).click();
        EXPECT_EQ(camera->get_Option(Focus), position) << button;
    }
    auto& slider = Named<QSlider>("Focus");
    slider.setSliderDown(true);
    slider.setSliderPosition(80);
    EXPECT_EQ(camera->get_Option(Focus), 10) << "not before it is let go";
    slider.setSliderDown(false);
    EXPECT_EQ(camera->get_Option(Focus), 80);
}

TEST_F(DevicePanels, TheLensIsSteppedAndSearches)
{
    Settings().WriteProfileString(u"CameraAf"_s, u"Near"_s, u"12a"_s);
    Settings().WriteProfileString(u"CameraAf"_s, u"Far"_s, u"80"_s);
    OpenWith(CameraDeviceType::Network4K, {CameraFlag::ReportingLens}, "Autofocus");
    EXPECT_TRUE(Find<QLineEdit>("35mm") && Find<QLabel>("4") && Find<QLabel>("9"));
    for (const char* button : {"FNumber+", "FNumber-", "LensFocus+", "LensFocus-"})
        Named(button).click();
    EXPECT_EQ(lens.sent, std::vector({6, 103, 93}));
    live.OnResolutionChanged(false); // makes the panel ask the lens, which isn't there yet
    EXPECT_EQ(Named<QSlider>("LensFocus").value(), 93);

    Click("WD(cm)");
    Click("Once");
    EXPECT_EQ(lens.mode, LensAfMode::Once);
    EXPECT_TRUE(lens.distance.limited && lens.distance.near == 0 && lens.distance.far == 80);
    EXPECT_FALSE(Find<QAbstractButton>("Manual")->isEnabled() || Named("LensFocus+").isEnabled());
    Click("Stop");
    EXPECT_EQ(lens.mode, LensAfMode::Manual);
    EXPECT_TRUE(Find<QAbstractButton>("Manual")->isChecked());

    lens.status.manualFocus = true;
    EXPECT_TRUE(WaitUntil([&] { return Find<QLineEdit>("MF"); }));
    EXPECT_FALSE(Named("once").isEnabled() || Named("FNumber-").isEnabled());
    live.Close();
    EXPECT_EQ(Settings().GetProfileInt(u"CameraAf"_s, u"WD"_s, 0), 1);
}

TEST_F(DevicePanels, ALensIsCalibratedWhenItsCameraOpens)
{
    OpenWith(CameraDeviceType::Standard, {CameraFlag::ReportingLens}, "Autofocus");
    EXPECT_EQ(lens.mode, LensAfMode::Calibrate);
    EXPECT_FALSE(Named("once").isEnabled());
    lens.mode = LensAfMode::Auto;
    EXPECT_TRUE(WaitUntil([&] { return Find<QAbstractButton>("Auto")->isChecked(); }));
    emit live.ReadoutChanged();
    EXPECT_EQ(lens.mode, LensAfMode::Manual);
}

TEST_F(DevicePanels, TheWheelMovesUntilItIsLost)
{
    Settings().WriteProfileInt(u"Fw"_s, u"Slot"_s, 6);
    OpenWith(CameraDeviceType::Standard, {CameraFlag::FilterWheel}, "Filter Wheel");
    const auto& row = *pane->findChild<ImplMarkButton*>();
    EXPECT_EQ(wheel.count, 7);
    row.Button(1).click();
    EXPECT_TRUE(Find<QLabel>("Status: Moving"));
    EXPECT_EQ(row.Mark(), 0);
    Click("Unidirectional");
    row.Button(4).click();
    wheel.slot = 4;
    Click("Calibrate");
    EXPECT_EQ(wheel.moves.join(u' '), "1> 4 calibrate"_L1);
    EXPECT_EQ(row.Mark(), 4);

    wheel.refuses = true;
    row.Button(2).click();
    EXPECT_TRUE(row.isEnabled());
    wheel.lost = true;
    row.Button(2).click();
    EXPECT_FALSE(row.isEnabled());
    EXPECT_EQ(std::exchange(shell.failures, {}).size(), 2);
}

TEST_F(DevicePanels, SlotsAreCountedAndNamed)
{
    wheel.knows = true;
    wheel.count = 8;
    OpenWith(CameraDeviceType::Standard, {CameraFlag::FilterWheel}, "Filter Wheel");
    const auto& row = *pane->findChild<ImplMarkButton*>();
    EXPECT_TRUE(row.Button(7).isVisible());
    const WithDialogs<CNameDlg> naming([](CNameDlg& dialog) {
        dialog.findChild<QLineEdit*>()->setText(u"Ha"_s);
        dialog.accept();
    });
    const WithDialogs<QDialog> defining([](QDialog& dialog) {
        auto* list = dialog.findChild<CListCtrlCy*>();
        if (!list) return;
        dialog.findChild<QComboBox*>()->setCurrentIndex(0);
        list->SelectRow(2);
        PressButton(dialog, "rename");
        dialog.accept();
    });
    Click("Define...");
    EXPECT_EQ(wheel.count, 5);
    EXPECT_FALSE(row.Button(5).isVisible());
    EXPECT_EQ(row.Button(2).Caption() + row.Button(3).Caption(), "Ha4"_L1);
    EXPECT_EQ(Settings().GetProfileString(u"Fw"_s, u"Name2"_s), "Ha"_L1);
    EXPECT_EQ(Settings().GetProfileInt(u"Fw"_s, u"Slot"_s, 0), 5);
}

TEST_F(DevicePanels, TheCoolersTargetIsTypedAndApplied)
{
    OpenWith(CameraDeviceType::Standard, {CameraFlag::Tec}, "Cooling",
             {{Cooling, {{0, 1}, 1}}, {CoolingTarget, {{-500, 400}, 0}}, {CoolingPower, {{0, 100}, 150}}});
    EXPECT_EQ(Named<QLabel>("power").text(), "100.0%"_L1);
    auto& target = Named<CNumEdit>("target");
    const struct {
        bool celsius;
        const char *typed, *failure;
        int tenths;
    } rows[] = {{true, "-50.0", "", -500},
                {true, "-50.1", "ids_tecoutofrange", -500},
                {true, "12abc", "ids_inputv", -500},
                {true, " ", "", -500},
                {false, "-10", "", -233},
                {false, "33.8", "", 10}};
    for (const auto& row : rows) {
        SCOPED_TRACE(row.typed);
        Settings().WriteProfileInt(u"Settings"_s, u"Centigrade"_s, row.celsius);
        emit shell.Events().PreferencesChanged();
        TypeNumber(target, row.typed);
        QTest::keyClick(&target, Qt::Key_Return);
        EXPECT_EQ(std::exchange(shell.failures, {}).join(u' '), QLatin1String(row.failure));
        EXPECT_EQ(camera->get_Option(CoolingTarget), row.tenths);
        EXPECT_FALSE(Named("apply").isEnabled());
    }
    TypeNumber(target, "50");
    Click("Off");
    EXPECT_FALSE(Named("apply").isEnabled() || target.isEnabled());
    EXPECT_EQ(Named<QLabel>("power").text(), "0%"_L1);
    Click("On");
    Click("Apply");
    EXPECT_EQ(camera->get_Option(CoolingTarget), 100);
}

TEST_F(DevicePanels, ACoolerWithoutASwitchIsOn)
{
    OpenWith(CameraDeviceType::Standard, {CameraFlag::Tec}, "Cooling");
    EXPECT_TRUE(Find<QAbstractButton>("On")->isChecked());
    EXPECT_FALSE(Find<QAbstractButton>("On")->isEnabled() || Named<QSlider>("Fan").isEnabled());
    EXPECT_EQ(Named<QLabel>("power").text(), "100%"_L1);
}

TEST_F(DevicePanels, SlidersSetTheirOptions)
{
    using enum CameraPaneGroupId;
    using Option = CameraOptionCode;
    const struct {
        CameraDeviceType type;
        CameraPaneGroupId group;
        Option option;
        const char* shown;
    } rows[] = {{CameraDeviceType::Standard, Overclock, Option::Overclock, "High"},
                {CameraDeviceType::Standard, FrameRate, Option::SpeedLevel, "Low"},
                {CameraDeviceType::Standard, FrameRate, Option::FrameRateLimit, "[1.0, 300.0]"},
                {CameraDeviceType::Standard, Heat, Option::Heat, "Off"},
                {CameraDeviceType::Standard, AntiBlooming, Option::AntiBlooming, "2048"},
                {CameraDeviceType::Standard, VoltageBias, Option::VoltageBias, "2048"},
                {CameraDeviceType::Standard, Cds, Option::Cds, "2048"},
                {CameraDeviceType::His, BitRate, Option::BitRate, "2048"},
                {CameraDeviceType::Network, BitRate, Option::BitRate, "2.0"}};
    for (const auto& row : rows) {
        SCOPED_TRACE(CameraOptionName(row.option));
        live.Close();
        OpenWith(row.type, {}, qPrintable(GroupTitle(GroupOf(row.group).title)), {{row.option, {{10, 3000, 77}, 10}}});
        Named<QSlider>(CameraOptionName(row.option)).setValue(2048);
        EXPECT_EQ(camera->get_Option(row.option), 2048);
        EXPECT_TRUE(Find<QLabel>(row.shown));
        if (!Find<QAbstractButton>("Defaults")) continue;
        Click("Defaults");
        EXPECT_EQ(camera->get_Option(row.option), 77);
    }
}

TEST_F(DevicePanels, TheDefaultsOfAUsbCameraBringItsAutomaticsBack)
{
    OpenWith(CameraDeviceType::Uvc, {}, "Properties and Format",
             {{WhiteBalanceTemperature, {{2000, 8000, 5000}, 2000}}, {AutoWhiteBalance, {{0, 1, 1}, 1}}});
    const WithDialogs<QDialog> defaults([](QDialog& dialog) {
        for (auto* button : dialog.findChildren<QPushButton*>())
            if (button->text() == "Defaults"_L1) button->click();
        dialog.reject();
    });
    Click("Properties");
    EXPECT_EQ(camera->get_Option(WhiteBalanceTemperature), 2000) << "the camera wouldn't take it now";
    camera->Take(AutoWhiteBalance, 0);
    Click("Properties");
    EXPECT_EQ(camera->get_Option(WhiteBalanceTemperature), 5000);
    EXPECT_EQ(camera->get_Option(AutoWhiteBalance), 1);
}

TEST_F(DevicePanels, TheShutterShowsWhatTheCameraHas)
{
    OpenWith(CameraDeviceType::Standard, {CameraFlag::GlobalShutter}, "Shutter", {{MechanicalShutter, {{0, 1}, 0}}});
    auto& mode = Named<QComboBox>("ShutterMode");
    EXPECT_TRUE(mode.isEnabled() && mode.count() == 1 && mode.currentText() == "Global Shutter"_L1);
    EXPECT_FALSE(Find<QAbstractButton>("Anti Shutter Effect")->isEnabled());
    live.Put(MechanicalShutter, 1); // as for dark frames
    EXPECT_EQ(Named<QComboBox>("MechanicalShutter").currentText(), "Close"_L1);
    Click("Defaults");
    EXPECT_EQ(camera->get_Option(MechanicalShutter), 0);
}

TEST_F(DevicePanels, TheFocusValueIsToldWhileItsGroupIsOpen)
{
    const struct {
        CameraDeviceType type;
        CameraFlag lens;
        const char* text;
    } rows[] = {{CameraDeviceType::Network, CameraFlag::ReportingLens, "Up"},
                {CameraDeviceType::His, CameraFlag::AutoFocusLens, "Up"},
                {CameraDeviceType::His, CameraFlag::ReportingLens, "Too far"},
                {CameraDeviceType::Standard, CameraFlag::ReportingLens, ""}};
    for (const auto& row : rows) {
        live.Close();
        OpenWith(row.type, {row.lens}, "Autofocus", {{FocusValue, {{0, 8}, 4}}});
        EXPECT_EQ(FocusValueText(live), QLatin1String(row.text));
        Click("Autofocus");
        EXPECT_EQ(FocusValueText(live), QString());
    }
    EXPECT_EQ(LiveGridCellFromPoint({1000, 150}, {1001, 300}, {10, 3}), 19);
    EXPECT_EQ(LiveGridCellFromPoint({1, 1}, {1001, 300}, {}), -1);
}
