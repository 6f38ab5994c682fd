/*
 * Drives the camera pane as a user would, with clicks, wheel and keys, against a simulated camera.
 * A test fills camera->settings and calls Open; the pane then shows, disables or leaves out its
 * groups by what the camera has. Events sent by the camera and opening from the list take effect
 * later, so WaitUntil comes before the check. What the user opens or hides is kept in the shell's
 * profile, from which MakePane builds a pane as after a restart.
 */
#include "camera/exposurebutton.h"
#include "camera/panecamera.h"
#include "camera/panelgroup.h"
#include "camera/settings.h"
#include "capture/commandids.h"
#include "capture/live/meteringareas.h"
#include "capture/live/videoframe.h"
#include "modal.h"
#include "waituntil.h"

#include <QScrollBar>
#include <QWheelEvent>

using enum CameraOptionCode;
using namespace Qt::StringLiterals;

TEST_F(PaneFixture, DisablesWhatTheCameraLacks)
{
    // The range comes first and the current value last. Without a cooling setting that whole group
    // is missing, while one setting, here Hue, is enough to keep a group and disable the rest of
    // it.
    camera->settings = {{ExposureTime, {{10, 1000, 100}, 100}}, {Hue, {{-180, 180, 0}, 0}}};
    Open();
    EXPECT_FALSE(Find<QAbstractButton>("Cooling"));
    Click("Color Adjustment");
    EXPECT_TRUE(Beside<QSlider>("Hue:").isEnabled());
    EXPECT_FALSE(Beside<QSlider>("Saturation:").isEnabled());
}

TEST_F(PaneFixture, AnotherKindOfCameraCollapsesTheGroups)
{
    Open();
    Click("Flip");
    live.Close();
    Open();
    EXPECT_TRUE(Find<QAbstractButton>("Vertical")) << "the same kind";
    live.Close();
    // A monochrome camera counts as another kind: Flip closes, White Balance goes, and the group
    // with "Live:" is open as at first.
    camera->model.monochrome = true;
    Open();
    EXPECT_FALSE(Find<QAbstractButton>("Vertical"));
    EXPECT_FALSE(Find<QAbstractButton>("White Balance"));
    EXPECT_TRUE(Find<QLabel>("Live:"));
    EXPECT_EQ(shell.GetServices().profile.GetProfileInt(u"CameraPane"_s, u"ColorMode"_s, -1), 0);
}

namespace {
// Writes down what a panel hears.
class Probe : public CCameraBaseDlg {
public:
    Probe(Shell& shell, LiveCamera& camera, QStringList& heard) : CCameraBaseDlg(shell, camera), m_heard(heard) {}
    // Whether the camera is open is written down too, which shows if a call comes before or after
    // it has gone.
    void UpdateFromCamera() override { m_heard << (Camera().IsOpen() ? u"camera"_s : u"none"_s); }
    void DetachCamera() override { m_heard << (Camera().IsOpen() ? u"detach"_s : u"detach none"_s); }
    void OnStateChanged(bool set, uint32_t bits) override
    {
        m_heard << QString::number(set ? int(bits) : -int(bits), 16);
    }
    void OnGroupsChanged() override { m_heard << (IsExpanded() ? u"expanded"_s : u"collapsed"_s); }
    void EnableControls(bool) override { m_heard << u"loaded"_s; }

private:
    QStringList& m_heard;
};
} // namespace

TEST_F(PaneFixture, PanelsHearOfTheirGroupAndOfTheCamera)
{
    QStringList heard, heardAlone;
    const auto probe = [](QStringList& list) {
        return
            [&list](Shell& shell, LiveCamera& camera, const CommandTable&) { return new Probe(shell, camera, list); };
    };
    // The first panel belongs to Flip and is made for an open camera. The second one needs
    // nothing, so it exists before that.
    panels.Add({CameraPaneGroupId::Flip, probe(heard)});
    panels.Add({.group = CameraPaneGroupId::Rotate, .create = probe(heardAlone), .needs = PanelNeeds::Nothing});
    emit panels.Changed();
    Open();
    live.BroadcastCameraState(true, LiveStacking);
    Click("Flip");
    live.OnResolutionChanged(true);
    Click("Flip");
    live.Close();
    // Open gives "camera", the broadcast 200, the first click "expanded", the resolution "loaded",
    // the second click "collapsed", and Close "detach" while the camera is still open.
    EXPECT_EQ(heard.join(u','), u"camera,200,expanded,loaded,collapsed,detach"_s);
    // This one hears "none" when it is made, "detach" and "camera" as the camera opens, and "none"
    // again after Close. The clicks on Flip don't reach it, as it is in another group.
    EXPECT_EQ(heardAlone.join(u','), u"none,detach,camera,200,loaded,detach,none"_s);
    // The panels write into the two local lists, so the pane has to go before them.
    pane.reset();
}

