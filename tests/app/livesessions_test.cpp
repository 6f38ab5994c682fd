#include "app/mainwindow.h"

#include "app/commandbars.h"
#include "capture/commandids.h"
#include "capture/live/livesource.h"
#include "capture/live/videoframe.h"
#include "count/resultpane.h"
#include "files/browser/thumbnailview.h"
#include "measure/document/blob.h"
#include "measure/units/calibration.h"
#include "modal.h"
#include "multi/edf/edfpropertysheet.h"
#include "multi/session/edfframe.h"
#include "multi/session/stitchframe.h"
#include "platform/quandril/quandril.h"
#include "platform/sarnix/corrections.h"
#include "view/save/save.h"
#include "view/save/savedlg.h"
#include "view/stillimage.h"
#include "waituntil.h"

#include <QLabel>
#include <QMessageBox>
#include <QTest>

using namespace Qt::StringLiterals;

namespace {

constexpr CommandId kEdf{CommandOwner::App, 31078}, kStitch{CommandOwner::App, 30244};

class LiveSessions : public testing::Test {
protected:
    void OpenCamera(const QString& id)
    {
        frame.resize(1000, 700);
        frame.show();
        window.program->GetCalibration().Add({u"40X"_s, 2e6, u"µm"_s});
        camera.Open({id, id});
        ASSERT_TRUE(WaitUntil([&] { return camera.IsOpen(); }));
        camera.OnSetLiveResolution(1);
        camera.Put(CameraOptionCode::DigitalBin, 2);
        const auto isSmall = [&] { return CurrentVideoFrame(frame)->View()->Source().Size() == QSize(480, 270); };
        ASSERT_TRUE(WaitUntil(isSmall));
    }
    void TearDown() override { EXPECT_EQ(window.failures, QStringList()); }

    bool RunCommand(CommandId id)
    {
        return ::Run(*window.Commands().Find(id), {frame, frame.ActiveWindow(), frame.ActiveWindow()->View()});
    }
    CScopeView& Front() { return *frame.ActiveWindow()->View(); }
    void StartEdf()
    {
        ASSERT_TRUE(RunCommand(kEdf));
        ASSERT_TRUE(WaitUntil([&] { return !Front().Source().Copy().IsNull(); }));
    }

    QTemporaryDir home;
    MainWindow window{home.path()};
    CMainFrame& frame = *window.frame;
    LiveCamera& camera = window.program->Camera();
};

} // namespace

TEST_F(LiveSessions, StitchingEndsAsACalibratedImageAndHoldsAutoExposureMeanwhile)
{
    OpenCamera(u"simulated-stage"_s);
    camera.Put(CameraOptionCode::AutoExposure, 1);
    const double scale = Front().Source().Scale();
    LiveSource& live = CurrentVideoFrame(frame)->Live();
    live.Freeze(true);
    frame.ShowPane(CCountResultPane::kId);
    ASSERT_TRUE(RunCommand(kStitch));
    EXPECT_FALSE(frame.findChild<CCountResultPane*>()->isVisible()) << "an empty list would take the panorama's room";
    EXPECT_FALSE(live.IsFrozen()) << "the window would show an old picture at the place of the new one";
    auto* stitch = qobject_cast<CStitchFrame*>(frame.ActiveWindow());
    ASSERT_TRUE(stitch);
    EXPECT_EQ(camera.Get(CameraOptionCode::AutoExposure), 0);
    EXPECT_FALSE(RunCommand(kEdf));
    ASSERT_TRUE(WaitUntil([&] { return stitch->Status().version > 0; }));
    stitch->grab();

    ASSERT_TRUE(RunCommand(kStitch));
    ASSERT_TRUE(Front().CanEditImage());
    EXPECT_GE(Front().Source().Size().width(), 480);
    EXPECT_EQ(Front().Source().Scale(), scale);
    EXPECT_EQ(Front().CalibrationName(), u"40X"_s);
    EXPECT_EQ(Front().Still()->Info().capture.sensorRatio * scale, 2e6) << "for calibrations that are chosen later";
    EXPECT_EQ(Front().Still()->Title(), glossan_string("ids_stitch") + u'1');
    EXPECT_EQ(frame.Windows().size(), 2);
    EXPECT_EQ(camera.State(), 0u);
    EXPECT_EQ(camera.Get(CameraOptionCode::AutoExposure), 1);
}

