/*
 * Tests how audit rows get into the database, how they are paged and exported, and how the whole
 * database is backed up and restored. Written rows wait in a queue until they are stored, and a
 * flush that fails keeps them for the next try. Text and Tags flush by themselves; before other
 * ways of reading, the test has to do it. The backup tests spoil files by SQL or by bytes and then
 * compare roles, tags and failure keys, since a failed operation must leave its target as it was.
 */
#include "lab.h"

#include "users/backup.h"
#include "waituntil.h"
#include "widgets/messages.h"

#include <QDir>

TEST(AuditLog, LosesNoRowOfThreeThreadsAndASecondCopy)
{
    constexpr int kRows = 3334;
    Lab lab;
    LogQueue secondCopy(lab.file);
    {
        // The threads are joined at the end of this block, so all 3 * 3334 = 10002 rows are queued
        // before the flush.
        std::vector<std::jthread> threads;
        for (int thread = 0; thread < 3; ++thread)
            threads.emplace_back([thread] {
                // Width 4 pads with blanks, so that sorting by text is sorting by number ("   9"
                // before "  10"). The last check relies on it to show that the rows of a thread
                // kept their order.
                for (int i = 0; i < kRows; ++i)
                    WriteFileAuditLog("ids_snap", u"/it's/%1/%2"_s.arg(thread).arg(i, 4));
            });
        for (int i = 0; i < 100; ++i)
            secondCopy.Add({u"bob"_s, "ids_opcam", {}});
    }
    EXPECT_TRUE(secondCopy.Flush());
    EXPECT_TRUE(lab.accounts->LogoutAtExit());
    // Nothing is taken after the logout, which stays the last row.
    WriteAuditLog("ids_snap", u"too late"_s);

    EXPECT_EQ(lab.Text("SELECT CreateBy || ' ' || Para || ' ' || COUNT(*) FROM Log GROUP BY Para ORDER BY Para;"),
              "admin login 1|admin logout 1|bob opcam 100|admin snap:path 10002");
    EXPECT_EQ(lab.Text("SELECT Para FROM Log ORDER BY Id DESC LIMIT 1;"), "logout");
    EXPECT_EQ(lab.Text("SELECT Log FROM Log WHERE Log LIKE '%/1/%' ORDER BY Id;"),
              lab.Text("SELECT Log FROM Log WHERE Log LIKE '%/1/%' ORDER BY Log;"));
}

TEST(AuditLog, KeepsItsRowsWhileTheDatabaseIsLocked)
{
    Lab lab(u"admin"_s, 10);
    std::atomic<int> reports = 0;
    SetFailureReporter([&reports](const Failure&) { ++reports; });
    {
        SqliteConnection other(lab.file);
        const SqliteTransaction lock(other, SqliteTransaction::Kind::Write);
        WriteAuditLog("ids_opcam");
        EXPECT_FALSE(lab.accounts->Queue().Flush());
        WriteAuditLog("ids_clcam");
        // A failed logout leaves no row behind: once the lock is gone, opcam and clcam are stored
        // first and logout follows once.
        EXPECT_FALSE(lab.accounts->LogoutAtExit());
    }
    EXPECT_TRUE(WaitUntil([&] { return lab.accounts->LogoutAtExit(); }));
    EXPECT_EQ(lab.Tags(), "login|opcam|clcam|logout");
    EXPECT_EQ(reports, 1);
}

// Our locks on an open database would be gone as soon as a file dialog shows its folder, and with them the journal.
TEST(AuditLog, NoJournalIsOpenWhileNothingIsWritten)
{
    Lab lab;
    lab.accounts->AddUser({u"ann"_s, u"S"_s}, u"1"_s);
    EXPECT_EQ(lab.Tags(), "login|newusr");
    lab.accounts->RequireAdministrator();
    // The pattern would also find -journal, -wal and -shm files beside the database.
    EXPECT_EQ(QDir(lab.Folder()).entryList({u"*.db*"_s}), QStringList(QFileInfo(lab.file.path).fileName()));
}

