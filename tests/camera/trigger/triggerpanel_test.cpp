/*
 * Drives the trigger panel from its fields and buttons to the saved files. A test types values and
 * presses a button, the TriggerRun triggers a simulated camera, and the frames pass through a
 * SaveQueue that writes on its own thread. Outcomes are read from the files, the shell's status
 * fields and failures, and the state of the run. As camera, run and queue each go on by
 * themselves, tests wait for a condition before they look at a result.
 */
#include "camera/panecamera.h"
#include "camera/trigger/register.h"
#include "camera/trigger/triggerrun.h"
#include "capture/capturestatus.h"
#include "capture/live/liverecorder.h"
#include "capture/live/livestatus.h"
#include "capture/live/videoframe.h"
#include "files/formats/imagefile.h"
#include "modal.h"
#include "platform/glossan/glossan.h"
#include "platform/sarnix/iolines.h"
#include "platform/sarnix/simulated/simulated.h"
#include "view/preferencessheet.h"
#include "view/save/save.h"
#include "waituntil.h"
#include "widgets/dialogs.h"
#include "widgets/numedit.h"

#include <QComboBox>
#include <QDialogButtonBox>
#include <QDir>
#include <QLineEdit>
#include <QMessageBox>

using namespace Qt::StringLiterals;
using enum CameraOptionCode;
using State = TriggerRunState;

// Sets up a panel, a run and a queue that belong together, and numbered files in one folder.
// Options that a test needs from the start are written before OpenTriggered(), which opens the
// camera and enters trigger mode.
class TriggerPanel : public PaneFixture {
protected:
    using Shots = std::vector<std::pair<int, int>>; // exposure time and gain

    TriggerPanel()
    {
        RegisterTriggerPanel(panels, run);
        Settings().WriteProfileString(u"Auto"_s, u"Path"_s, m_folder);
        Settings().Set(TriggerOptions::kOutputMode, int(TriggerOutputMode::Disk));
        Settings().Set(TriggerOptions::kSeqEnable, true);
        AutoNamingSettings& names = shell.GetNaming().automatic;
        names.nameFormat = 6; // numbers
        // One extension for both kinds, so that TakeFiles() finds raw frames with the same
        // pattern.
        names.imageExtension = names.rawExtension = u"tif"_s;
    }
    ~TriggerPanel() override
    {
        // The pane belongs to the base class and would outlive run, which its panel uses. Pane and
        // windows therefore go here, while the members of this class still exist.
        pane.reset();
        shell.DeleteWindows();
    }

    Profile& Settings() { return shell.GetServices().profile; }

    void OpenTriggered(const char* id, bool software = true)
    {
        // Source 5 is the software trigger and 0 an input line. It is written before the camera
        // opens.
        Settings().WriteProfileInt(u"CameraTrigger"_s, u"IoSource"_s, software ? 5 : 0);
        Open(id);
        live.OnSetLiveResolution(2);
        live.SetLiveRoi({0, 0, 64, 64});
        // Some tests open cameras repeatedly; the window of the first time is kept.
        if (!CurrentVideoFrame(shell)) shell.CreateChildFrame(new CVideoFrame(shell, live));
        Find<QAbstractButton>("Trigger Mode")->click();
    }
    CNumEdit& Field(const char* name) { return *pane->findChild<CNumEdit*>(QLatin1String(name)); }
    void Type(const char* name, const char* text)
    {
        // With the old text selected, the keys replace it. They pass through the field's key
        // handling as a user's would, unlike SetText().
        Field(name).selectAll();
        QTest::keyClicks(&Field(name), QLatin1String(text));
    }
    static bool WaitFor(const std::function<bool()>& condition) { return WaitUntil(condition); }
    // An ASSERT leaves only this function, so the test itself goes on after a failure here. An
    // idle run may still have files in the queue.
    void RunToItsEnd(const char* button)
    {
        PressButton(*pane, button);
        ASSERT_FALSE(run.IsIdle());
        ASSERT_TRUE(WaitFor([&] { return run.IsIdle(); }));
    }