TEST_F(LiveSessions, TheResultOutlivesItsCameraAndAChangeOfResolution)
{
    OpenCamera(u"simulated-focus"_s);
    for (const auto& disturb : std::initializer_list<std::function<void()>>{
             [&] { camera.Put(CameraOptionCode::DigitalBin, 3); }, [&] { camera.Close(); }}) {
        frame.Activate(CurrentVideoFrame(frame));
        StartEdf();
        const QSize size = Front().Source().Size();
        disturb();
        ASSERT_TRUE(WaitUntil([&] { return Front().CanEditImage(); }));
        EXPECT_EQ(Front().Source().Size(), size);
        EXPECT_TRUE(frame.ActiveWindow()->NeedsSaving());
    }
    ProcessPostedEvents();
    EXPECT_EQ(std::exchange(window.failures, {}), QStringList(u"ids_sessionended"_s)) << "closing needs no message";
}

TEST_F(LiveSessions, TheResultIsRescuedThoughADialogIsOpen)
{
    OpenCamera(u"simulated-focus"_s);
    StartEdf();
    QDialog dialog(&frame);
    dialog.setModal(true);
    dialog.show();
    camera.Close();
    RescueImages(frame);
    ASSERT_TRUE(Front().CanEditImage());
    EXPECT_FALSE(frame.ActiveWindow()->NeedsSaving());
    EXPECT_TRUE(QFile::exists(Front().Still()->Path()));
}

TEST_F(LiveSessions, AResultThatTheUserLeavesAtALogoutIsNotRescued)
{
    OpenCamera(u"simulated-focus"_s);
    StartEdf();
    const WithDialogs<QMessageBox> user([](QMessageBox& box) { box.button(QMessageBox::Discard)->click(); });
    ASSERT_TRUE(frame.MayEndSession());
    EXPECT_EQ(frame.Windows().size(), 2) << "another program may call the logout off";
    window.program->Terminate(true);
    EXPECT_EQ(frame.Windows().size(), 0);
}

TEST_F(LiveSessions, APictureThatIsBeingNamedIsRescued)
{
    OpenCamera(u"simulated-focus"_s);
    const WithDialogs<QFileDialog> user([&](QFileDialog& dialog) {
        RescueImages(frame);
        dialog.reject();
    });
    SaveAs(frame, Front());
    ASSERT_TRUE(WaitUntil([&] { return Front().CanEditImage(); }));
    EXPECT_TRUE(QFile::exists(Front().Still()->Path()));
}

TEST_F(LiveSessions, AClosedCameraKeepsItsAutoExposure)
{
    OpenCamera(u"simulated-focus"_s);
    camera.Put(CameraOptionCode::AutoExposure, 1);
    StartEdf();
    EXPECT_EQ(camera.Get(CameraOptionCode::AutoExposure), 0);
    const CameraDevice device = camera.Device();
    camera.Close();
    camera.Open(device);
    ASSERT_TRUE(WaitUntil([&] { return camera.IsOpen(); }));
    EXPECT_EQ(camera.Get(CameraOptionCode::AutoExposure), 1);
}

