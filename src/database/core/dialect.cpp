/*
 * Holds the SQL that differs between the families of servers and builds names and column types
 * from it. GetDbmsFamily finds the family from the driver's name, and this value is then the index
 * into both tables, so their entries must follow the order of DbmsFamily. Names pass through
 * QuoteIdentifier or FoldIdentifierCase, depending on whether they stand in a statement or are
 * compared with stored ones. ColumnSqlType joins the type table with the dialect's additions.
 */
#include "database/core/dialect.h"

using namespace Qt::StringLiterals;

namespace {
// The first entry is for FamilyUnknown. Members that an entry leaves out keep the defaults of
// Dialect, and callers test countIndexes, countLimitedTexts and allCharacters for null before use.
// %1 to %3 are replaced in the text, while question marks stand for bound values.
constexpr Dialect kDialects[] = {
    {},
    {.defaultUser = "sa",
     .quotes = "[]",
     .idType = "INT IDENTITY(1, 1) PRIMARY KEY",
     .now = "GETDATE()",
     .clockOfUtc = "DATEADD(MINUTE, DATEPART(TZOFFSET, SYSDATETIMEOFFSET()), CAST(%1 AS DATETIME))",
     .utcOfClock = "DATEADD(MINUTE, -DATEPART(TZOFFSET, SYSDATETIMEOFFSET()), %1)",
     .lockRows = "SELECT %1 FROM %2 WITH (UPDLOCK) WHERE %3",
     .changeType = "ALTER TABLE TBMAINZY ALTER COLUMN %1 %2",
     .dropIndex = "DROP INDEX %1 ON TBMAINZY",
     .countIndexes = "SELECT COUNT(*) FROM sys.indexes WHERE name = ? AND object_id = OBJECT_ID('TBMAINZY')",
     .createsDatabase = true},
    {.defaultUser = "root",
     .quotes = "``",
     .idType = "INT PRIMARY KEY AUTO_INCREMENT",
     .now = "NOW()",
     .clockOfUtc = "CONVERT_TZ(%1, '+00:00', @@session.time_zone)",
     .utcOfClock = "CONVERT_TZ(%1, @@session.time_zone, '+00:00')",
     .changeType = "ALTER TABLE TBMAINZY MODIFY %1 %2",
     .dropIndex = "DROP INDEX %1 ON TBMAINZY",
     .countIndexes = "SELECT COUNT(*) FROM information_schema.STATISTICS WHERE TABLE_SCHEMA = ? AND COLUMN_NAME = ?",
     // The general collation takes all these characters for the same one.
     .allCharacters = " CHARACTER SET utf8mb4 COLLATE utf8mb4_unicode_520_ci",
     .countLimitedTexts = "SELECT COUNT(*) FROM information_schema.COLUMNS WHERE TABLE_SCHEMA = DATABASE() AND "
                          "TABLE_NAME = ? AND COLUMN_NAME = ? AND CHARACTER_SET_NAME <> 'utf8mb4'",
     .rowIsFull = 1118,
     .createsDatabase = true,
     .commitsAtDdl = true},
    {.defaultUser = "postgres",
     .quotes = "\"\"",
     .keyText = "VARCHAR(256)",
     .idType = "INTEGER PRIMARY KEY",
     .createSequence = "CREATE SEQUENCE SMAINXL INCREMENT BY 1 MINVALUE 1 NO MAXVALUE START WITH 1",
     .nextId = "NEXTVAL('SMAINXL')",
     .now = "NOW()",
     .clockOfUtc = "CAST(CAST(%1 AS TIMESTAMP) AT TIME ZONE 'UTC' AS TIMESTAMP)",
     .utcOfClock = "CAST(%1 AS TIMESTAMPTZ) AT TIME ZONE 'UTC'",
     .changeType = "ALTER TABLE TBMAINZY ALTER COLUMN %1 TYPE %2",
     .countIndexes = "SELECT COUNT(*) FROM pg_indexes WHERE tablename = 'tbmainzy' AND indexname = ?",
     .keptNameBytes = 63,
     .createsDatabase = true},
    {.defaultUser = "system",
     .keyText = "NVARCHAR2(256)",
     .idType = "INTEGER",
     .createSequence = "CREATE SEQUENCE SMAINXL INCREMENT BY 1 START WITH 1 NOMAXVALUE NOCYCLE",
     .nextId = "SMAINXL.NEXTVAL",
     .now = "SYSDATE",
     .clockOfUtc = "CAST(FROM_TZ(CAST(%1 AS TIMESTAMP), 'UTC') AT TIME ZONE TO_CHAR(SYSTIMESTAMP, 'TZH:TZM') AS "
                   "TIMESTAMP)",
     .utcOfClock = "SYS_EXTRACT_UTC(FROM_TZ(CAST(%1 AS TIMESTAMP), TO_CHAR(SYSTIMESTAMP, 'TZH:TZM')))",
     .changeType = "ALTER TABLE TBMAINZY MODIFY %1 %2",
     .countIndexes = "SELECT COUNT(*) FROM USER_INDEXES WHERE INDEX_NAME = ?",
     .commitsAtDdl = true},
    {.defaultUser = "db2admin", .lockRows = "SELECT %1 FROM %2 WHERE %3 WITH RS USE AND KEEP UPDATE LOCKS"},
};

// Every row needs a name for each family, in the order of the enum. KindFile has no row, because
// ColumnSqlType takes the dialect's keyText for it. Oracle's NUMBER types for KindBigInt and
// KindBool can't be told from decimals when they are read back, so CTYPE has to keep the kind.
constexpr struct {
    ColumnKind kind;
    const char* names[std::size(kDialects)]; // by family
} kSqlTypes[] = {
    {KindText,
     {"NVARCHAR(4000)", "NVARCHAR(4000)", "NVARCHAR(768)", "VARCHAR(8000)", "NVARCHAR2(2000)", "NVARCHAR(4000)"}},
    {KindSmallInt, {"SMALLINT", "SMALLINT", "SMALLINT", "SMALLINT", "SMALLINT", "SMALLINT"}},
    {KindInt32, {"INT", "INT", "INT", "INTEGER", "INT", "INT"}},
    {KindBigInt, {"BIGINT", "BIGINT", "BIGINT", "BIGINT", "NUMBER(19,0)", "BIGINT"}},
    {KindFloat,
     {"DOUBLE PRECISION", "DOUBLE PRECISION", "DOUBLE PRECISION", "DOUBLE PRECISION", "BINARY_DOUBLE",
      "DOUBLE PRECISION"}},
    {KindDecimal, {"DECIMAL", "DECIMAL", "DECIMAL", "DECIMAL", "DECIMAL", "DECIMAL"}},
    {KindTimestamp, {"DATETIME", "DATETIME", "DATETIME", "TIMESTAMP", "TIMESTAMP", "TIMESTAMP"}},
    {KindDate, {"DATE", "DATE", "DATE", "DATE", "DATE", "DATE"}},
    {KindBool, {"BOOLEAN", "BIT", "BOOLEAN", "BOOLEAN", "NUMBER(1,0)", "BOOLEAN"}},
    {KindBinary, {"BLOB", "VARBINARY(MAX)", "LONGBLOB", "BYTEA", "BLOB", "BLOB"}},
};
} // namespace

