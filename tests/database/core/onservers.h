#pragma once

#include "database/core/query.h"
#include "database/testdb.h"
#include "testprogram.h"

// Each test runs on both servers, with a new database that has a column of every kind.
class OnServer : public testing::TestWithParam<DbmsFamily> {
protected:
    // Gives the new record's id. Columns without a value are NULL.
    int Insert(const std::map<int, DbCellValue>& cells, const std::vector<DbBlob>& images = {})
    {
        std::vector<DbCellValue> values(db->Columns().size() - kFixedColumns);
        for (const auto& [column, cell] : cells)
            values[column - kFixedColumns] = cell;
        DbInsertRecord(*db, db->Columns(), values, images);
        return DbQueryInt(db->Connection(), {QStringLiteral("SELECT MAX(CID) FROM TBMAINZY")});
    }

    QVariantList ValuesOf(int id) { return DbReadRecords(*db, {id}).at(0).values; }
    // Of a user who has just read the cell.
    QVariant Write(int id, int column, const QVariant& value)
    {
        return WriteCellValue(*db, id, column, value, ValuesOf(id)[column]);
    }
    QStringList FilesOf(int id, int column) { return StoredFileIds(db->Columns()[column], ValuesOf(id)[column]); }
    void Execute(const QString& text) { db->Connection().Execute({text}); }

    static DbQuery AllTimes() { return {QDate(2000, 1, 1).startOfDay(), QDate(2200, 1, 1).startOfDay()}; }

    const DbSettings settings = TestDb(GetParam()).Settings();
    std::shared_ptr<CDb> db = CreateDb(settings, ColumnsOfEveryKind());
};
