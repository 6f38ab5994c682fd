#pragma once

#include "base/jobs.h"

#include <QString>
#include <chrono>
#include <memory>
#include <variant>

struct sqlite3;
struct sqlite3_stmt;

// A thin wrapper around SQLite. Values reach a statement only as parameters, never in its text. Whatever fails throws a
// Failure with the file's name and SQLite's message.

using SqliteValues = std::initializer_list<std::variant<std::nullptr_t, qint64, QString>>;

struct SqliteFile {
    QString path;
    std::chrono::milliseconds timeout{5000}; // for a lock that another connection holds
    const char* failureKey = "ids_accfail";
    const char* damagedKey = "ids_accbroken"; // also when it was deleted
};

class SqliteStatement;

// Used by one thread at a time. The database is open only during a call: when this process reads the same file in
// another way, as file dialogs do to find its type, the system drops all POSIX locks that the process holds on it.
// Another program could then delete the journal while it is in use, and changes would be lost.
class SqliteConnection {
public:
    explicit SqliteConnection(SqliteFile file); // the file must exist, but may be empty

    const SqliteFile& File() const { return m_file; }
    SqliteStatement Query(const char* sql, SqliteValues values = {});
    qint64 Number(const char* sql, SqliteValues values = {}); // the first column of the first row
    int Execute(const char* sql, SqliteValues values = {});   // gives the number of rows changed

    void AttachReadOnly(const QString& path, const QString& name);
    void CancelWith(Progress& progress); // statements then throw Cancelled; it outlives the connection
    void CopyTo(SqliteConnection& target, Progress& progress); // copies the whole database as it is at the start

private:
    friend class SqliteStatement;
    friend class SqliteTransaction;
    [[noreturn]] void Fail();
    void Open();
    void CloseIdle();
    void RequireFile();

    SqliteFile m_file;
    std::shared_ptr<const int> m_descriptor; // see RequireFile
    std::unique_ptr<sqlite3, int (*)(sqlite3*)> m_handle;
    bool m_staysOpen = false; // stays open, since closing would lose its settings
};

class SqliteStatement {
public:
    SqliteStatement(SqliteConnection& connection, const char* sql, SqliteValues values);
    SqliteStatement(const SqliteStatement&) = delete;
    ~SqliteStatement();

    bool Next(); // false after the last row
    qint64 Number(int column) const;
    QString Text(int column) const; // empty for NULL

private:
    SqliteConnection& m_connection;
    std::unique_ptr<sqlite3_stmt, int (*)(sqlite3_stmt*)> m_handle;
};

// Rolls back unless it was committed.
class SqliteTransaction {
public:
    enum class Kind { Read, Write }; // Write keeps other writers waiting from the start
    SqliteTransaction(SqliteConnection& connection, Kind kind);
    SqliteTransaction(const SqliteTransaction&) = delete;
    ~SqliteTransaction();
    void Commit() { m_connection.Execute("COMMIT;"); }

private:
    SqliteConnection& m_connection;
};