DbmsFamily GetDbmsFamily(const QString& driver)
{
    static constexpr std::pair<const char*, DbmsFamily> kFamilies[] = {
        {"Sql Server", FamilySqlServer}, {"Azure Cosmos", FamilySqlServer}, {"MySql", FamilyMySql},
        {"MariaDB", FamilyMySql},        {"Aurora", FamilyMySql},           {"PolarDB", FamilyMySql},
        {"Postgre", FamilyPostgreSql},   {"Oracle", FamilyOracle},          {"DB2", FamilyDb2}};
    // The first match wins, and upper or lower case doesn't matter: "PostgreSQL Unicode" contains
    // "Postgre".
    for (const auto& [text, family] : kFamilies)
        if (driver.contains(QLatin1String(text), Qt::CaseInsensitive)) return family;
    return FamilyUnknown;
}

const Dialect& DialectOf(DbmsFamily family)
{
    // The family is used as an index without a check, so it must be a value of the enum.
    return kDialects[family];
}

QString GetSqlTypeName(ColumnKind kind, DbmsFamily family)
{
    for (const auto& type : kSqlTypes)
        if (type.kind == kind) return QLatin1String(type.names[family]);
    return {};
}

// Ids also come from the database, where anybody may have named a column anyhow.
QString QuoteIdentifier(const QString& id, DbmsFamily family)
{
    QLatin1String quotes(DialectOf(family).quotes);
    // Where the dialect names no quotes, a plain identifier stays bare and the server applies its
    // own case to it. Others get the standard double quotes below.
    if (id.isEmpty() || (quotes.isEmpty() && IsValidDbIdentifier(id))) return id;
    if (quotes.isEmpty()) quotes = "\"\""_L1;
    // A closing quote within the name is doubled so that it doesn't end the name: on SQL Server
    // "a]b" becomes "[a]]b]".
    return quotes[0] + QString(id).replace(quotes[1], QString(2, quotes[1])) + quotes[1];
}

