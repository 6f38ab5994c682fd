#pragma once

#include "database/core/db.h"

// Changing records, and the files that are stored with them. Each function is one transaction. One whose record or
// file another user has deleted throws "ids_dbgone".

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
void DbUpdateImageBlob(CDb& db, const DbBlob& image);

void CheckImageCount(DbmsFamily family, size_t images); // throws when CIMAGE can't hold so many
// values: one for each column after the fixed ones. Gives the ids of the images.
QStringList DbInsertRecord(CDb& db, const std::vector<DbCellValue>& values, const std::vector<DbBlob>& images);
void DbDeleteRecords(CDb& db, const std::vector<int>& recordIds); // with their files

// These give the cell's new value, as the server has stored it. column: its index in CDb::Columns.
QVariant WriteCellValue(CDb& db, int recordId, int column, const QVariant& value);
QVariant DbReplaceFile(CDb& db, int recordId, int column, const DbBlob& file); // without bytes: deletes it

void DbDeleteBlobs(CDb& db, const QStringList& ids); // within the caller's transaction
