#pragma once

#include "users/connection.h"

#include <vector>

// The table Log: writing it, reading it by pages, and its export.

struct NewLogRow {
    // Takes the time now, however late the row is written.
    NewLogRow(const QString& user, const char* key, const QString& parameter, bool isFile = false);

    QString createBy;
    qint64 time;  // seconds since 1970
    QString log;  // for people
    QString para; // for programs
};
void InsertLogRow(SqliteConnection& db, const NewLogRow& row);

struct LogRow {
    qint64 id;
    QString createBy;
    QString createDate; // UTC
    QString log;
};

// The log as far as it was seen last, newest first. Counting a long log takes time, so only new rows are counted.
class LogPages {
public:
    explicit LogPages(SqliteConnection& db) : m_db(db) {}

    qint64 TotalRows() const { return m_total; }
    qint64 CountNewRows(); // gives their number
    void Recount();
    std::vector<LogRow> Rows(qint64 offset, qint64 limit) const;

private:
    SqliteConnection& m_db;
    qint64 m_total = 0;
    qint64 m_firstId = 0, m_lastId = 0;
};

QString GetRowPath(SqliteConnection& db, qint64 id); // empty unless the row is about a file

// A row's date in local time, as the user writes it. What is no date stays as it is.
QString FormatLogDate(const QString& createDate);

// All rows, newest first. A failure or Cancel leaves the old file.
void ExportLogCsv(const SqliteFile& file, const QString& path, Progress& progress);
