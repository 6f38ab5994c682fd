/*
 * Runs SQL through a handle that is open only while needed. Query, Number and Execute first let
 * RequireFile compare the path with the file behind m_descriptor and reopen a closed handle, then
 * use a SqliteStatement. When a statement ends or a transaction is rolled back, CloseIdle drops
 * the handle unless something still uses it or m_staysOpen is set. SQLite's errors go to Fail,
 * which throws Cancelled or a Failure.
 */
#include "users/connection.h"

#include <QFileInfo>
#include <QUrl>
#include <fcntl.h>
#include <sqlite3.h>
#include <sys/stat.h>
#include <unistd.h>

using namespace Qt::StringLiterals;

static QString UriOf(const QString& path)
{
    // Encoding keeps characters of the name from being read as parts of the URI: "a?b.db" becomes
    // "a%3Fb.db", so a "?mode=ro" put behind it is the only query.
    return QUrl::fromLocalFile(QFileInfo(path).absoluteFilePath()).toString(QUrl::FullyEncoded);
}

// Opens the file with O_PATH: such a descriptor takes no locks, and closing it drops none.
static std::shared_ptr<const int> OpenPathOnly(const QString& path)
{
    const int descriptor = open(QFile::encodeName(path).constData(), O_PATH | O_CLOEXEC);
    return {new int(descriptor), [](const int* opened) {
                close(*opened);
                delete opened;
            }};
}

SqliteConnection::SqliteConnection(SqliteFile file)
    : m_file(std::move(file)), m_descriptor(OpenPathOnly(m_file.path)), m_handle(nullptr, sqlite3_close_v2)
{
    Open();
}

void SqliteConnection::Open()
{
    sqlite3* handle = nullptr;
    // Without SQLITE_OPEN_CREATE, a missing file is an error rather than a new, empty database.
    const int result = sqlite3_open_v2(UriOf(m_file.path).toUtf8().constData(), &handle,
                                       SQLITE_OPEN_READWRITE | SQLITE_OPEN_URI, nullptr);
    m_handle.reset(handle);
    if (result != SQLITE_OK) Fail();
    sqlite3_busy_timeout(handle, int(m_file.timeout.count()));
}

void SqliteConnection::CloseIdle()
{
    sqlite3* handle = m_handle.get();
    const bool isIdle = handle && sqlite3_get_autocommit(handle) && !sqlite3_next_stmt(handle, nullptr);
    if (isIdle && !m_staysOpen) m_handle.reset();
}

void SqliteConnection::Fail()
{
    const int error = sqlite3_errcode(m_handle.get());
    if (error == SQLITE_INTERRUPT) throw Cancelled();
    // To SQLite, an emptied file is a valid database without tables, so only its size tells the
    // damage.
    const bool isDamaged = error == SQLITE_CORRUPT || error == SQLITE_NOTADB || QFileInfo(m_file.path).size() == 0;
    const Failure failure(isDamaged ? m_file.damagedKey : m_file.failureKey, {m_file.path},
                          QString::fromUtf8(sqlite3_errmsg(m_handle.get())));
    // Only after the code and the message were read, since this may free the handle.
    CloseIdle();
    throw failure;
}

// Throws a Failure when the open file was deleted or replaced: changes of a deleted file are lost, and a new one in its
// place may be empty. The next statement opens the new file. While the descriptor is open, no other file can get its
// inode number.
void SqliteConnection::RequireFile()
{
    struct stat known, found;
    const bool exists = stat(QFile::encodeName(m_file.path).constData(), &found) == 0;
    if (!exists || fstat(*m_descriptor, &known) != 0 || known.st_ino != found.st_ino || known.st_dev != found.st_dev) {
        if (exists) *this = SqliteConnection(m_file);
        throw Failure(m_file.damagedKey, {m_file.path});
    }
    if (!m_handle) Open();
}

SqliteStatement SqliteConnection::Query(const char* sql, SqliteValues values)
{
    RequireFile();
    return {*this, sql, values};
}

qint64 SqliteConnection::Number(const char* sql, SqliteValues values)
{
    SqliteStatement statement = Query(sql, values);
    return statement.Next() ? statement.Number(0) : 0;
}

int SqliteConnection::Execute(const char* sql, SqliteValues values)
{
    SqliteStatement statement = Query(sql, values);
    while (statement.Next()) {
    }
    // Read while the statement lives, as its end may close the handle. Only INSERT, UPDATE and
    // DELETE set this count; other SQL leaves the one before.
    return sqlite3_changes(m_handle.get());
}

void SqliteConnection::AttachReadOnly(const QString& path, const QString& name)
{
    m_staysOpen = true;
    Execute("PRAGMA trusted_schema=OFF;");
    Execute("ATTACH ? AS ?;", {QString(UriOf(path) + "?mode=ro"_L1), name});
}

