/*
 * Runs time-lapses and checks what they leave behind: images, videos, messages and the state of
 * the camera. Most tests use TimelapseProgram, which fills in the dialog like a user, starts the
 * run through its menu command and lets the test send frames from a plugged camera by hand. Images
 * are saved in the background, so a test waits for the end of the run or the final notice, or
 * destroys the runs, before it reads the folder. A few tests start the run directly, on a
 * simulated camera or a played source, and the last one drives ShotTaker alone with made-up times.
 */
#include "capture/pages/autosheet.h"

#include "base/files.h"
#include "capture/commandids.h"
#include "capture/live/liverecorder.h"
#include "capture/live/videoframe.h"
#include "capture/livefixture.h"
#include "capture/pages/stillpages.h"
#include "capture/register.h"
#include "capture/shotseries.h"
#include "capture/stilllabels.h"
#include "files/formats/imagefile.h"
#include "modal.h"
#include "platform/sarnix/simulated/simulated.h"
#include "view/commands.h"
#include "view/save/save.h"
#include "view/settings.h"
#include "waituntil.h"
#include "widgets/dialogs.h"
#include "widgets/numedit.h"

#include <QCheckBox>
#include <QComboBox>
#include <QDir>
#include <QLabel>
#include <QProcess>
#include <QRadioButton>

using namespace Qt::StringLiterals;

namespace {

struct TimelapseProgram : LiveFixture {
    // Optional, so that EndProgram can destroy the runs while the shell and the camera object
    // still exist.
    std::optional<CaptureRuns> runs{std::in_place, shell.GetServices(), shell.GetNaming(), *live};
    CommandTable table{false};
    PluggedCamera& camera = *cameras[u"a"_s];
    QString sample; // the name that the dialog promised

    explicit TimelapseProgram(bool astronomy = false) : LiveFixture({u"a"_s}, astronomy)
    {
        RegisterTimelapseCommands(table, *live, *runs, [](double, const QString&) { return QByteArray(); });
        AttachLiveWindow(shell, *live, *runs);
        Open();
        // Format 6 numbers the files from 0001, and many tests rely on such names.
        shell.GetNaming().automatic.nameFormat = 6;
        shell.GetNaming().automatic.imageExtension = u"png"_s;
    }

    const Command& Row() const { return *table.Find(CaptureCommands::kTimeLapse); }
    // The same command starts and stops: it opens the dialog when idle and ends a run that is
    // under way.
    bool Toggle() { return Run(Row(), {shell}); }
    QString Label() { return Row().label({shell}); }

    // As a user who fills in the dialog. An empty path stands for images in Folder().
    void Start(bool everyFrame, int shots, const QString& video = {}, std::optional<int> quality = {})
    {
        // Shared by the wizard and the astronomy page, whose widgets have the same object names
        // apart from the field for the number of shots. findChild returns null for a name it does
        // not find, so renaming a widget in either dialog crashes the tests here.
        const auto fill = [&](QWidget& dialog) {
            dialog.findChild<QRadioButton*>(everyFrame ? u"everyFrame"_s : u"everyInterval"_s)->setChecked(true);
            dialog.findChild<QCheckBox*>(u"limited"_s)->setChecked(shots > 0);
            const QString times = shell.GetServices().Astronomy() ? u"AutoastroTimes"_s : u"Times"_s;
            if (shots > 0) dialog.findChild<CNumEdit*>(times)->SetValue(shots);
            dialog.findChild<CPathEdit*>(u"folder"_s)->SetPath(Folder());
            // The first line of the sample text is the full path promised for the first image;
            // tests compare it with what is written.
            sample = dialog.findChild<QLabel*>(u"sample"_s)->text().section(u'\n', 0, 0);
        };
        if (shell.GetServices().Astronomy()) { // it starts without asking
            // The page stores the choices, and the command then reads them. No wizard may appear
            // in this mode, which the first check in the handler below makes sure of.
            CAutoastroPage page(shell, false);
            fill(page);
            page.Apply();
        }
        // The handler has to exist before Toggle and outlive it, because the wizard opens and is
        // answered inside that call.
        const WithDialogs<CAutoSheet> user([&](CAutoSheet& wizard) {
            EXPECT_FALSE(shell.GetServices().Astronomy());
            fill(wizard);
            // The kind of output is chosen before going on to the next page. The video fields are
            // filled in for images too, with an empty path.
            PressButton(wizard, video.isEmpty() ? "image" : "avi");
            wizard.next();
            wizard.findChild<CPathEdit*>(u"file"_s)->SetPath(video);
            // A quality stands for a compressed video; without one the frames are stored
            // uncompressed.
            wizard.findChild<QRadioButton*>(quality ? u"compressed"_s : u"none"_s)->setChecked(true);
            wizard.findChild<CNumEdit*>(u"FrameRate"_s)->SetValue(30);
            if (quality) wizard.findChild<CNumEdit*>(u"Quality"_s)->SetValue(*quality);
            wizard.accept();
        });
        EXPECT_TRUE(Toggle());
        EXPECT_TRUE(live->State() & CameraStateBits::TimeLapse);
    }

