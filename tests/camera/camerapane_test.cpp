#include "camera/panecamera.h"

#include <QScrollBar>
#include <QWheelEvent>

using enum CameraOption;
using namespace Qt::StringLiterals;

TEST_F(PaneFixture, ShowsThePanelsThatFitTheCamera)
{
    camera->settings = {{ExposureTime, {{10, 1000, 100}, 100}}, {Hue, {{-180, 180, 0}, 0}}};
    EXPECT_FALSE(Find<QAbstractButton>("Exposure and Gain")) << "no camera is open";
    Open();
    EXPECT_TRUE(Find<QAbstractButton>("Capture and Resolution"));
    EXPECT_TRUE(Find<QAbstractButton>("Exposure and Gain"));
    EXPECT_TRUE(Find<QAbstractButton>("Color Adjustment"));
    EXPECT_FALSE(Find<QAbstractButton>("White Balance"));
    EXPECT_FALSE(Find<QAbstractButton>("Cooling"));

    Click("Color Adjustment");
    EXPECT_TRUE(Find<QLabel>("Hue:"));
    EXPECT_FALSE(Find<QLabel>("Saturation:"));
    live.Close();
    EXPECT_FALSE(Find<QAbstractButton>("Exposure and Gain"));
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
    EXPECT_EQ(profile.GetProfileInt(u"CameraPane"_s, u"Collapse0"_s, -1), 1);
    EXPECT_EQ(profile.GetProfileInt(u"CameraPane"_s, u"Collapse1"_s, -1), 0);
    profile.WriteProfileInt(u"CameraSidebar"_s, u"1"_s, 0); // can't be hidden
    profile.WriteProfileInt(u"CameraSidebar"_s, u"4"_s, 0);
    MakePane();
    EXPECT_FALSE(Find<QLabel>("Live:"));
    EXPECT_TRUE(Find<QLabel>("Exposure Time:"));
    EXPECT_FALSE(Find<QAbstractButton>("Color Adjustment"));
}

TEST_F(PaneFixture, OpensAndClosesCamerasFromTheList)
{
    Click("Simulated astronomy camera");
    ASSERT_TRUE(QTest::qWaitFor([&] { return live.IsOpen(); }));
    EXPECT_EQ(live.Device().name, "Simulated astronomy camera"_L1);
    EXPECT_TRUE(Find<QAbstractButton>("Simulated astronomy camera")->isChecked());
    EXPECT_FALSE(Find<QAbstractButton>("Simulated microscope camera")->isChecked());
    Click("Simulated astronomy camera");
    EXPECT_TRUE(live.IsOpen());
    EXPECT_TRUE(Find<QAbstractButton>("Simulated astronomy camera")->isChecked());

    QTest::mouseClick(
        Find<QAbstractButton>("Simulated astronomy camera")->parentWidget()->findChildren<QAbstractButton*>()[1],
        Qt::LeftButton);
    EXPECT_FALSE(live.IsOpen());
    EXPECT_FALSE(Find<QAbstractButton>("Simulated astronomy camera")->isChecked());
}

TEST_F(PaneFixture, TheWheelScrollsInsteadOfChangingSettings)
{
    camera->settings = {{Gain, {{100, 1000, 100}, 500}}, {Hue, {{-180, 180, 0}, 0}}, {Rotation, {{0, 270, 0}, 0}}};
    pane->resize(260, 200);
    Open();
    Click("Exposure and Gain");
    auto& slider = Beside<QSlider>("Gain:");
    ASSERT_TRUE(QTest::qWaitFor([&] { return pane->verticalScrollBar()->maximum() > 0; }));
    const auto turn = [&] {
        const QPointF middle = slider.rect().center();
        QWheelEvent event(middle, slider.mapToGlobal(middle), {}, {0, -120}, Qt::NoButton, Qt::NoModifier,
                          Qt::NoScrollPhase, false);
        QApplication::sendEvent(&slider, &event);
    };
    turn();
    EXPECT_EQ(camera->get_Option(Gain), 500);
    EXPECT_GT(pane->verticalScrollBar()->value(), 0);
    slider.setFocus();
    turn();
    EXPECT_LT(camera->get_Option(Gain), 500);
}
