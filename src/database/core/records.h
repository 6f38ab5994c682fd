#pragma once

#include "database/core/query.h"

// Changing records, and the files that are stored with them. Each function is one transaction. One whose record or
// file another user has deleted throws "ids_dbgone". What it replaces must be what the user knows, or it throws a
// DbLoss.

// A stored file in memory.
struct DbBlob {
    QByteArray data;
    QString id{}; // in TBIMGTX; empty until it is stored
    QString fileName{};
};

// The value of a column of a new record.
struct DbCellValue {
    QVariant value{}; // see columns.h; not used for a file column
    DbBlob file{};    // of a file column; without bytes: none
};

DbBlob ReadFileToBlob(const QString& path); // throws for an empty file, too
// A name from the database, made fit to be used in a folder: never a path, never empty.
QString SafeFileName(const QString& storedName);

DbBlob DbReadBlob(CDb& db, const QString& id);
// known: Md5Of the bytes. Throws "ids_dbimagegone" in place of "ids_dbgone".
void DbUpdateImageBlob(CDb& db, const DbBlob& image, const QVariant& known);

void CheckImageCount(DbmsFamily family, size_t images); // throws when CIMAGE can't hold so many
// values: one for each of the columns after the fixed ones. Gives the ids of the images.
QStringList DbInsertRecord(CDb& db, const ColumnList& columns, const std::vector<DbCellValue>& values,
                           const std::vector<DbBlob>& images);
// Also deletes their files. If something has changed that the user doesn't know of, such as an image that was saved
// again, the DbLoss holds a std::vector<DbRecord>.
void DbDeleteRecords(CDb& db, const std::vector<DbRecord>& known);

// These give the cell's new value, as the server has stored it. column: its index in CDb::Columns.
QVariant WriteCellValue(CDb& db, int recordId, int column, const QVariant& value, const QVariant& known);
QVariant DbReplaceFile(CDb& db, int recordId, int column, const DbBlob& file, // without bytes: deletes the cell's
                       const QVariant& known);

void DbDeleteBlobs(CDb& db, const QStringList& ids); // within the caller's transaction