    // Closes the camera first and then destroys the runs, which refer to it. Images still waiting
    // are on disk when this returns. Afterwards runs is empty, so Ends must not be called.
    void EndProgram()
    {
        live->Close();
        runs.reset();
    }
    // Waits until the run is no longer busy, which comes later than the end of shooting, as its
    // last shots still have to be saved.
    bool Ends()
    {
        return WaitUntil([&] { return !runs->timelapse.IsBusy(); });
    }

    QString Folder() const { return shell.Folder() + u"/shots"_s; }
    QStringList Files() const { return QDir(Folder()).entryList(QDir::Files, QDir::Name); }
    QString Status() { return shell.status[kSaveNoticeField]; }
};

// What another program finds in a video: its rate and the number of its frames.
QString Probe(const QString& path)
{
    QProcess process;
    // With -count_frames ffprobe decodes the stream and counts what it finds, instead of repeating
    // the number in the file's header.
    process.start(u"ffprobe"_s, {u"-v"_s, u"error"_s, u"-count_frames"_s, u"-show_entries"_s,
                                 u"stream=r_frame_rate,nb_read_frames"_s, u"-of"_s, u"csv=p=0"_s, path});
    EXPECT_TRUE(process.waitForFinished()) << "is the package ffmpeg installed?";
    // Error output is appended, so a damaged video fails the comparison even if its rate and
    // number of frames are right.
    return QString::fromUtf8(process.readAllStandardOutput() + process.readAllStandardError()).trimmed();
}

} // namespace

TEST(Timelapse, MakesOneVideo)
{
    // The test sends 40 frames in each row. A limit of 7 or 31 has to cut them off there, while
    // the unlimited runs keep the 40 that came before the end, however it comes. A null end means
    // that the limit does the work.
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
        {"the program ends", 0, {}, [](TimelapseProgram& program) { program.EndProgram(); }, 40},
    };
    for (const auto& row : rows) {
        SCOPED_TRACE(row.what);
        TimelapseProgram program;
        program.Start(true, row.shots, program.Folder() + u"/night"_s, row.quality);
        for (int frame = 0; frame < 40; ++frame)
            program.camera.SendFrame(uint8_t(5 * frame));
        if (row.end) row.end(program);
        const QString path = program.Folder() + u"/night.avi"_s;
        // After EndProgram there is no run left to give a notice, and the video must already be
        // complete.
        if (program.runs) {
            EXPECT_TRUE(WaitUntil([&] { return program.Status() == u"Saved as night.avi in "_s + program.Folder(); }));
            EXPECT_FALSE(program.live->State() & CameraStateBits::TimeLapse);
        }
        // 30/1 is the frame rate that Start enters in the dialog.
        EXPECT_EQ(Probe(path), u"30/1,%1"_s.arg(row.frames));
        // The message about the lost camera belongs to one row only; removeOne does nothing in the
        // others.
        program.shell.failures.removeOne(u"ids_cameralost"_s);
        EXPECT_EQ(program.shell.failures, QStringList());
    }
}

