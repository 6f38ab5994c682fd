/*
 * Plays a generated video in a CPlaybackFrame and checks stepping, seeking, looping, taps,
 * capture, the status bar and time-lapses. The sample frames carry their number in the picture, so
 * the tests compare what is really shown or saved, not a position that the window claims. Frames
 * arrive some time after a call, which is why most checks poll with Shows() or WaitUntil(). A new
 * window starts playing at once, so tests that need a certain frame stop it first and then seek.
 */
#include "capture/playbackframe.h"

#include "base/capturetime.h"
#include "capture/commandids.h"
#include "capture/live/livestatus.h"
#include "capture/playbacksource.h"
#include "capture/register.h"
#include "capture/shotseries.h"
#include "files/formats/imagefile.h"
#include "platform/trelm/samplevideo.h"
#include "testprogram.h"
#include "view/commands.h"
#include "view/fakeshell.h"
#include "view/save/save.h"
#include "view/stillimage.h"
#include "waituntil.h"

#include <QDir>
#include <QSignalSpy>
#include <QSlider>
#include <QTest>

namespace {

// The frame time is in microseconds: 30 frames of 20 ms make a video of 600 ms.
constexpr int kFrames = 30, kFrameTime = 20'000;

class Playback : public testing::Test {
protected:
    void SetUp() override
    {
        const QString path = shell.Folder() + QStringLiteral("/sample.MP4");
        MakeSampleVideo(path, kFrames, kFrameTime);
        CommandTable table(false);
        RegisterPlayback(table, taps);
        // The cast relies on RegisterPlayback() having entered a reader for this extension that
        // makes a CPlaybackFrame. The table is needed only until the window exists.
        frame = static_cast<CPlaybackFrame*>(table.FindFileWindow(path)->read(path)(shell));
        AttachPlayback(shell, camera);
        shell.CreateChildFrame(frame);
    }
    int Shown() const { return SampleNumber(frame->View()->Source().Copy()); }
    bool Shows(int number) const
    {
        return WaitUntil([&] { return Shown() == number; });
    }

    FakeShell shell;
    // Built from the services of the shell, so it has to be declared after it. The function
    // returns an empty handle, so there is no real camera behind it.
    LiveCamera camera{shell.GetServices(), [](const QString&) { return TrelmHandle(); }};
    const std::shared_ptr<TapList> taps = std::make_shared<TapList>();
    CPlaybackFrame* frame = nullptr;
};

} // namespace

TEST_F(Playback, StepsAndSeeksExactly)
{
    EXPECT_EQ(frame->windowTitle(), QStringLiteral("Video [sample.MP4]"));
    EXPECT_TRUE(frame->IsPlaying()); // as soon as it is opened
    frame->Play(false);
    // 10 * 20,000 = 200,000 µs is exactly where frame 10 begins.
    frame->Seek(10 * kFrameTime);
    EXPECT_TRUE(Shows(10));
    for (const int number : {11, 12, 13}) {
        frame->Step(1);
        EXPECT_TRUE(Shows(number));
    }
    for (const int number : {14, 15, 16}) { // a hundredth of so short a video is less than a frame
        // A hundredth of 600 ms is 6 ms, which would stay within a frame of 20 ms, yet each key
        // press has to reach the next frame.
        QTest::keyClick(frame->findChild<QSlider*>(), Qt::Key_Right);
        EXPECT_TRUE(Shows(number));
    }
    frame->Seek(13 * kFrameTime);
    EXPECT_TRUE(Shows(13));
    for (const int number : {12, 11, 10, 9}) {
        frame->Step(-1);
        EXPECT_TRUE(Shows(number));
    }
    // None of these seeks is waited for. Whatever is skipped on the way, the last one has to win
    // and leave frame 24.
    for (int i = 0; i < 25; ++i) // a slider that is dragged
        frame->Seek(i * kFrameTime);
    EXPECT_TRUE(Shows(24));
    frame->Seek(0);
    EXPECT_TRUE(Shows(0));
    // A step back from the first frame must not be remembered: if it were, the step forward would
    // only cancel it and end at 0 instead of 1.
    frame->Step(-1);
    frame->Step(1);
    EXPECT_TRUE(Shows(1));
    // A position beyond the end leads to the last frame, 29. The step forward from there has no
    // effect, so the step back gives 28.
    frame->Seek(INT64_MAX);
    EXPECT_TRUE(Shows(kFrames - 1));
    frame->Step(1);
    frame->Step(-1);
    EXPECT_TRUE(Shows(kFrames - 2));
    EXPECT_TRUE(CanSave(*frame->View()));
    EXPECT_EQ(shell.failures, QStringList());
}

