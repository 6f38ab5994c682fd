#include "capture/record/finishfiles.h"

#include "base/audit.h"
#include "base/diskwatch.h"
#include "capture/live/liverecorder.h"
#include "capture/livefixture.h"
#include "capture/record/captureruns.h"
#include "files/formats/ser.h"
#include "modal.h"
#include "waituntil.h"
#include "widgets/progressdlg.h"

#include <QDir>
#include <QFile>
#include <QMessageBox>
#include <QSignalSpy>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <unistd.h>

using namespace Qt::StringLiterals;

static bool IsOnNetwork(int file)
{
    return QFile::symLinkTarget(u"/proc/self/fd/%1"_s.arg(file)).contains(u"/network/"_s);
}

// Comes before the C library's. Whoever reserves space below a folder "network" waits while this is set.
static std::atomic<bool> isNetworkSilent = false;
extern "C" int fallocate(int file, int mode, off_t from, off_t count)
{
    if (IsOnNetwork(file)) isNetworkSilent.wait(true);
    return int(syscall(SYS_fallocate, file, mode, from, count));
}

// Likewise. Counts the files that are closed there while this is set, and how often two of them are closed without a
// part for the DiskWatch in between.
static std::atomic<bool> isWatched = false;
static std::atomic<int> closedFiles = 0, uncountedParts = 0;
extern "C" int close(int file)
{
    if (isWatched && IsOnNetwork(file)) {
        thread_local DiskWatch disk;
        ++closedFiles;
        uncountedParts += disk.IsSilent({});
        std::this_thread::sleep_for(std::chrono::milliseconds(5)); // more than no time, which is the timeout here
    }
    return int(syscall(SYS_close, file));
}

// Likewise: the window's thread calls this before it sleeps.
static std::function<void()> beforeSleep;
extern "C" int nanosleep(const timespec* time, timespec* left)
{
    if (gettid() == getpid() && beforeSleep) beforeSleep();
    return int(syscall(SYS_nanosleep, time, left));
}

namespace {
constexpr std::chrono::milliseconds kTimeout(400);

// Has recorded to a drive that then stopped answering, and has ejected the camera.
struct SilentDrive : LiveFixture {
    CaptureRuns runs{shell.GetServices(), shell.GetNaming(), *live};
    const QString file = shell.Folder() + u"/network/a.ser"_s;

    SilentDrive() : LiveFixture({u"a"_s, u"b"_s})
    {
        QDir(shell.Folder()).mkdir(u"network"_s);
        isNetworkSilent = true;
        Record(Open(), file);
        live->Recorder().Stop();
        live->Close();
    }
    ~SilentDrive() { Answer(); }

    void Record(PluggedCamera& camera, const QString& path)
    {
        live->Recorder().Start(path, {});
        for (const int level : {1, 2, 3})
            camera.SendFrame(uint8_t(level));
    }
    static void Answer()
    {
        isNetworkSilent = false;
        isNetworkSilent.notify_all();
    }
    int FramesInFile() const { return SerReader(file).Header().frameCount; }
};

// Clicks Cancel in the dialog that waits for the disk.
void CancelWait(QTimer& clock)
{
    clock.callOnTimeout([] {
        for (QWidget* window : QApplication::topLevelWidgets())
            if (auto* dialog = qobject_cast<CProgressDlg*>(window); dialog && dialog->isVisible()) dialog->reject();
    });
    clock.start(10);
}
} // namespace

TEST(SilentDrive, LeavesTheCameraFree)
{
    SilentDrive program;
    const QSignalSpy ended(&program.live->Recorder(), &LiveRecorder::Ended);
    const QString other = program.shell.Folder() + u"/b.ser"_s;
    program.Record(program.Open(u"b"_s), other);
    program.live->Recorder().Stop();
    ASSERT_TRUE(WaitUntil([&] { return program.live->State() == 0; }));
    EXPECT_EQ(SerReader(other).Header().frameCount, 3);
    EXPECT_EQ(ended.size(), 1);
    program.Answer();
    EXPECT_TRUE(WaitUntil([&] { return ended.size() == 2; }));
    EXPECT_EQ(program.FramesInFile(), 3);
}