// In the raw format, single images are stills of their own: the frames are of no use.
TEST(Timelapse, TakesRawStills)
{
    for (const bool works : {true, false}) {
        TimelapseProgram program;
        // With a level of -1 the camera delivers no raw still, which is the failing half of the
        // test.
        program.camera.rawLevel = works ? 3000 : -1;
        program.live->SetFormat(CaptureFormat::Raw);
        // No frame is sent in this test, so the run has to ask for its stills itself.
        program.Start(true, 3);
        // Shooting ends before saving does, so the state is awaited first and the final notice
        // after it.
        EXPECT_TRUE(WaitUntil([&] { return program.live->State() == 0; }));
        EXPECT_TRUE(WaitUntil([&] { return program.Status().contains(u"saved in"_s); }));
        EXPECT_EQ(program.Files().size(), works ? 3 : 0);
        // The first still that fails ends the run, hence one message and not three.
        EXPECT_EQ(program.shell.failures, works ? QStringList() : QStringList(u"ids_videoautofail"_s));
        for (const QString& file : program.Files())
            EXPECT_TRUE(file.endsWith(u".dng"_s)) << qPrintable(file);
    }
}

TEST(Timelapse, RawComesOfEveryFrame)
{
    FakeShell shell;
    LiveCamera live(shell.GetServices(), [](const QString& id) { return trelm_device(OpenSimulatedCamera(id)); });
    CaptureRuns runs(shell.GetServices(), shell.GetNaming(), live);
    live.Open({u"simulated-trigger"_s, {}});
    ASSERT_TRUE(WaitUntil([&] { return live.IsOpen(); }));
    live.OnSetLiveResolution(2);
    live.SetLiveRoi({0, 0, 64, 64});
    live.SetFormat(CaptureFormat::Raw);
    // Asks for timestamp.txt, from which the frame numbers are read below. It is set before the
    // series is made.
    shell.GetServices().profile.WriteProfileInt(u"Timestamp"_s, u"Txt"_s, 1);
    const auto fileType = [&] { return FileTypeOfShots(shell.GetServices(), shell.GetNaming(), live); };
    const QString folder = shell.Folder() + u"/shots"_s;
    runs.timelapse.Start({.everyFrame = true, .shots = 40},
                         MakeSeries(shell.GetServices(), shell.GetNaming(), folder, 1,
                                    [](double, const QString&) { return QByteArray(); }),
                         fileType);
    // Starts at -1 so that the check for 0 also fails if Finished does not come at all.
    int lost = -1;
    QObject::connect(&runs.timelapse, &Timelapse::Finished, &live, [&](int, int count) { lost = count; });
    ASSERT_TRUE(WaitUntil([&] { return !runs.timelapse.IsBusy(); }));
    EXPECT_EQ(lost, 0);
    EXPECT_EQ(QDir(folder).entryList({u"*.dng"_s}).size(), 40);
    std::vector<int> numbers; // of the frames, as they were taken
    // Without trimmed, the newline at the end of the file would give a last, empty line that has
    // no second field.
    for (const QByteArray& line : ReadWholeFile(folder + u"/timestamp.txt"_s).trimmed().split('\n'))
        numbers.push_back(line.split('\t')[1].toInt());
    // Several writers may add their lines in any order, so the numbers are sorted first. Forty
    // frames in a row then span 39; a skipped frame would widen the span.
    std::ranges::sort(numbers);
    EXPECT_EQ(numbers.back() - numbers.front(), 39);
}

TEST(Timelapse, TakesEachShotInTheFormatOfItsMoment)
{
    TimelapseProgram program;
    program.camera.rawLevel = 3000;
    program.Start(true, 4);
    program.camera.SendFrame(1);
    // Switching to raw makes the run ask for a still at once, which becomes 0002.dng even though
    // the format changes back before it is finished.
    program.live->SetFormat(CaptureFormat::Raw);
    program.camera.SendFrame(2);                   // of no use
    program.live->SetFormat(CaptureFormat::Rgb24); // the raw still is under way
    // While the still is under way the state holds more than the time-lapse bit. Equality waits
    // until that bit stands alone, and then frames count again.
    ASSERT_TRUE(WaitUntil([&] { return program.live->State() == CameraStateBits::TimeLapse; }));
    program.camera.SendFrame(3);
    // The fourth and last shot is again a raw still, so no further frame is needed to end the run.
    program.live->SetFormat(CaptureFormat::Raw);
    ASSERT_TRUE(program.Ends());
    EXPECT_EQ(program.Files().join(u' '), u"0001.png 0002.dng 0003.png 0004.dng"_s);
    // The value 3 proves that frame 2, sent while the format was raw, did not slip in as the third
    // shot.
    EXPECT_EQ(OpenImageFile(program.Folder() + u"/0003.png"_s).image.Bits()[0], 3);
    EXPECT_EQ(program.shell.failures, QStringList());
}

