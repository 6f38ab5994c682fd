#include "capture/livefixture.h"
#include "capture/playbacksource.h"
#include "capture/register.h"
#include "measure/calibration/calibratedlg.h"
#include "measure/calibration/calibrationlayer.h"
#include "measure/calibration/graylayer.h"
#include "measure/calibration/magdlg.h"
#include "measure/calibration/magnificationbox.h"
#include "measure/calibration/nosedlg.h"
#include "measure/calibration/register.h"
#include "measure/calibration/unitcombo.h"
#include "measure/panes/measurelayer.h"
#include "modal.h"
#include "view/commands.h"
#include "view/frames/scopeframe.h"
#include "view/stillimage.h"
#include "waituntil.h"
#include "widgets/listctrlcy.h"
#include "widgets/numedit.h"

#include <QFileDialog>
#include <QLineEdit>
#include <QMessageBox>
#include <QPushButton>

using namespace Qt::StringLiterals;

namespace {

constexpr CommandId kCalibrate{CommandOwner::View, 31002};
constexpr CommandId kGrayCalibration{CommandOwner::View, 31399};
constexpr CommandId kNosepieces{CommandOwner::App, 31631};

QPushButton* ButtonOf(const QWidget& dialog, const QString& text)
{
    for (auto* button : dialog.findChildren<QPushButton*>())
        if (button->text().remove(u'&') == text) return button;
    return nullptr;
}

// The program with an image of 400 x 300 in front, shown at its true size.
class CalibrationPanes : public testing::Test {
protected:
    CalibrationPanes()
    {
        calibration.Load();
        RegisterCalibration(table, calibration, *fixture.live);
        AttachCalibration(shell, calibration, *fixture.live);
        shell.Window()->show();
        view = shell.OpenImageWindow({.image = PackedDib(400, 300, 8), .unsaved = false});
        QTest::qWait(10);
    }

    bool Start(CommandId id)
    {
        return ::Run(*table.Find(id), {shell, shell.ActiveWindow(), shell.ActiveWindow()->View()});
    }
    template <class Dialog> Dialog* Find() { return shell.Window()->findChild<Dialog*>(); }

    // Says what the line is, and presses OK.
    static void FillIn(CCalibrateDlg& dialog, const QString& name, const QString& length, const QString& unit)
    {
        for (auto* combo : dialog.findChildren<QComboBox*>())
            if (combo->isEditable() && combo->isEnabled()) combo->setEditText(name);
        auto* edit = dialog.findChild<CNumEdit*>();
        edit->selectAll();
        QTest::keyClick(edit, Qt::Key_Delete);
        QTest::keyClicks(edit, length);
        auto* units = dialog.findChild<CUnitCombo*>();
        units->setCurrentIndex(units->findText(u'(' + unit + u')', Qt::MatchContains));
        dialog.accept();
    }
    void DragEnd(QPointF from, QPointF to)
    {
        const auto client = [&](QPointF image) { return view->Map().ToClient(image).toPoint(); };
        QTest::mousePress(view->viewport(), Qt::LeftButton, {}, client(from));
        QMouseEvent move(QEvent::MouseMove, client(to), view->viewport()->mapToGlobal(client(to)), Qt::NoButton,
                         Qt::LeftButton, {});
        QApplication::sendEvent(view->viewport(), &move);
        QTest::mouseRelease(view->viewport(), Qt::LeftButton, {}, client(to));
    }

    void ShowLive()
    {
        AttachLiveWindow(shell, *fixture.live, runs);
        fixture.Open().SendFrame(100);
        ASSERT_TRUE(WaitUntil([&] {
            return shell.ActiveWindow()->Kind() == WindowKind::Live && shell.ActiveWindow()->View()->HasImage();
        }));
    }

    LiveFixture fixture;
    FakeShell& shell = fixture.shell;
    CaptureRuns runs{shell.GetServices(), shell.GetNaming(), *fixture.live};
    Calibration calibration{shell.GetServices()};
    CommandTable table{false};
    CScopeView* view = nullptr;
};

} // namespace

