/*
 * Writes the log's rows, reads them by pages and exports them. A NewLogRow fixes its text and time
 * when it is made, and InsertLogRow stores them later. LogPages remembers the total and the first
 * and last Id, from which Rows finds a page, so Recount or CountNewRows must have run before.
 * GetRowPath relies on the tag that NewLogRow puts into para. Dates are stored as UTC text and
 * become local only for display and export.
 */
#include "users/logtable.h"

#include "base/files.h"
#include "measure/results/csv.h"
#include "platform/glossan/glossan.h"
#include "users/userdb.h"

#include <QDateTime>
#include <QLocale>
#include <QRegularExpression>
#include <QTimeZone>
#include <cstdio>

using namespace Qt::StringLiterals;

namespace {
constexpr int kKeyPrefixLength = 4; // "ids_"

LogRow LogRowOf(const SqliteStatement& query)
{
    return {query.Number(0), query.Text(1), query.Text(2), query.Text(3)};
}

// Converts to local time, with the daylight saving of that date. Invalid when the text is no date.
QDateTime LocalLogTime(const QString& createDate)
{
    unsigned short year = 0, month = 0, day = 0, hour = 0, minute = 0, second = 0;
    if (std::sscanf(qPrintable(createDate), "%hu-%hu-%hu %hu:%hu:%hu", &year, &month, &day, &hour, &minute, &second) !=
        6)
        return {};
    // The time is checked by itself, because QDateTime would turn an invalid one, such as
    // 25:00:00, into midnight of a valid date.
    const QTime time(hour, minute, second);
    return time.isValid() ? QDateTime({year, month, day}, time, QTimeZone::utc()).toLocalTime() : QDateTime();
}

QString CsvLogDate(const QString& createDate)
{
    const QDateTime local = LocalLogTime(createDate);
    return local.isValid() ? local.date().toString(Qt::ISODate) + u' ' + local.time().toString(Qt::ISODate)
                           : createDate;
}

QByteArray CsvRow(const LogRow& row)
{
    return CsvLine({QString::number(row.id), row.createBy, CsvLogDate(row.createDate), row.log});
}
} // namespace

// The key ids_abc with isFile gives the tag "abc:path", without it just "abc". The text for people
// is the key's string, a colon and the parameter, which GetRowPath later takes apart again.
NewLogRow::NewLogRow(const QString& user, const char* key, const QString& parameter, bool isFile)
    : createBy(user), time(QDateTime::currentSecsSinceEpoch()), log(glossan_string(key) + ": "_L1 + parameter),
      para(QString::fromLatin1(key).mid(kKeyPrefixLength) + (isFile ? ":path"_L1 : ""_L1))
{
}

void InsertLogRow(SqliteConnection& db, const NewLogRow& row)
{
    // SQLite's datetime gives UTC as "2026-05-29 14:33:25", the form that LocalLogTime reads.
    db.Execute("INSERT INTO Log(Log, Para, CreateBy, CreateDate) VALUES(?, ?, ?, datetime(?, 'unixepoch'));",
               {row.log, row.para, row.createBy, row.time});
}

qint64 LogPages::CountNewRows()
{
    const qint64 before = m_total;
    // The last Id is read first and also limits the count below. A row that is written between the
    // two queries is thus left for the next call, not counted twice.
    const qint64 lastId = m_db.Number("SELECT MAX(Id) FROM Log;");
    if (m_total == 0 || lastId < m_lastId) { // another copy of the program has restored a shorter log
        Recount();
        // All rows count as new here. InsertNewestRow recognizes this by the equal total and
        // empties its list.
        return m_total;
    }
    m_total += m_db.Number("SELECT COUNT(*) FROM Log WHERE Id > ? AND Id <= ?;", {m_lastId, lastId});
    m_lastId = lastId;
    return m_total - before;
}

void LogPages::Recount()
{
    // One transaction for all three, so that they describe the same state while others write.
    const SqliteTransaction snapshot(m_db, SqliteTransaction::Kind::Read);
    m_total = m_db.Number("SELECT COUNT(*) FROM Log;");
    m_firstId = m_db.Number("SELECT MIN(Id) FROM Log;");
    m_lastId = m_db.Number("SELECT MAX(Id) FROM Log;");
}

std::vector<LogRow> LogPages::Rows(qint64 offset, qint64 limit) const
{
    // OFFSET walks over all that it skips. Where no number is missing, the first row of a page can be named.
    const bool hasGaps = quint64(m_lastId) - quint64(m_firstId) + 1 != quint64(m_total);
    // Ids 11 to 20 with 10 rows have no gap: offset 3 becomes Id <= 17 with nothing to skip. With
    // 9 rows there is a gap, so it stays at Id <= 20 and skips 3. Rows newer than the last count
    // stay out in both cases, or the pages would shift.
    SqliteStatement query =
        m_db.Query("SELECT Id, CreateBy, CreateDate, Log FROM Log WHERE Id <= ? ORDER BY Id DESC LIMIT ? OFFSET ?;",
                   {hasGaps ? m_lastId : m_lastId - offset, limit, hasGaps ? offset : 0});
    std::vector<LogRow> rows;
    // Rows without a date are left out, so a page can have fewer rows than the limit.
    while (query.Next())
        if (LogRow row = LogRowOf(query); !row.createDate.isEmpty()) rows.push_back(std::move(row));
    return rows;
}

QString GetRowPath(SqliteConnection& db, qint64 id)
{
    static const QRegularExpression fileTag(uR"(\A[a-z]+:path\z)"_s);
    SqliteStatement query = db.Query("SELECT Log, Para FROM Log WHERE Id = ?;", {id});
    if (!query.Next() || !fileTag.match(query.Text(1)).hasMatch()) return {};
    // Cuts at the first colon only, so a path that contains colons stays whole.
    return query.Text(0).section(u':', 1).trimmed();
}

QString FormatLogDate(const QString& createDate)
{
    const QDateTime local = LocalLogTime(createDate);
    if (!local.isValid()) return createDate;
    const QLocale locale;
    // Only the long form of a time has its seconds, but it also names the zone.
    static const QRegularExpression zone(uR"(\s*[(\[]?t+[)\]]?(?=[^']*(?:'[^']*'[^']*)*$))"_s);
    // "HH:mm:ss tttt" becomes "HH:mm:ss"; brackets around the zone go with it. A t within quotes
    // is literal text and stays: the pattern wants an even number of quotes after the match.
    const QString timeFormat = locale.timeFormat(QLocale::LongFormat).remove(zone).trimmed();
    return locale.toString(local.date(), QLocale::LongFormat) + u' ' + locale.toString(local.time(), timeFormat);
}

void ExportLogCsv(const SqliteFile& file, const QString& path, Progress& progress)
{
    RefuseUserDbFile(file, path);
    ReplaceFileInParts(path, [&](const WritePart& write) {
        // A connection of its own, since one may serve only one thread at a time.
        SqliteConnection db(file);
        const qint64 total = db.Number("SELECT COUNT(*) FROM Log;");
        SqliteStatement query = db.Query("SELECT Id, CreateBy, CreateDate, Log FROM Log ORDER BY Id DESC;");
        // Counts the rows without a date too, as the total includes them.
        for (qint64 done = 1; query.Next(); ++done) {
            progress.ThrowIfCancelled();
            if (const LogRow row = LogRowOf(query); !row.createDate.isEmpty()) write(CsvRow(row));
            progress.Report(double(done), double(total));
        }
    });
}
