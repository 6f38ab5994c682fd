/*
 * Drives the composite dialog and its helpers as a user would, on a fake shell with still
 * pictures, plugged cameras and a paused video. The fixture registers the commands, opens the
 * dialog through them, presses its buttons and reads the composite from the newest window. Modal
 * dialogs block the function that opens them, so their answers have to be set up before the click
 * and stay alive until it returns. Live frames arrive later than they are sent, which is why live
 * results are waited for and not compared at once. The last tests cover the choice and editing of
 * dyes and the hue slider.
 */
#include "multi/composite/register.h"

#include "base/files.h"
#include "capture/live/videoframe.h"
#include "capture/playbacksource.h"
#include "image/composite.h"
#include "image/convert.h"
#include "modal.h"
#include "multi/composite/compositedlg.h"
#include "multi/composite/dyelistdlg.h"
#include "multi/composite/huecontrols.h"
#include "multi/composite/selectcolordlg.h"
#include "multi/composite/sourceorderdlg.h"
#include "multi/listwindow.h"
#include "view/commands.h"
#include "view/fakeshell.h"
#include "view/save/saverun.h"
#include "view/stillimage.h"
#include "widgets/dialogs.h"
#include "widgets/listctrlcy.h"
#include "widgets/numedit.h"

#include "capture/livefixture.h"
#include "waituntil.h"

#include <QComboBox>
#include <QMenu>
#include <QMessageBox>
#include <QSlider>
#include <QVBoxLayout>

using namespace Qt::StringLiterals;
using enum CameraOptionCode;

