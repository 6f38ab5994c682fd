#include "capture/record/timelapsedlg.h"

#include "capture/commandids.h"
#include "capture/livefixture.h"
#include "capture/register.h"
#include "files/formats/imagefile.h"
#include "modal.h"
#include "view/commands.h"
#include "view/save/save.h"
#include "widgets/dialogs.h"

#include <QCheckBox>
#include <QComboBox>
#include <QDir>
#include <QProcess>
#include <QRadioButton>
#include <QSpinBox>

using namespace Qt::StringLiterals;

namespace {

struct TimelapseProgram : LiveFixture {
    CommandTable table{false};
    PluggedCamera& camera;

    TimelapseProgram() : camera((RegisterTimelapseCommands(table, *live, [](double) { return QByteArray(); }), Open()))
    {
        shell.GetNaming().automatic.nameFormat = 6;
        shell.GetNaming().automatic.imageExtension = u"png"_s;
    }

    const Command& Row() const { return *table.Find(CaptureCommands::kTimeLapse); }
    bool Toggle() { return Run(Row(), {shell}); }
    QString Label() { return Row().label({shell}); }

    // As a user who fills in the dialog. An empty path stands for images in Folder().
    void Start(bool everyFrame, int shots, const QString& video = {}, std::optional<int> quality = {})
    {
        const WithDialogs<CTimelapseDlg> user([&](CTimelapseDlg& dialog) {
            dialog.findChildren<QRadioButton*>().at(everyFrame ? 1 : 0)->setChecked(true);
            const auto boxes = dialog.findChildren<QCheckBox*>();
            const auto numbers = dialog.findChildren<QSpinBox*>();
            const auto paths = dialog.findChildren<CPathEdit*>();
            boxes[1]->setChecked(shots > 0);
            if (shots > 0) numbers[2]->setValue(shots);
            paths[0]->SetPath(Folder());
            paths[1]->SetPath(video);
            dialog.findChildren<QComboBox*>().last()->setCurrentIndex(!video.isEmpty());
            boxes[2]->setChecked(quality.has_value());
            numbers[3]->setValue(30);
            if (quality) numbers[4]->setValue(*quality);
            dialog.accept();
        });
        EXPECT_TRUE(Toggle());
        EXPECT_TRUE(live->State() & CameraStateBits::TimeLapse);
    }

    QString Folder() const { return shell.Folder() + u"/shots"_s; }
    QStringList Files() const { return QDir(Folder()).entryList(QDir::Files, QDir::Name); }
    QString Status() { return shell.status[kSaveNoticeField]; }
};

// What another program finds in a video: its rate and the number of its frames.
QString Probe(const QString& path)
{
    QProcess process;
    process.start(u"ffprobe"_s, {u"-v"_s, u"error"_s, u"-count_frames"_s, u"-show_entries"_s,
                                 u"stream=r_frame_rate,nb_read_frames"_s, u"-of"_s, u"csv=p=0"_s, path});
    EXPECT_TRUE(process.waitForFinished()) << "is the package ffmpeg installed?";
    return QString::fromUtf8(process.readAllStandardOutput() + process.readAllStandardError()).trimmed();
}

} // namespace

TEST(Timelapse, MakesOneVideo)
{
    const struct {
        const char* what;
        int shots;
        std::optional<int> quality;
        void (*end)(TimelapseProgram&);
        int frames;
    } rows[] = {
        {"ends by itself", 7, {}, nullptr, 7},
        {"compressed", 31, 80, nullptr, 31},
        {"the user stops it", 0, 25, [](TimelapseProgram& program) { program.Toggle(); }, 40},
        {"the camera is pulled", 0, 100,
         [](TimelapseProgram& program) { program.camera.Send(CameraEvent{CameraEvent::Lost}); }, 40},
        {"the program ends",
         0,
         {},
         [](TimelapseProgram& program) { delete program.shell.Window()->findChild<Timelapse*>(); },
         40},
    };
    for (const auto& row : rows) {
        SCOPED_TRACE(row.what);
        TimelapseProgram program;
        program.Start(true, row.shots, program.Folder() + u"/night"_s, row.quality);
        for (int frame = 0; frame < 40; ++frame)
            program.camera.SendFrame(uint8_t(5 * frame));
        if (row.end) row.end(program);
        const QString path = program.Folder() + u"/night.avi"_s;
        if (program.shell.Window()->findChild<Timelapse*>()) {
            EXPECT_TRUE(QTest::qWaitFor([&] { return program.Status() == u"Saved as night.avi"_s; }));
            EXPECT_FALSE(program.live->State() & CameraStateBits::TimeLapse);
        }
        EXPECT_EQ(Probe(path), u"30/1,%1"_s.arg(row.frames));
        program.shell.failures.removeOne(u"ids_cameralost"_s);
        EXPECT_EQ(program.shell.failures, QStringList());
    }
}

