#include "capture/record/batchrecord.h"

#include "capture/commandids.h"
#include "capture/livefixture.h"
#include "capture/record/batchrecorddlg.h"
#include "capture/register.h"
#include "files/formats/ser.h"
#include "modal.h"
#include "view/commands.h"
#include "view/save/save.h"
#include "widgets/numedit.h"

#include <QCheckBox>
#include <QDir>

using namespace Qt::StringLiterals;

namespace {

struct BatchProgram : LiveFixture {
    CaptureRuns runs{shell.GetServices(), shell.GetNaming(), *live};
    CommandTable table{false};
    PluggedCamera* camera;

    BatchProgram()
    {
        RegisterRecordCommands(table, *live, runs.batch);
        AttachLiveWindow(shell, *live, runs);
        shell.GetNaming().recordFolder = Folder();
        shell.GetNaming().record.ext = 0;
        camera = &Open();
    }

    bool Run(CommandId id) { return ::Run(*table.Find(id), {shell}); }

    // As a user who wants recordings of 4 frames each.
    void Start(int number, int pause)
    {
        const WithDialogs<CBatchRecordDlg> user([&](CBatchRecordDlg& dialog) {
            dialog.findChild<CNumEdit*>(u"Number"_s)->SetValue(number);
            dialog.findChild<CNumEdit*>(u"Inteval"_s)->SetValue(pause);
            dialog.findChild<QCheckBox*>(u"LimitFrameOn"_s)->setChecked(true);
            dialog.findChild<CNumEdit*>(u"LimitFrame"_s)->SetValue(4);
            dialog.accept();
        });
        EXPECT_TRUE(Run(CaptureCommands::kBatchRecord));
    }

    // The camera goes on until something has happened.
    bool SendUntil(const std::function<bool()>& happened)
    {
        return QTest::qWaitFor([&] {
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
    EXPECT_TRUE(program.SendUntil([&] { return program.live->RecordingStatus().frames > 0; }));
    EXPECT_TRUE(program.Run(CaptureCommands::kRecord));
    EXPECT_TRUE(QTest::qWaitFor([&] { return program.Status().startsWith(u"Batch recording: 1/4; Pause=00:0"_s); }))
        << qPrintable(program.Status());
    EXPECT_TRUE(program.Run(CaptureCommands::kRecord)) << "without waiting";
    EXPECT_TRUE(program.SendUntil([&] { return program.Batch().Done() == 2; }));
    EXPECT_TRUE(program.Run(CaptureCommands::kBatchRecord)) << "during the pause";
    EXPECT_FALSE(program.Batch().IsRunning());
    EXPECT_EQ(program.Status(), QString());
    EXPECT_EQ(program.Files().size(), 2);
}

TEST(BatchRecord, EndsWhenOneCantStart)
{
    BatchProgram program;
    program.Start(3, 1);
    EXPECT_TRUE(program.SendUntil([&] { return program.Batch().Done() == 1; }));
    QDir(program.Folder()).removeRecursively();
    EXPECT_TRUE(ReserveFile(program.Folder())) << "a file in place of the folder";
    EXPECT_TRUE(program.SendUntil([&] { return !program.Batch().IsRunning(); }));
    EXPECT_EQ(program.shell.failures, QStringList(u"ids_errfolder"_s));
}