TEST(SilentDrive, LeavesTheNextTimeLapseFree)
{
    SilentDrive program;
    PluggedCamera& camera = program.Open(u"b"_s);
    const QSignalSpy finished(&program.runs.timelapse, &Timelapse::Finished);
    const QStringList videos{program.shell.Folder() + u"/network/a.avi"_s, program.shell.Folder() + u"/b.avi"_s};
    for (const QString& video : videos) {
        program.runs.timelapse.Start({.everyFrame = true}, ShotVideo{.path = video});
        camera.SendFrame(1);
        camera.SendFrame(2);
        program.runs.timelapse.StopTimeLapse();
    }
    const auto end = [&](int index) { return finished.value(index).value(2).toString(); };
    EXPECT_TRUE(WaitUntil([&] { return end(0) == videos[1]; }));
    EXPECT_EQ(program.runs.GetSaveQueueCounts(), 2) << "the end of the program asks about them";
    program.Answer();
    EXPECT_TRUE(WaitUntil([&] { return end(1) == videos[0]; }));
    EXPECT_EQ(finished.value(1).value(0).toInt(), 2);
}

TEST(SilentDrive, HoldsUpALogoutUntilTheUserCancelsButNotForWhatGoesOn)
{
    SilentDrive program;
    QTimer clock;
    CancelWait(clock);
    const auto await = [&] { return AwaitDisk(program.runs, *program.live, nullptr, [] { return false; }); };
    const auto awaitAnswer = [&] {
        clock.stop();
        program.Answer();
        const bool isWritten = await();
        isNetworkSilent = true;
        clock.start();
        return isWritten;
    };
    EXPECT_FALSE(await()) << "a recording of a closed camera";
    EXPECT_TRUE(awaitAnswer());

    PluggedCamera& camera = program.Open(u"b"_s);
    program.Record(camera, program.shell.Folder() + u"/network/b.ser"_s);
    EXPECT_TRUE(await());
    program.live->Recorder().Stop();
    EXPECT_FALSE(await());
    const QSignalSpy ended(&program.live->Recorder(), &LiveRecorder::Ended);
    program.Answer();
    while (program.live->Recorder().Status().running) // without events
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
    EXPECT_TRUE(awaitAnswer());
    EXPECT_EQ(ended.size(), 1) << "what went wrong is told first";

    Timelapse& timelapse = program.runs.timelapse;
    timelapse.Start({.everyFrame = true}, ShotVideo{.path = program.shell.Folder() + u"/network/a.avi"_s});
    camera.SendFrame(1);
    ASSERT_TRUE(WaitUntil([&] { return program.runs.GetSaveQueueCounts() == 1; }));
    EXPECT_TRUE(await());
    timelapse.StopTimeLapse();
    EXPECT_FALSE(await());
    const QSignalSpy finished(&timelapse, &Timelapse::Finished);
    EXPECT_TRUE(awaitAnswer());
    EXPECT_EQ(finished.size(), 1) << "likewise";
}