TEST_F(CalibrationPanes, ALineOfKnownLengthCalibrates)
{
    ASSERT_TRUE(Start(kCalibrate));
    auto* dialog = Find<CCalibrateDlg>();
    ASSERT_TRUE(dialog);
    shell.Window()->activateWindow(); // as the click does
    ASSERT_TRUE(QTest::qWaitForWindowActive(shell.Window()));
    DragEnd({360, 150}, {240, 150});
    ASSERT_TRUE(WaitUntil([dialog] { return QApplication::activeWindow() == dialog; }));
    QTest::keyClicks(QApplication::focusWidget(), u"7"_s);
    EXPECT_EQ(dialog->findChild<CNumEdit*>()->text(), u"7"_s) << "its length can be typed at once";
    FillIn(*dialog, u"10x"_s, u"0.1"_s, u"mm"_s);
    EXPECT_EQ(view->Still()->Scale(), 200 / 0.1e-3);
    EXPECT_TRUE(view->Still()->IsModified());
    EXPECT_EQ(calibration.GetCurrentCalibrationName(), u"10X"_s);
    EXPECT_EQ(calibration.GetCurrentCalibrationScale(), 2e6);
    EXPECT_EQ(shell.GetRulerUnit().Name(), u"mm"_s);
    fixture.Open();
    EXPECT_EQ(fixture.live->GetCalibration().scale, 2e6);
    EXPECT_TRUE(WaitUntil([&] { return !Find<CCalibrateDlg>(); }));
    EXPECT_TRUE(shell.failures.isEmpty());
}

TEST_F(CalibrationPanes, TheLineStaysInSightAboveAnOpenPane)
{
    shell.Window()->setContentsMargins(0, 0, 0, 270);
    ASSERT_TRUE(WaitUntil([&] { return view->height() < 340; }));
    ASSERT_TRUE(Start(kCalibrate));
    const QLineF line = view->FindLayer<CalibrationLayer>()->Line();
    for (const QPointF end : {line.p1(), line.p2()}) {
        const QPoint place = view->viewport()->mapToGlobal(view->Map().ToClient(end)).toPoint();
        EXPECT_FALSE(Find<CCalibrateDlg>()->frameGeometry().contains(place));
    }
}

TEST_F(CalibrationPanes, APictureKnowsTheNameOfItsCalibration)
{
    Measuring measuring(shell.GetServices(), calibration);
    view->AddLayer<MeasureLayer>(shell, *view, measuring);
    Start(kCalibrate);
    auto& dialog = *Find<CCalibrateDlg>();
    QTest::keyClicks(dialog.findChild<CNumEdit*>(), u"100"_s);
    for (CScopeView* front : {static_cast<CScopeView*>(nullptr), view}) {
        shell.GetFrontView().Set(front);
        EXPECT_EQ(ButtonOf(dialog, u"Apply"_s)->isEnabled(), front == view) << "what it changes couldn't be seen";
    }
    ButtonOf(dialog, u"Apply"_s)->click();
    const double scale = view->Still()->Scale();
    EXPECT_GT(scale, 0);
    FillIn(dialog, u"10X"_s, u"100"_s, u"µm"_s);
    EXPECT_EQ(view->Still()->Scale(), scale);
    EXPECT_EQ(view->CalibrationName(), u"10X"_s);
    calibration.Add({u"Other"_s, scale, u"mm"_s});
    EXPECT_EQ(view->CalibrationName(), u"10X"_s) << "it has the same scale";
    shell.DeleteWindows(); // before what their layers use
}

