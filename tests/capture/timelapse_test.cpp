#include "capture/timelapsedlg.h"

#include "capture/livefixture.h"
#include "capture/register.h"
#include "files/formats/imagefile.h"
#include "view/commands.h"
#include "view/dialogs.h"
#include "view/modal.h"
#include "view/save.h"

#include <QCheckBox>
#include <QComboBox>
#include <QDir>
#include <QRadioButton>
#include <QSpinBox>

using namespace Qt::StringLiterals;

namespace {

struct TimelapseProgram : LiveFixture {
    CommandTable table{false};
    PluggedCamera& camera;

    TimelapseProgram() : camera((RegisterTimelapseCommands(table, *live), Open()))
    {
        shell.GetNaming().automatic.nameFormat = 6;
        shell.GetNaming().automatic.imageExtension = u"png"_s;
    }

    const Command& Row() const { return *table.Find({CommandOwner::LiveFrame, 30844}); }
    bool Toggle() { return Run(Row(), {shell}); }
    QString Label() { return Row().label({shell}); }

    // As a user who fills in the dialog.
    void Start(bool everyFrame, int shots)
    {
        const WithDialogs<CTimelapseDlg> user([&](CTimelapseDlg& dialog) {
            dialog.findChildren<QRadioButton*>().at(everyFrame ? 1 : 0)->setChecked(true);
            auto* limited = dialog.findChildren<QCheckBox*>().last();
            limited->setChecked(shots > 0);
            if (shots > 0) dialog.findChildren<QSpinBox*>().last()->setValue(shots);
            dialog.findChild<CPathEdit*>()->SetPath(Folder());
            dialog.accept();
        });
        EXPECT_TRUE(Toggle());
        EXPECT_EQ(live->State(), uint32_t(CameraState::TimeLapse));
    }

    QString Folder() const { return shell.Folder() + u"/shots"_s; }
    QStringList Files() const { return QDir(Folder()).entryList(QDir::Files, QDir::Name); }
    QString Status() { return shell.status[SaveNoticeField]; }
};

} // namespace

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
        FakeShell shell;
        SaveQueue queue;
        const auto series = std::make_shared<ShotSeries>(ShotSeries{.naming = shell.GetNaming(),
                                                                    .name = {.folder = shell.Folder() + u"/shots"_s},
                                                                    .options = {},
                                                                    .metadata = CMetadataStore(shell.GetServices())});
        ShotTaker taker(queue, {.everyFrame = row.everyFrame, .interval = 2}, series);
        for (const double seconds : row.frames)
            taker.See({.image = PackedDib(4, 4, 8), .timestamp = uint64_t(seconds * 1e6)});
        EXPECT_EQ(taker.GetCounts().taken, row.taken);
    }
}