TEST(SilentDrive, TheUserMayExitOnceHeKnowsWhatIsLost)
{
    SilentDrive program;
    const QString fifo = program.shell.Folder() + u"/timestamp.txt"_s; // where opening blocks, too
    ASSERT_EQ(mkfifo(qPrintable(fifo), 0600), 0);
    const auto series = std::make_shared<ShotSeries>(
        ShotSeries{.naming = program.shell.GetNaming(), .folder = program.shell.Folder(), .timestampFile = true});
    program.runs.queue.EnqueueCapture({series, PackedDib(8, 8, 8), {.timestamp = 1}, QDateTime::currentDateTime()});

    QTimer clock;
    CancelWait(clock);
    int asked = 0;
    const WithDialogs<QMessageBox> user([&](QMessageBox& question) {
        EXPECT_TRUE(
            question.text().startsWith(u"The end of the recording a.ser will be lost.\n\n1 image will be lost"_s))
            << qPrintable(question.text());
        question.button(asked++ ? QMessageBox::Yes : QMessageBox::No)->click();
    });
    EXPECT_FALSE(FinishFiles(
        program.runs, *program.live, [] { return false; }, kTimeout));
    EXPECT_EQ(asked, 2) << "he waits on at first";
    QFile reader(fifo);
    EXPECT_TRUE(reader.open(QIODevice::ReadOnly));
    EXPECT_TRUE(WaitUntil([&] { return program.runs.queue.Waiting() == 0; }));
}

TEST(SilentDrive, TheQuestionGoesWhenTheDriveAnswers)
{
    SilentDrive program;
    QTimer clock;
    CancelWait(clock);
    const WithDialogs<QMessageBox> user([&](QMessageBox&) {
        clock.stop(); // now he waits
        program.Answer();
    });
    EXPECT_TRUE(FinishFiles(
        program.runs, *program.live, [] { return false; }, kTimeout));
    EXPECT_EQ(program.FramesInFile(), 3);
}

// A terminated program waits for a slow disk, however long that takes, but not for one that has gone.
TEST(SilentDrive, EndsATerminatedProgram)
{
    for (const bool hasWindow : {true, false}) {
        SCOPED_TRACE(hasWindow);
        SilentDrive program;
        const auto isTerminated = [] { // asked at each look
            if (beforeSleep) beforeSleep();
            return true;
        };
        const auto finish = [&] {
            return hasWindow ? FinishFiles(program.runs, *program.live, isTerminated, kTimeout)
                             : AwaitFiles(program.runs, *program.live, kTimeout);
        };
        EXPECT_FALSE(finish());
        QElapsedTimer time;
        time.start();
        beforeSleep = [&] { // a slow disk: between two looks at it, it takes a part, however busy the machine is
            DiskWatch::CountPart();
            if (time.hasExpired(3 * kTimeout.count())) program.Answer();
        };
        EXPECT_TRUE(finish());
        beforeSleep = nullptr;
        EXPECT_EQ(program.FramesInFile(), 3);
    }
}

// Once the display is gone, no event tells of the end.
TEST(SilentDrive, ARecordingComesIntoTheAuditLogWithoutEvents)
{
    QStringList log, files;
    SetAuditWriter([&log](const char* key, const QString& path, bool) { log << QLatin1String(key) << path; });
    files << u"ids_record"_s << SilentDrive().file;
    SetAuditWriter({});
    EXPECT_EQ(log, files);
}

// Each of its files is made and closed before the next one. Closing one may take nearly as long as the timeout, so each
// has to count as a part: two in a row would take longer.
TEST(SlowDisk, TakesASeriesThoughItIsSlowToCloseFiles)
{
    LiveFixture program;
    CaptureRuns runs{program.shell.GetServices(), program.shell.GetNaming(), *program.live};
    const QDir network(program.shell.Folder() + u"/network"_s);
    ASSERT_TRUE(network.mkpath(u"."_s));
    const auto series =
        std::make_shared<ShotSeries>(ShotSeries{.naming = program.shell.GetNaming(), .folder = network.path()});
    isWatched = true;
    for (int shot = 0; shot < 2; ++shot)
        runs.queue.EnqueueCapture({series, PackedDib(8, 8, 8), {}, QDateTime::currentDateTime()});
    EXPECT_TRUE(AwaitFiles(runs, *program.live, std::chrono::seconds(100)));
    isWatched = false;
    EXPECT_GE(closedFiles.load(), 4) << "for each picture, one that keeps its name and one that is written";
    EXPECT_EQ(uncountedParts.load(), 0);
    EXPECT_EQ(runs.queue.GetCounts(*series).saved, 2);
}