QString FoldIdentifierCase(const QString& id, DbmsFamily family)
{
    // Follows what these servers do with names without quotes: "Color" is "color" in PostgreSQL
    // and "COLOR" in Oracle.
    return family == FamilyPostgreSql ? id.toLower() : family == FamilyOracle ? id.toUpper() : id;
}

QString MakeIndexName(const QString& id, DbmsFamily family)
{
    // CDb::IndexExists looks for exactly this name in the catalogue. For "Color" it is
    // "indexcolor" in PostgreSQL, "INDEXCOLOR" in Oracle and "INDEXColor" elsewhere.
    return FoldIdentifierCase("INDEX"_L1 + id, family);
}

QString ColumnSqlName(const ColumnConfig& column, DbmsFamily family)
{
    // The fixed ones are made without quotes, so the server has them in its own case.
    const bool fixed = column.id == "CID"_L1 || IsTimeColumn(column) || IsImageColumn(column);
    // PostgreSQL, for one, has CID as "cid" and wouldn't find it under a quoted "CID".
    return fixed ? column.id : QuoteIdentifier(column.id, family);
}

QString TextOfAllCharacters(const QString& sqlType, DbmsFamily family)
{
    const char* const allCharacters = DialectOf(family).allCharacters;
    // Cuts off the N, because NVARCHAR already implies a character set in MySQL and can't be given
    // another. "NVARCHAR(768)" becomes "VARCHAR(768)" followed by the character set and collation.
    // A family with allCharacters therefore needs text types that begin with N.
    return allCharacters ? sqlType.mid(1) + QLatin1String(allCharacters) : sqlType; // of NVARCHAR, VARCHAR
}

QString ColumnSqlType(const ColumnConfig& column, DbmsFamily family, Characters characters)
{
    const QString name =
        column.kind == KindFile ? QLatin1String(DialectOf(family).keyText) : GetSqlTypeName(column.kind, family);
    // 38 digits in all: with kMaxDecimals, which is 20, there are still 18 before the point.
    if (column.kind == KindDecimal) return u"%1(38, %2)"_s.arg(name).arg(column.decimals);
    const bool isText = column.kind == KindFile || (column.kind == KindText && !IsImageColumn(column)); // ids need less
    return isText && characters == Characters::All ? TextOfAllCharacters(name, family) : name;
}
