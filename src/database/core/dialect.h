/*
 * Names the families of servers and declares the functions that put names and types into each
 * one's SQL. The enum's values serve as table indexes.
 */
#pragma once

#include "database/core/columns.h"

// What differs between the families of servers.

enum DbmsFamily { FamilyUnknown, FamilySqlServer, FamilyMySql, FamilyPostgreSql, FamilyOracle, FamilyDb2 };

DbmsFamily GetDbmsFamily(const QString& driver);

QString GetSqlTypeName(ColumnKind kind, DbmsFamily family);
QString QuoteIdentifier(const QString& id, DbmsFamily family);
QString FoldIdentifierCase(const QString& id, DbmsFamily family);
QString MakeIndexName(const QString& id, DbmsFamily family);