TEST_F(PaneFixture, ARefusedSettingIsReported)
{
    camera->settings = {{FlipVertical, {{0, 1, 0}, 0}}};
    Open();
    Click("Flip");
    Click("Vertical");
    // The simulated camera has taken the click, so its value is put back by hand as if it had
    // refused. The button has to follow the camera, not the click.
    camera->settings.at(FlipVertical).value = 0;
    camera->Send({CameraEvent::WriteFailed, FlipVertical, EIO});
    ASSERT_TRUE(WaitUntil([&] { return !shell.failures.isEmpty(); }));
    EXPECT_EQ(shell.failures, QStringList(u"ids_camerarefused"_s));
    EXPECT_FALSE(Find<QAbstractButton>("Vertical")->isChecked());
}

TEST_F(PaneFixture, TheButtonsOnTheCameraCaptureAndRecord)
{
    QStringList done;
    CommandTable commands(false);
    const CameraPanelTable none;
    commands.Add(
        Command{.id = CaptureCommands::kCaptureImage, .text = "", .run = [&](const Target&) { done << u"capture"_s; }});
    commands.Add(Command{.id = CaptureCommands::kRecordAtOnce, .text = "", .run = [&](const Target&) {
                             done << u"record"_s;
                             // If the pane passed this request on, the command would call itself
                             // without end.
                             emit live.EventReceived({CameraEvent::RecordRequested}); // while a name is asked for
                             live.BroadcastCameraState(true, Recording);
                         }});
    pane = std::make_unique<CCameraPane>(shell, live, commands, none);
    Open();
    shell.CreateChildFrame(new CVideoFrame(shell, live));
    int heard = 0;
    QObject::connect(&live, &LiveCamera::EventReceived, pane.get(), [&] { ++heard; });
    const auto press = [&](const CameraEvent& event) {
        heard = 0;
        // `heard` tells that the event has arrived even when no command runs, which an empty
        // `done` couldn't.
        camera->Send(event);
        EXPECT_TRUE(WaitUntil([&] { return heard > 0; }));
        return std::exchange(done, {}).join(u',');
    };
    EXPECT_EQ(press({CameraEvent::CaptureRequested}), u"capture"_s);
    EXPECT_EQ(press({CameraEvent::RecordRequested}), u"record"_s);
    EXPECT_EQ(press({CameraEvent::RecordRequested}), QString()) << "it would stop the recording";
    live.BroadcastCameraState(false, Recording);
    EXPECT_EQ(press({CameraEvent::RecordRequested}), u"record"_s);
    live.BroadcastCameraState(false, Recording);
    shell.GetServices().profile.Set(QuickSaveButtonSetting(shell.GetEdition()), int(QuickSaveButton::Record));
    EXPECT_EQ(press({CameraEvent::RecordRequested}), QString()) << "the pane has no button to stop it";
    // The pane refers to the local commands, so it is destroyed before they go.
    pane.reset();
    shell.DeleteWindows();
}

TEST_F(PaneFixture, ManualExposureEndsTheAutomaticOne)
{
    camera->settings = {
        {AutoExposure, {{0, 1, 0}, 0}}, {ExposureTime, {{10, 1000, 100}, 100}}, {Gain, {{100, 400, 100}, 100}}};
    Open();
    const auto values = [&] { return std::array{live.Get(AutoExposure), live.Get(ExposureTime), live.Get(Gain)}; };
    // With true as the last argument automatic exposure is switched on, and the time and gain
    // passed along are ignored.
    live.SetManualExposure(500, 200, true);
    EXPECT_EQ(values(), (std::array<OptionValue, 3>{1, 100, 100}));
    live.SetManualExposure(5000, 300, false); // what it can't take is left out
    EXPECT_EQ(live.Get(ExposureTime), 100);
    EXPECT_EQ(live.Get(Gain), 300);
    live.SetManualExposure(500, 200, false);
    EXPECT_EQ(values(), (std::array<OptionValue, 3>{0, 500, 200}));
}

