/*
 * Records from a simulated camera, singly and in batches, and checks the files, the status text
 * and which commands are enabled. BatchProgram sets up the live window and the commands, and its
 * Start() answers the batch dialog like a user. The camera sends nothing by itself: a recording
 * advances only while SendUntil() runs or a test sends a frame, whereas WaitUntil() just lets time
 * pass. The last tests set format options through their dialogs and then look at the file, which
 * is complete only when the camera's state is back to 0.
 */
#include "capture/record/batchrecord.h"

#include "capture/commandids.h"
#include "capture/live/liverecorder.h"
#include "capture/livefixture.h"
#include "capture/pages/formatdlgs.h"
#include "capture/pages/pagedialog.h"
#include "capture/pages/quickrecordpage.h"
#include "capture/register.h"
#include "files/formats/ser.h"
#include "modal.h"
#include "view/commands.h"
#include "view/save/save.h"
#include "waituntil.h"
#include "widgets/numedit.h"

#include <QCheckBox>
#include <QComboBox>
#include <QDir>
#include <QLabel>
#include <random>

using namespace Qt::StringLiterals;

namespace {

struct BatchProgram : LiveFixture {
    // Uses the shell and the live window of the base class, and the command registered in the
    // constructor refers to its batch.
    CaptureRuns runs{shell.GetServices(), shell.GetNaming(), *live};
    CommandTable table{false};
    PluggedCamera* camera;

    BatchProgram()
    {
        RegisterRecordCommands(table, *live, runs.batch);
        AttachLiveWindow(shell, *live, runs);
        shell.GetNaming().recordFolder = Folder();
        // Gives SER files, whose frame count the tests read back with SerReader.
        shell.GetNaming().record.ext = 0;
        camera = &Open();
    }

    bool Run(CommandId id) { return ::Run(*table.Find(id), {shell}); }

    // As a user who wants recordings of 4 frames each.
    void Start(int number, int pause)
    {
        // The dialog opens and closes within Run() below, so its answers have to be in place
        // before the command runs.
        const WithDialogs<PageDialog> user([&](PageDialog& dialog) {
            const auto warns = [&] {
                return std::ranges::any_of(dialog.findChildren<QLabel*>(), [](const QLabel* label) {
                    // The text alone is not enough: the label may exist but be hidden, as it has
                    // to be once a limit is set.
                    return label->isVisible() && label->text().startsWith(u"Without a limit"_s);
                });
            };
            EXPECT_TRUE(warns());
            dialog.findChild<QCheckBox*>(u"LimitFrameOn"_s)->setChecked(true);
            dialog.findChild<CNumEdit*>(u"LimitFrame"_s)->SetValue(4);
            EXPECT_FALSE(warns());
            dialog.findChild<CNumEdit*>(u"Number"_s)->SetValue(number);
            dialog.findChild<CNumEdit*>(u"Inteval"_s)->SetValue(pause);
            dialog.accept();
        });
        EXPECT_TRUE(Run(CaptureCommands::kBatchRecord));
    }

    // The camera goes on until something has happened.
    bool SendUntil(const std::function<bool()>& happened)
    {
        return WaitUntil([&] {
            // One frame goes out before each look, so the condition sees its effect at the next
            // look at the latest.
            camera->SendFrame(1);
            return happened();
        });
    }

    BatchRecord& Batch() { return runs.batch; }
    QString Folder() const { return shell.Folder() + u"/videos"_s; }
    QStringList Files() const { return QDir(Folder()).entryList(QDir::Files, QDir::Name); }
    QString Status() { return shell.status[kSaveNoticeField]; }
};

} // namespace

TEST(BatchRecord, RecordsASeries)
{
    BatchProgram program;
    program.Start(3, 0);
    EXPECT_TRUE(program.Batch().IsRunning());
    EXPECT_TRUE(program.SendUntil([&] { return !program.Batch().IsRunning(); }));
    // The batch may end only with the camera free again.
    EXPECT_EQ(program.live->State(), 0u);
    ASSERT_EQ(program.Files().size(), 3);
    for (const QString& file : program.Files())
        EXPECT_EQ(SerReader(program.Folder() + u'/' + file).Header().frameCount, 4) << qPrintable(file);
    EXPECT_EQ(program.shell.failures, QStringList());
}