TEST(Timelapse, SavesEveryFrameWithItsCaptureData)
{
    constexpr int kShots = 1000;
    TimelapseProgram program;
    program.Start(true, kShots);
    EXPECT_EQ(program.Label(), u"Stop &Time-lapse"_s);
    // The 20 frames beyond the limit must be ignored.
    for (int frame = 1; frame <= kShots + 20; ++frame)
        program.camera.SendFrame(uint8_t(frame));
    EXPECT_TRUE(WaitUntil([&] { return program.Status().contains(u"saved in"_s); }));
    EXPECT_EQ(program.live->State(), 0u) << "ends by itself";
    EXPECT_EQ(program.Label(), u"Start &Time-lapse..."_s);
    EXPECT_EQ(program.Status(), u"1000 images saved in "_s + program.Folder());

    const QStringList files = program.Files();
    ASSERT_EQ(files.size(), kShots);
    for (int i = 0; i < kShots; ++i) {
        const OpenedImage opened = OpenImageFile(program.Folder() + u'/' + files[i]);
        // The mark is one byte and wraps: the 256th file holds 0 and the 257th holds 1. Together
        // with the exact number of files this shows that no frame is lost or out of place.
        ASSERT_EQ(opened.image.Bits()[0], uint8_t(i + 1)) << qPrintable(files[i]);
        ASSERT_EQ(opened.info.capture.model, u"Plugged"_s);
    }
}

TEST(Timelapse, StartsAgainWhileItsImagesAreBeingSaved)
{
    TimelapseProgram program;
    program.Start(true, 0);
    for (int frame = 0; frame < 300; ++frame)
        program.camera.SendFrame(uint8_t(frame));
    program.Toggle();
    // The second run begins while images of the first may still be waiting, so both have to share
    // the numbering without a clash.
    program.Start(true, 2);
    program.camera.SendFrame(1);
    program.camera.SendFrame(2);
    ASSERT_TRUE(program.Ends());
    // Destroying the runs writes whatever is left of either run, so 300 + 2 files can be counted.
    program.EndProgram();
    EXPECT_EQ(program.Files().size(), 302);
    EXPECT_EQ(program.shell.failures, QStringList());
}

TEST(Timelapse, TellsHowFarItIs)
{
    // With a limit of 5 the notice reads 2/5; a limit of 0 means none, and the total is left out.
    for (const auto& [shots, text] :
         {std::pair(5, "Auto Capture: 2/5; Dropped: 0"), {0, "Auto Capture: 2; Dropped: 0"}}) {
        TimelapseProgram program;
        // Without subfolders the images lie in Folder() itself, which the notice must then name.
        program.shell.GetNaming().automatic.subfolderMode = 0;
        program.Start(true, shots);
        program.camera.SendFrame(1);
        program.camera.SendFrame(2);
        const QString expected = QLatin1String(text);
        EXPECT_TRUE(WaitUntil([&] { return program.Status() == expected; })) << qPrintable(program.Status());
        EXPECT_EQ(program.shell.GetNotice().file, program.Folder()) << "for a double click";
    }
}

TEST(Timelapse, NamesTheFolderOfItsImages)
{
    TimelapseProgram program;
    program.shell.GetNaming().automatic.subfolderMode = 2;
    program.Start(true, 2);
    program.camera.SendFrame(1);
    program.camera.SendFrame(2);
    ASSERT_TRUE(program.Ends());
    // The expected folder comes from the name that the dialog promised, so promise, notice and
    // double click are held against each other.
    const QString folder = QFileInfo(program.sample).path();
    EXPECT_NE(folder, program.Folder());
    EXPECT_EQ(program.Status(), u"2 images saved in "_s + folder);
    EXPECT_EQ(program.shell.GetNotice().file, folder) << "for a double click";
}