TEST(AuditLog, PagesAreRightWithAndWithoutGaps)
{
    Lab lab;
    // The login is row 1, these are 2 to 10. With the newest first, offset 4 skips 10 to 7 and
    // shows 6 to 3.
    for (int i = 0; i < 9; ++i)
        WriteAuditLog("ids_opcam");
    lab.accounts->Queue().Flush();
    LogPages pages(lab.Db());
    const auto ids = [&pages](int offset) {
        std::vector<qint64> found;
        for (const LogRow& row : pages.Rows(offset, 4))
            found.push_back(row.id);
        return found;
    };
    pages.Recount();
    EXPECT_EQ(ids(4), (std::vector<qint64>{6, 5, 4, 3}));
    EXPECT_EQ(ids(8), (std::vector<qint64>{2, 1}));
    // Leaves 9, 7, 6, 5, 3, 2 and 1, so offset 4 now starts at 3: with gaps, an id can't be
    // computed from the offset.
    lab.Db().Execute("DELETE FROM Log WHERE Id IN (4, 8, 10);");
    pages.CountNewRows();
    EXPECT_EQ(ids(4), (std::vector<qint64>{3, 2, 1}));
}

TEST(AuditLog, ExportQuotesAndKeepsTheDaylightSavingOfEachDay)
{
    const QByteArray zone = qgetenv("TZ");
    // UTC+1, and UTC+2 from the last Sunday of March to the last one of October. So 12:00 in
    // January becomes 13:00, and 23:00 in July becomes 1:00 of the next day.
    qputenv("TZ", "CET-1CEST,M3.5.0,M10.5.0/3");
    const auto restoreZone = qScopeGuard([&zone] { zone.isNull() ? qunsetenv("TZ") : qputenv("TZ", zone); });
    Lab lab(kNobody);
    // NULL gives an empty field, a date that can't be read stays as it is, and a field with a
    // comma or quotes is quoted, with its own quotes doubled.
    lab.Db().Execute("INSERT INTO Log(CreateBy, CreateDate, Log) VALUES('a', '2026-01-15 12:00:00', 'x, \"y\"'), "
                     "('ä', '2026-07-15 23:00:00', NULL), ('b', 'soon', 'z');");
    const QString path = lab.Path("log.csv");
    const QByteArray csv = "3,b,soon,z\r\n2,ä,2026-07-16 01:00:00,\r\n1,a,2026-01-15 13:00:00,\"x, \"\"y\"\"\"\r\n";
    Progress progress;
    ExportLogCsv(lab.file, path, progress);
    EXPECT_EQ(ReadWholeFile(path), csv);
    EXPECT_TRUE(FormatLogDate(u"2026-07-15 23:00:07"_s).contains("1:00:07"_L1));
    EXPECT_FALSE(FormatLogDate(u"2026-07-15 23:00:07"_s).contains("CEST"_L1));

    EXPECT_EQ(FailureKeyOf([&] { ExportLogCsv(lab.file, lab.Path("no/log.csv"), progress); }), "ids_savefilefail2");
    EXPECT_EQ(FailureKeyOf([&] { ExportLogCsv(lab.file, lab.file.path, progress); }), "ids_isuserdb");
    progress.Cancel();
    EXPECT_THROW(ExportLogCsv(lab.file, path, progress), Cancelled);
    EXPECT_EQ(ReadWholeFile(path), csv);
}

namespace {
QStringList KeptCopies(const Lab& lab)
{
    return QDir(lab.Folder()).entryList({u"*-before-restore-*"_s});
}
} // namespace