TEST(BatchRecord, TheUserMayGoOnAndEnd)
{
    BatchProgram program;
    program.Start(4, 60);
    EXPECT_TRUE(program.SendUntil([&] { return program.live->Recorder().Status().frames > 0; }));
    // The same command has two meanings in a batch: during a recording it ends that recording and
    // the pause begins, and during the pause it starts the next recording at once.
    EXPECT_TRUE(program.Run(CaptureCommands::kRecord));
    // The pause of 60 s is shown as 01:00. No frames are needed here, as the recording has already
    // ended.
    EXPECT_TRUE(WaitUntil([&] { return program.Status().contains(u"/01:00"_s); }));
    EXPECT_TRUE(program.Status().startsWith(u"Batch recording: 1/4; Time=00:"_s)) << qPrintable(program.Status());
    EXPECT_TRUE(program.Run(CaptureCommands::kRecord)) << "without waiting";
    // Nobody stops the second recording; it ends at its limit of 4 frames.
    EXPECT_TRUE(program.SendUntil([&] { return program.Batch().Done() == 2; }));
    EXPECT_TRUE(program.Run(CaptureCommands::kBatchRecord)) << "during the pause";
    EXPECT_FALSE(program.Batch().IsRunning());
    EXPECT_FALSE(program.Status().startsWith(u"Batch"_s));
    // One recording stopped by hand and one that reached its limit; ending the batch in the pause
    // adds no third.
    EXPECT_EQ(program.Files().size(), 2);
}

TEST(BatchRecord, StartsOnlyWhenTheCameraIsFree)
{
    using enum CameraDeviceType;
    // A batch needs a Standard camera with nothing going on. A single recording is possible with
    // the other types too, and its command stays enabled during a recording because it also stops
    // it.
    const struct {
        const char* what;
        CameraDeviceType type;
        uint32_t state;
        bool record, batch;
    } rows[] = {
        {"idle", Standard, 0, true, true},
        {"a time-lapse runs", Standard, TimeLapse, false, false},
        {"a still is being taken", Standard, TakingStill, false, false},
        {"a recording can always be stopped", Standard, Recording | TimeLapse, true, false},
        {"a network camera", Network, 0, true, false},
        {"a USB camera", Uvc, 0, true, false},
    };
    for (const auto& row : rows) {
        SCOPED_TRACE(row.what);
        BatchProgram program;
        program.camera->model.type = row.type;
        program.live->BroadcastCameraState(true, CameraStateBits(row.state));
        EXPECT_EQ(IsEnabled(*program.table.Find(CaptureCommands::kRecord), {program.shell}), row.record);
        EXPECT_EQ(IsEnabled(*program.table.Find(CaptureCommands::kBatchRecord), {program.shell}), row.batch);
        // The bits were set by hand without a real recording or time-lapse, so they are taken back
        // by hand before the program is torn down.
        program.live->BroadcastCameraState(false, CameraStateBits(row.state));
    }
}

// Whose disk may have fallen asleep during the pause, or not answer any more.
TEST(BatchRecord, TheWindowDoesNotMakeTheFolderOfTheNextOne)
{
    for (const bool isStopped : {false, true}) {
        SCOPED_TRACE(isStopped);
        BatchProgram program;
        // The long pause keeps the second recording from starting by itself before the folder is
        // gone and the workers are held up.
        program.Start(2, 60);
        ASSERT_TRUE(program.SendUntil([&] { return program.Batch().Done() == 1; }));
        QDir(program.Folder()).removeRecursively();
        // With the workers held until the latch is released, a folder that appears in the next 50
        // ms could only have been made by the window's thread.
        const auto latch = KeepWorkersBusy(program.shell);
        program.Run(CaptureCommands::kRecord); // without waiting
        QTest::qWait(50);
        EXPECT_FALSE(QFileInfo::exists(program.Folder()));
        // Ends the batch while the start of its second recording is still waiting for a worker.
        if (isStopped) program.Run(CaptureCommands::kBatchRecord);
        latch->count_down();
        // Gives the released workers time to carry on, so that a recording which should have been
        // dropped would show up in the count.
        QTest::qWait(200);
        EXPECT_TRUE(program.SendUntil([&] { return !program.Batch().IsRunning(); }));
        // The first file went with the folder, so only the second recording can count: none if the
        // batch was stopped, otherwise one.
        EXPECT_EQ(program.Files().size(), isStopped ? 0 : 1);
    }
}

TEST(BatchRecord, EndsWhenOneCantStart)
{
    BatchProgram program;
    program.Start(3, 1);
    EXPECT_TRUE(program.SendUntil([&] { return program.Batch().Done() == 1; }));
    QDir(program.Folder()).removeRecursively();
    // With a file of that name the folder can't be made again, so the second recording fails when
    // the pause of 1 s is over.
    EXPECT_TRUE(ReserveFile(program.Folder())) << "a file in place of the folder";
    EXPECT_TRUE(program.SendUntil([&] { return !program.Batch().IsRunning(); }));
    // Exactly one message: the batch gives up after the failure and doesn't try the third
    // recording.
    EXPECT_EQ(program.shell.failures, QStringList(u"ids_errfolder"_s));
}

