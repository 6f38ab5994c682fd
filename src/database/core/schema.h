#pragma once

#include "database/core/db.h"

// Making and dropping the tables, and changing their columns. A column is named by its index in CDb::Columns, which
// follows each change that has succeeded: the last three functions load all columns anew, with
// what other users have changed.

// Makes the database unless it exists, then the tables. columns: the fixed ones first.
std::shared_ptr<CDb> CreateDb(const DbSettings& settings, const ColumnList& columns);
// Drops all tables that it can, then throws for those that it couldn't. The database itself stays.
void DropDb(CDb& db);

void DbSaveColumnVisible(CDb& db, int column, bool visible);
void DbSaveColumnWidth(CDb& db, int column, int width);
void DbSaveColumnOrder(CDb& db, const std::vector<int>& visibleColumns); // as the list is to show them

// With these two, steps that have succeeded stay when a later one throws: an index, say.
void DbModifyColumn(CDb& db, int column, const ColumnConfig& changed); // of a fixed column only the caption
void DbAddColumn(CDb& db, const ColumnConfig& column);
void DbDeleteColumn(CDb& db, int column);