TEST(Timelapse, AVideoThatIsStoppedBeforeItsFirstShotIsNoFault)
{
    TimelapseProgram program;
    // With an interval and no frame sent, there can be no shot before the run is stopped.
    program.Start(false, 0, program.Folder() + u"/night"_s);
    program.Toggle();
    ASSERT_TRUE(program.Ends());
    EXPECT_EQ(program.shell.failures, QStringList());
    EXPECT_EQ(program.Files(), QStringList());
}

// Shots that the codec holds back would count as waiting, and with little memory no others would be taken.
TEST(Timelapse, WritesEachShotIntoTheVideoAtOnce)
{
    TimelapseProgram program;
    program.Start(true, 0, program.Folder() + u"/night"_s, 80);
    program.camera.SendFrame(1);
    program.camera.SendFrame(2);
    // The run is still going on here, so both shots must count as saved without the flush that
    // ending it would bring.
    EXPECT_TRUE(WaitUntil([&] { return program.runs->timelapse.Target()->GetProgress().saved == 2; }));
    EXPECT_EQ(program.runs->GetSaveQueueCounts(), 0);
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
             // The loss is handled later than it is sent, so the test waits for the camera to
             // close before it ends the program.
             EXPECT_TRUE(WaitUntil([&] { return !program.live->IsOpen(); }));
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
        program.EndProgram();
        // A frame that arrives after the end must do no harm and add no file.
        program.camera.SendFrame(0);
        ASSERT_EQ(program.Files().size(), 50);
        for (const QString& file : program.Files())
            EXPECT_FALSE(OpenImageFile(program.Folder() + u'/' + file).image.IsNull());
    }
}

TEST(Timelapse, ReadsTargetAndFrameTypeForEachShot)
{
    TimelapseProgram program(true);
    Services& services = program.shell.GetServices();
    Naming& naming = program.shell.GetNaming();
    naming.automatic.imageExtension = u"fit"_s;
    naming.automatic.subfolderMode = 1; // by the target
    CTargetBox target(program.shell, *program.live);
    CImageTypeBox type(program.shell, *program.live);

    // The target is set before the start and again between the frames. Each shot has to use what
    // the boxes hold when its frame arrives, for its folder as well as its header.
    target.setEditText(u"M 42"_s);
    program.Start(true, 2);
    program.camera.SendFrame(1);
    target.setEditText(u"α Ori"_s);
    type.setCurrentText(u"Dark"_s);
    program.camera.SendFrame(2);
    ASSERT_TRUE(program.Ends());
    const CaptureInfo first = OpenImageFile(program.Folder() + u"/M 42/0001.fit"_s).info.capture;
    const CaptureInfo second = OpenImageFile(program.Folder() + u"/α Ori/0002.fit"_s).info.capture;
    EXPECT_EQ(first.object + first.imageType, u"M 42Light"_s);
    // The folder keeps the Greek letter, but FITS headers hold ASCII only, so the name is spelled
    // out there.
    EXPECT_EQ(second.object + second.imageType, u"alpha OriDark"_s);
    // A new Naming reads the stored settings, which shows that the target changed during the run
    // was kept.
    EXPECT_EQ(Naming(services).GetImageFolder(), program.Folder() + u"/α Ori"_s) << "as the next start reads it";
}

TEST(Timelapse, TakesANewTargetOnceItsNameIsWhole)
{
    TimelapseProgram program(true);
    program.shell.GetNaming().automatic.subfolderMode = 1; // by the target
    CTargetBox target(program.shell, *program.live);
    program.Start(true, 3);
    // The old text is selected so that typing replaces it.
    target.lineEdit()->selectAll();
    QTest::keyClicks(target.lineEdit(), u"M4"_s);
    program.camera.SendFrame(1);
    QTest::keyClicks(target.lineEdit(), u"2"_s);
    program.camera.SendFrame(2);
    QTest::keyClick(target.lineEdit(), Qt::Key_Return);
    program.camera.SendFrame(3);
    ASSERT_TRUE(program.Ends());
    EXPECT_EQ(QDir(program.Folder()).entryList(QDir::Dirs | QDir::NoDotAndDotDot), QStringList{u"M42"_s});
    // Frames 1 and 2 came while the name was unfinished, with "M4" and then "M42" in the box, so
    // they lie in Folder() without a target. Return made the name valid, and frame 3 went into
    // M42; no folder M4 may appear.
    EXPECT_EQ(program.Files().size(), 2);

    target.lineEdit()->selectAll();
    QTest::keyClicks(target.lineEdit(), u"M5"_s);
    EXPECT_EQ(program.shell.GetNaming().currentTarget, u"M5"_s) << "a capture by its key is named so";
    // During a batch, typing alone no longer changes the target: the box now reads M51, but the
    // name in use stays M5.
    program.live->Recorder().SetBatch(true);
    QTest::keyClicks(target.lineEdit(), u"1"_s);
    EXPECT_EQ(program.shell.GetNaming().currentTarget, u"M5"_s);
}