// Nothing may jump when a camera closes, when it opens again, or when the program starts.
TEST_F(PaneFixture, StaysAsItWasForTheLastCamera)
{
    EXPECT_TRUE(Find<QAbstractButton>("Exposure and Gain")) << "before any camera";
    EXPECT_TRUE(Find<QAbstractButton>("Color Adjustment"));
    camera->settings = {{ExposureTime, {{10, 1000, 100}, 100}}, {FlipVertical, {{0, 1, 0}, 0}}};
    Open();
    Click("Exposure and Gain");
    // Collects the texts of what is visible, so that two states of the pane can be compared at
    // once. Exposure buttons are left out.
    const auto shown = [&] {
        QStringList texts;
        for (auto* button : pane->findChildren<QAbstractButton*>())
            if (button->isVisible() && !dynamic_cast<CExposureButton*>(button)) texts << button->text();
        for (auto* label : pane->findChildren<QLabel*>())
            if (label->isVisible()) texts << label->text();
        return texts;
    };
    const QStringList open = shown();
    // Kept to see by its address that closing and opening leave the same widget in place. It isn't
    // used after MakePane, which replaces the pane.
    auto* slider = &Beside<QSlider>("Exposure Time:");
    EXPECT_TRUE(slider->isEnabled());

    live.Close();
    EXPECT_EQ(shown(), open);
    EXPECT_FALSE(slider->isEnabled());
    Open();
    EXPECT_EQ(slider, &Beside<QSlider>("Exposure Time:")) << "it was made anew";
    EXPECT_TRUE(slider->isEnabled());

    live.Close();
    MakePane();
    EXPECT_EQ(shown(), open);
    EXPECT_FALSE(Beside<QSlider>("Exposure Time:").isEnabled());

    // The sliders stay disabled for a video, even though camera->settings still has an exposure
    // time; taking a picture works.
    camera->model.flags = {CameraFlag::Video}; // a video in place of a camera
    Open();
    EXPECT_EQ(shown(), open);
    EXPECT_FALSE(Beside<QSlider>("Exposure Time:").isEnabled());
    EXPECT_TRUE(Find<QAbstractButton>("Snap")->isEnabled());
}