TEST(UserBackup, RestoreReplacesAllAndKeepsACopy)
{
    Lab lab;
    Progress progress;
    // In an SQLite URI, ? and # would end the path.
    const QString path = lab.Path("a?b#.bak");
    EXPECT_EQ(FailureKeyOf([&] { BackupUserDb(lab.file, lab.file.path, progress); }), "ids_isuserdb");
    EXPECT_EQ(FailureKeyOf([&] { BackupUserDb(lab.file, lab.Path("no/a.bak"), progress); }), "ids_savefilefail2");
    BackupUserDb(lab.file, path, progress);
    // If this trigger came along with the restored tables, the restored and opcam rows below would
    // be swallowed.
    SqliteConnection({path}).Execute("CREATE TRIGGER Mute BEFORE INSERT ON Log BEGIN SELECT RAISE(IGNORE); END;");
    // Added after the backup: the first restore removes ann, and the copy that it keeps brings ann
    // back.
    lab.accounts->AddUser({u"ann"_s, u"S"_s}, u"1"_s);
    lab.accounts->Queue().Flush();

    RestoreUserDb(lab.file, path, u"admin"_s, progress);
    WriteAuditLog("ids_opcam");
    EXPECT_EQ(lab.Roles(), "admin=A|bob=O");
    EXPECT_EQ(lab.Tags(), "login|restored|opcam");

    ASSERT_EQ(KeptCopies(lab).size(), 1);
    RestoreUserDb(lab.file, lab.Folder() + u'/' + KeptCopies(lab).first(), u"admin"_s, progress);
    EXPECT_EQ(lab.Roles(), "admin=A|ann=S|bob=O");
    EXPECT_EQ(lab.Tags(), "login|newusr|restored");
}

TEST(UserBackup, TakesThePlaceOfADeletedDatabase)
{
    Lab lab;
    Progress progress;
    const QString path = lab.Path("users.bak");
    BackupUserDb(lab.file, path, progress);
    QString report;
    SetFailureReporter([&report](const Failure& failure) { report += FailureText(failure); });
    // An open connection keeps a deleted file alive on Linux, so writing could seem to succeed
    // there and be lost.
    for (const char* suffix : {"", "-wal", "-shm"})
        QFile::remove(lab.file.path + QLatin1String(suffix));

    WriteAuditLog("ids_opcam");
    EXPECT_FALSE(lab.accounts->Queue().Flush());
    EXPECT_TRUE(report.contains("was deleted"_L1) && report.contains(lab.file.path)) << qPrintable(report);
    EXPECT_EQ(FailureKeyOf([&] { lab.accounts->DeleteUser({u"bob"_s, u"O"_s}); }), "ids_accbroken");
    EXPECT_EQ(FailureKeyOf([&] { BackupUserDb(lab.file, path, progress); }), "ids_accbroken");
    EXPECT_FALSE(QFile::exists(lab.file.path)) << "an empty one would have no administrator";

    ASSERT_TRUE(QFile::copy(path, lab.file.path));
    // The queue still has the opcam row and writes it into the file that came back.
    EXPECT_TRUE(WaitUntil([&] { return lab.accounts->Queue().Flush(); }));
    const auto deleteBob = [&lab] { lab.accounts->DeleteUser({u"bob"_s, u"O"_s}); };
    // The first call finds another file than the one it had open and fails; the next one works on
    // the new file.
    EXPECT_EQ(FailureKeyOf(deleteBob), "ids_accbroken") << "this is another one";
    deleteBob();
    EXPECT_EQ(lab.Tags(), "login|opcam|delusr");
}

TEST(UserBackup, IsNotReplacedByADamagedDatabase)
{
    Lab lab;
    Progress progress;
    const QString path = lab.Path("users.bak");
    BackupUserDb(lab.file, path, progress);
    const QByteArray whole = ReadWholeFile(path);
    lab.accounts.reset(); // which writes all into the file
    QByteArray bytes = ReadWholeFile(lab.file.path);
    // The length stays the same, but table and index no longer agree on the name. The backup must
    // notice this before it replaces the good one.
    ReplaceFile(lab.file.path, bytes.replace(bytes.indexOf("bob"), 3, "rob"));
    EXPECT_EQ(FailureKeyOf([&] { BackupUserDb(lab.file, path, progress); }), "ids_accbroken");
    EXPECT_EQ(ReadWholeFile(path), whole);
}