TEST(Timelapse, FollowsThePreferences)
{
    TimelapseProgram program;
    Services& services = program.shell.GetServices();
    // The preferences are written before the start, because the run takes them up from the
    // profile.
    services.profile.Set(ViewSettings::kCaptureDpi, 300);
    services.profile.Set(ViewSettings::kCaptureMono, true);
    CMetadataStore metadata(services);
    // With the fields disabled no time may reach the file, which the check of originalTime
    // confirms.
    for (TMetadataField& field : metadata.fields)
        field.enabled = false;
    metadata.SaveFields(services.profile);
    program.camera.model.monochrome = true;
    program.shell.GetNaming().automatic.imageExtension = u"tif"_s;
    program.Start(true, 1);
    PackedDib gray(64, 48, 24);
    // Equal bytes in the three channels make a grey picture, which a monochrome camera with the
    // mono setting has to save with 8 bits instead of 24.
    std::fill_n(gray.EditBits(), gray.Stride() * 48, uint8_t(90));
    program.camera.Send(gray, 1);
    ASSERT_TRUE(program.Ends());
    const OpenedImage opened = OpenImageFile(program.sample);
    EXPECT_EQ(opened.image.BitCount(), 8);
    // 300 dpi is 300 / 0.0254 = 11811 pixels per metre, the unit of this header.
    EXPECT_EQ(opened.image.Header().biXPelsPerMeter, 11811);
    EXPECT_EQ(opened.info.capture.originalTime, QString());
}

TEST(Timelapse, PromisesTheNameThatItWritesAndTakesNoNumberTwice)
{
    TimelapseProgram program;
    program.shell.GetNaming().automatic.imageExtension = u"jpg"_s;
    program.shell.GetServices().profile.WriteProfileString(u"QuickSave"_s, u"Path"_s, program.Folder());
    // 48 bits per pixel are 16 per channel, more than JPEG holds here, so the run falls back to
    // TIFF in spite of the chosen extension.
    PackedDib deep(64, 48, 48);
    std::fill_n(deep.EditBits(), deep.Stride() * 48, uint8_t(90));
    // Sent before the start, so that the dialog can already see how deep the pictures are when it
    // promises a name.
    program.camera.Send(deep, 1);
    program.Start(true, 2);
    EXPECT_EQ(program.sample, program.Folder() + u"/0001.tif"_s);
    program.camera.Send(deep, 2);
    program.camera.Send(deep, 3);
    ASSERT_TRUE(program.Ends());

    CScopeView& view = *CurrentVideoFrame(program.shell)->View();
    // The view still shows the deep picture, so this save becomes 0003.tif and carries on the
    // numbers of the run.
    EXPECT_TRUE(QuickSave(program.shell, view));
    program.camera.SendFrame(1); // of 8 bits
    // Runs the posted jobs so that the 8-bit frame is in the view before the next save, which can
    // then be a JPEG.
    RunPosted(program.shell.GetServices().jobs);
    EXPECT_TRUE(QuickSave(program.shell, view));
    EXPECT_EQ(program.Files().join(u' '), u"0001.tif 0002.tif 0003.tif 0004.jpg"_s);
}

// Else one message would follow the other, faster than the user can stop it.
TEST(Timelapse, EndsWhenNothingCanBeSaved)
{
    TimelapseProgram program;
    program.Start(true, 0);
    QDir(program.Folder()).removeRecursively();
    // A folder that is merely missing could be made again; a file with its name prevents that.
    EXPECT_TRUE(ReserveFile(program.Folder())) << "a file in place of the folder";
    // No limit is set, so the run can end only because saving fails.
    for (int frame = 0; frame < 20; ++frame)
        program.camera.SendFrame(1);
    EXPECT_TRUE(WaitUntil([&] { return program.live->State() == 0; }));
    EXPECT_TRUE(WaitUntil([&] { return program.Status().startsWith(u"0 images saved in"_s); }));
    // value(0) gives an empty string instead of crashing if there was no message.
    EXPECT_EQ(program.shell.failures.value(0), u"ids_errfolder"_s);
}