TEST_F(Playback, PlaysAtItsOwnRate)
{
    frame->Play(false);
    frame->Seek(0);
    // The clock may start only once frame 0 is shown, or the measured time would include the seek.
    ASSERT_TRUE(Shows(0));
    QElapsedTimer clock;
    clock.start();
    frame->Play(true);
    EXPECT_TRUE(WaitUntil([&] { return !frame->IsPlaying(); }));
    EXPECT_EQ(Shown(), kFrames - 1);
    // From the first frame to the last there are 29 intervals of 20 ms, so at least 580 ms. There
    // is no upper limit, as a busy machine may take longer.
    EXPECT_GE(clock.elapsed(), (kFrames - 1) * kFrameTime / 1000);

    frame->SetLoop(true);
    frame->Play(true); // from the start again
    EXPECT_TRUE(Shows(kFrames - 1));
    // The last frame has been seen just before, so a number below 15 can only come from a second
    // round.
    EXPECT_TRUE(WaitUntil([&] { return Shown() < kFrames / 2; }));
    EXPECT_TRUE(frame->IsPlaying());
    // Sent by hand, so the frame still exists afterwards and can be asked whether it stopped.
    emit shell.Events().WindowClosed(frame);
    EXPECT_FALSE(frame->IsPlaying());
}

TEST_F(Playback, PassesTheTapsThatTakeIt)
{
    // Each tap puts in a picture of its own width, so the size that arrives tells which tap had
    // the last word.
    const auto replace = [](int width) {
        return [width](CameraFrame& picture) { picture.image = PackedDib(width, 8, 24); };
    };
    const auto first = taps->Add(TapOrder::Correction, TapPicture::Live | TapPicture::Playback, replace(12));
    const auto second = taps->Add(TapOrder::Display, TapPicture::Live, replace(16));
    // Sends a frame through the taps now that they are added. The expected width is 12: the second
    // tap is for live pictures alone and must not make it 16.
    frame->Seek(0);
    EXPECT_TRUE(WaitUntil([&] { return frame->View()->Source().Size() == QSize(12, 8); }));
}

TEST_F(Playback, IsCapturedWithTheCalibrationInForce)
{
    CommandTable table(false);
    RegisterCaptureCommands(table, camera);
    frame->Play(false);
    frame->Seek(7 * kFrameTime);
    ASSERT_TRUE(Shows(7));
    // Runs the command as if from the window in front and returns the still of the newest window.
    // The pointer belongs to that window's view.
    const auto capture = [&] {
        ChildWindow* front = shell.ActiveWindow();
        EXPECT_TRUE(::Run(*table.Find(CaptureCommands::kCaptureImage), {shell, front, front->View()}));
        return shell.Windows().last()->View()->Still();
    };
    camera.UpdateLiveCalibration({2e6, QStringLiteral("40X")});
    const StillImage* whole = capture();
    ASSERT_TRUE(whole);
    EXPECT_EQ(SampleNumber(whole->Image()), 7);
    EXPECT_EQ(whole->Scale(), 2e6);
    VideoFile file(shell.Folder() + QStringLiteral("/sample.MP4"));
    // The first frame read straight from the file gives the start of the video. Frame 7 was then
    // taken 7 * 20 = 140 ms later.
    const QDateTime began = file.Next()->taken;
    EXPECT_EQ(whole->Info().capture.originalTime, CaptureTimeOf(began.addMSecs(7 * kFrameTime / 1000)));

    camera.UpdateLiveCalibration({});
    // The selection is made in the video, not in the still that is now in front. A result of 10 x
    // 6 shows that the video is still what gets captured, and the scale of 0 that the cleared
    // calibration applies.
    frame->View()->SetSelection(QRectF(2, 4, 10, 6));
    const StillImage* part = capture(); // the first capture is in front now
    EXPECT_EQ(part->Size(), QSize(10, 6));
    EXPECT_EQ(part->Scale(), 0);
}

