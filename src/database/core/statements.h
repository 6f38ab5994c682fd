#pragma once

#include "database/core/dialect.h"
#include "database/odbc/statement.h"

#include <span>

class CRecordset;

// The statements that depend on the columns, and the values that go into them and come out. For this folder only.

constexpr QLatin1String kSchemaVersion("{c4f30363-df7b-4727-add9-238454d9bb41}");

QVariant SqlValueOf(ColumnKind kind, const QVariant& cellValue); // to be bound
QVariant ReadCellValue(CRecordset& row, int field, ColumnKind kind);

QString ColumnSqlNames(std::span<const ColumnConfig> columns, DbmsFamily family); // with commas between
// See Dialect::lockRows.
Statement BuildLockingSelect(const QString& columns, const char* table, const Statement& condition, DbmsFamily family);
// "CID = ?" or "CID IN (?, ?)": conditions that together name all these ids, each short enough for every server.
std::vector<Statement> IdConditions(const QVariantList& ids);
// Of the row beside a stored image that shows when the image was saved again: its CFNAME is another one each time. The
// record has no column for that, and older copies of the program, which wouldn't take a new one, read files by id only.
QString SaveMarkId(const QString& imageId);

// fullTexts: so many of the user's columns hold all characters, the first ones.
Statement BuildCreateMainTable(const ColumnList& columns, DbmsFamily family, int fullTexts);
Statement BuildCreateConfigTable(DbmsFamily family);
Statement BuildCreateFileTable(DbmsFamily family);
Statement BuildColumnConfigInsert(const ColumnConfig& column, int position, DbmsFamily family);
Statement BuildAddColumn(const ColumnConfig& column, DbmsFamily family, Characters characters);
Statement BuildCreateIndex(const ColumnConfig& column, DbmsFamily family);
Statement BuildDropIndex(const ColumnConfig& column, DbmsFamily family);
Statement BuildChangeType(const ColumnConfig& column, DbmsFamily family);
// values: of CIMAGE and the columns after it.
Statement BuildRecordInsert(const ColumnList& columns, const QVariantList& values, DbmsFamily family);