// The line would be another one, with the length of the first still beside it.
TEST_F(CalibrationPanes, TheDialogClosesWhenThePictureMovesOrGoes)
{
    ImageHistory& history = view->Still()->History();
    const auto change = [&](QSize size, const QTransform& moved) {
        return view->Still()->Edit(
            {}, [&](PackedDib& image) { return bool(image = PackedDib(size.width(), size.height(), 8)); }, moved);
    };
    const std::pair<const char*, std::function<void()>> rows[] = {
        {"resized",
         [&] {
             change({200, 150}, QTransform::fromScale(0.5, 0.5));
         }},
        {"flipped",
         [&] {
             change({200, 150}, QTransform(-1, 0, 0, 1, 200, 0));
         }},
        {"undone", [&] { history.Undo(); }},
        {"closed", [&] { emit shell.Events().WindowClosed(shell.WindowOf(view)); }},
    };
    for (const auto& [what, move] : rows) {
        Start(kCalibrate);
        const QPointer open(Find<CCalibrateDlg>());
        change(view->Source().Size(), {}); // its pixels alone don't matter
        history.DropLastHistoryStep();
        ASSERT_TRUE(open && open->isVisible()) << what;
        move();
        EXPECT_TRUE(WaitUntil([&] { return !open; })) << what;
    }
}

// Calibrations hold for all pixels of the camera; this picture has one for 2 x 2 of them.
TEST_F(CalibrationPanes, APictureOfLargerPixelsHasItsShare)
{
    view = shell.OpenImageWindow({.image = PackedDib(400, 300, 8), .info = {.capture = {.binning = 2}}});
    Start(kCalibrate);
    FillIn(*Find<CCalibrateDlg>(), u"10X"_s, u"0.32"_s, u"mm"_s); // the line as it begins: 320 pixels
    EXPECT_DOUBLE_EQ(view->Still()->Scale(), 1e6);
    EXPECT_DOUBLE_EQ(calibration.GetCurrentCalibrationScale(), 2e6);

    view->Still()->SetCalibrationScale(0);
    CMagnificationBox box(shell, calibration);
    emit box.activated(0);
    EXPECT_DOUBLE_EQ(view->Still()->Scale(), 1e6);

    auto video = std::make_unique<PlaybackSource>(shell.GetServices());
    video->Show({.image = PackedDib(400, 300, 24), .sensorRatio = 4});
    view = new CScopeView(ViewKind::Playback, std::move(video));
    shell.CreateChildFrame(new CScopeFrame(WindowKind::Playback, shell, view));
    view->SetZoomRatio({1, 1});
    Start(kCalibrate);
    const double pixels = view->FindLayer<CalibrationLayer>()->Line().length();
    FillIn(*Find<CCalibrateDlg>(), u"20X"_s, u"1"_s, u"mm"_s);
    EXPECT_DOUBLE_EQ(calibration.GetCurrentCalibrationScale(), 4000 * pixels);
}

TEST_F(CalibrationPanes, TheStatusBarTellsTheScaleInEveryUnit)
{
    Start(kCalibrate);
    FillIn(*Find<CCalibrateDlg>(), u"10X"_s, u"0.16"_s, u"mm"_s);
    for (const auto& [unit, text] : {std::pair(4, u"Scale: 2.00 px/µm"_s), {5, u"Scale: 0.0020 px/nm"_s}}) {
        UnitTable units = calibration.Units();
        units.currentUnit = unit;
        calibration.SetUnits(units);
        EXPECT_EQ(table.StatusFields()[0].text({shell, shell.ActiveWindow(), view}), text);
    }
}

TEST_F(CalibrationPanes, GrayCalibrationTakesDeepGray)
{
    view = shell.OpenImageWindow({.image = PackedDib(9, 9, 12)});
    ASSERT_TRUE(Start(kGrayCalibration));
    EXPECT_TRUE(view->FindLayer<GrayLayer>());
}

TEST_F(CalibrationPanes, WhatIsWrongIsSaidAndTheDialogStays)
{
    calibration.Add({u"10X"_s, 5, {}});
    Start(kCalibrate);
    auto* dialog = Find<CCalibrateDlg>();
    for (const QString& length : {u""_s, u"0"_s, u"-1"_s, u"ten"_s}) {
        FillIn(*dialog, u"20X"_s, length, u"mm"_s);
        EXPECT_FALSE(ButtonOf(*dialog, u"Apply"_s)->isEnabled()) << qPrintable(length);
    }
    EXPECT_EQ(calibration.Table().entries.size(), 1u);
    FillIn(*dialog, u"10"_s, u"1"_s, u"mm"_s);
    EXPECT_EQ(shell.failures, QStringList(u"ids_calibratedlgmagnificationexists"_s));
    EXPECT_TRUE(dialog->isVisible());
    EXPECT_EQ(view->Still()->Scale(), 0);

    shell.CloseWindow(shell.ActiveWindow()); // it can't outlive its image
    EXPECT_TRUE(WaitUntil([&] { return !Find<CCalibrateDlg>(); }));
}

