#include "users/backup.h"

#include "base/text.h"
#include "users/logtable.h"
#include "users/passwords.h"
#include "users/userdb.h"

#include <QFileInfo>
#include <QTemporaryFile>
#include <cerrno>
#include <cstdio>

using namespace Qt::StringLiterals;

namespace {
void CheckIntegrity(SqliteConnection& db, const char* pragma, const Failure& failure)
{
    SqliteStatement result = db.Query(pragma);
    if (result.Next() && result.Text(0) != "ok"_L1) throw Failure(failure.Key(), failure.Arguments(), result.Text(0));
}

bool BackupHasAdministrator(SqliteConnection& db)
{
    SqliteStatement users =
        db.Query("SELECT Name, Password FROM backup.User WHERE Role = 'A' COLLATE BINARY AND typeof(Name) = 'text';");
    while (users.Next()) {
        const QString name = users.Text(0);
        const bool canBeTyped = !name.isEmpty() && name == name.trimmed() && std::ranges::all_of(name, [](QChar c) {
            return c.category() != QChar::Other_Control && c != QChar::ReplacementCharacter;
        });
        if (canBeTyped && IsPasswordDigest(users.Text(1))) return true;
    }
    return false;
}

// The file's own tables may lack the constraints of ours.
bool BackupRowsFit(SqliteConnection& db)
{
    constexpr qint64 kHighestId = qint64(1) << 62; // beyond it, the log could run out of numbers
    db.Execute("SELECT Id, CreateBy, CreateDate, Log, Para FROM backup.Log LIMIT 0;");
    return db.Number("SELECT COUNT(DISTINCT Name) = COUNT(Name) AND COUNT(Role || Password) = COUNT(*) "
                     "FROM backup.User;") &&
           db.Number("SELECT COUNT(CreateBy) = COUNT(*) AND IFNULL(MAX(Id), 0) <= ? FROM backup.Log;", {kHighestId});
}

void AttachCheckedBackup(SqliteConnection& db, const QString& path)
{
    if (!QFileInfo(path).isFile()) throw Failure("ids_filenofound", {path});
    try {
        db.AttachReadOnly(path, u"backup"_s);
        if (db.Number("SELECT COUNT(*) FROM backup.sqlite_master "
                      "WHERE type = 'table' AND name IN ('User', 'Log');") != 2)
            throw Failure("ids_badbackup");
        CheckIntegrity(db, "PRAGMA backup.integrity_check(1);", Failure("ids_badbackup"));
        if (!BackupRowsFit(db)) throw Failure("ids_badbackup");
        if (BackupHasAdministrator(db)) return;
    } catch (const Failure& failure) {
        throw Failure("ids_badbackup", {path}, failure.Detail());
    }
    throw Failure("ids_backupnoadmin", {path});
}
} // namespace

void BackupUserDb(const SqliteFile& file, const QString& path, Progress& progress)
{
    RefuseUserDbFile(file, path);
    QTemporaryFile beside(path + ".XXXXXX"_L1);
    if (!beside.open()) throw Failure("ids_savefilefail2", {path}, beside.errorString());
    {
        constexpr const char* kFailure = "ids_savefilefail2";
        SqliteConnection copy({.path = beside.fileName(), .failureKey = kFailure, .damagedKey = kFailure});
        copy.CancelWith(progress);
        SqliteConnection db(file);
        db.Number("SELECT COUNT(*) FROM User;"); // fails when the file was emptied
        db.CopyTo(copy, progress);
        CheckIntegrity(copy, "PRAGMA integrity_check(1);", Failure("ids_accbroken", {file.path})); // or it's no backup
        copy.Execute("PRAGMA journal_mode=DELETE;"); // one file, which can be read where nothing can be written
    }
    progress.ThrowIfCancelled(); // perhaps long ago: by now, somebody may have written a newer file
    if (std::rename(QFile::encodeName(beside.fileName()).constData(), QFile::encodeName(path).constData()) != 0)
        throw SystemFailure(errno, path);
    beside.setAutoRemove(false);
}

void RestoreUserDb(const SqliteFile& file, const QString& path, const QString& user, Progress& progress)
{
    constexpr int kWithMilliseconds = 5;
    RefuseUserDbFile(file, path);
    SqliteConnection db(file);
    db.CancelWith(progress);
    AttachCheckedBackup(db, path);

    // Writers wait from here on, so each of their rows is either in the copy or in the restored log.
    SqliteTransaction transaction(db, SqliteTransaction::Kind::Write);
    const QString copy = file.path + "-before-restore-"_L1 + FormatTimestamp(kWithMilliseconds) + ".bak"_L1;
    BackupUserDb(file, copy, progress);
    auto dropCopy = qScopeGuard([&copy] { QFile::remove(copy); });
    progress.Report(-1, 1);

    // Only the rows are taken. The file's own triggers and constraints could keep the log from being written.
    for (const char* sql : {
             "DELETE FROM main.User;",
             "DELETE FROM main.Log;",
             "DELETE FROM main.sqlite_sequence;",
             "INSERT INTO main.User(Name, Role, Password) SELECT Name, Role, Password FROM backup.User;",
             "INSERT INTO main.Log(Id, CreateBy, CreateDate, Log, Para) "
             "SELECT Id, CreateBy, CreateDate, Log, Para FROM backup.Log;",
         })
        db.Execute(sql);
    InsertLogRow(db, {user, "ids_restored", path});
    progress.ThrowIfCancelled();
    transaction.Commit();
    dropCopy.dismiss();
}
