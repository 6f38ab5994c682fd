/*
 * Finds records and reads them in two steps. DbFindRecords fetches only the ids of all matches, in
 * the order of the query; DbResult cuts them into pages, and DbReadRecords loads the values for
 * the ids it is given. The select list and ReadRecord both follow the order of the column list, so
 * one copy of that list has to serve for both. Save marks are kept in TBIMGTX under ids of their
 * own and are fetched separately.
 */
#include "database/core/query.h"

#include "database/core/statements.h"
#include "database/core/timerange.h"
#include "database/odbc/recordset.h"

using namespace Qt::StringLiterals;

namespace {
// Always ends with CID: records with equal values would else change their places from one query to the next.
QString OrderClause(const DbQuery& query, const ColumnList& columns, DbmsFamily family)
{
    // An empty or unknown id gives -1 and so the order by CID alone. CID isn't added to itself,
    // since SQL Server refuses a column that is named twice here.
    const int column = FindColumnById(columns, query.orderColumnId);
    if (column < 0) return u" ORDER BY CID"_s;
    return u" ORDER BY %1 %2%3"_s.arg(ColumnSqlName(columns[column], family), query.descending ? "DESC"_L1 : "ASC"_L1,
                                      column == kIdColumn ? ""_L1 : ", CID"_L1);
}

// As they are read: the time of the record in UTC.
QString ColumnSqlValues(const ColumnList& columns, DbmsFamily family)
{
    QStringList values;
    for (const ColumnConfig& column : columns) {
        const QString name = ColumnSqlName(column, family);
        values << (IsTimeColumn(column) ? QLatin1String(DialectOf(family).utcOfClock).arg(name) : name);
    }
    return values.join(", "_L1);
}

QVariantList ReadRecord(CRecordset& row, const ColumnList& columns)
{
    QVariantList values;
    for (int field = 0; const ColumnConfig& column : columns)
        values << ReadCellValue(row, field++, column.kind);
    // The server has already turned this time into UTC, and here it becomes the user's local time.
    // A NULL stays as it is.
    if (QVariant& time = values[kTimeColumn]; time.isValid()) {
        const QDateTime own = time.toDateTime().toLocalTime();
        time = ClockReading(own.date(), own.time());
    }
    return values;
}

// Locks these images against saving until the transaction ends: whoever saves one locks it first.
void LockImages(CDb& db, const QStringList& ids)
{
    for (const Statement& condition : IdConditions({ids.begin(), ids.end()})) {
        CRecordset row(db.Connection(), BuildLockingSelect(u"CID"_s, "TBIMGTX", condition, db.Family()));
        // Nothing is needed from the rows, but they are fetched to the end, as a server may lock
        // each one only when it gets there.
        while (row.Next()) {
        }
    }
}

// By their own ids.
QHash<QString, QString> ReadSaveMarks(CDb& db, const QStringList& images)
{
    QVariantList ids;
    for (const QString& image : images)
        ids << SaveMarkId(image);
    QHash<QString, QString> marks;
    for (const Statement& condition : IdConditions(ids)) {
        CRecordset row(db.Connection(), Statement{u"SELECT CID, CFNAME FROM TBIMGTX WHERE "_s} += condition);
        while (row.Next()) {
            const QString id = row.Text(0).toString(); // fields are read from left to right
            marks[id] = row.Text(1).toString();
        }
    }
    return marks;
}
} // namespace

int DbResult::PageCount(int rowsPerPage) const
{
    // Rounds up: 101 records at 50 per page make 3 pages.
    return rowsPerPage > 0 ? (FoundCount() + rowsPerPage - 1) / rowsPerPage : 0;
}

std::vector<int> DbResult::PageIds(int pageIndex, int rowsPerPage) const
{
    if (pageIndex < 0 || pageIndex >= PageCount(rowsPerPage)) return {};
    const int first = pageIndex * rowsPerPage;
    // The last page may be shorter: of 101 ids at 50 per page, page index 2 begins at 100 and
    // holds one.
    return {ids.begin() + first, ids.begin() + std::min(first + rowsPerPage, FoundCount())};
}

DbResult DbFindRecords(CDb& db, const DbQuery& query)
{
    const ColumnList columns = db.Columns();
    Statement select{u"SELECT CID FROM TBMAINZY "_s};
    select += BuildWhereClause(query, columns, db.Family());
    select.text += OrderClause(query, columns, db.Family());

    DbResult result;
    result.ids = CRecordset(db.Connection(), select).AllIntegers();
    // Counts the whole table, whatever the query looks for.
    result.totalCount = DbQueryInt(db.Connection(), {u"SELECT COUNT(CID) FROM TBMAINZY"_s});
    return result;
}

std::vector<DbRecord> DbReadRecords(CDb& db, const std::vector<int>& ids, RowLock lock)
{
    const ColumnList columns = db.Columns();
    const QString selected = ColumnSqlValues(columns, db.Family());
    const Statement select{u"SELECT %1 FROM TBMAINZY WHERE "_s.arg(selected)};
    // Kept by id, because the rows come in the server's order and from several statements.
    QHash<int, QVariantList> rows;
    for (const Statement& condition : IdConditions({ids.begin(), ids.end()})) {
        CRecordset row(db.Connection(), lock == RowLock::None
                                            ? Statement{select} += condition
                                            : BuildLockingSelect(selected, "TBMAINZY", condition, db.Family()));
        while (row.Next()) {
            const QVariantList values = ReadRecord(row, columns);
            rows.insert(values[kIdColumn].toInt(), values);
        }
    }
    const auto imagesOf = [&columns](const QVariantList& values) {
        return StoredFileIds(columns[kImageColumn], values[kImageColumn]);
    };
    QStringList images;
    for (const QVariantList& values : rows)
        images += imagesOf(values);
    // The marks are read only after the images are locked, so they can't be changed by a save
    // before the transaction ends. The caller must have begun one, or the locks don't last.
    if (lock == RowLock::UntilCommit) LockImages(db, images);
    const QHash<QString, QString> marks = ReadSaveMarks(db, images);
    std::vector<DbRecord> records;
    for (const int id : ids) {
        // A record that has been deleted meanwhile is left out, so the result can be shorter than
        // ids. The others keep the order of ids.
        if (!rows.contains(id)) continue;
        DbRecord& record = records.emplace_back(DbRecord{id, rows[id], {}});
        for (const QString& image : imagesOf(record.values))
            record.saveMarks << marks.value(SaveMarkId(image));
    }
    return records;
}
