#include "capture/livefixture.h"
#include "capture/pages/quickrecordpage.h"

#include "base/audit.h"
#include "capture/commandids.h"
#include "capture/diagnose.h"
#include "capture/live/liverecorder.h"
#include "capture/live/livestatus.h"
#include "capture/register.h"
#include "files/formats/imagefile.h"
#include "files/formats/metadatastore.h"
#include "view/commands.h"
#include "view/save/save.h"
#include "view/stillimage.h"
#include "waituntil.h"

#include <QDialog>
#include <QDir>
#include <QSignalSpy>

using namespace Qt::StringLiterals;

namespace {

struct LiveProgram : LiveFixture {
    CaptureRuns runs{shell.GetServices(), shell.GetNaming(), *live};
    CommandTable table{false};

    LiveProgram()
    {
        RegisterCaptureCommands(table, *live);
        RegisterLiveCommands(table, *live);
        RegisterRecordCommands(table, *live, runs.batch);
        AttachLiveWindow(shell, *live, runs);
        shell.GetNaming().recordFolder = shell.Folder();
        shell.GetServices().profile.WriteProfileString(u"QuickSave"_s, u"Path"_s, shell.Folder());
    }

    bool RunCommand(CommandId id)
    {
        ChildWindow* window = shell.ActiveWindow();
        return Run(*table.Find(id), {shell, window, window ? window->View() : nullptr});
    }
    ChildWindow* Window() const { return const_cast<FakeShell&>(shell).Windows().value(0); }

    // Opens the camera and waits until its picture shows.
    PluggedCamera& Show(uint8_t level)
    {
        PluggedCamera& camera = Open();
        SendAndWait(camera, level);
        return camera;
    }
    void SendAndWait(PluggedCamera& camera, uint8_t level)
    {
        camera.SendFrame(level);
        EXPECT_TRUE(WaitUntil([&] { return Level() == level; }));
    }
    int Level() const
    {
        const PackedDib picture = Window()->View()->Source().Copy();
        return picture ? picture.Bits()[0] : -1;
    }
    QStringList Files(const QString& pattern) const { return QDir(shell.Folder()).entryList({pattern}); }
    QString SizeText() // in the status bar
    {
        const auto field = std::ranges::find(table.StatusFields(), kLiveSizeField, &StatusField::id);
        return field->text({shell, Window(), Window()->View()});
    }
};

} // namespace

TEST(LiveWindow, LivesAsLongAsTheCamera)
{
    LiveProgram program;
    EXPECT_FALSE(program.RunCommand(CaptureCommands::kCaptureImage)) << "there is nothing to capture";
    program.Show(10);
    EXPECT_EQ(program.Window()->windowTitle(), u"Video [a]"_s);
    program.shell.CloseWindow(program.Window());
    EXPECT_FALSE(program.live->IsOpen());

    program.Show(11);
    program.live->Close();
    EXPECT_EQ(program.Window(), nullptr);
}

TEST(LiveWindow, SaysWhenNothingComes)
{
    LiveProgram program;
    PluggedCamera& camera = program.Open();
    const auto corner = [&] { return program.Window()->View()->grab({0, 0, 300, 60}).toImage(); };
    program.live->BroadcastCameraState(true, TakingStill); // meanwhile none is expected
    const QImage empty = corner();
    program.live->BroadcastCameraState(false, TakingStill);
    ASSERT_TRUE(WaitUntil([&] { return corner() != empty; }));
    const QImage told = corner();
    program.SendAndWait(camera, 10);
    EXPECT_NE(corner(), told);
}

TEST(LiveWindow, LogsCamerasButNoVideosInTheirPlace)
{
    QStringList log;
    SetAuditWriter([&log](const char* key, const QString& name, bool) { log << QLatin1String(key) + u' ' + name; });
    LiveProgram program;
    program.Show(10);
    program.live->Close();
    program.cameras[u"a"_s]->model.flags = {CameraFlag::Video};
    program.Show(11);
    program.live->Close();
    SetAuditWriter({});
    EXPECT_EQ(log, QStringList({u"ids_opcam a"_s, u"ids_clcam a"_s}));
}