namespace {

constexpr CommandId kComposite{CommandOwner::View, 31409}, kDyeing{CommandOwner::View, 31663};

// The byte fills both halves of a 16-bit sample: 100 becomes 0x6464 = 25700 in deep pictures.
PackedDib Flat(int bitCount, uint8_t byte, int width = 64)
{
    PackedDib image(width, 48, bitCount);
    std::fill_n(image.EditBits(), image.Stride() * 48, byte);
    return image;
}

// Suits pictures with 8-bit samples, since qRgb keeps the low eight bits of a value. Tests of deep
// pictures read the pixel directly.
QRgb ColorIn(const CScopeView& view)
{
    const PixelValue pixel = PixelAt(view.Source().Copy(), 1, 1);
    return qRgb(pixel.red, pixel.green, pixel.blue);
}

// The result has to be kept in a variable while the colour dialog may come up, because its timer
// does the work. Two of these alive at once would both reach for the same dialog.
WithDialogs<CDialogSelectColor> ChooseColor(const char* name)
{
    return WithDialogs<CDialogSelectColor>([name](CDialogSelectColor& dialog) {
        PressButton(dialog, name);
        dialog.accept();
    });
}

// The box must offer this button, since it is used without a check. The click also closes the box,
// as the helper demands.
WithDialogs<QMessageBox> Answer(QMessageBox::StandardButton button)
{
    return WithDialogs<QMessageBox>([button](QMessageBox& box) { box.button(button)->click(); });
}

// A camera that remembers its exposure settings. The comparison relies on AutoExposure being the
// last of the first three option codes, which are also the indices into the values. These are
// atomic, so access from several threads is no data race.
class ExposingCamera : public PluggedCamera {
public:
    std::optional<OptionRange> range_Option(CameraOptionCode option) const override
    {
        return option <= AutoExposure ? std::optional(OptionRange{0, 100'000, 0}) : std::nullopt;
    }
    OptionValue get_Option(CameraOptionCode option) const override
    {
        return option <= AutoExposure ? values[int(option)].load() : 0;
    }
    void put_Option(CameraOptionCode option, OptionValue value) override
    {
        if (option <= AutoExposure) values[int(option)] = value;
    }
    std::atomic<int> values[3]{};
};

// A camera that offers the horizontal flip and nothing else. Whatever is written counts as the
// flip, so a test must not put another option.
class FlippingCamera : public PluggedCamera {
public:
    std::optional<OptionRange> range_Option(CameraOptionCode option) const override
    {
        return option == FlipHorizontal ? std::optional(OptionRange{0, 1, 0}) : std::nullopt;
    }
    OptionValue get_Option(CameraOptionCode option) const override { return option == FlipHorizontal && m_flipped; }
    void put_Option(CameraOptionCode, OptionValue value) override { m_flipped = value != 0; }

private:
    std::atomic<bool> m_flipped = false;
};

// Holds the shell, the live camera and the dialog for one test. The dialog belongs to the fixture
// once it is open, and a test that deletes it early has to reset the pointer.
struct Composite : testing::Test, LiveFixture {
    CommandTable table{false};
    CDialogColorComposite* dialog = nullptr;

    Composite() { RegisterCompositeCommands(table, *live); }
    ~Composite() override
    {
        // The dialog goes first because it holds open pictures, and a window whose picture is held
        // refuses to close.
        delete dialog;
        shell.DeleteWindows();
    }

    // Runs the command on the active window, so one must be open. The result is false when the
    // command can't run, as with a second composite while the dialog is open.
    bool RunCommand(CommandId id)
    {
        return ::Run(*table.Find(id), {shell, shell.ActiveWindow(), shell.ActiveWindow()->View()});
    }
    void OpenDialog()
    {
        ASSERT_TRUE(RunCommand(kComposite));
        // Takes a dialog below the main window, so an earlier one has to be deleted before another
        // is opened.
        dialog = dynamic_cast<CDialogColorComposite*>(shell.Window()->findChild<QDialog*>());
        ASSERT_TRUE(dialog);
    }
    void Press(const char* button, const char* color)
    {
        const auto chooser = ChooseColor(color);
        PressButton(*dialog, button);
    }
    bool Choose(const char* button, const QString& text) // false: it is disabled
    {
        QMenu* menu = dialog->findChild<QPushButton*>(QLatin1String(button))->menu();
        // Stands in for opening the menu, so that whatever is connected to this signal has run
        // before the entries are searched.
        emit menu->aboutToShow();
        for (QAction* action : menu->findChildren<QAction*>()) {
            if (action->text() != text || !action->isEnabled()) continue;
            action->trigger();
            return true;
        }
        return false;
    }
    void SavePreset()
    {
        // The name is asked for while the menu entry is still being handled, so the answer has to
        // wait here beforehand.
        const WithDialogs<CNameDlg> name([](CNameDlg& asking) {
            asking.findChild<QLineEdit*>()->setText(u"mine"_s);
            asking.accept();
        });
        EXPECT_TRUE(Choose("preset", glossan_string("ids_presetsave")));
    }
    CListCtrlCy& List() { return *dialog->findChild<CListCtrlCy*>(); }
    CScopeView& Newest() { return *shell.Windows().last()->View(); }
    bool Shows(QRgb color)
    {
        // Newest is asked again in each round, because the window of the composite may open only
        // while this waits.
        return WaitUntil([&] { return Newest().Still() && ColorIn(Newest()) == color; });
    }
};

} // namespace

TEST_F(Composite, ComposesOpenImagesAndHoldsOnlyThoseItTook)
{
    // The binning and the scale are there to be found again in the composite, which takes both
    // from its first channel.
    CScopeView* first = shell.OpenImageWindow(
        {.image = Flat(8, 100), .info = {.capture = {.binning = 2}}, .scale = 5e6, .unsaved = false});
    CScopeView* deep = shell.OpenImageWindow({.image = Flat(48, 1)});
    CScopeView* small = shell.OpenImageWindow({.image = Flat(8, 1, 32)});
    // The picture opened last is in front and sets size and kind: the 8-bit one of the same size
    // fits it, the 48-bit and the narrower one do not and stay free.
    shell.OpenImageWindow({.image = Flat(24, 40)});
    OpenDialog();
    EXPECT_FALSE(first->CanEditImage());
    EXPECT_TRUE(deep->CanEditImage() && small->CanEditImage());
    EXPECT_FALSE(RunCommand(kComposite));
    {
        const auto message = Answer(QMessageBox::Ok);
        EXPECT_FALSE(shell.CloseWindow(shell.Windows().first()));
    }

    // The first button press creates the composite window, the fifth one, and the second changes
    // it. The grey 100 lands in green and the 40 of the colour picture in blue.
    Press("add", "Green");
    Press("add", "Blue");
    EXPECT_TRUE(List().topLevelItem(1)->isSelected());
    CScopeView& result = Newest();
    EXPECT_EQ(shell.Windows().size(), 5);
    EXPECT_EQ(ColorIn(result), qRgb(0, 100, 40));
    EXPECT_EQ(result.Source().Scale(), 5e6);
    EXPECT_EQ(result.Still()->Info().capture.sensorRatio, 2) << "calibrations that are chosen later would be wrong";
    SavePreset();

    EXPECT_TRUE(Choose("item", u"E&xport"_s));
    EXPECT_EQ(shell.Windows().size(), 6);
    EXPECT_EQ(shell.ActiveWindow()->View(), &result) << "the sliders change it";

    List().topLevelItem(0)->setCheckState(0, Qt::Unchecked);
    EXPECT_EQ(result.Still()->Info().capture.sensorRatio, 1) << "now the second gives the scale";
    // The sliders work on the selected channel, so the second has to be selected before its gamma
    // is raised, which lifts 40 to 211.
    List().SelectRow(1);
    dialog->findChild<QSlider*>(u"Gamma"_s)->setValue(100);
    EXPECT_EQ(ColorIn(result), qRgb(0, 0, 211));
    EXPECT_TRUE(Choose("item", u"&Delete"_s));
    EXPECT_EQ(ColorIn(result), qRgb(0, 0, 0));
    // The preset was saved before the changes and brings both tints back, so (0, 100, 40) is the
    // last composite when the dialog closes.
    EXPECT_TRUE(Choose("preset", u"mine"_s));

    dialog->reject();
    EXPECT_TRUE(first->CanEditImage() && result.Still()->IsModified());
    const auto red = ChooseColor("Red");
    EXPECT_TRUE(RunCommand(kDyeing));
    EXPECT_EQ(ColorIn(result), qRgb(0, 1, 0));
    result.Still()->History().Undo();
    EXPECT_EQ(ColorIn(result), qRgb(0, 100, 40)); // the last composite, not the first
}

TEST_F(Composite, SourcesCanBeUndoneOnlyOnceTheyAreRemoved)
{
    CScopeView* views[] = {shell.OpenImageWindow({.image = Flat(8, 100)}),
                           shell.OpenImageWindow({.image = Flat(8, 1)})};
    for (CScopeView* view : views)
        view->Still()->Edit({}, [](PackedDib& image) { return bool(image = Flat(8, 50)); });
    OpenDialog();
    Press("add", "Green");
    for (CScopeView* view : views) {
        ImageHistory& history = view->Still()->History();
        EXPECT_FALSE(history.CanUndo());
        // A jump within the history must be refused just like the undo, or the source would change
        // below the composite.
        history.GoTo(0); // as the list of steps does
        EXPECT_EQ(history.Current(), 1);
    }

    const WithDialogs<CCompositeAvaDlg> removeFirst([](CCompositeAvaDlg& sources) {
        sources.findChild<CListCtrlCy*>()->SelectRow(0);
        PressButton(sources, "remove");
        sources.accept();
    });
    PressButton(*dialog, "order");
    // Which picture stands in the first row is left open, so the test finds out which one is still
    // held and expects the other to be free.
    const bool isFirstLocked = !views[0]->CanEditImage();
    EXPECT_NE(isFirstLocked, !views[1]->CanEditImage());
    CScopeView& removed = *views[isFirstLocked ? 1 : 0];
    EXPECT_TRUE(removed.Still()->History().CanUndo());
    removed.Still()->History().Undo();
    EXPECT_EQ(removed.Still()->History().Current(), 0);
}

TEST_F(Composite, EverySelectedFileMustFit)
{
    ListWindow browser(WindowKind::Browser);
    // The command is judged by size and bit count alone. Grey with 8 bits may join 24-bit colour,
    // while another height or 32 bits may not.
    const ChosenImage first{.size = {8, 8}, .bitCount = 24};
    for (const auto& [second, fits] : {std::pair(ChosenImage{.size = {8, 8}, .bitCount = 8}, true),
                                       {ChosenImage{.size = {8, 9}, .bitCount = 24}, false},
                                       {ChosenImage{.size = {8, 8}, .bitCount = 32}, false}}) {
        browser.selected = {first, second};
        EXPECT_EQ(IsEnabled(*table.Find(kComposite), {shell, &browser}), fits);
    }
    for (const Target& target : {Target{shell, &browser}, {shell}}) // the menu asks without a window, too
        EXPECT_EQ(table.Find(kComposite)->hint(target), glossan_string("ids_compnosource"));
}

TEST_F(Composite, DeepFilesMeetAtTheDepthOfTheDeepest)
{
    for (const auto& [bitCount, byte] : {std::pair(30, 1), {36, 8}}) {
        NewImage image{.image = Flat(bitCount, uint8_t(byte))};
        // Both pictures store their samples in 16 bits, so these are added as they are: 0x0101 +
        // 0x0808 = 0x0909. The result has the greater depth, 36 bits.
        image.info.storedBits = 16;
        shell.OpenImageWindow(image);
    }
    OpenDialog();
    Press("add", "Green");
    Press("add", "Green");
    EXPECT_EQ(Newest().Still()->Image().BitCount(), 36);
    EXPECT_EQ(PixelAt(Newest().Still()->Image(), 0, 0).green, 0x909);
}

TEST_F(Composite, DeepGreyImagesAreChannelsAndTheOneInFrontDecides)
{
    CScopeView* other = shell.OpenImageWindow({.image = Flat(8, 100)});
    // The last of these is in front, so 16-bit grey decides and the 8-bit picture stays free. The
    // bytes become the samples 0x8181 and 0x0303.
    for (const uint8_t byte : {0x81, 0x03})
        shell.OpenImageWindow({.image = Flat(16, byte)});
    OpenDialog();
    EXPECT_TRUE(other->CanEditImage());
    Press("add", "Green");
    Press("add", "Blue");
    const PixelValue pixel = PixelAt(Newest().Still()->Image(), 0, 0);
    EXPECT_EQ(std::tuple(pixel.red, pixel.green, pixel.blue), std::tuple(0, 0x8181, 0x0303));
}

TEST_F(Composite, ADyedPictureJoinsInItsColour)
{
    for (const int bitCount : {8, 16}) {
        shell.OpenImageWindow({.image = Flat(bitCount, 100)});
        {
            // Ends with this block, as it would otherwise answer the colour dialog of the add
            // button too.
            const auto blue = ChooseColor("Blue");
            ASSERT_TRUE(RunCommand(kDyeing));
        }
        OpenDialog();
        // White leaves the colour alone, so the blue of the dye has to come through and red stays
        // 0.
        Press("add", "White");
        const PixelValue pixel = PixelAt(Newest().Still()->Image(), 0, 0);
        EXPECT_EQ(std::tuple(pixel.red, pixel.blue), std::tuple(0, bitCount == 8 ? 100 : 25700));
        dialog->reject();
        // A rejected dialog still exists, and OpenDialog could find it instead of the next one.
        delete dialog;
        dialog = nullptr;
    }
}

TEST_F(Composite, CapturesLiveChannelsAndAPresetDrivesTheExposure)
{
    // Has to stand before Open, which then finds this camera in place of the plain one.
    cameras[u"a"_s] = std::make_shared<ExposingCamera>();
    shell.CreateChildFrame(new CVideoFrame(shell, *live));
    CScopeView& video = Newest();
    PluggedCamera& camera = Open();
    camera.SendFrame(1);
    ASSERT_TRUE(WaitUntil([&] { return video.HasImage(); }));
    OpenDialog();
    // A reference into the dialog's composition, so it shows later changes but must not be used
    // once the dialog is deleted.
    const auto& channels = dialog->GetComposition().channels;

    Press("dye", "Green");
    PressButton(*dialog, "add"); // no frame yet
    EXPECT_EQ(shell.failures, QStringList{u"ids_compnoframe"_s});
    // These values are recorded with the channel when it is captured. The tooltip shows the time
    // of 2500 as 2.5ms.
    live->Put(ExposureTime, 2500);
    live->Put(Gain, 200);
    camera.SendFrame(90);
    EXPECT_TRUE(Shows(qRgb(0, 90, 0)));
    EXPECT_TRUE(WaitUntil([&] { return ColorIn(video) == qRgb(0, 90, 0); }));
    // The key in the video window captures the waiting channel just as the add button does.
    QTest::keyClick(&video, Qt::Key_F8);
    EXPECT_EQ(List().topLevelItem(0)->toolTip(0),
              u"Color: 0, 255, 0; Exposure time: 2.5ms; Gain: 200"_s.replace(u'.', QLocale().decimalPoint()));

    Press("dye", "Blue");
    // The second channel is recorded with automatic exposure, unlike the first, so the preset
    // holds both kinds.
    live->Put(AutoExposure, 1);
    camera.SendFrame(30);
    EXPECT_TRUE(Shows(qRgb(0, 90, 30)));
    PressButton(*dialog, "add");
    camera.SendFrame(7);
    // No channel waits any more, so the video is shown without a tint.
    EXPECT_TRUE(WaitUntil([&] { return ColorIn(video) == qRgb(7, 7, 7); }));
    SavePreset();

    // Moves the camera away from the preset, so that the next check can tell whether the first
    // channel's exposure is really put back.
    live->Put(ExposureTime, 9);
    CScopeView& before = Newest();
    EXPECT_TRUE(Choose("preset", u"mine"_s));
    EXPECT_EQ(std::tuple(live->Get(AutoExposure), live->Get(ExposureTime)), std::tuple(0, 2500));
    // The preset starts a new composite with empty channels, and the live 7 fills the first. The
    // finished one keeps its picture in its own window.
    EXPECT_TRUE(Shows(qRgb(0, 7, 0)));
    EXPECT_EQ(ColorIn(before), qRgb(0, 90, 30));
    live->Put(AutoExposure, 1);
    PressButton(*dialog, "add");
    // With automatic exposure the time and gain are not recorded, since they would be chance
    // values.
    EXPECT_EQ(channels[0].record, ExposureRecord{.autoExposure = true});

    // Closing the camera also closes the dialog and releases the composite for editing.
    live->Close();
    EXPECT_FALSE(dialog->IsOpen());
    EXPECT_TRUE(Newest().CanEditImage());
}

TEST_F(Composite, ChannelsOfATurnedCameraDoNotJoinTheOthers)
{
    const auto flipping = std::make_shared<FlippingCamera>();
    cameras[u"a"_s] = flipping;
    shell.CreateChildFrame(new CVideoFrame(shell, *live));
    CScopeView& video = Newest();
    Open().SendFrame(1);
    ASSERT_TRUE(WaitUntil([&] { return video.HasImage(); }));
    OpenDialog();
    const auto& channels = dialog->GetComposition().channels;
    // Sends a frame after the change, so that the dialog gets one taken in the new position.
    const auto flip = [&](bool on) {
        live->Put(FlipHorizontal, on);
        flipping->SendFrame(90);
    };
    flip(true); // nothing is captured yet
    Press("dye", "Green");
    EXPECT_TRUE(Shows(qRgb(0, 90, 0)));
    PressButton(*dialog, "add");
    ASSERT_TRUE(channels[0].image);

    Press("dye", "Blue");
    flip(false);
    // The first channel was taken flipped, so an unflipped frame would not lie on top of it. It is
    // refused and the channel keeps waiting, until the flip returns.
    PressButton(*dialog, "add");
    EXPECT_EQ(shell.failures, QStringList{u"ids_compmoved"_s});
    EXPECT_FALSE(channels[1].image);
    flip(true);
    EXPECT_TRUE(Shows(qRgb(0, 90, 90)));
    PressButton(*dialog, "add");
    EXPECT_TRUE(channels[1].image);
}

TEST_F(Composite, TheLiveFrameAloneHasItsScale)
{
    shell.CreateChildFrame(new CVideoFrame(shell, *live));
    CScopeView& video = Newest();
    PluggedCamera& camera = Open();
    // Nothing is captured in this test, so the scale of 2e6 can reach the composite only through
    // the live frame.
    live->UpdateLiveCalibration({2e6, u"20X"_s});
    camera.SendFrame(90);
    ASSERT_TRUE(WaitUntil([&] { return video.HasImage(); }));
    OpenDialog();
    Press("dye", "Green");
    camera.SendFrame(90);
    EXPECT_TRUE(Shows(qRgb(0, 90, 0)));
    EXPECT_EQ(Newest().Source().Scale(), 2e6);
}

TEST_F(Composite, ASnapOfADyedVideoShowsTheDyeAndIsAChannel)
{
    auto mono = std::make_shared<PluggedCamera>();
    // Set before the camera is opened, so that it is a monochrome one from the start.
    mono->model.monochrome = true;
    cameras[u"a"_s] = mono;
    shell.CreateChildFrame(new CVideoFrame(shell, *live));
    CScopeView& video = Newest();
    Open().SendFrame(90);
    ASSERT_TRUE(WaitUntil([&] { return video.HasImage(); }));
    // The first round checks the plain video and then dyes it, the second checks the dyed one. The
    // snap has to match the screen and still count as a source for composites, although its pixels
    // are green.
    for (const QRgb expected : {qRgb(90, 90, 90), qRgb(0, 90, 0)}) {
        SCOPED_TRACE(expected);
        EXPECT_TRUE(WaitUntil([&] { return ColorIn(video) == expected; }));
        TakePicture(shell, video, [&](const ImageToSave& picture) {
            const PixelValue pixel = PixelAt(picture.image, 1, 1);
            EXPECT_EQ(qRgb(pixel.red, pixel.green, pixel.blue), expected);
            EXPECT_TRUE(IsCompositeSourceImage(picture.image));
            return true;
        });
        const auto green = ChooseColor("Green");
        EXPECT_TRUE(RunCommand(kDyeing));
        // Sends another frame, so that the next round has one that arrived after the dye.
        mono->SendFrame(90);
    }
}

TEST_F(Composite, CapturesThePausedFrameOfAVideoWithoutItsTint)
{
    auto source = std::make_unique<PlaybackSource>(shell.GetServices());
    source->Show({Flat(24, 80)});
    auto* video = new CScopeView(ViewKind::Playback, std::move(source));
    shell.CreateChildFrame(new CScopeFrame(WindowKind::Playback, shell, video));
    {
        const auto blue = ChooseColor("Blue");
        EXPECT_TRUE(RunCommand(kDyeing));
    }
    EXPECT_EQ(ColorIn(*video), qRgb(0, 0, 80));
    // Written before the dialog opens. With this setting an unticked channel that has no picture
    // is passed over instead of being waited for.
    shell.GetServices().profile.WriteProfileInt(u"ColorComposite"_s, u"skip"_s, 1);
    OpenDialog();
    Press("dye", "Green");
    // The dyed video has no green at all, so 80 proves that the frame was taken without its tint.
    EXPECT_TRUE(Shows(qRgb(0, 80, 0)));

    List().topLevelItem(0)->setCheckState(0, Qt::Unchecked); // passed over
    EXPECT_EQ(ColorIn(*video), qRgb(80, 80, 80));
    Press("dye", "Yellow");
    // The star marks the channel that gets the next picture, now the second.
    EXPECT_EQ(List().topLevelItem(1)->text(2), u"*"_s);
    PressButton(*dialog, "add");
    EXPECT_TRUE(Shows(qRgb(80, 80, 0)));
    EXPECT_FALSE(dialog->GetComposition().channels[0].image);
}

TEST_F(Composite, DyesAreChosenByNameAndEditedInTheUsersTable)
{
    const DyeFiles files{shell.Folder() + u"/user.dye"_s, shell.Folder() + u"/shipped.dye"_s};
    ReplaceFile(files.shipped, "head\n520 490 0 255 0 b\n510 480 0 255 0 a\n900 850 9 9 9 infrared\n");
    // Names are compared without regard to case. The infrared dye can't be chosen, so its colour
    // decides, and of the two green dyes the one first in the alphabet is taken.
    for (const auto& [given, expected] : {std::pair(u"B"_s, u"b"_s), {u"infrared"_s, u"a"_s}})
        EXPECT_EQ(CDialogSelectColor(nullptr, files, {0xff00ff00, given}).Choice().name, expected);

    CDialogDyeList editor(nullptr, files);
    auto* names = editor.findChild<QComboBox*>();
    // An unsaved change makes the editor ask before it moves to another dye. Cancel stays at a,
    // Save writes the blue of hue 240 and goes on to b.
    editor.findChild<QSlider*>()->setValue(240);
    {
        const auto cancel = Answer(QMessageBox::Cancel);
        names->setCurrentIndex(1);
        EXPECT_EQ(names->currentText(), u"a"_s);
    }
    {
        const auto save = Answer(QMessageBox::Save);
        names->setCurrentIndex(1);
    }
    const auto yes = Answer(QMessageBox::Yes);
    // Deletes b, the dye reached after saving. The user file is complete afterwards, with the
    // infrared line unchanged, and the shipped file still has both dyes for the reload.
    PressButton(editor, "delete");
    EXPECT_EQ(ReadWholeFile(files.user),
              "head\r\n510\t480\t0\t0\t255\ta\r\n900 850 9 9 9 infrared\r\n-1\t-1\t-1\t-1\t-1");
    PressButton(editor, "reloadAll");
    EXPECT_EQ(ReadDyeTable(files).dyes.size(), 2u);
}

TEST_F(Composite, AWavelengthOutOfRangeIsRefusedAndTheOneFromBeforeComesBack)
{
    const DyeFiles files{shell.Folder() + u"/user.dye"_s, {}};
    ReplaceFile(files.user, "head\n520 490 0 255 0 a\n");
    CDialogDyeList editor(nullptr, files);
    editor.show();
    // The field must really get and lose the focus, which takes an active window.
    ASSERT_TRUE(QTest::qWaitForWindowActive(&editor, 40'000));
    auto* emission = editor.findChild<CNumEdit*>(u"emission"_s);
    for (const bool isLeft : {true, false}) {
        emission->setFocus();
        emission->selectAll();
        QTest::keyClicks(emission, u"5000"_s);
        isLeft ? QTest::keyClick(emission, Qt::Key_Tab) : PressButton(editor, "close"); // which leaves the keys there
        EXPECT_TRUE(WaitUntil([&] { return emission->text() == u"520"_s; }));
        // Empties the list of failures as well, so that the second round proves its own message.
        EXPECT_EQ(std::exchange(shell.failures, {}), QStringList{u"ids_intminmax"_s});
    }
    // Answers the question that closing may ask, so that the editor can't be held open by it.
    const auto no = Answer(QMessageBox::No);
    PressButton(editor, "close");
    EXPECT_FALSE(editor.isVisible());
}

TEST(HueSlider, LiesBelowItsColourInWindowsThatAreTurnedRound)
{
    const auto shown = [](Qt::LayoutDirection direction) {
        QWidget dialog;
        dialog.setLayoutDirection(direction);
        // A quarter of the way lies off the centre, so a handle or a gradient that was mirrored
        // would show in the picture.
        AddHueSlider(*new QVBoxLayout(&dialog))->setValue(CGradient::kHues / 4);
        return dialog.grab().toImage();
    };
    EXPECT_EQ(shown(Qt::RightToLeft), shown(Qt::LeftToRight)) << "the hues lie the same way";
}
