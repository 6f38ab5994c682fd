#include "users/userdb.h"

#include "base/files.h"
#include "base/paths.h"

#include <QDir>
#include <QFileInfo>
#include <filesystem>

using namespace Qt::StringLiterals;

// Everybody who may write in the folder can use the database; nobody else can read the password digests. SQLite gives
// the journals the same permissions.
static void CreateUserDbFile(const QString& path)
{
    const QFile::Permissions folder = QFile::permissions(QFileInfo(path).path());
    QFile::Permissions permissions = QFile::ReadOwner | QFile::WriteOwner;
    if (folder & QFile::WriteGroup) permissions |= QFile::ReadGroup | QFile::WriteGroup;
    if (folder & QFile::WriteOther) permissions |= QFile::ReadOther | QFile::WriteOther;
    QFile file(path);
    if (file.open(QIODevice::NewOnly)) file.setPermissions(permissions);
}

QString UserDbPath(const ProgramPaths& paths, const QString& product, const QString& sharedFolder)
{
    const QDir folder(sharedFolder.isEmpty() ? paths.GetUserDataFilePath() : sharedFolder + u'/' + product);
    const bool isNew = !folder.exists();
    if (!folder.mkpath(folder.absolutePath())) throw Failure("ids_accfail", {folder.path()});
    if (isNew) { // as open as the shared folder, and of its group
        std::error_code ignored;
        const auto shared = std::filesystem::status(QDir(sharedFolder).filesystemPath(), ignored);
        std::filesystem::permissions(folder.filesystemPath(), shared.permissions(), ignored);
    }
    return folder.absoluteFilePath(product + ".db"_L1);
}

SqliteConnection OpenUserDb(const SqliteFile& file)
{
    CreateUserDbFile(file.path);
    SqliteConnection db(file);
    // The locking is not exclusive: that would shut out the log's own thread and a second copy of the program.
    for (const char* sql : {
             "PRAGMA journal_mode=WAL;",
             "CREATE TABLE IF NOT EXISTS User(Name TEXT PRIMARY KEY,Role TEXT NOT NULL,Password TEXT NOT NULL);",
             "CREATE TABLE IF NOT EXISTS Log(Id INTEGER PRIMARY KEY AUTOINCREMENT, CreateBy TEXT NOT NULL, "
             "CreateDate DATETIME DEFAULT CURRENT_TIMESTAMP,Log TEXT NULL, Para TEXT NULL);",
             // By it, what the settings keep for a user is found again. The login makes it; who is added under the name
             // of a deleted user begins without.
             "CREATE TABLE IF NOT EXISTS UserId(Name TEXT PRIMARY KEY, Id TEXT NOT NULL);",
             "CREATE TRIGGER IF NOT EXISTS NewUser AFTER INSERT ON User "
             "BEGIN DELETE FROM UserId WHERE Name = NEW.Name; END;",
         })
        db.Execute(sql);
    return db;
}

void RefuseUserDbFile(const SqliteFile& file, const QString& path)
{
    for (const auto suffix : {""_L1, "-wal"_L1, "-shm"_L1})
        if (SameFile(path, file.path + suffix)) throw Failure("ids_isuserdb", {path});
}
