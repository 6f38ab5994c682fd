#include "users/connection.h"

#include <QFileInfo>
#include <QUrl>
#include <sqlite3.h>

using namespace Qt::StringLiterals;

static QString UriOf(const QString& path)
{
    return QUrl::fromLocalFile(QFileInfo(path).absoluteFilePath()).toString(QUrl::FullyEncoded);
}

SqliteConnection::SqliteConnection(SqliteFile file) : m_file(std::move(file)), m_handle(nullptr, sqlite3_close_v2)
{
    sqlite3* handle = nullptr;
    const int result = sqlite3_open_v2(UriOf(m_file.path).toUtf8().constData(), &handle,
                                       SQLITE_OPEN_READWRITE | SQLITE_OPEN_URI, nullptr);
    m_handle.reset(handle);
    if (result != SQLITE_OK) Fail();
    sqlite3_busy_timeout(handle, int(m_file.timeout.count()));
}

void SqliteConnection::Fail() const
{
    const int error = sqlite3_errcode(m_handle.get());
    if (error == SQLITE_INTERRUPT) throw Cancelled();
    const bool isDamaged = error == SQLITE_CORRUPT || error == SQLITE_NOTADB || QFileInfo(m_file.path).size() == 0;
    throw Failure(isDamaged ? m_file.damagedKey : m_file.failureKey, {m_file.path},
                  QString::fromUtf8(sqlite3_errmsg(m_handle.get())));
}

// A file that was deleted stays open, and what is written to it is lost with the last program that has it open. Should
// another one lie in its place, the next statement goes there.
void SqliteConnection::RequireFile()
{
    int isGone = 0;
    sqlite3_file_control(m_handle.get(), "main", SQLITE_FCNTL_HAS_MOVED, &isGone);
    if (!isGone) return;
    if (QFileInfo::exists(m_file.path)) *this = SqliteConnection(m_file);
    throw Failure(m_file.damagedKey, {m_file.path});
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
    return sqlite3_changes(m_handle.get());
}

void SqliteConnection::AttachReadOnly(const QString& path, const QString& name)
{
    Execute("PRAGMA trusted_schema=OFF;");
    Execute("ATTACH ? AS ?;", {QString(UriOf(path) + "?mode=ro"_L1), name});
}

void SqliteConnection::CancelWith(Progress& progress)
{
    constexpr int kInstructions = 10000; // between two looks
    sqlite3_progress_handler(
        m_handle.get(), kInstructions, [](void* seen) { return int(static_cast<Progress*>(seen)->IsCancelled()); },
        &progress);
}

void SqliteConnection::CopyTo(SqliteConnection& target, Progress& progress)
{
    constexpr int kPagesInStep = 1024;
    // Without a snapshot, the copy would start anew with every row that another connection writes.
    const SqliteTransaction snapshot(*this, SqliteTransaction::Kind::Read);
    Number("SELECT COUNT(*) FROM sqlite_master;");

    sqlite3_backup* backup = sqlite3_backup_init(target.m_handle.get(), "main", m_handle.get(), "main");
    if (!backup) target.Fail();
    int result = SQLITE_OK;
    while (result == SQLITE_OK && !progress.IsCancelled()) {
        result = sqlite3_backup_step(backup, kPagesInStep);
        const int pages = sqlite3_backup_pagecount(backup);
        progress.Report(pages - sqlite3_backup_remaining(backup), pages);
    }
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
    const auto* text = reinterpret_cast<const char*>(sqlite3_column_text(m_handle.get(), column));
    return QString::fromUtf8(text, sqlite3_column_bytes(m_handle.get(), column));
}

SqliteTransaction::SqliteTransaction(SqliteConnection& connection, Kind kind) : m_connection(connection)
{
    connection.Execute(kind == Kind::Write ? "BEGIN IMMEDIATE;" : "BEGIN;");
}

SqliteTransaction::~SqliteTransaction()
{
    sqlite3* handle = m_connection.m_handle.get();
    if (!sqlite3_get_autocommit(handle)) sqlite3_exec(handle, "ROLLBACK;", nullptr, nullptr, nullptr);
}