TEST(UserBackup, ABadFileChangesNothing)
{
    using Spoil = std::function<void(const QString&)>;
    const auto sql = [](std::vector<const char*> statements) -> Spoil {
        return [statements](const QString& path) {
            SqliteConnection db({path});
            for (const char* statement : statements)
                db.Execute(statement);
        };
    };
    // Two rows with Id 1 fit into a table without a key and pass the checks, but not the copying,
    // hence ids_accfail instead of ids_badbackup. The Id 9223372036854775806 leaves a single
    // number above it, too few for a log that goes on. An administrator without a password, or
    // with a leading blank in the name, which a login would trim, could not log in and therefore
    // doesn't count.
    const struct {
        const char* what;
        Spoil spoil;
        const char* failure;
    } rows[] = {
        {"missing", [](const QString& path) { QFile::remove(path); }, "ids_filenofound"},
        {"empty", [](const QString& path) { ReplaceFile(path, {}); }, "ids_badbackup"},
        {"text", [](const QString& path) { ReplaceFile(path, QByteArray(9000, 'x')); }, "ids_badbackup"},
        {"cut", [](const QString& path) { ReplaceFile(path, ReadWholeFile(path).left(9000)); }, "ids_badbackup"},
        {"index differs",
         [](const QString& path) {
             QByteArray bytes = ReadWholeFile(path);
             ReplaceFile(path, bytes.replace(bytes.indexOf("bob"), 3, "rob"));
         },
         "ids_badbackup"},
        {"no log", sql({"DROP TABLE Log;"}), "ids_badbackup"},
        {"other columns", sql({"ALTER TABLE Log DROP COLUMN Para;"}), "ids_badbackup"},
        {"no numbers left", sql({"UPDATE Log SET Id = 9223372036854775806;"}), "ids_badbackup"},
        {"no administrator", sql({"UPDATE User SET Role = 'S';"}), "ids_backupnoadmin"},
        {"no password", sql({"UPDATE User SET Password = '';"}), "ids_backupnoadmin"},
        {"name with a blank", sql({"UPDATE User SET Name = ' ' || Name;"}), "ids_backupnoadmin"},
        {"fails half way",
         sql({"DROP TABLE Log;", "CREATE TABLE Log(Id, CreateBy, CreateDate, Log, Para);",
              "INSERT INTO Log(Id, CreateBy) VALUES(1, 'bob'), (1, 'bob');"}),
         "ids_accfail"},
        {"a user twice",
         sql({"CREATE TABLE Twice AS SELECT * FROM User UNION ALL SELECT * FROM User;", "DROP TABLE User;",
              "ALTER TABLE Twice RENAME TO User;"}),
         "ids_badbackup"},
    };
    Lab lab;
    Progress progress;
    const QString path = lab.Path("bad.bak");
    BackupUserDb(lab.file, path, progress);
    const QByteArray whole = ReadWholeFile(path);
    // Comes after the backup, so bob would be back in Roles if a failed restore left something
    // behind. It also keeps the log in the backup at one row, to which the statements above can
    // give one fixed Id.
    lab.accounts->DeleteUser({u"bob"_s, u"O"_s});
    for (const auto& row : rows) {
        SCOPED_TRACE(row.what);
        // The damage of one row must not add to that of the next.
        ReplaceFile(path, whole);
        row.spoil(path);
        EXPECT_EQ(FailureKeyOf([&] { RestoreUserDb(lab.file, path, u"admin"_s, progress); }), row.failure);
        EXPECT_EQ(lab.Roles(), "admin=A");
        EXPECT_EQ(lab.Tags(), "login|delusr");
        EXPECT_TRUE(KeptCopies(lab).isEmpty());
    }
}
