/*
 * Draws scenes whose true picture is known, stacks shifted views of them and measures how far the
 * result lies from the truth. Frames go straight into a FrameStack, or through a writer into a
 * file that StackVideo reads back. The last two tests run the registered command in a fake shell,
 * where callbacks answer the dialogs while Run is still busy.
 */
#include "multi/stacking.h"

#include "base/capturetime.h"
#include "heldfile.h"
#include "image/pixels.h"
#include "modal.h"
#include "multi/register.h"
#include "platform/sebrinox/scene.h"
#include "platform/sebrinox/scenes.h"
#include "platform/trelm/videowriter.h"
#include "testprogram.h"
#include "view/commands.h"
#include "view/fakeshell.h"
#include "waituntil.h"
#include "widgets/progressdlg.h"

#include <QDir>
#include <QFileDialog>
#include <QTemporaryDir>

using namespace Qt::StringLiterals;

namespace {
constexpr QSize kSize(128, 96);

struct PlayedVideo : ChildWindow {
    explicit PlayedVideo(const QString& path) : ChildWindow(WindowKind::Ser), path(path) {}
    QString Path() const override { return path; }
    QString path;
};
} // namespace

TEST(Stacking, AveragesTheFramesThatMatch)
{
    const Scene scene = Specimen(1, kSize);
    FrameStack stack;
    for (int i = 0; i < 9; ++i)
        stack.Add(Picture(scene, kSize, Moved(kSize, 1.3 * i, -0.7 * i), 9, i));
    // Another scene has nothing to align with, so this frame is dropped and the count stays at 9
    // after ten calls.
    stack.Add(Picture(Specimen(2, kSize), kSize));
    EXPECT_EQ(stack.Count(), 9);
    stack.Add(Picture(scene, kSize * 2, QTransform(2, 0, 0, 2, 0.5, 0.5)));
    EXPECT_EQ(stack.Count(), 10) << "a frame of another size is scaled";
    // The frame with i = 0 is unshifted and sets the position of the result. The farthest one is
    // shifted by 1.3 * 8 = 10.4, less than the 14 given to Distance.
    EXPECT_LT(Distance(stack.CreateResultImage(), Picture(scene, kSize), 14), 3.2);
}

TEST(Stacking, TheRimIsTheMeanOfTheFramesThatCoverIt)
{
    const Scene scene = Specimen(1, kSize);
    FrameStack stack;
    stack.Add(Picture(scene, kSize, {}, 9));
    // Eight frames shift one way and eight the other, so a strip of 20 columns at either side is
    // covered by 1 + 8 = 9 of the 17 frames. Divided by 17 instead of 9, it would keep about half
    // its brightness.
    for (int i = 2; i < 18; ++i)
        stack.Add(Picture(scene, kSize, i % 2 ? Moved(kSize, 20, 0) : Moved(kSize, -20, 0), 9, i));
    const PackedDib result = stack.CreateResultImage(), truth = Picture(scene, kSize);
    EXPECT_LT(Distance(result, truth), 1.25 * Distance(result, truth, 22));
}

TEST(Stacking, AFaintDeepRecordingKeepsItsLevels)
{
    // In 8 bits this would be 400 * 255 / 65535 = 1.6 levels, so a detour through 8 bits would
    // flatten the picture.
    constexpr int kBrightest = 400; // of 65535
    const cv::Mat scene = Blotches({180, 120}, 1);
    const QTemporaryDir folder;
    for (const int bitCount : {16, 48}) {
        SCOPED_TRACE(bitCount);
        // The window moves down as well as right; at 9 it ends at column 169 and row 109, still
        // inside the scene of 180 by 120.
        const auto frameOf = [&](int left) {
            return CameraFrame{.image = DibOfScene(scene({left, left, 160, 100}), bitCount, kBrightest)};
        };
        const QString path = folder.filePath(u"%1.ser"_s.arg(bitCount));
        RecordFile file(path);
        const QDateTime start = QDateTime::currentDateTime();
        const auto writer = MakeSerWriter(file, frameOf(0), {.camera = u"Sky"_s, .start = start});
        for (const int left : {0, 4, 9})
            writer->Write(frameOf(left));
        writer->Finish();
        file.Close();

        Progress progress;
        const SourceImage stacked = StackVideo(path, progress);
        // storedBits counts one sample, so it is 16 for colour of 48 bits too.
        EXPECT_EQ(std::pair(stacked.image.Kind(), stacked.storedBits), std::pair(PixelKindOf(bitCount), 16));
        EXPECT_EQ(stacked.capture.model, u"Sky"_s);
        EXPECT_EQ(stacked.capture.originalTime, CaptureTimeOf(start));
        const cv::Mat difference = SceneOfDib(stacked.image, kBrightest) - scene({0, 0, 160, 100});
        // The norm takes the worst sample, rim included, and 3.0 / 400 stands for three of the
        // 65535 levels.
        EXPECT_LT(cv::norm(difference, cv::NORM_INF), 3.0 / kBrightest);
    }
}