void SqliteConnection::CancelWith(Progress& progress)
{
    constexpr int kInstructions = 10000; // SQLite instructions between two checks for Cancel
    // The handler belongs to the handle, so one must be open and stay so. It keeps the address of
    // progress, which must live as long. Once cancelled, its nonzero result stops SQLite with
    // SQLITE_INTERRUPT, which Fail turns into Cancelled.
    RequireFile();
    m_staysOpen = true;
    sqlite3_progress_handler(
        m_handle.get(), kInstructions, [](void* seen) { return int(static_cast<Progress*>(seen)->IsCancelled()); },
        &progress);
}

void SqliteConnection::CopyTo(SqliteConnection& target, Progress& progress)
{
    constexpr int kPagesInStep = 1024;
    // Without a snapshot, the copy would start anew with every row that another connection writes.
    const SqliteTransaction snapshot(*this, SqliteTransaction::Kind::Read);
    // BEGIN alone reads nothing; this first read is what takes the snapshot.
    Number("SELECT COUNT(*) FROM sqlite_master;");

    // The target's handle isn't opened here: it must be open already, as after CancelWith.
    sqlite3_backup* backup = sqlite3_backup_init(target.m_handle.get(), "main", m_handle.get(), "main");
    if (!backup) target.Fail();
    int result = SQLITE_OK;
    // SQLITE_OK means that pages are left. With 3000 pages, the reports are 1024, 2048 and 3000,
    // and the last step gives SQLITE_DONE.
    while (result == SQLITE_OK && !progress.IsCancelled()) {
        result = sqlite3_backup_step(backup, kPagesInStep);
        const int pages = sqlite3_backup_pagecount(backup);
        progress.Report(pages - sqlite3_backup_remaining(backup), pages);
    }
    // Finished before anything throws, or the backup would leak. A Cancel can leave the result at
    // SQLITE_OK, so it is checked before the test for SQLITE_DONE.
    sqlite3_backup_finish(backup);
    progress.ThrowIfCancelled();
    if (result != SQLITE_DONE) target.Fail();
}

SqliteStatement::SqliteStatement(SqliteConnection& connection, const char* sql, SqliteValues values)
    : m_connection(connection), m_handle(nullptr, sqlite3_finalize)
{
    sqlite3_stmt* handle = nullptr;
    if (sqlite3_prepare_v2(connection.m_handle.get(), sql, -1, &handle, nullptr) != SQLITE_OK) connection.Fail();
    m_handle.reset(handle);
    for (int place = 1; const auto& value : values) {
        int result = SQLITE_OK;
        if (const auto* text = std::get_if<QString>(&value)) {
            const QByteArray bytes = text->toUtf8();
            result = sqlite3_bind_text(handle, place, bytes.constData(), int(bytes.size()), SQLITE_TRANSIENT);
        } else if (const auto* number = std::get_if<qint64>(&value)) {
            result = sqlite3_bind_int64(handle, place, *number);
        } else {
            result = sqlite3_bind_null(handle, place);
        }
        if (result != SQLITE_OK) m_connection.Fail();
        ++place;
    }
}

SqliteStatement::~SqliteStatement()
{
    // Finalized first, or CloseIdle would still find this statement and keep the handle.
    m_handle.reset();
    m_connection.CloseIdle();
}

bool SqliteStatement::Next()
{
    const int result = sqlite3_step(m_handle.get());
    if (result != SQLITE_ROW && result != SQLITE_DONE) m_connection.Fail();
    return result == SQLITE_ROW;
}

qint64 SqliteStatement::Number(int column) const
{
    return sqlite3_column_int64(m_handle.get(), column);
}

QString SqliteStatement::Text(int column) const
{
    // The text is fetched before its length, as the conversion to UTF-8 can change the number of
    // bytes.
    const auto* text = reinterpret_cast<const char*>(sqlite3_column_text(m_handle.get(), column));
    return QString::fromUtf8(text, sqlite3_column_bytes(m_handle.get(), column));
}

SqliteTransaction::SqliteTransaction(SqliteConnection& connection, Kind kind) : m_connection(connection)
{
    // IMMEDIATE takes the write lock now, while a plain BEGIN takes none until the first read or
    // write.
    connection.Execute(kind == Kind::Write ? "BEGIN IMMEDIATE;" : "BEGIN;");
}

SqliteTransaction::~SqliteTransaction()
{
    sqlite3* handle = m_connection.m_handle.get();
    // Autocommit is on again after a commit, or when SQLite has rolled back by itself. The
    // rollback doesn't go through Execute, whose RequireFile could throw out of the destructor.
    if (!handle || sqlite3_get_autocommit(handle)) return;
    sqlite3_exec(handle, "ROLLBACK;", nullptr, nullptr, nullptr);
    m_connection.CloseIdle();
}
