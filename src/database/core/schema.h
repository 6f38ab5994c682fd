#pragma once

#include "database/core/db.h"

#include <map>

// Making and dropping the tables, and changing their columns. A column is named by its index in CDb::Columns.

std::shared_ptr<CDb> OpenNewDb(const DbSettings& settings); // makes the database unless it exists; loads no schema
void CreateDbTables(CDb& db, const ColumnList& columns);    // all or none. columns: the fixed ones first
// Drops all tables that it can, then throws for those that it couldn't. The database itself stays.
void DropDb(CDb& db);

// How the list shows the columns. CDb::Columns follows also when the server refuses: who may only read can still
// arrange the list, for as long as the connection lasts.
void DbSaveColumnVisible(CDb& db, const std::map<int, bool>& changes);
void DbSaveColumnWidth(CDb& db, int column, int width);
void DbSaveColumnOrder(CDb& db, const std::vector<int>& visibleColumns); // as the list is to show them

// These load all columns anew, with what other users have changed. With the first two, steps that have succeeded stay
// when a later one throws: an index, say.
// The column is found by its id, since after a DbLoss another user's changes may have moved it. Of a fixed one only
// the caption changes. known: how many values may be rounded to fewer decimal places; for more, it throws a DbLoss.
void DbModifyColumn(CDb& db, const ColumnConfig& changed, const QVariant& known = {});
void DbAddColumn(CDb& db, const ColumnConfig& column);
void DbDeleteColumn(CDb& db, int column);