// Their mean lies between two levels of the camera.
TEST(Stacking, FramesOf12BitsGiveLevelsBetweenTheirs)
{
    const cv::Mat scene = Blotches({160, 100}, 1);
    for (const int bitCount : {12, 36}) {
        SCOPED_TRACE(bitCount);
        const PackedDib frame = DibOfScene(scene, bitCount, 400);
        PackedDib brighter = frame;
        MapSamples(brighter, [](int sample, int) { return sample + 1; });
        FrameStack stack;
        for (const PackedDib& each : {frame, brighter, frame, brighter})
            stack.Add(each);
        const PackedDib result = stack.CreateResultImage();
        EXPECT_EQ(result.BitCount(), bitCount == 12 ? 16 : 48);
        // Both terms are in levels of 12 bits. Two frames at level n and two at n + 1 average n +
        // 0.5, which a result rounded to 12 bits would lose.
        const cv::Mat difference = SceneOfDib(result, 65535) * 4095 - SceneOfDib(frame, 1);
        EXPECT_NEAR(cv::mean(difference)[0], 0.5, 0.1);
    }
}

TEST(Stacking, ReadsAVideoOrSaysWhyNot)
{
    const QTemporaryDir folder;
    // Needs at least one frame, since the writer is made from the first one and is used after the
    // loop in any case.
    const auto record = [&](const QString& name, int frames) {
        RecordFile file(folder.filePath(name));
        std::unique_ptr<VideoWriter> writer;
        for (int i = 0; i < frames; ++i) {
            const CameraFrame frame{.image = Picture(Specimen(1, kSize), kSize, Moved(kSize, 2 * i, i)),
                                    .timestamp = uint64_t(i) * 40'000};
            if (!writer)
                writer = MakeAviWriter(file, frame, {.frameRate = 25, .quality = 0, .options = {.sensorRatio = 3}});
            writer->Write(frame);
        }
        writer->Flush();
        writer->Finish();
        file.Close();
        return folder.filePath(name);
    };
    Progress progress;
    const SourceImage stacked = StackVideo(record(u"three.avi"_s, 3), progress);
    EXPECT_LT(Distance(stacked.image, Picture(Specimen(1, kSize), kSize)), 1);
    EXPECT_EQ(stacked.sensorRatio, 3);
    // A single frame can be read but gives no stack, while a file that isn't there fails earlier
    // and under another key.
    EXPECT_EQ(FailureKeyOf([&] { StackVideo(record(u"one.avi"_s, 1), progress); }), "ids_stackingfail");
    EXPECT_EQ(FailureKeyOf([&] { StackVideo(folder.filePath(u"none.avi"_s), progress); }), "ids_videofilestartfail");
}

TEST(Stacking, ProposesTheRecordingInFrontOrTheFolderOfTheNewestOnes)
{
    FakeShell shell(true);
    CommandTable table(true);
    RegisterImageStacking(table);
    const QDir recordings(shell.Folder() + u"/recordings"_s);
    shell.GetServices().profile.WriteProfileString(u"Record"_s, u"Path"_s, recordings.path());
    // Runs the command just far enough to see its proposal: the selected file, or the directory if
    // none is selected. Rejecting the dialog keeps anything from being stacked.
    const auto proposed = [&] {
        QString path;
        const WithDialogs<QFileDialog> user([&](QFileDialog& dialog) {
            path = dialog.selectedFiles().value(0, dialog.directory().path());
            dialog.reject();
        });
        ::Run(*table.Find({CommandOwner::MainFrame, 30253}), {shell, shell.ActiveWindow()});
        return path;
    };
    EXPECT_EQ(proposed(), shell.Folder()) << "nothing was ever recorded";
    ASSERT_TRUE(recordings.mkpath(u"."_s));
    EXPECT_EQ(proposed(), recordings.path()) << "nothing was recorded since the program started, nor today";
    // Asking for the record folder is what changes the next proposal, so the check above has to
    // come before this call.
    const QString today = shell.GetNaming().GetRecordFolder();
    EXPECT_NE(today, recordings.path());
    EXPECT_EQ(proposed(), today);

    const QString played = recordings.filePath(u"last year.ser"_s);
    ASSERT_TRUE(QFile(played).open(QIODevice::WriteOnly));
    shell.CreateChildFrame(new PlayedVideo(played));
    EXPECT_EQ(proposed(), played);
}

TEST(Stacking, CancelDoesNotWaitForADriveThatDoesNotAnswer)
{
    FakeShell shell(true);
    CommandTable table(true);
    RegisterImageStacking(table);
    const QString path = shell.Folder() + u"/a.avi"_s;
    ASSERT_TRUE(QFile(path).open(QIODevice::WriteOnly));
    std::optional<HeldFile> drive;
    const WithDialogs<QFileDialog> choose([&](QFileDialog& dialog) {
        // The file is held only once the file dialog is gone, so the dialog itself never has to
        // wait for it.
        QObject::connect(&dialog, &QObject::destroyed, [&] { drive.emplace(path); });
        dialog.selectFile(path);
        // QFileDialog makes accept protected, but it is public in QDialog.
        static_cast<QDialog&>(dialog).accept();
    });
    const WithDialogs<CProgressDlg> cancel([&](CProgressDlg& dialog) {
        if (drive && drive->IsAwaited()) dialog.reject();
    });
    ::Run(*table.Find({CommandOwner::MainFrame, 30253}), {shell, nullptr});
    EXPECT_TRUE(IsWorkLeft());
    // Run came back while the read was still stuck. Letting go of the file allows that work to end
    // before the shell and its folder are destroyed.
    drive.reset();
    EXPECT_TRUE(WaitUntil([] { return !IsWorkLeft(); }));
}