TEST_F(Playback, TellsItsPositionInTheStatusBar)
{
    const QString path = shell.Folder() + QStringLiteral("/long.mp4");
    MakeSampleVideo(path, 70, 1'000'000);
    CommandTable table(false);
    RegisterPlayback(table, taps);
    frame = static_cast<CPlaybackFrame*>(table.FindFileWindow(path)->read(path)(shell));
    shell.CreateChildFrame(frame);
    frame->Play(false);
    frame->Seek(65'000'000);
    // 65,000,000 µs are 1 min 5 s. Of the total length, 70 frames of a second each, only the
    // minute is compared.
    EXPECT_TRUE(WaitUntil([&] { return shell.status[kPositionField].startsWith(u"0:01:05/0:01:"); }));
}

TEST_F(Playback, GivesATimeLapseItsFramesUntilItIsClosed)
{
    frame->Play(false);
    const QSignalSpy sought(&frame->View()->Source(), &ImageSource::FrameShown);
    frame->Seek(3 * kFrameTime);
    ASSERT_TRUE(WaitUntil([&] { return !sought.isEmpty(); })); // it may have played up to the same one before
    Naming& naming = shell.GetNaming();
    // Names made of numbers let the sorting by name below give the files in the order they were
    // taken.
    naming.automatic.nameFormat = 6;
    naming.automatic.imageExtension = QStringLiteral("png");
    const QDir folder(shell.Folder() + QStringLiteral("/shots"));
    const ImageSource& video = frame->View()->Source();
    const auto type = [&] { return FileTypeOfShots(shell.GetServices(), naming, video.Copy()); };
    const auto noScale = [](double, const QString&) { return QByteArray(); };
    CaptureRuns runs(shell.GetServices(), naming, camera);
    // Given the video as its source, the time-lapse takes the frames shown there. It starts while
    // frame 3 is already on show, so 4 is the first to be saved.
    runs.timelapse.Start({.everyFrame = true}, MakeSeries(shell.GetServices(), naming, folder.path(), 1, noScale), type,
                         &video);
    for (const int number : {4, 5}) {
        frame->Step(1);
        ASSERT_TRUE(Shows(number));
        // Must not count as a new frame, or 4 and 5 would each be saved twice.
        static_cast<PlaybackSource&>(frame->View()->Source()).Refresh(); // other marks over the same frame
    }
    emit shell.Events().WindowClosed(frame); // an open dialog may delay its deletion
    // Checked without waiting: the run has to let go of the source while the signal is being
    // handled.
    EXPECT_FALSE(runs.timelapse.IsRunning());
    // A run that has ended may still be writing, so the files are read only when it is no longer
    // busy.
    ASSERT_TRUE(WaitUntil([&] { return !runs.timelapse.IsBusy(); }));
    std::vector<int> saved;
    for (const QFileInfo& file : folder.entryInfoList(QDir::Files, QDir::Name))
        saved.push_back(SampleNumber(OpenImageFile(file.filePath()).image));
    EXPECT_EQ(saved, (std::vector{4, 5}));
    EXPECT_EQ(shell.failures, QStringList());
}