    // The files, once that many are written. They are taken away.
    std::vector<ImageInfo> TakeFiles(int count)
    {
        const auto written = [&] {
            QFileInfoList files = QDir(m_folder).entryInfoList({u"*.tif"_s}, QDir::Files, QDir::Name);
            // A file that is still empty may have been created but not yet written.
            files.removeIf([](const QFileInfo& file) { return file.size() == 0; });
            return files;
        };
        EXPECT_TRUE(WaitFor([&] { return written().size() >= count; }));
        std::vector<ImageInfo> infos;
        // Lists the folder again, so files beyond the count are returned too and a test can notice
        // a surplus. Sorted by name, numbered files come in the order they were taken.
        for (const QFileInfo& file : written()) {
            infos.push_back(OpenImageFile(file.filePath()).info);
            QFile::remove(file.filePath());
        }
        return infos;
    }
    Shots TakeShots(int count)
    {
        Shots shots;
        // The file holds the exposure as a fraction of a second: 1/400 becomes 2500 microseconds.
        for (const ImageInfo& info : TakeFiles(count))
            shots.emplace_back(qRound(1e6 * info.capture.exposureNumerator / info.capture.exposureDenominator),
                               info.capture.gain);
        return shots;
    }

    // What the queue is told about free memory. Atomic, so that it can be changed whatever thread
    // the queue asks from.
    std::atomic<int64_t> freeMemory = INT64_MAX;
    std::function<void()> beforeWriting = [] {}; // on the queue's thread, for calibrated frames
    // Declared before run, which keeps using it, and therefore destroyed after it.
    SaveQueue queue{[this] { return freeMemory.load(); }, 1};
    TriggerRun run{shell.GetServices(), shell.GetNaming(), live, queue, [this](double, const QString&) {
                       beforeWriting();
                       return QByteArray();
                   }};

private:
    const QString m_folder = shell.Folder() + u"/shots"_s;
};