TEST(LiveWindow, OutlastsACameraThatIsPulled)
{
    LiveProgram program;
    PluggedCamera& camera = program.Show(10);
    program.live->SetFormat(CaptureFormat::Raw); // which can't be had any more
    EXPECT_EQ(program.SizeText(), u"64 × 48"_s);
    camera.Send(CameraEvent{CameraEvent::Lost});
    ASSERT_TRUE(WaitUntil([&] { return !program.live->IsOpen(); }));
    ChildWindow* window = program.Window();
    ASSERT_NE(window, nullptr);
    EXPECT_EQ(window->windowTitle(), u"Video [a, disconnected]"_s);
    EXPECT_EQ(program.SizeText(), u""_s);
    EXPECT_FALSE(program.RunCommand(CaptureCommands::kRecord));
    EXPECT_TRUE(QuickSave(program.shell, *window->View())) << "its last picture";
    EXPECT_EQ(program.Files(u"*.tif"_s).size(), 1);

    program.live->Open({u"gone"_s, u"gone"_s});
    ASSERT_TRUE(WaitUntil([&] { return !program.live->IsOpening(); }));
    ASSERT_EQ(program.Window(), window) << "a try that fails";
    window->View()->SetZoomRatio({1, 1});
    program.Show(11);
    ASSERT_EQ(program.Window(), window);
    EXPECT_EQ(window->windowTitle(), u"Video [a]"_s);
    EXPECT_TRUE(window->View()->IsZoomFitting());
    program.live->Close();
    EXPECT_EQ(program.Window(), nullptr);
}

TEST(Diagnose, TellsOfTheOpenCameraButNotItsAddress)
{
    LiveFixture program({u"rtsp://me:secret@host"_s});
    EXPECT_TRUE(DiagnosisText(*program.live).endsWith(u"Open camera: None\n"_s));
    program.live->Open({program.cameras.begin()->first, u"host"_s});
    ASSERT_TRUE(WaitUntil([&] { return program.live->IsOpen(); }));
    const QString text = DiagnosisText(*program.live);
    EXPECT_TRUE(text.contains(u"Serial number: 7\nSensor: 64"_s)) << qPrintable(text);
    EXPECT_FALSE(text.contains(u"secret"_s));
}

// A dialog may be saving the last picture when the camera closes.
TEST(LiveWindow, WaitsForOpenDialogs)
{
    LiveProgram program;
    program.Show(10);
    QDialog dialog;
    dialog.open();
    program.live->Close();
    EXPECT_NE(program.Window(), nullptr);
    dialog.close();
    EXPECT_TRUE(WaitUntil([&] { return !program.Window(); }));

    program.shell.OpenImageWindow({.image = PackedDib(8, 8, 8), .unsaved = false});
    dialog.open(); // while another camera opens
    program.Open();
    EXPECT_EQ(program.shell.Windows().size(), 2);
    EXPECT_EQ(program.shell.ActiveWindow(), program.Window()) << "the dialog's image would be hidden";
    dialog.close();
    EXPECT_TRUE(WaitUntil([&] { return program.shell.ActiveWindow() == program.shell.Windows().last(); }));
}

TEST(LiveWindow, CapturesWhatItShows)
{
    LiveProgram program;
    PluggedCamera& camera = program.Show(10);
    program.RunCommand(CaptureCommands::kFreeze);
    camera.SendFrame(20);
    RunPosted(program.shell.GetServices().jobs);
    EXPECT_EQ(program.Level(), 10) << "frozen";
    CaptureInfo shown;
    program.Window()->View()->Source().Copy(&shown);
    QTest::qWait(1100); // times are in seconds
    CMetadataStore metadata(program.shell.GetServices());
    metadata.SetMetadataValue(u"observer"_s, u"Ann"_s);
    metadata.SaveFields(program.shell.GetServices().profile);
    emit program.shell.Events().PreferencesChanged();

    program.Window()->View()->SetSelection(QRectF(4, 8, 60, 20)); // up to the edge
    program.RunCommand(CaptureCommands::kCaptureImage);
    const StillImage* still = program.shell.ActiveWindow()->View()->Still();
    ASSERT_TRUE(still);
    EXPECT_EQ(still->Size(), QSize(60, 20));
    EXPECT_EQ(still->Image().Bits()[0], 10);
    EXPECT_TRUE(still->IsModified());
    EXPECT_EQ(still->Info().capture.model, u"Plugged"_s);
    EXPECT_EQ(still->Info().capture.frameNumber, 1u);
    EXPECT_EQ(still->Info().capture.observer, u"Ann"_s) << "entered after the frame came";
    EXPECT_EQ(still->Info().capture.originalTime, shown.originalTime);

    program.RunCommand(CaptureCommands::kFreeze);
    EXPECT_EQ(program.Level(), 20) << "goes on at once";
    EXPECT_TRUE(QuickSave(program.shell, *program.Window()->View()));
    const QStringList saved = program.Files(u"*.tif"_s);
    ASSERT_EQ(saved.size(), 1);
    EXPECT_EQ(OpenImageFile(program.shell.Folder() + u'/' + saved[0]).info.capture.model, u"Plugged"_s);
}