TEST_F(CalibrationPanes, AnObjectiveIsCalibratedOnTheLiveImage)
{
    ShowLive();
    Start(kNosepieces);
    auto* nosepiece = Find<CNoseDlg>();
    ASSERT_TRUE(nosepiece);
    auto* list = nosepiece->findChild<CListCtrlCy*>();
    ASSERT_EQ(list->topLevelItemCount(), 5);
    list->SelectRow(1);
    ButtonOf(*nosepiece, u"Calibrate..."_s)->click();
    ASSERT_TRUE(Find<CCalibrateDlg>());
    FillIn(*Find<CCalibrateDlg>(), {}, u"1"_s, u"mm"_s);
    EXPECT_FALSE(list->topLevelItem(1)->text(1).isEmpty());
    EXPECT_TRUE(calibration.Table().entries.empty());

    ButtonOf(*nosepiece, u"Calibrate..."_s)->click(); // once more, but the other dialog is closed first
    const QPointer open(Find<CCalibrateDlg>());
    ButtonOf(*nosepiece, u"Calibrate..."_s)->click();
    EXPECT_TRUE(open) << "with what was entered into it";
    emit shell.ActiveWindow()->View()->Source().Moved({});
    EXPECT_TRUE(WaitUntil([&] { return !open; })) << "its line was laid on the picture as it was";
    ButtonOf(*nosepiece, u"Calibrate..."_s)->click();
    for (auto* combo : nosepiece->findChildren<QComboBox*>())
        combo->isEditable() ? combo->setEditText(u"ttyUSB7"_s) : combo->setCurrentIndex(1);
    nosepiece->accept();
    EXPECT_TRUE(WaitUntil([&] { return !Find<CCalibrateDlg>(); }));
    calibration.Choose(1);
    EXPECT_EQ(calibration.GetCurrentCalibrationName(), u"#2"_s);
    EXPECT_GT(fixture.live->GetCalibration().scale, 0);
    fixture.live->Close();
    EXPECT_TRUE(shell.failures.isEmpty());
}

// It has no other resolution to choose.
TEST_F(CalibrationPanes, AVideoPlayedAsTheCameraIsCalibratedAsItWasRecorded)
{
    fixture.cameras[u"a"_s]->model.sensorRatio = 2;
    ShowLive();
    CScopeView& video = *shell.ActiveWindow()->View();
    video.SetZoomRatio({1, 1});
    Start(kCalibrate);
    ASSERT_TRUE(Find<CCalibrateDlg>());
    const double pixels = video.FindLayer<CalibrationLayer>()->Line().length();
    FillIn(*Find<CCalibrateDlg>(), u"20X"_s, u"1"_s, u"mm"_s);
    EXPECT_DOUBLE_EQ(calibration.GetCurrentCalibrationScale(), 2000 * pixels);
    fixture.live->Close();
}

TEST_F(CalibrationPanes, TheTableIsEditedOnACopy)
{
    calibration.SetTable({{{u"4X"_s, 1000.126, u"mm"_s}, {u"10X"_s, 2, u"mm"_s}, {u"20X"_s, 3, u"mm"_s}}, 1});
    CMagDlg dialog(shell.Window(), calibration, u"table"_s);
    auto* list = dialog.findChild<CListCtrlCy*>();
    EXPECT_FALSE(ButtonOf(dialog, u"Delete"_s)->isEnabled());
    list->SelectRow(1);
    ButtonOf(dialog, u"Up"_s)->click();
    EXPECT_EQ(list->CurrentRow(), 0);
    EXPECT_FALSE(ButtonOf(dialog, u"Up"_s)->isEnabled());
    list->SelectRow(1); // 4X
    {
        const WithDialogs<CMagEditDlg> rename([](CMagEditDlg& edit) {
            edit.findChild<QComboBox*>(QString(), Qt::FindDirectChildrenOnly)->setEditText(u"5"_s);
            edit.accept();
        });
        ButtonOf(dialog, u"Edit..."_s)->click();
    }
    EXPECT_EQ(dialog.Table().entries[1], (MagnificationEntry{u"5X"_s, 1000.126, u"mm"_s})); // not rounded
    list->SelectRow(2);
    {
        const WithDialogs<QMessageBox> yes([](QMessageBox& box) { box.button(QMessageBox::Yes)->click(); });
        ButtonOf(dialog, u"Delete"_s)->click();
    }
    EXPECT_EQ(dialog.Table().entries.size(), 2u);
    EXPECT_EQ(dialog.Table().Current()->name, u"10X"_s);
    EXPECT_EQ(calibration.Table().entries.size(), 3u);
}

