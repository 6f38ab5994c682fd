/*
 * Works the camera pane as a user does, with clicks, keys and slider moves, on a camera whose
 * ranges and values each test lays down first. What the user does is checked at once in the
 * camera's options; what the camera changes by itself is waited for, since it reaches the widgets
 * through the event loop. OpenPanel comes before any look at the widgets, because it opens the
 * pane they belong to.
 */
#include "camera/aeoptiondlg.h"
#include "camera/panecamera.h"

#include <QComboBox>
#include <QLineEdit>
#include <QRadioButton>

using enum CameraOption;
using namespace Qt::StringLiterals;

namespace {
// The old text is selected first, so that the typed text replaces it. The key then ends the edit:
// Return and Tab take a good value, Escape gives it up.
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
    // A setting reads minimum, maximum, default, then the current value. The camera gets them
    // before Open, so that the pane finds them when it opens. With a null title no panel is
    // clicked.
    void OpenPanel(const char* title, std::map<CameraOption, OptionCamera::Setting> settings)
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
    // The expected numbers fit a cubic scale of 1000 steps: (500 / 1000)³ × 1,000,000 µs is
    // 125,000 µs. The other way, 20,000 µs is 0.02 of the maximum, whose cube root 0.2714 gives
    // the 271 at the end.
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
    // Each refusal must leave the camera and the field at 20ms. 2s is above the maximum of 1 s and
    // 0 is below the minimum of 100 µs. 4294967.396 ms would be 4,294,967,396 µs, which is 2³² +
    // 100: cut to 32 bits it would turn into 100 and pass as in range.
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
    // The counterpart to the rows: leaving the field with Tab does take a value that is good.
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

    // While the user holds the slider, only the field follows the camera. The slider catches up
    // with the 400 when it is let go.
    slider.setSliderDown(true);
    camera->Take(Gain, 400);
    EXPECT_TRUE(Becomes(gain, "400%"));
    EXPECT_EQ(slider.value(), 300);
    slider.setSliderDown(false);
    EXPECT_EQ(slider.value(), 400);

    gain.setFocus();
    QTest::keyClicks(&gain, u"7"_s);
    // Read back instead of assumed, as the old text isn't selected here and the result depends on
    // where the cursor stands.
    const QString typed = gain.text();
    camera->Take(Gain, 500);
    // The slider shows that the 500 has arrived. Without this wait the field would look untouched
    // merely because nothing had happened yet.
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
    // Now the camera ends the automatic by itself, so the button and the slider have to follow
    // without a click.
    camera->Take(AutoExposure, 0);
    EXPECT_TRUE(QTest::qWaitFor([&] { return Beside<QSlider>("Exposure Time:").isEnabled(); }));
    EXPECT_FALSE(Find<QAbstractButton>("Auto Exposure")->isChecked());
}

TEST_F(Panels, DefaultsMakeTheWhiteBalanceAutomaticAgain)
{
    // The temperature starts at 5000, away from its default of 4000, so that the check at the end
    // shows that it was really put back.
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

TEST_F(Panels, CancelBringsTheLimitsOfAutoExposureBack)
{
    OpenPanel(nullptr, {{AutoExposureMaxTime, {{1000, 1'000'000, 350'000}, 200'000}},
                        {AutoExposureMaxGain, {{100, 1000, 500}, 700}}});
    // Cancel comes first: it restores 200,000 and 700, so the second round starts from the same
    // values. After OK they would be lost.
    for (const bool accept : {false, true}) {
        CAeOptionDlg dialog(shell, live, nullptr);
        for (auto* slider : dialog.findChildren<QSlider*>())
            slider->setValue(slider->maximum());
        // The sliders reach the camera while the dialog is still open, which is why Cancel has
        // something to undo.
        EXPECT_EQ(camera->get_Option(AutoExposureMaxGain), 1000);
        accept ? dialog.accept() : dialog.reject();
        EXPECT_EQ(camera->get_Option(AutoExposureMaxTime), accept ? 1'000'000 : 200'000);
        EXPECT_EQ(camera->get_Option(AutoExposureMaxGain), accept ? 1000 : 700);
    }
}

TEST_F(Panels, KeepTheSizeOfWhatIsBeingRecorded)
{
    OpenPanel("Rotate", {{Rotation, {{0, 270, 0}, 90}}});
    const auto canBeChosen = [&] {
        QStringList angles;
        for (auto* button : pane->findChildren<QRadioButton*>())
            if (button->isEnabled()) angles << button->text();
        return angles.join(u' ');
    };
    auto* sizes = pane->findChild<QComboBox*>();
    EXPECT_EQ(canBeChosen(), u"0° 90° 180° 270°"_s);
    // The picture is turned by 90° when the recording starts. 270° gives the same width and
    // height, while 0° and 180° would swap them in the middle of the file.
    live.SetState(Recording, true);
    EXPECT_EQ(canBeChosen(), u"90° 270°"_s);
    EXPECT_FALSE(sizes->isEnabled());
    live.SetState(Recording, false);
    EXPECT_EQ(canBeChosen(), u"0° 90° 180° 270°"_s);
    EXPECT_TRUE(sizes->isEnabled());

    QTest::keyClick(sizes, Qt::Key_Down);
    EXPECT_EQ(camera->get_Resolution(), 1);
}
