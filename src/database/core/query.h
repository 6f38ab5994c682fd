#pragma once

#include "database/core/celltext.h"
#include "database/core/db.h"
#include "database/odbc/statement.h"

// What the list is to show.
struct DbQuery {
    QDateTime timeFrom, timeTo; // of CTIME, as the boxes have them
    QString findColumnId;
    QString findText;       // as typed; empty: no condition
    bool sqlSearch = false; // in a text column it is a LIKE pattern; else "*" is the only wildcard
    QString orderColumnId;  // empty: by CID
    bool descending = false;
    DbFormats formats; // for typed dates

    bool operator==(const DbQuery&) const = default;
};

// Throws "ids_inputv", "ids_integerinvalid" or "ids_intminmax" for a find text that means nothing in its column.
Statement BuildWhereClause(const DbQuery& query, const ColumnList& columns, DbmsFamily family);

// The records that a query has found. They keep their places until the next query; their values are read by the page.
struct DbResult {
    int totalCount = 0; // found or not
    std::vector<int> ids;

    int FoundCount() const { return int(ids.size()); }
    int PageCount(int rowsPerPage) const; // 0 for no rows
    std::vector<int> PageIds(int pageIndex, int rowsPerPage) const;
};
DbResult DbFindRecords(CDb& db, const DbQuery& query);

struct DbCell {
    int recordId;
    QString columnId;
    bool operator==(const DbCell&) const = default;
};
struct DbRecord {
    int id = 0;
    QVariantList values;   // one for each of CDb::Columns, hidden or not
    QStringList saveMarks; // one for each of its images: others once that was saved again
};
// In the order of the ids; without those that have been deleted meanwhile.
enum class RowLock { None, UntilCommit }; // the latter within a transaction
std::vector<DbRecord> DbReadRecords(CDb& db, const std::vector<int>& ids, RowLock lock = RowLock::None);