TEST_F(CalibrationPanes, AFileTakesThePlaceOfTheTableOnlyWhenItIsWhole)
{
    const MagnificationTable before{{{u"4X"_s, 1, {}}}, 0}, other{{{u"10X"_s, 2, {}}, {u"4X"_s, 1, {}}}, 0};
    calibration.SetTable(before);
    CMagDlg dialog(shell.Window(), calibration, u"table"_s);
    const QString path = shell.Folder() + u"/other.magn"_s;
    const auto import = [&](const QByteArray& bytes) {
        ReplaceFile(path, bytes);
        const WithDialogs<QMessageBox> yes([](QMessageBox& box) { box.button(QMessageBox::Yes)->click(); });
        const WithDialogs<QFileDialog> choose([&path](QFileDialog& files) {
            files.selectFile(path);
            static_cast<QDialog&>(files).accept();
        });
        ButtonOf(dialog, u"Import..."_s)->click();
        return dialog.Table().entries;
    };
    EXPECT_EQ(import("damaged"), before.entries);
    EXPECT_EQ(shell.failures, QStringList(u"ids_errordata"_s));
    EXPECT_EQ(import(SaveCalibrationTable(other)), other.entries);
    EXPECT_EQ(dialog.Table().currentIndex, 1); // still 4X
}

// Ending a file dialog waits for its folder, so the window would freeze if the drive fell silent during the export.
TEST_F(CalibrationPanes, TheFileDialogIsGoneBeforeTheTableIsExported)
{
    calibration.SetTable({{{u"4X"_s, 1, {}}}, 0});
    CMagDlg dialog(shell.Window(), calibration, u"table"_s);
    const QString path = shell.Folder() + u"/table.magn"_s;
    bool isWritten = true;
    const WithDialogs<QFileDialog> choose([&](QFileDialog& files) {
        QObject::connect(&files, &QObject::destroyed, [&] { isWritten = QFileInfo::exists(path); });
        files.selectFile(path);
        static_cast<QDialog&>(files).accept();
    });
    ButtonOf(dialog, u"Export..."_s)->click();
    EXPECT_FALSE(isWritten);
    EXPECT_EQ(LoadCalibrationTable(ReadWholeFile(path)).entries, dialog.Table().entries);
}

TEST_F(CalibrationPanes, AChoiceOnTheToolbarNeverChangesAnotherScaleUnasked)
{
    calibration.SetTable({{{u"4X"_s, 1000, u"mm"_s}, {u"10X"_s, 2000, u"µm"_s}}, -1});
    CMagnificationBox box(shell, calibration);
    const auto choose = [&box](int item) {
        box.setCurrentIndex(item);
        emit box.activated(item);
    };
    EXPECT_EQ(box.currentIndex(), 2);
    choose(0);
    EXPECT_EQ(view->Still()->Scale(), 1000); // it had none
    const WithDialogs<QMessageBox> no([](QMessageBox& question) { question.button(QMessageBox::No)->click(); });
    choose(1);
    EXPECT_EQ(view->Still()->Scale(), 1000);
    EXPECT_EQ(calibration.GetCurrentCalibrationScale(), 2000);
    EXPECT_EQ(shell.GetRulerUnit().Name(), u"µm"_s);
}