TEST(LiveWindow, TheNoticeFieldNamesTheCameraWhenThereIsNoNews)
{
    LiveProgram program;
    program.Show(10);
    const auto shows = [&](const QString& start) {
        return WaitUntil([&] { return program.shell.status[kSaveNoticeField].startsWith(start); });
    };
    EXPECT_TRUE(shows(u"a"_s));
    EXPECT_TRUE(QuickSave(program.shell, *program.Window()->View()));
    emit program.live->StateChanged(false, TakingStill); // renews the field
    EXPECT_EQ(program.shell.status[kSaveNoticeField], u"Quick Save: "_s + program.shell.GetNotice().file);
    EXPECT_TRUE(QFile::exists(program.shell.GetNotice().file));
    program.shell.GetNotice().expiry.start(0);
    EXPECT_TRUE(shows(u"a"_s));

    bool shown = false;
    program.table.Add(Command{.id = {CommandOwner::LiveFrame, 30801},
                              .text = "ids_video",
                              .windows = {WindowKind::Live},
                              .run = [&](const Target&) { shown = true; }});
    program.cameras[u"a"_s]->model.type = CameraDeviceType::Uvc;
    program.RunCommand(kNoticeCommand);
    EXPECT_TRUE(shown) << "a double click opens its properties";
}

TEST(LiveWindow, SaysThatACaptureIsNotSaved)
{
    LiveProgram program;
    program.Show(10);
    const QString blocked = program.shell.Folder() + u"/file"_s;
    ASSERT_TRUE(ReserveFile(blocked));
    program.shell.GetServices().profile.WriteProfileString(u"QuickSave"_s, u"Path"_s, blocked);
    EXPECT_FALSE(QuickSave(program.shell, *program.Window()->View()));
    EXPECT_EQ(program.shell.failures, QStringList(u"ids_savefilefail3"_s));
}

TEST(LiveWindow, AnotherBitDepthRenewsTheStatusBar)
{
    LiveProgram program;
    PluggedCamera& camera = program.Show(10);
    const QSignalSpy changed(program.Window(), &ChildWindow::StateChanged);
    program.SendAndWait(camera, 11);
    const qsizetype before = changed.size();
    PackedDib deep(64, 48, 12);
    std::fill_n(deep.EditBits(), deep.Stride() * 48, uint8_t(1));
    camera.Send(deep, 1'000'000);
    EXPECT_TRUE(WaitUntil([&] { return program.Level() == 1; }));
    EXPECT_GT(changed.size(), before);
}

// While a recording runs, only some sizes can be captured.
TEST(LiveWindow, AnotherSizeOfStillsRenewsTheCommands)
{
    LiveProgram program;
    program.Show(10);
    const int before = program.shell.updates;
    program.live->SetStillSize(1);
    EXPECT_GT(program.shell.updates, before);
}

TEST(LiveWindow, RecordingsEndWithTheirReason)
{
    LiveProgram program;
    program.shell.GetNaming().record.ext = 0;
    program.shell.GetServices().profile.Set(kQuickRecord, true);
    PluggedCamera& camera = program.Show(10);
    const auto record = [&] {
        EXPECT_TRUE(program.RunCommand(CaptureCommands::kRecord));
        EXPECT_EQ(program.live->State(), uint32_t(Recording));
        for (int frame = 0; frame < 5; ++frame)
            camera.SendFrame(uint8_t(frame));
    };
    const auto notice = [&] { return program.shell.status[kSaveNoticeField]; };

    record();
    program.RunCommand(CaptureCommands::kRecord);
    EXPECT_TRUE(WaitUntil([&] { return program.live->State() == 0; }));
    EXPECT_EQ(notice(), u"Saved as %1 in %2"_s.arg(program.Files(u"*.ser"_s)[0], program.shell.Folder()));
    EXPECT_EQ(program.shell.recent, QStringList(program.shell.Folder() + u'/' + program.Files(u"*.ser"_s)[0]));

    program.shell.GetNaming().record.limitFrameOn = true;
    program.shell.GetNaming().record.limitFrame = 3;
    record();
    EXPECT_TRUE(WaitUntil([&] { return program.live->State() == 0; })) << "by its limit";
    EXPECT_EQ(program.live->Recorder().Status().frames, 3);

    program.shell.GetNaming().record.limitFrameOn = false;
    record();
    camera.Send(CameraEvent{CameraEvent::Lost});
    EXPECT_TRUE(WaitUntil([&] { return !program.shell.failures.isEmpty(); }));
    RunPosted(program.shell.GetServices().jobs);
    EXPECT_EQ(program.shell.failures, QStringList(u"ids_recordstopped"_s)) << "the camera isn't told of twice";
    EXPECT_EQ(program.Files(u"*.ser"_s).size(), 3) << "what was recorded is kept";
}