TEST_F(TriggerPanel, ASeriesHasExactlyItsFramesThoughATriggerIsLost)
{
    // The plain model's files say gain 100 although 250 is typed.
    for (const auto& [id, gain] : {std::pair("simulated-trigger", 250), {"simulated-trigger-plain", 100}}) {
        SCOPED_TRACE(id);
        OpenTriggered(id);
        Type("ms", "2");
        Type("us", "500");
        Type("gain", "250");
        Type("count", "4");
        live.Query<SimulatorControl>()->DropNextFrame();
        QStringList counts;
        // Declared after counts, so the connection ends before the list that it fills is gone.
        const QObject listener;
        QObject::connect(&run, &TriggerRun::Changed, &listener,
                         [&] { counts << shell.status[kFrameRateField].section(u';', 0, 0); });
        RunToItsEnd("multiple");
        // The count is shown from the start to the full number, and is gone from the field once
        // the run has ended.
        EXPECT_TRUE(counts.contains(u"0/4"_s) && counts.contains(u"4/4"_s));
        EXPECT_FALSE(shell.status[kFrameRateField].contains(u"/4"_s));
        EXPECT_EQ(TakeShots(4), Shots(4, {2500, gain}));
        EXPECT_EQ(live.Get(ExposureTime), 10'000); // that of the video
    }
}

TEST_F(TriggerPanel, StepsRepeatAndTakeWhatTheyLeaveOpenFromTheFieldsOfEachRun)
{
    OpenTriggered("simulated-trigger");
    Type("count", "4");
    for (const auto& [type, text, time] :
         {std::tuple(SequenceType::Planned, "1", 1000), {SequenceType::Hardware, "3", 3000}}) {
        run.Sequence().type = type;
        // A zero leaves time or gain to the fields. The steps are set only in the first pass; the
        // second finds them unchanged, so its 3 ms show that the first run didn't write its own 1
        // ms into them. The fourth frame is the first step again.
        if (!run.HasSequence()) run.Sequence().current.steps = {{0, 0, 0}, {20'000, 0, 5}, {0, 300, 0}};
        Type("ms", text);
        live.Query<SimulatorControl>()->DropNextFrame(); // the step is taken again
        RunToItsEnd("multiple");
        EXPECT_EQ(TakeShots(4), (Shots{{time, 100}, {20'000, 100}, {20'000, 300}, {time, 100}})) << int(type);
    }
}

TEST_F(TriggerPanel, AStepWaitsForItsDelayAndStopEndsTheWait)
{
    OpenTriggered("simulated-trigger");
    Type("count", "3");
    // The third value is a delay in milliseconds: 200 before the second frame, and 90,000, shown
    // as 1:30.0, before the third, which is never taken.
    run.Sequence() = {SequenceType::Planned, {{}, {{1000, 100, 0}, {0, 0, 200}, {0, 0, 90'000}}}};
    PressButton(*pane, "multiple");
    ASSERT_TRUE(WaitFor([&] { return run.Counter() == 2; }));
    EXPECT_TRUE(shell.status[kExposureField].startsWith(u"Delay: "_s));
    EXPECT_TRUE(shell.status[kExposureField].endsWith(u"/ 1:30.0"_s));
    live.Query<SimulatorControl>()->Raise({CameraEvent::TriggerFailed}); // no reason to cut the delay short
    // Long enough for a frame of 1 ms to arrive if the event had set off a trigger.
    QTest::qWait(100);
    EXPECT_EQ(run.Counter(), 2);
    PressButton(*pane, "multiple");
    EXPECT_TRUE(run.IsIdle() && shell.status[kExposureField].isEmpty());
    // A timer left running could trigger the camera after the stop.
    EXPECT_TRUE(std::ranges::none_of(run.findChildren<QTimer*>(), &QTimer::isActive));
    EXPECT_EQ(TakeFiles(2).size(), 2U);
}

TEST_F(TriggerPanel, TheWatchdogRepeatsATriggerThatWasLostInSilence)
{
    // Leaves the repeat to the watchdog, even though the camera reports the lost trigger as an
    // event.
    shell.GetEdition().features.triggerRetry = false;
    OpenTriggered("simulated-trigger-plain");
    Type("count", "2");
    bool isLost = false;
    const QObject listener;
    QObject::connect(&live, &LiveCamera::EventReceived, &listener,
                     [&](const CameraEvent& event) { isLost |= event.kind == CameraEvent::TriggerFailed; });
    live.Query<SimulatorControl>()->DropNextFrame();
    PressButton(*pane, "multiple");
    ASSERT_TRUE(WaitFor([&] { return isLost; }));
    QTimer& watchdog = *run.findChild<QTimer*>(u"watchdog"_s);
    // TriggerTimeout() of the 10 ms exposure: 8000 + 10 milliseconds.
    EXPECT_EQ(watchdog.interval(), 8010);
    // Restarting with 0 spares the test the eight seconds.
    if (run.Counter() == 0 && watchdog.isActive()) watchdog.start(0); // its time is up
    ASSERT_TRUE(WaitFor([&] { return run.IsIdle(); }));
    EXPECT_FALSE(watchdog.isActive());
    EXPECT_EQ(TakeFiles(2).size(), 2U);
}

TEST_F(TriggerPanel, AFullQueueHoldsTheCameraBackButNotStop)
{
    std::mutex disk;
    // Whoever holds the mutex stops the writing thread in the middle of a frame. The mutex is
    // local, so the queue must be empty before the test ends, which the wait at the end of each
    // pass ensures.
    beforeWriting = [&] { const std::lock_guard wait(disk); };
    freeMemory = 0;
    OpenTriggered("simulated-trigger");
    // With a calibration the frames pass through beforeWriting().
    live.UpdateLiveCalibration({1e6, {}});
    Type("count", "9");
    // Even with no free memory the queue takes five frames, then the run pauses. Left alone it
    // goes on to all 9; stopped, it still writes the 5 that wait.
    for (const auto& [stops, files] : {std::pair(false, 9), {true, 5}}) {
        std::unique_lock isBusy(disk);
        PressButton(*pane, "multiple");
        EXPECT_TRUE(WaitFor([&] { return queue.Waiting() >= 5; })); // one of them is being written
        // Time for a sixth frame to show up if the run didn't hold back.
        QTest::qWait(150);
        EXPECT_EQ(queue.Waiting(), 5);
        // Pressed while the writer is still blocked: stopping must not depend on the disk.
        if (stops) PressButton(*pane, "multiple");
        isBusy.unlock();
        EXPECT_TRUE(WaitFor([&] { return run.IsIdle() && queue.Waiting() == 0; }));
        EXPECT_EQ(std::ssize(TakeFiles(files)), files);
    }
}

TEST_F(TriggerPanel, SingleFramesCountOnFromTheFirstNumberThatWasLastChosen)
{
    OpenTriggered("simulated-trigger");
    // The same 7 again doesn't start over, so the third file is 0008; a new number does.
    for (const auto& [first, name] : {std::pair(1, "0001"), {7, "0007"}, {7, "0008"}}) {
        Settings().Set(TriggerOptions::kSeqStart, first);
        RunToItsEnd("single");
        ASSERT_TRUE(WaitFor([&] { return queue.Waiting() == 0; }));
        // Succeeds only if a file of exactly this name was written.
        EXPECT_TRUE(QFile::remove(u"%1/shots/%2.tif"_s.arg(shell.Folder(), QLatin1String(name)))) << name;
    }
}

TEST_F(TriggerPanel, RawIsSavedWhateverTheOutput)
{
    Settings().Set(TriggerOptions::kOutputMode, int(TriggerOutputMode::VideoWindow));
    OpenTriggered("simulated-trigger");
    RunToItsEnd("single");
    live.SetFormat(CaptureFormat::Raw);
    RunToItsEnd("single");
    const QDir folder(shell.Folder() + u"/shots"_s);
    // Number 1 goes to the raw frame: the run before it, sent to the video window, saved nothing
    // and used up no number.
    const QString first = folder.filePath(u"0001.tif"_s);
    ASSERT_TRUE(WaitFor([&] { return QFileInfo(first).size() > 0; }));
    EXPECT_LE(OpenImageFile(first).image.BitCount(), 16); // the sensor's one channel
    EXPECT_EQ(TakeFiles(1).size(), 1U);
}

TEST_F(TriggerPanel, SavedFramesAreCutToTheSelection)
{
    OpenTriggered("simulated-trigger");
    CScopeView& view = *shell.Windows().first()->View();
    RunToItsEnd("single");
    TakeFiles(1);
    // The selection is made only when the view shows the picture at its present size, since a
    // larger one may still be there from before.
    ASSERT_TRUE(WaitFor([&] { return view.Source().Size() == live.Geometry().GetLiveImageSize(); }));
    // Left 8, top 4, then width 20 and height 10, which is the size the file must have.
    view.SetSelection(QRectF(8, 4, 20, 10));
    RunToItsEnd("single");
    ASSERT_TRUE(WaitFor([&] { return queue.Waiting() == 0; }));
    const QFileInfoList files = QDir(shell.Folder() + u"/shots"_s).entryInfoList(QDir::Files);
    ASSERT_EQ(files.size(), 1);
    const PackedDib saved = OpenImageFile(files.first().filePath()).image;
    EXPECT_EQ(QSize(saved.Width(), saved.Height()), QSize(20, 10));
}

TEST_F(TriggerPanel, ACountedFrameGetsAWindow)
{
    Settings().Set(TriggerOptions::kSeqNew, true);
    Settings().Set(TriggerOptions::kOutputMode, int(TriggerOutputMode::NewWindow));
    OpenTriggered("simulated-trigger");
    RunToItsEnd("multiple");
    // The window of the video and one for the counted frame.
    EXPECT_TRUE(WaitFor([&] { return shell.Windows().size() == 2; }));
}

TEST_F(TriggerPanel, EveryWayOutOfALongExposureEndsTheRun)
{
    // Stopping by the same button, leaving the mode, changing the resolution and losing the
    // camera. Each pass opens the camera anew, which the last two make necessary.
    const std::function<void()> ways[] = {
        [&] { PressButton(*pane, "loop"); },
        [&] { Find<QAbstractButton>("Video Mode")->click(); },
        [&] { live.OnResolutionChanged(true); },
        [&] { live.Query<SimulatorControl>()->Unplug(); },
    };
    for (const auto& way : ways) {
        OpenTriggered("simulated-trigger");
        // At 14 seconds the exposure is still under way when it is interrupted.
        Type("s", "14");
        PressButton(*pane, "loop");
        EXPECT_TRUE(Find<QAbstractButton>("Stop"));
        // No other run can be started meanwhile.
        EXPECT_FALSE(Find<QAbstractButton>("Single")->isEnabled() || Find<QAbstractButton>("Record")->isEnabled());
        EXPECT_TRUE(shell.status[kExposureField].endsWith(u"/ 14.0"_s));
        way();
        EXPECT_TRUE(WaitFor([&] { return run.IsIdle(); }));
        EXPECT_FALSE(live.State() & TriggerRunning);
        EXPECT_TRUE(shell.status[kExposureField].isEmpty());
    }
}

TEST_F(TriggerPanel, AnotherSourceEndsTheRunAndSaysSo)
{
    OpenTriggered("simulated-trigger");
    PressButton(*pane, "loop");
    auto& source = *pane->findChild<QComboBox*>(u"source"_s);
    // Qt sends activated even if the user picks the entry already chosen, so this must leave the
    // run alone.
    emit source.activated(run.Source()); // the same again
    EXPECT_FALSE(run.IsIdle());
    emit source.activated(0);
    EXPECT_TRUE(run.IsIdle());
    EXPECT_EQ(shell.status[kSaveNoticeField], glossan_string("ids_triggersourceended"));
}

TEST_F(TriggerPanel, WrongFieldsStartNothing)
{
    OpenTriggered("simulated-trigger");
    const struct {
        const char *field, *wrong, *right, *failure;
    } rows[] = {{"ms", "0", "10", ""},
                {"us", "1.5", "0", "ids_exptimeinvalid"},
                {"gain", "99", "100", "ids_triggergainrange"},
                {"count", "65535", "1", "ids_intminmax"},
                {"count", "x", "1", "ids_integerinvalid"}};
    for (const auto& row : rows) {
        Field(row.field).SetText(QLatin1String(row.wrong));
        PressButton(*pane, "multiple");
        EXPECT_TRUE(run.IsIdle()) << row.wrong;
        EXPECT_EQ(std::exchange(shell.failures, {}).join(u' ').toStdString(), row.failure);
        // Put right again, so that the next row has only its own mistake.
        Field(row.field).SetText(QLatin1String(row.right));
    }
    const WithDialogs<QMessageBox> agree([](QMessageBox& box) { box.button(QMessageBox::Ok)->click(); });
    // Too long an exposure is told in a box, and the fields then go to the limit of 15 seconds.
    // Agreeing doesn't start the run; the button has to be pressed again.
    Type("s", "99");
    PressButton(*pane, "single");
    EXPECT_TRUE(run.IsIdle());
    EXPECT_EQ(Field("s").text() + u' ' + Field("ms").text(), u"15 0"_s);
}

TEST_F(TriggerPanel, ExternalTriggersAreSavedWithWhatIsTyped)
{
    OpenTriggered("simulated-trigger", false);
    EXPECT_EQ(live.Get(TriggerMode), 2);
    EXPECT_FALSE(Find<QAbstractButton>("Single")->isEnabled());
    Type("ms", "7");
    Type("count", "2");
    // The count reaches the camera as the frames it takes for each pulse.
    EXPECT_EQ(live.Query<IIoLines>()->get_Io(0, IoSetting::FramesPerTrigger), 2);
    // Frames exposed before the typing are still being saved. Each try takes the files away, until
    // the newest has 7 ms.
    EXPECT_TRUE(WaitFor([&] {
        const Shots shots = TakeShots(1);
        return !shots.empty() && shots.back().first == 7000;
    }));
}

TEST_F(TriggerPanel, TheStatusBarTellsWhatExternalTriggersSave)
{
    CaptureRuns runs(shell.GetServices(), shell.GetNaming(), live);
    // Lets the status bar ask the run for its external shots each time, as they come and go with
    // the mode.
    runs.externalShots = [this] { return run.ExternalShots(); };
    new CaptureStatus(shell, live, runs);
    OpenTriggered("simulated-trigger", false);
    EXPECT_TRUE(WaitFor([&] {
        const QString notice = shell.status[kSaveNoticeField];
        // The notice begins with the number of files; 2 shows that it keeps counting.
        return notice.section(u' ', 0, 0).toInt() >= 2 && notice.contains(u" saved in %1/shots"_s.arg(shell.Folder()));
    }));
    EXPECT_TRUE(shell.GetNotice().file.endsWith(u"/shots"_s)) << "for a double click";
    Find<QAbstractButton>("Video Mode")->click();
    EXPECT_FALSE(run.ExternalShots());
}

TEST_F(TriggerPanel, ACountedRunBesideExternalTriggersIsSavedThoughThoseAreNot)
{
    // Frames of the line aren't to be saved, while the next option lets a software run work beside
    // them.
    Settings().WriteProfileInt(u"Settings"_s, u"TriggerExternalSaveDisk"_s, 0);
    Settings().Set(TriggerOptions::kTriggerMix, true);
    OpenTriggered("simulated-trigger", false);
    const QDir folder(shell.Folder() + u"/shots"_s);
    ASSERT_EQ(live.Get(TriggerMode), 2);
    QTest::qWait(1200); // the line gives two pulses a second
    EXPECT_TRUE(folder.isEmpty());
    Type("count", "3");
    RunToItsEnd("multiple");
    // Exactly three: no frame of the line got among those of the run.
    EXPECT_EQ(TakeFiles(3).size(), 3U);
}

TEST_F(TriggerPanel, ExternalTriggersTakeTheFirstStepOfASequence)
{
    OpenTriggered("simulated-trigger", false);
    run.Sequence() = {SequenceType::Planned, {{}, {{5000, 0, 0}, {9000, 0, 0}}}}; // opening a camera forgets the last
    // Leaving and entering the mode again makes the panel take up the sequence that was just set.
    for (const char* mode : {"Video Mode", "Trigger Mode"})
        Find<QAbstractButton>(mode)->click();
    EXPECT_EQ(live.Get(TriggerExposureTime), 5000);
    EXPECT_EQ(Field("ms").text(), u"5"_s);
    Type("ms", "7"); // counts as long as it stands there
    EXPECT_EQ(live.Get(TriggerExposureTime), 7000);
    Type("gain", "200");
    // The gain for triggers stays at 200 and doesn't follow the preset's 100.
    live.SetManualExposure(20'000, 100, false); // a preset of the live picture
    EXPECT_EQ(live.Get(Gain), 200);
}

TEST_F(TriggerPanel, ExternalTriggersFollowWhatIsAppliedInTheOpenSheet)
{
    OpenTriggered("simulated-trigger", false);
    // Waits until frames are being saved in the first folder, so that the change comes in the
    // middle of it.
    TakeFiles(1);
    const QString folder = shell.Folder() + u"/other"_s;
    // Runs while the sheet is open, with the line still triggering. Files must appear in the new
    // folder after Apply, before the sheet is closed.
    const WithDialogs<CPreferencesSheet> user([&](CPreferencesSheet& sheet) {
        sheet.findChild<CPathEdit*>()->SetPath(folder);
        sheet.findChild<QDialogButtonBox*>()->button(QDialogButtonBox::Apply)->click();
        EXPECT_TRUE(WaitFor([&] { return QFile::exists(folder + u"/0002.tif"_s); }));
        sheet.reject();
    });
    PressButton(*pane, "options");
    EXPECT_TRUE(WaitFor([&] { return QFile::exists(folder + u"/0004.tif"_s); }));
    // If the numbers started again, 0001 would be taken and the next file would get this name.
    EXPECT_FALSE(QFile::exists(folder + u"/0001(1).tif"_s)); // Cancel doesn't start the numbers again
}

TEST_F(TriggerPanel, ARecordingTriggersUntilItEnds)
{
    Settings().WriteProfileInt(u"Record"_s, u"QuickRecord"_s, 1);
    Settings().WriteProfileString(u"Record"_s, u"Path"_s, shell.Folder());
    shell.GetNaming().renameRecord = false;
    OpenTriggered("simulated-trigger-stills"); // it needs a command for each frame
    RunToItsEnd("single");                     // a video frame of another size may still be under way
    Find<QAbstractButton>("Record")->click();
    ASSERT_EQ(run.State(), State::Record);
    EXPECT_TRUE(WaitFor([&] { return live.Recorder().Status().frames >= 3; }));
    // Ends the recording and not the run, which has to notice and go idle by itself.
    live.Recorder().Stop();
    EXPECT_TRUE(WaitFor([&] { return run.IsIdle(); }));
}

TEST_F(TriggerPanel, TheLaunchTimeStartsASeries)
{
    Settings().Set(TriggerOptions::kSeqLaunch, true);
    OpenTriggered("simulated-trigger");
    run.Sequence().launchTime = QDateTime::currentSecsSinceEpoch() + 1000;
    run.ScheduleLaunch();
    // Back to the present second without waiting. The series starts only because the run looks at
    // launchTime again after it was scheduled.
    run.Sequence().launchTime -= 1000; // the time has come
    EXPECT_EQ(TakeFiles(1).size(), 1U);
}

TEST(TriggerTimeout, GrowsWithTheExposure)
{
    // Microseconds in, milliseconds out: 100 ms get 8000 on top, while 1,000,000 ms get 24,000, so
    // the reserve grows for long exposures.
    EXPECT_EQ(TriggerTimeout(100'000), 8100);
    EXPECT_EQ(TriggerTimeout(1'000'000'000), 1'024'000);
}