TEST_F(LiveSessions, AListFusesWhatIsChosenThereAndElseStopsTheSession)
{
    constexpr CommandId kStrip{CommandOwner::MainFrame, 31476};
    OpenCamera(u"simulated-focus"_s);
    StartEdf();
    for (const char* title : {"a", "b", "c"})
        frame.OpenImageWindow({.image = PackedDib(40, 30, 24), .title = QLatin1String(title), .unsaved = false});
    ASSERT_TRUE(RunCommand(kStrip));
    CellView& strip = static_cast<CThumbnailFrame*>(frame.ActiveWindow())->Cells();
    const auto click = [&](const QString& title, Qt::KeyboardModifiers keys) {
        const QModelIndexList found = strip.model()->match(strip.model()->index(0, 0), Qt::DisplayRole, title);
        QTest::mouseClick(strip.viewport(), Qt::LeftButton, keys, strip.visualRect(found.value(0)).center());
        ProcessPostedEvents();
    };
    QAction* command = frame.findChild<CommandBars*>()->ActionOf(kEdf);
    const auto isRunning = [&] { return (camera.State() & LiveDepthOfField) != 0; };

    click(u"b"_s, {});
    click(u"a"_s, Qt::ControlModifier);
    EXPECT_EQ(command->text(), glossan_string("ids_menuedf"));
    int asked = 0;
    const WithDialogs<CEdfPropertySheet> sheet([&](CEdfPropertySheet& dialog) { ++asked, dialog.reject(); });
    command->trigger();
    EXPECT_EQ(asked, 1);
    EXPECT_TRUE(isRunning());

    click(u"b"_s, {}); // as somebody has who only looks for a window
    EXPECT_EQ(command->text(), glossan_string("ids_menustopedf"));
    command->trigger();
    EXPECT_FALSE(isRunning());
}

TEST_F(LiveSessions, ACopyHasTheCalibration)
{
    constexpr CommandId kCopy{CommandOwner::View, 57634}, kPaste{CommandOwner::View, 57637};
    OpenCamera(u"simulated-focus"_s);
    StartEdf();
    const double scale = Front().Source().Scale();
    ASSERT_TRUE(RunCommand(kCopy));
    ASSERT_TRUE(RunCommand(kPaste));
    ASSERT_TRUE(Front().CanEditImage());
    EXPECT_EQ(Front().Source().Scale(), scale);
    EXPECT_EQ(Front().CalibrationName(), u"40X"_s);
}

TEST_F(LiveSessions, ClosingAsksFirstAndCancelGoesOn)
{
    OpenCamera(u"simulated-focus"_s);
    StartEdf();
    auto answer = QMessageBox::Cancel;
    int questions = 0;
    const WithDialogs<QMessageBox> question([&](QMessageBox& box) { ++questions, box.button(answer)->click(); });
    EXPECT_FALSE(frame.close());
    const PackedDib before = Front().Source().Copy();
    EXPECT_TRUE(WaitUntil([&] { return !Front().Source().Copy().SharesWith(before); }));

    answer = QMessageBox::Discard;
    EXPECT_TRUE(frame.close());
    EXPECT_EQ(questions, 2) << "the result would be asked about once more when its camera has closed";
    ProcessPostedEvents();
    EXPECT_TRUE(frame.Windows().isEmpty());
}

TEST_F(LiveSessions, WhatIsSavedOnClosingHasItsCalibration)
{
    OpenCamera(u"simulated-focus"_s);
    Calibration& calibration = window.program->GetCalibration();
    const int chosen = calibration.CurrentChoice();
    calibration.Choose(-1);
    StartEdf();
    EXPECT_EQ(Front().Source().Scale(), 0);
    calibration.Choose(chosen); // just in time
    const double scale = Front().Source().Scale();
    EXPECT_EQ(Front().CalibrationName(), u"40X"_s);
    calibration.Choose(-1);
    const QString path = home.filePath(u"fused.tif"_s);
    const WithDialogs<QMessageBox> question([](QMessageBox& box) { box.button(QMessageBox::Save)->click(); });
    const WithDialogs<CSaveDlg> options([](CSaveDlg& dialog) { dialog.accept(); });
    const auto name = ChooseFile(path);
    ASSERT_TRUE(frame.CloseWindow(frame.ActiveWindow()));
    EXPECT_GT(scale, 0);
    EXPECT_EQ(ReadScaleBlob(Quandril_Open(path).info.measurementBlob), scale);
}

