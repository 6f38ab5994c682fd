#include "database/core/statements.h"

#include "database/odbc/recordset.h"

using namespace Qt::StringLiterals;

QVariant SqlValueOf(ColumnKind kind, const QVariant& cellValue)
{
    if (!cellValue.isValid()) return {};
    switch (kind) {
    case KindDecimal:
        return QVariant::fromValue(SqlDecimal{cellValue.toString()});
    case KindDate:
        return cellValue.toDate();
    default:
        return cellValue;
    }
}

QVariant ReadCellValue(CRecordset& row, int field, ColumnKind kind)
{
    if (IsIntegerKind(kind)) return row.Integer(field);
    switch (kind) {
    case KindText:
    case KindFile:
    case KindDecimal:
        return row.Text(field);
    case KindFloat:
        return row.Double(field);
    case KindTimestamp:
        return row.DateTime(field);
    case KindDate: {
        const QVariant time = row.DateTime(field);
        return time.isValid() ? QVariant(time.toDate()) : time;
    }
    case KindBool: {
        const QVariant number = row.Integer(field);
        return number.isValid() ? QVariant(number.toBool()) : number;
    }
    default:
        return {};
    }
}

QString ColumnSqlNames(std::span<const ColumnConfig> columns, DbmsFamily family)
{
    QStringList names;
    for (const ColumnConfig& column : columns)
        names << ColumnSqlName(column, family);
    return names.join(", "_L1);
}

Statement BuildLockingSelect(const QString& columns, const char* table, const Statement& condition, DbmsFamily family)
{
    return {QLatin1String(DialectOf(family).lockRows).arg(columns, QLatin1String(table), condition.text),
            condition.values};
}

std::vector<Statement> IdConditions(const QVariantList& ids)
{
    constexpr qsizetype kLongestList = 1000; // Oracle's
    std::vector<Statement> conditions;
    for (qsizetype first = 0; first < ids.size(); first += kLongestList) {
        const QVariantList some = ids.mid(first, kLongestList);
        conditions.push_back(
            {some.size() == 1 ? u"CID = ?"_s : u"CID IN (?%1)"_s.arg(u", ?"_s.repeated(some.size() - 1)), some});
    }
    return conditions;
}

QString SaveMarkId(const QString& imageId)
{
    return imageId + u'*';
}

Statement BuildCreateMainTable(const ColumnList& columns, DbmsFamily family, int fullTexts)
{
    QString text = "CREATE TABLE TBMAINZY (CID "_L1 + QLatin1String(DialectOf(family).idType);
    for (int i = kTimeColumn; i < std::ssize(columns); ++i) {
        const Characters characters = i < kFixedColumns + fullTexts ? Characters::All : Characters::Common;
        text += u", %1 %2"_s.arg(ColumnSqlName(columns[i], family), ColumnSqlType(columns[i], family, characters));
    }
    return {text + u')'};
}

Statement BuildCreateConfigTable(DbmsFamily family)
{
    const QString key = QLatin1String(DialectOf(family).keyText);
    return {u"CREATE TABLE TBCFGPZ (CID %1 PRIMARY KEY, CNAME %2 DEFAULT '', CTYPE %3 DEFAULT 0, CDEF %4, "
            "CORD %3 DEFAULT 0, CVISIBLE %3 DEFAULT 0, CWIDTH %3 DEFAULT 0, CVLIST %4, CBENUM %3 DEFAULT 0)"_s.arg(
                key, TextOfAllCharacters(key, family), GetSqlTypeName(KindInt32, family),
                TextOfAllCharacters(GetSqlTypeName(KindText, family), family))};
}

Statement BuildCreateFileTable(DbmsFamily family)
{
    const QString key = QLatin1String(DialectOf(family).keyText);
    return {u"CREATE TABLE TBIMGTX (CID %1 PRIMARY KEY, CFNAME %2, CVAL %3)"_s.arg(
        key, TextOfAllCharacters(key, family), GetSqlTypeName(KindBinary, family))};
}

Statement BuildColumnConfigInsert(const ColumnConfig& column, int position, DbmsFamily family)
{
    return {u"INSERT INTO TBCFGPZ VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?)"_s,
            {FoldIdentifierCase(column.id, family), column.caption, int(column.kind), column.defaultText, position,
             int(column.visible), column.width, column.valueList, int(column.valueListOnly)}};
}

Statement BuildAddColumn(const ColumnConfig& column, DbmsFamily family, Characters characters)
{
    return {u"ALTER TABLE TBMAINZY ADD %1 %2"_s.arg(ColumnSqlName(column, family),
                                                    ColumnSqlType(column, family, characters))};
}

Statement BuildCreateIndex(const ColumnConfig& column, DbmsFamily family)
{
    return {u"CREATE INDEX %1 ON TBMAINZY (%2)"_s.arg(QuoteIdentifier(MakeIndexName(column.id, family), family),
                                                      ColumnSqlName(column, family))};
}

Statement BuildDropIndex(const ColumnConfig& column, DbmsFamily family)
{
    return {QLatin1String(DialectOf(family).dropIndex).arg(QuoteIdentifier(MakeIndexName(column.id, family), family))};
}

Statement BuildChangeType(const ColumnConfig& column, DbmsFamily family)
{
    return {
        QLatin1String(DialectOf(family).changeType).arg(ColumnSqlName(column, family), ColumnSqlType(column, family))};
}

// It names its columns, since another user may have added one.
Statement BuildRecordInsert(const ColumnList& columns, const QVariantList& values, DbmsFamily family)
{
    const Dialect& dialect = DialectOf(family);
    QString places = QLatin1String(dialect.now) + u", ?"_s.repeated(values.size());
    if (dialect.nextId) places.prepend(QLatin1String(dialect.nextId) + u", "_s);
    const QString names = ColumnSqlNames(std::span(columns).subspan(dialect.nextId ? kIdColumn : kTimeColumn), family);
    return {u"INSERT INTO TBMAINZY (%1) VALUES (%2)"_s.arg(names, places), values};
}