TEST(Record, AsksFirstUnlessItIsQuick)
{
    BatchProgram program;
    bool confirm = false;
    int asked = 0;
    const WithDialogs<PageDialog> user([&](PageDialog& dialog) {
        ++asked;
        dialog.findChild<QLineEdit*>(u"prefix"_s)->setText(u"Cell"_s);
        confirm ? dialog.accept() : dialog.reject();
    });
    // Runs the command, sends frames until some are recorded, then stops with kRecord and waits
    // until the camera is free for the next call.
    const auto recordOne = [&](CommandId id) {
        program.Run(id);
        ASSERT_TRUE(program.SendUntil([&] { return program.live->Recorder().Status().frames > 0; }));
        program.Run(CaptureCommands::kRecord);
        ASSERT_TRUE(WaitUntil([&] { return program.live->State() == 0; }));
    };
    program.Run(CaptureCommands::kRecord);
    EXPECT_EQ(program.live->State(), 0u) << "cancelled";
    confirm = true;
    recordOne(CaptureCommands::kRecord);
    recordOne(CaptureCommands::kRecordAtOnce);
    // From here on kRecord, too, starts without the dialog.
    program.shell.GetServices().profile.Set(kQuickRecord, true);
    recordOne(CaptureCommands::kRecord);
    // Asked for the cancelled recording and for the confirmed one. The other two start at once but
    // keep the accepted title, which makes three files with "Cell".
    EXPECT_EQ(asked, 2);
    EXPECT_EQ(program.Files().filter(u"Cell"_s).size(), 3);
}

TEST(Record, AnMp4FileGrowsWithTheChosenBitrate)
{
    const auto sizeAt = [](int percent) {
        // A program of its own for each size, so the percentage chosen for one doesn't carry over
        // to the other.
        BatchProgram program;
        const WithDialogs<QDialog> user([&](QDialog& dialog) {
            dialog.findChild<CNumEdit*>()->SetValue(percent);
            dialog.accept();
        });
        trelm_record_options(nullptr, program.shell.GetServices().profile);
        PackedDib noise(64, 48, 8);
        // Noise can hardly be compressed, so the bitrate decides the size. The generator starts
        // from its default seed each time, which gives both files the same picture.
        std::generate_n(noise.EditBits(), 64 * 48, std::minstd_rand());
        program.live->Recorder().Start(program.shell.Folder() + u"/noise.mp4"_s, {.frames = 1});
        program.camera->Send(noise, 1);
        EXPECT_TRUE(WaitUntil([&] { return program.live->State() == 0; }));
        return program.live->Recorder().Status().bytes;
    };
    // The margin of 500 bytes keeps a trifling difference between the files from passing as the
    // effect of the bitrate.
    EXPECT_GT(sizeAt(400), sizeAt(25) + 500);
}

TEST(Record, LaysOutSerSamplesAsChosen)
{
    const struct {
        bool bigEndian, stretch;
        const char* bytes; // of the sample 0x0abc
        int depth;
    } rows[] = {
        {false, false, "bc0a", 12}, {true, false, "0abc", 12}, {false, true, "c0ab", 16}, {true, true, "abc0", 16}};
    for (const auto& row : rows) {
        SCOPED_TRACE(row.bytes);
        BatchProgram program;
        CSerDlg dialog(nullptr, program.shell.GetServices().profile);
        dialog.findChild<QComboBox*>(u"byteOrder"_s)->setCurrentIndex(row.bigEndian);
        dialog.findChild<QComboBox*>(u"zeroPadding"_s)->setCurrentIndex(row.stretch);
        // Stores the choices in the profile, so it has to come before the recording starts.
        dialog.accept();
        PackedDib image(64, 48, 12);
        std::fill_n(reinterpret_cast<uint16_t*>(image.EditBits()), 64 * 48, uint16_t(0x0abc));
        QFile file(program.shell.Folder() + u"/deep.ser"_s);
        program.live->Recorder().Start(file.fileName(), {.frames = 1});
        program.camera->Send(image, 1);
        ASSERT_TRUE(WaitUntil([&] { return program.live->State() == 0; }));

        ASSERT_TRUE(file.open(QIODevice::ReadOnly));
        // The samples follow the SER header of 178 bytes: 64 * 48 of them with 2 bytes each, all
        // the same.
        EXPECT_EQ(file.readAll().mid(178, 64 * 48 * 2), QByteArray::fromHex(row.bytes).repeated(64 * 48));
        SerReader reader(file.fileName());
        EXPECT_EQ(reader.Header().depth, row.depth);
        const PackedDib read = reader.ReadFrame(0);
        // The reader undoes the byte order but not the stretching, so both byte orders give the
        // same number.
        EXPECT_EQ(*reinterpret_cast<const uint16_t*>(read.Bits()), row.stretch ? 0xabc0 : 0x0abc);
        EXPECT_EQ(reader.Header().bigEndian, row.bigEndian);
    }
}