TEST(LiveWindow, TellsWhatIsLostOfARecording)
{
    LiveProgram program;
    program.shell.GetServices().profile.Set(kQuickRecord, true);
    PluggedCamera& camera = program.Show(10);
    const auto notice = [&] { return program.shell.status[kSaveNoticeField]; };
    program.RunCommand(CaptureCommands::kRecord);
    camera.SendFrame(1);
    ASSERT_TRUE(WaitUntil([&] { return !program.Files(u"*.mp4"_s).isEmpty(); }));
    QFile::remove(program.shell.Folder() + u'/' + program.Files(u"*.mp4"_s)[0]);
    program.RunCommand(CaptureCommands::kRecord);
    EXPECT_TRUE(WaitUntil([&] { return program.live->State() == 0; }));
    EXPECT_EQ(program.shell.failures, QStringList(u"ids_recordmissing"_s));
    EXPECT_FALSE(notice().startsWith(u"Saved"_s)) << qPrintable(notice());

    emit program.live->Recorder().Ended({.path = u"/a/b.mp4"_s, .taken = 90, .frames = 88, .dropped = 5});
    program.live->BroadcastCameraState(true, Recording); // the next one of a series
    EXPECT_EQ(notice(), u"Saved as b.mp4 in /a, but 7 frames were lost"_s);
    program.live->BroadcastCameraState(false, Recording);
}

// A disk that stalls would freeze it, and the live picture with it.
TEST(LiveWindow, DoesNotMakeTheFolderOfRecordingsItself)
{
    LiveProgram program;
    program.shell.GetServices().profile.Set(kQuickRecord, true);
    const QString folder = program.shell.GetNaming().recordFolder = program.shell.Folder() + u"/new"_s;
    program.Show(10);
    const auto latch = KeepWorkersBusy(program.shell);
    bool wasMade = false;
    const auto look = [&] {
        if (latch->try_wait()) return;
        wasMade = QFileInfo::exists(folder);
        latch->count_down();
    };
    QTimer timer;
    timer.callOnTimeout(look);
    timer.start(0);
    program.RunCommand(CaptureCommands::kRecord);
    look();
    EXPECT_FALSE(wasMade);
    EXPECT_EQ(program.live->State(), uint32_t(Recording));
}

TEST(LiveStatus, RecordingText)
{
    const FakeShell texts;
    const struct {
        double seconds;
        int frames, dropped;
        RecordTarget goal;
        const char* text;
    } rows[] = {
        {3.9, 0, 0, {}, "Time=00:03; File=12.5M; Free=2.0G"},
        {3, 90, 2, {}, "Time=00:03; Frame=90; Dropped=2; File=12.5M; Free=2.0G"},
        {59, 9, 0, {59, 0}, "Time=59/59; Frame=9; File=12.5M; Free=2.0G"},
        {59, 9, 0, {60, 100}, "Time=00:59/01:00; Frame=9/100; File=12.5M; Free=2.0G"},
        {3599, 1, 0, {}, "Time=59:59; Frame=1; File=12.5M; Free=2.0G"},
        {3661, 1, 0, {}, "Time=01:01:01; Frame=1; File=12.5M; Free=2.0G"},
        {5, 1, 0, {7200, 0}, "Time=00:00:05/02:00:00; Frame=1; File=12.5M; Free=2.0G"},
    };
    for (const auto& row : rows) {
        const RecordStatus status{
            .taken = row.frames, .dropped = row.dropped, .seconds = row.seconds, .bytes = 25 << 19};
        EXPECT_EQ(RecordingText(status, row.goal, int64_t(2) << 30), u"Recording: "_s + QLatin1String(row.text));
    }
    EXPECT_EQ(RecordingText({.taken = 7, .seconds = 3}, {}, -1, {2, 10}),
              u"Batch recording: 2/10; Time=00:03; Frame=7; File=0.0M"_s);
    EXPECT_EQ(RecordingText({.saving = true, .seconds = 3}, {}, -1), u"The recording is still being saved"_s);
    EXPECT_EQ(PauseText({2, 10}, 7, 5, int64_t(2) << 30), u"Batch recording: 2/10; Time=05/05; Free=2.0G"_s);
    EXPECT_EQ(PauseText({2, 10}, 7, 90, -1), u"Batch recording: 2/10; Time=00:07/01:30"_s);
    EXPECT_EQ(PauseText({2, 10}, 7, 7200, -1), u"Batch recording: 2/10; Time=00:07/120:00"_s);
    EXPECT_EQ(TimeLapseVideoText(25 << 19, int64_t(2) << 30), u"File: 12.5M; Free: 2.0G"_s);
    EXPECT_EQ(TemperatureText(-125, true), u"-12.5°C"_s);
    EXPECT_EQ(TemperatureText(-125, false), u"9.5°F"_s);
}