TEST(Timelapse, TellsWhenItsVideoIsGone)
{
    TimelapseProgram program;
    const QString path = program.Folder() + u"/night.avi"_s;
    program.Start(true, 0, path);
    program.camera.SendFrame(1);
    // The video has to exist before it can be removed in the middle of the run.
    ASSERT_TRUE(WaitUntil([&] { return QFile::exists(path); }));
    // Unix lets an open file be removed while writing goes on without an error, so the loss has to
    // be noticed when the video is finished.
    QFile::remove(path);
    program.Toggle();
    ASSERT_TRUE(program.Ends());
    EXPECT_EQ(program.shell.failures, QStringList(u"ids_recordmissing"_s));
    EXPECT_FALSE(program.Status().startsWith(u"Saved"_s)) << qPrintable(program.Status());
}

namespace {
// An image source whose copy runs out of memory, for a shot that fails before there is a picture
// to save.
struct MemoryIsFull : ImageSource {
    QSize Size() const override { return {4, 4}; }
    void Paint(QPainter&, const ViewMap&, const QRectF&) override {}
    PackedDib Copy(CaptureInfo*) const override { throw std::bad_alloc(); }
};
} // namespace

TEST(Timelapse, AShotThatFailsDoesNotEndTheProgram)
{
    TimelapseProgram program;
    Services& services = program.shell.GetServices();
    const Naming& naming = program.shell.GetNaming();
    MemoryIsFull played;
    // Given a source, the run takes its shots from what that shows and not from the camera, so no
    // frame is sent.
    program.runs->timelapse.Start(
        {.everyFrame = true}, MakeSeries(services, naming, program.Folder(), {}, {}), [] { return ShotFileType(); },
        &played);
    // The slot is called directly by emit, so an exception that left it would come out here. It
    // has to be caught inside and turned into a message.
    EXPECT_NO_THROW(emit played.FrameShown());
    EXPECT_EQ(program.shell.failures, QStringList(u"ids_memory"_s));
}

namespace {
// Accepts shots without storing them, so that the test below depends on the schedule alone.
struct AnyTarget : ShotTarget {
    bool Add(const CameraFrame&, const ShotContext&) override { return true; }
    ShotProgress GetProgress() const override { return {}; }
    QString Path() const override { return {}; }
    bool IsVideo() const override { return false; }
};
} // namespace

TEST(Timelapse, KeepsItsSchedule)
{
    // The interval is 2 seconds, counted from the first frame, which is not taken itself. Starting
    // at 5, shots are due at 7 and 9, so 7.1 and 9 are taken. After the pause, 11 is taken once
    // for the intervals missed, and the next is due at 12, not at 13.
    const struct {
        const char* what;
        bool everyFrame;
        double frames[6]; // when they come, in seconds
        int taken;
    } rows[] = {
        {"every frame", true, {0, 0.1, 0.2, 0.3, 0.4, 0.5}, 6},
        {"the first after each interval", false, {5, 6.9, 7.1, 8.9, 9, 10.9}, 2},
        {"a slow camera gives all", false, {0, 5, 10, 15, 20, 25}, 5},
        {"nothing is made up for after a pause", false, {0, 11, 11.1, 11.2, 11.9, 12}, 2},
    };
    for (const auto& row : rows) {
        SCOPED_TRACE(row.what);
        AnyTarget target;
        ShotTaker taker(target, {.everyFrame = row.everyFrame, .interval = 2});
        taker.SetContext({LiveFixture().live->Context()});
        // The test does not wait between frames, so the schedule must follow their timestamps, in
        // microseconds, and not the clock: 7.1 seconds becomes 7100000.
        for (const double seconds : row.frames)
            taker.TimeLapseStep({.image = PackedDib(4, 4, 8), .timestamp = uint64_t(seconds * 1e6)});
        EXPECT_EQ(taker.GetCounts().taken, row.taken);
    }
}