// In the raw format, single images are stills of their own: the frames are of no use.
TEST(Timelapse, TakesRawStills)
{
    for (const bool works : {true, false}) {
        TimelapseProgram program;
        program.camera.rawLevel = works ? 3000 : -1;
        program.live->SetFormat(CaptureFormat::Raw);
        program.Start(true, 3);
        EXPECT_TRUE(QTest::qWaitFor([&] { return program.live->State() == 0; }));
        EXPECT_TRUE(QTest::qWaitFor([&] { return program.Status().contains(u"saved in"_s); }));
        EXPECT_EQ(program.Files().size(), works ? 3 : 0);
        EXPECT_EQ(program.shell.failures, works ? QStringList() : QStringList(u"ids_videoautofail"_s));
        for (const QString& file : program.Files())
            EXPECT_TRUE(file.endsWith(u".dng"_s)) << qPrintable(file);
    }
}

TEST(Timelapse, SavesEveryFrameWithItsCaptureData)
{
    constexpr int kShots = 1000;
    TimelapseProgram program;
    program.Start(true, kShots);
    EXPECT_EQ(program.Label(), u"Stop &Time-lapse"_s);
    for (int frame = 1; frame <= kShots + 20; ++frame)
        program.camera.SendFrame(uint8_t(frame));
    EXPECT_TRUE(QTest::qWaitFor([&] { return program.Status().contains(u"saved in"_s); }, 60000));
    EXPECT_EQ(program.live->State(), 0u) << "ends by itself";
    EXPECT_EQ(program.Label(), u"Start &Time-lapse..."_s);
    EXPECT_EQ(program.Status(), u"1000 images saved in "_s + program.Folder());

    const QStringList files = program.Files();
    ASSERT_EQ(files.size(), kShots);
    for (int i = 0; i < kShots; ++i) {
        const OpenedImage opened = OpenImageFile(program.Folder() + u'/' + files[i]);
        ASSERT_EQ(opened.image.Bits()[0], uint8_t(i + 1)) << qPrintable(files[i]);
        ASSERT_EQ(opened.info.capture.model, u"Plugged"_s);
    }
}

TEST(Timelapse, KeepsWhatItHasWhenItIsBrokenOff)
{
    const struct {
        const char* what;
        void (*end)(TimelapseProgram&);
    } rows[] = {
        {"the user stops it", [](TimelapseProgram& program) { program.Toggle(); }},
        {"the camera is pulled",
         [](TimelapseProgram& program) {
             program.camera.Send(CameraEvent{CameraEvent::Lost});
             EXPECT_TRUE(QTest::qWaitFor([&] { return !program.live->IsOpen(); }));
         }},
        {"the program ends", [](TimelapseProgram&) {}},
    };
    for (const auto& row : rows) {
        SCOPED_TRACE(row.what);
        TimelapseProgram program;
        program.Start(true, 0);
        for (int frame = 0; frame < 50; ++frame)
            program.camera.SendFrame(uint8_t(frame));
        row.end(program);
        delete program.shell.Window()->findChild<Timelapse*>(); // as the main window does when it goes
        program.camera.SendFrame(0);
        ASSERT_EQ(program.Files().size(), 50);
        for (const QString& file : program.Files())
            EXPECT_FALSE(OpenImageFile(program.Folder() + u'/' + file).image.IsNull());
    }
}

// Else one message would follow the other, faster than the user can stop it.
TEST(Timelapse, EndsWhenNothingCanBeSaved)
{
    TimelapseProgram program;
    program.Start(true, 0);
    QDir(program.Folder()).removeRecursively();
    EXPECT_TRUE(ReserveFile(program.Folder())) << "a file in place of the folder";
    for (int frame = 0; frame < 20; ++frame)
        program.camera.SendFrame(1);
    EXPECT_TRUE(QTest::qWaitFor([&] { return program.live->State() == 0; }));
    EXPECT_TRUE(QTest::qWaitFor([&] { return program.Status().startsWith(u"0 images saved in"_s); }));
    EXPECT_EQ(program.shell.failures.value(0), u"ids_errfolder"_s);
}

namespace {
struct AnyTarget : ShotTarget {
    bool Add(const CameraFrame&, const CaptureInfo&) override { return true; }
    ShotProgress GetProgress() const override { return {}; }
    QString Path() const override { return {}; }
    bool IsVideo() const override { return false; }
};
} // namespace

TEST(Timelapse, KeepsTheBeat)
{
    const struct {
        const char* what;
        bool everyFrame;
        double frames[6]; // when they come, in seconds
        int taken;
    } rows[] = {
        {"every frame", true, {0, 0.1, 0.2, 0.3, 0.4, 0.5}, 6},
        {"the first, and the first after each interval", false, {5, 6.9, 7.1, 8.9, 9, 10.9}, 3},
        {"a slow camera gives all", false, {0, 5, 10, 15, 20, 25}, 6},
        {"nothing is made up for after a pause", false, {0, 11, 11.1, 11.2, 11.9, 12}, 3},
    };
    for (const auto& row : rows) {
        SCOPED_TRACE(row.what);
        AnyTarget target;
        ShotTaker taker(target, {.everyFrame = row.everyFrame, .interval = 2});
        for (const double seconds : row.frames)
            taker.TimeLapseStep({.image = PackedDib(4, 4, 8), .timestamp = uint64_t(seconds * 1e6)});
        EXPECT_EQ(taker.GetCounts().taken, row.taken);
    }
}