TEST_F(PaneFixture, MarksTheAreasByWhichTheCameraGoes)
{
    camera->hasAreas = true;
    // AutoExposure starts as 1. Its area is marked while the group is open and the automatic mode
    // is on; the one for white balance follows the opening and closing of its group here.
    camera->settings = {{ExposureTime, {{10, 1000, 100}, 100}},
                        {AutoExposure, {{0, 1, 0}, 1}},
                        {WhiteBalanceTemperature, {{2000, 15'000, 6503}, 6503}}};
    Open();
    EXPECT_FALSE(live.Areas().IsAreaShown(CameraArea::AutoExposure)) << "its group is closed";
    Click("Exposure and Gain");
    EXPECT_TRUE(live.Areas().IsAreaShown(CameraArea::AutoExposure));
    EXPECT_FALSE(live.Areas().IsAreaShown(CameraArea::WhiteBalance));
    Click("Auto Exposure");
    EXPECT_FALSE(live.Areas().IsAreaShown(CameraArea::AutoExposure));
    Click("White Balance");
    EXPECT_TRUE(live.Areas().IsAreaShown(CameraArea::WhiteBalance));
    Click("White Balance");
    EXPECT_FALSE(live.Areas().IsAreaShown(CameraArea::WhiteBalance));
}

TEST_F(PaneFixture, KeepsWhatIsOpenAndWhatIsHidden)
{
    camera->settings = {{ExposureTime, {{10, 1000, 100}, 100}}, {Hue, {{-180, 180, 0}, 0}}};
    Open();
    EXPECT_TRUE(Find<QLabel>("Live:"));
    EXPECT_FALSE(Find<QLabel>("Exposure Time:"));
    Click("Capture and Resolution");
    Click("Exposure and Gain");

    Profile& profile = shell.GetServices().profile;
    // -1 would mean that nothing was stored. The click has closed the first group, which starts
    // open, and the other click has opened the second, hence 1 and 0.
    EXPECT_EQ(profile.GetProfileInt(u"CameraPane"_s, u"Collapse0"_s, -1), 1);
    EXPECT_EQ(profile.GetProfileInt(u"CameraPane"_s, u"Collapse1"_s, -1), 0);
    profile.WriteProfileInt(u"CameraSidebar"_s, u"1"_s, 0); // can't be hidden
    // 4 is "Color Adjustment". The camera has Hue, so without this 0 the group would be there.
    profile.WriteProfileInt(u"CameraSidebar"_s, u"4"_s, 0);
    MakePane();
    EXPECT_FALSE(Find<QLabel>("Live:"));
    EXPECT_TRUE(Find<QLabel>("Exposure Time:"));
    EXPECT_FALSE(Find<QAbstractButton>("Color Adjustment"));
}

TEST_F(PaneFixture, OpensAndClosesCamerasFromTheList)
{
    Click("Simulated astronomy camera");
    ASSERT_TRUE(WaitUntil([&] { return live.IsOpen(); }));
    EXPECT_EQ(live.Device().name, "Simulated astronomy camera"_L1);
    EXPECT_TRUE(Find<QAbstractButton>("Simulated astronomy camera")->isChecked());
    EXPECT_FALSE(Find<QAbstractButton>("Simulated microscope camera")->isChecked());
    // Neither another click on the running camera nor one on the other camera may close it or move
    // the mark. Closing is left to the button named "close" beside it.
    Click("Simulated astronomy camera");
    Find<QAbstractButton>("Simulated microscope camera")->click();
    EXPECT_TRUE(live.IsOpen()) << "the one that runs stays";
    EXPECT_TRUE(Find<QAbstractButton>("Simulated astronomy camera")->isChecked());

    QTest::mouseClick(Find<QAbstractButton>("Simulated astronomy camera")
                          ->parentWidget()
                          ->findChild<QAbstractButton*>(QStringLiteral("close")),
                      Qt::LeftButton);
    EXPECT_FALSE(live.IsOpen());
    EXPECT_FALSE(Find<QAbstractButton>("Simulated astronomy camera")->isChecked());
    EXPECT_TRUE(Find<QAbstractButton>("Simulated microscope camera")->isEnabled());

    // The old buttons must be hidden at once but deleted later, as `before` is still read after
    // the list was made anew.
    const auto* before = Find<QAbstractButton>("Simulated microscope camera");
    emit live.DevicesChanged();
    EXPECT_FALSE(before->isVisible()) << "each camera would stand there twice";
}

TEST_F(PaneFixture, TheWheelScrollsInsteadOfChangingSettings)
{
    camera->settings = {{Gain, {{100, 1000, 100}, 500}}, {MechanicalShutter, {{0, 1}, 0}}};
    pane->resize(260, 200);
    Open();
    Click("Exposure and Gain");
    Click("Shutter");
    auto& slider = Beside<QSlider>("Gain:");
    auto& list = *pane->findChild<QComboBox*>(u"MechanicalShutter"_s);
    ASSERT_TRUE(WaitUntil([&] { return pane->verticalScrollBar()->maximum() > 0; }));
    // Turns the wheel down by one notch, 120, over the middle of the widget. Qt passes a wheel
    // event that a widget ignores on to its parents, and so to the pane. The bar starts at 0, so a
    // higher value means that it has scrolled.
    const auto scrolls = [&](QWidget& widget) {
        pane->verticalScrollBar()->setValue(0);
        const QPointF middle = widget.rect().center();
        QWheelEvent event(middle, widget.mapToGlobal(middle), {}, {0, -120}, Qt::NoButton, Qt::NoModifier,
                          Qt::NoScrollPhase, false);
        QApplication::sendEvent(&widget, &event);
        return pane->verticalScrollBar()->value() > 0;
    };
    EXPECT_TRUE(scrolls(slider));
    EXPECT_EQ(camera->get_Option(Gain), 500);
    slider.setFocus();
    EXPECT_FALSE(scrolls(slider));
    EXPECT_LT(camera->get_Option(Gain), 500);
    // Unlike the slider, a list passes the wheel on even when it has the focus.
    list.setFocus(); // as after a choice from it
    EXPECT_TRUE(scrolls(list));
    EXPECT_EQ(camera->get_Option(MechanicalShutter), 0);
}

// They may be meant for the picture, after the user has turned the wheel there.
TEST_F(PaneFixture, TheKeysAfterAClickPressNoButton)
{
    camera->settings = {{FlipHorizontal, {{0, 1, 0}, 0}}, {FlipVertical, {{0, 1, 0}, 0}}, {Rotation, {{0, 270, 0}, 0}}};
    Open();
    Click("Flip");
    Click("Rotate");
    ASSERT_TRUE(QTest::qWaitForWindowActive(pane.get()));
    auto* horizontal = Find<QAbstractButton>("Horizontal");
    auto* vertical = Find<QAbstractButton>("Vertical");
    const QWidget* panel = vertical->parentWidget();
    const auto press = [](Qt::Key key) {
        QTest::keyClick(QApplication::focusWidget(), key);
        return QApplication::focusWidget();
    };
    Click("Vertical");
    // A click leaves the focus on the panel, so Space doesn't press the button again, which would
    // set FlipVertical back to 0.
    ASSERT_EQ(press(Qt::Key_Space), panel);
    EXPECT_EQ(camera->get_Option(FlipVertical), 1);
    EXPECT_EQ(press(Qt::Key_Tab), Find<QAbstractButton>("Rotate")) << "as if it stood on what was clicked";
    Click("Vertical");
    Click("Horizontal");
    EXPECT_EQ(press(Qt::Key_Tab), vertical);
    const QWidget* angles = Find<QAbstractButton>("90\xB0")->parentWidget();
    Click("90\xB0");
    EXPECT_FALSE(angles->isAncestorOf(press(Qt::Key_Tab))) << "another one of the same choice";

    horizontal->setFocus();
    // Qt moves the focus to the next widget when its holder is disabled. The panel has to take it
    // instead and remember the place, from which Tab goes on below.
    horizontal->setEnabled(false);
    EXPECT_EQ(QApplication::focusWidget(), panel) << "the next keys aren't meant for the neighbour";
    EXPECT_EQ(press(Qt::Key_Tab), vertical);
}

// What opens or closes moves the headings: the second press of a double click would meet another one.
TEST_F(PaneFixture, AGroupOpensWhereItIsSeenAndADoubleClickReachesNoOther)
{
    Open();
    pane->resize(260, 300);
    // The layout follows the new size with the posted events; before them the maximum of the
    // scroll bar may be an old one.
    ProcessPostedEvents();
    pane->verticalScrollBar()->setValue(pane->verticalScrollBar()->maximum());
    auto& heading = *Find<QAbstractButton>("Miscellaneous"); // the lowest
    const QWidget& group = *heading.parentWidget();
    const auto openCount = [&] {
        return std::ranges::count_if(pane->findChildren<CPanelGroup*>(), &CPanelGroup::IsOpen);
    };
    const auto before = openCount();
    for (const bool opens : {true, false}) {
        // Sent to the window and not to the heading, so the second press meets whatever lies there
        // by then. The place is worked out anew for each round, as opening may have scrolled the
        // pane.
        QTest::mouseDClick(pane->windowHandle(), Qt::LeftButton, {},
                           heading.mapTo(pane.get(), heading.rect().center()));
        ProcessPostedEvents();
        EXPECT_EQ(heading.isChecked(), opens);
        // `opens` adds 1 or 0, so a group that opened or closed by mistake would show in the
        // count.
        EXPECT_EQ(openCount(), before + opens);
        EXPECT_LT(group.mapTo(pane.get(), group.rect().bottomLeft()).y(), pane->height());
    }
}

TEST_F(PaneFixture, TheEditionGivesDefaultsThatTheUserOverrules)
{
    // With nothing stored by the user, the edition decides: it chooses the layout, hides Flip and,
    // with 2, takes the Snap button away.
    shell.GetEdition().cameraPane = {.sidebar = u"sam"_s, .hiddenGroups = {u"flip"_s}, .quickSaveButton = 2};
    MakePane();
    EXPECT_EQ(LoadLayout(shell.GetServices()).type, CameraDeviceType::Sam);
    EXPECT_FALSE(Find<QAbstractButton>("Flip"));
    EXPECT_FALSE(Find<QAbstractButton>("Snap"));

    Profile& profile = shell.GetServices().profile;
    // 8 stands for Flip. What is stored wins over the edition, also the 0 for the button, which
    // must not be taken for a missing value.
    profile.WriteProfileInt(u"CameraSidebar"_s, u"8"_s, 1);
    profile.WriteProfileInt(u"CameraSidebar"_s, u"button"_s, 0);
    emit shell.Events().PreferencesChanged();
    EXPECT_TRUE(Find<QAbstractButton>("Flip"));
    EXPECT_TRUE(Find<QAbstractButton>("Snap"));

    // What a stored number means depends on the edition: Sam is 16 without astronomy and 5 with
    // it. It also wins over the "sam" that the edition asks for.
    const struct {
        int stored;
        bool astronomy;
        CameraDeviceType type;
    } rows[] = {{1, false, CameraDeviceType::Uvc},
                {16, false, CameraDeviceType::Sam},
                {5, true, CameraDeviceType::Sam},
                {8, true, CameraDeviceType::Trigger}};
    for (const auto& row : rows) {
        shell.GetEdition().features.astronomy = row.astronomy;
        profile.WriteProfileInt(u"CameraPane"_s, u"DeviceType"_s, row.stored);
        EXPECT_EQ(LoadLayout(shell.GetServices()).type, row.type) << row.stored;
    }
}