TEST_F(LiveSessions, TheInsetMovesToTheCornerWhereItIsDroppedUnlessAKeyCancels)
{
    OpenCamera(u"simulated-focus"_s);
    StartEdf();
    QWidget* viewport = Front().viewport();
    const QRect corners = viewport->rect().adjusted(5, 5, -5, -5);
    const auto drag = [&](QPoint from, QPoint to, bool cancel = false) {
        QTest::mousePress(viewport, Qt::LeftButton, {}, from);
        QTest::mouseMove(viewport, to);
        if (cancel) QTest::keyClick(&Front(), Qt::Key_A);
        QTest::mouseRelease(viewport, Qt::LeftButton, {}, to);
        return window.GetServices().profile.GetProfileInt(u"EDF"_s, u"Pos"_s, 1);
    };
    EXPECT_EQ(drag(corners.bottomLeft(), corners.center()), 1);
    EXPECT_EQ(drag(corners.bottomLeft(), corners.topRight(), true), 1);
    EXPECT_EQ(drag(corners.bottomLeft(), corners.topRight()), 4);

    ASSERT_TRUE(RunCommand(CaptureCommands::kFreeze));
    EXPECT_TRUE(static_cast<CEdfFrame*>(frame.ActiveWindow())->IsFrozen());
}

TEST_F(LiveSessions, LiveEdfSaysWhyItsPictureDoesNotGrow)
{
    OpenCamera(u"simulated-focus"_s);
    camera.Query<ICorrections>()->Capture(Correction::FlatField, 1);
    const auto hasFlatField = [&] { return camera.Query<ICorrections>()->State(Correction::FlatField).hasData; };
    ASSERT_TRUE(WaitUntil(hasFlatField));
    StartEdf();
    const auto prompts = [&](const char* key) {
        return WaitUntil([&] {
            return std::ranges::any_of(frame.findChildren<QLabel*>(), [&](const QLabel* label) {
                return label->isVisible() && label->text() == glossan_string(key);
            });
        });
    };
    EXPECT_TRUE(prompts("ids_edfprompt"));
    int results = 0; // until two frames have matched, it follows the light
    const auto count = QObject::connect(&Front().Source(), &ImageSource::Changed, [&] { ++results; });
    EXPECT_TRUE(WaitUntil([&] { return results >= 4; }));
    QObject::disconnect(count);
    const OptionValue exposure = camera.Get(CameraOptionCode::ExposureTime);
    camera.Put(CameraOptionCode::ExposureTime, 10 * exposure); // nothing but white
    EXPECT_TRUE(prompts("ids_edflost"));
    camera.Put(CameraOptionCode::ExposureTime, exposure);
    EXPECT_TRUE(prompts("ids_edfprompt"));

    const CEdfFrame& edf = static_cast<CEdfFrame&>(*frame.ActiveWindow());
    for (const auto& changeColors : std::initializer_list<std::function<void()>>{
             [&] { camera.Put(CameraOptionCode::Hue, 30); },
             [&] {
                 camera.Query<ILevels>()->put_Levels({.low = {60, 60, 60, 60}});
             },
             [&] {
                 const auto buttons = frame.findChildren<QAbstractButton*>();
                 const auto isFlatFields = [](const QAbstractButton* each) {
                     return each->text() == u"Enable"_s && each->isEnabled();
                 };
                 const auto enable = std::ranges::find_if(buttons, isFlatFields);
                 ASSERT_NE(enable, buttons.end());
                 (*enable)->click();
             }}) {
        changeColors();
        EXPECT_TRUE(prompts("ids_edfcolors"));
        EXPECT_TRUE(edf.IsFrozen());
        ASSERT_TRUE(RunCommand(CaptureCommands::kFreeze));
        EXPECT_TRUE(prompts("ids_edfprompt"));
        EXPECT_FALSE(edf.IsFrozen());
    }
}

TEST(LiveSessionPage, OffersWhatTheEditionHas)
{
    for (const bool astronomy : {false, true}) {
        const QTemporaryDir home;
        MainWindow window(home.path(), astronomy);
        const auto& pages = window.Commands().Preferences();
        const std::string_view title = astronomy ? "ids_livestitching" : "ids_livesessions";
        const auto row = std::ranges::find(pages, title, &PreferenceRow::title);
        ASSERT_NE(row, pages.end());
        const std::unique_ptr<QWidget> page(row->create(*window.frame));
        EXPECT_TRUE(page->findChild<QWidget*>(u"Stitch/Precision"_s));
        EXPECT_EQ(page->findChild<QWidget*>(u"EDF/Pos"_s) != nullptr, !astronomy);
    }
}
