/*
 * Opens connections to an image database and builds the list of its columns. ConnectDb opens the
 * connection, and LoadSchema then checks the version before it reads the columns. Each column is
 * put together from two sources: the type that the server reports for TBMAINZY, and the row in
 * TBCFGPZ with caption, order, value list and the kind as the user chose it. The finished list is
 * the only state that changes in CDb itself, and it is guarded by a mutex. Failed optional queries
 * are forgiven only while the connection is still open.
 */
#include "database/core/db.h"

#include "database/core/statements.h"
#include "database/odbc/recordset.h"

using namespace Qt::StringLiterals;

namespace {
constexpr int kLoginTimeoutSeconds = 15;
constexpr int kLargestMySqlPacket = 1 << 30; // a stored file has to fit into one

// By ODBC's type codes. Other types are left to CTYPE.
ColumnKind KindOfSqlType(int sqlType)
{
    static constexpr std::pair<int, ColumnKind> kKinds[] = {
        {2, KindDecimal}, {3, KindDecimal},   {4, KindInt32},      {5, KindSmallInt},   {6, KindFloat},
        {7, KindFloat},   {9, KindTimestamp}, {11, KindTimestamp}, {93, KindTimestamp}, {91, KindDate},
        {12, KindText},   {-7, KindBool},     {-5, KindBigInt}};
    for (const auto& [type, kind] : kKinds)
        if (type == sqlType) return kind;
    return KindUnknown;
}

ColumnList ColumnsOfTable(CDatabase& connection)
{
    ColumnList columns;
    AddFixedColumns(columns);
    // Asked only for the names and types of its fields; no row is read.
    const std::vector<CRecordset::Field> fields =
        CRecordset(connection, {u"SELECT * FROM TBMAINZY WHERE CID = 0"_s}).Fields();
    // The first three fields are taken to be CID, CTIME and CIMAGE, which AddFixedColumns has
    // already added. The position also serves as the order until TBCFGPZ gives another.
    for (int position = kFixedColumns; position < std::ssize(fields); ++position) {
        const CRecordset::Field& field = fields[position];
        const ColumnKind kind = KindOfSqlType(field.sqlType);
        columns.push_back(
            {.kind = kind, .id = field.name, .order = position, .decimals = kind == KindDecimal ? field.scale : 0});
    }
    return columns;
}

// The type in the table doesn't tell every kind: files are texts, and Oracle has only one type for exact numbers.
void CorrectKind(ColumnConfig& column, ColumnKind stored, DbmsFamily family)
{
    // A NUMBER(19,0) made for KindBigInt is reported as a decimal, and only CTYPE tells the
    // difference.
    const bool oracleNumber = family == FamilyOracle && column.kind == KindDecimal &&
                              (stored == KindBigInt || stored == KindBool || stored == KindSmallInt);
    // In all other cases the type in the table wins over CTYPE.
    if (column.kind == KindUnknown || stored == KindFile || stored == KindDate || oracleNumber) column.kind = stored;
    if (oracleNumber) column.decimals = 0;
}

// Older versions kept the list when its column got another data type. With only words to choose from in a column of
// numbers, nobody could insert a record.
void SetValueList(ColumnConfig& column, const QString& valueList, bool valueListOnly)
{
    QStringList items = SplitValueList(valueList);
    if (IsNumericKind(column.kind))
        items.removeIf([&column](const QString& item) { return PlainNumber(column.kind, item).isEmpty(); });
    column.valueList = JoinValueList(items);
    // Without this, a list that has lost all its items would still forbid every other value.
    column.valueListOnly = valueListOnly && !items.isEmpty();
}

void ReadColumnConfig(CDb& db, ColumnConfig& column, bool fixed)
{
    CRecordset row(db.Connection(),
                   {u"SELECT CNAME, CTYPE, CDEF, CVISIBLE, CWIDTH, CVLIST, CBENUM, CORD FROM TBCFGPZ WHERE CID = ?"_s,
                    {FoldIdentifierCase(column.id, db.Family())}});
    // A column without a row keeps what it has so far; LoadColumns then gives it a width and a
    // caption.
    if (!row.Next()) return;
    // The fields are read from left to right, as the SELECT names them, so all are fetched before
    // any is skipped for a fixed column.
    const QString caption = row.Text(0).toString();
    const auto kind = ColumnKind(row.Integer(1).toInt());
    const QString defaultText = row.Text(2).toString();
    column.visible = row.Integer(3).toBool();
    column.width = row.Integer(4).toInt();
    const QString valueList = row.Text(5).toString();
    const bool valueListOnly = row.Integer(6).toBool();
    column.order = row.Integer(7).toInt();
    if (!caption.isEmpty()) column.caption = caption;
    // Kind, default and value list of the fixed columns are set by the program, not by the
    // database.
    if (fixed) return;
    CorrectKind(column, kind, db.Family());
    column.defaultText = defaultText;
    SetValueList(column, valueList, valueListOnly);
}

// True when the limit was raised, which counts only for connections that are opened afterwards.
bool RaisePacketLimit(CDatabase& connection)
{
    try {
        if (DbQueryInt(connection, {u"SELECT @@max_allowed_packet"_s}) >= kLargestMySqlPacket) return false;
        connection.Execute({u"SET GLOBAL max_allowed_packet=%1"_s.arg(kLargestMySqlPacket)});
        return true;
    } catch (const CDBException&) {
        return false; // only administrators may; the others live with the server's limit
    }
}
} // namespace

CDb::CDb(DbSettings settings, std::unique_ptr<CDatabase> connection)
    : m_settings(std::move(settings)), m_connection(std::move(connection))
{
}

// Defined here because the header only declares CDatabase, and unique_ptr needs the whole class to
// delete it.
CDb::~CDb() = default;

bool CDb::IsOpen() const
{
    return m_connection->IsOpen();
}

bool CDb::Answers()
{
    if (!IsOpen()) return false; // one that was given up may still be in use
    try {
        DbQueryInt(*m_connection, {u"SELECT COUNT(*) FROM TBCFGPZ"_s});
    } catch (const CDBException&) { // seen by IsOpen
    }
    // A query that fails on a connection that still holds counts as an answer.
    return IsOpen();
}

ColumnList CDb::Columns() const
{
    // Returns a copy, so the caller's list stays the same when another thread sets new columns.
    const std::lock_guard lock(m_mutex);
    return m_columns;
}

void CDb::SetColumns(ColumnList columns)
{
    const std::lock_guard lock(m_mutex);
    m_columns = std::move(columns);
}

void CDb::LoadSchema()
{
    CheckSchemaVersion();
    LoadColumns();
}

void CDb::CheckSchemaVersion()
{
    try {
        // The version has its own row, whose CORD is negative. Its "@" keeps it apart from the
        // columns, as no valid identifier contains one.
        CRecordset row(*m_connection, {u"SELECT CORD, CVLIST FROM TBCFGPZ WHERE CID = '@VER'"_s});
        if (row.Next() && row.Integer(0).toInt() < 0 && row.Text(1).toString() == kSchemaVersion) return;
    } catch (const CDBException& failure) {
        // A lost connection is reported as such. Any other error, such as a missing table, means
        // that the database has no schema we know.
        if (!IsOpen()) throw;
        throw Failure("ids_dbver", {}, failure.Arguments().value(0));
    }
    throw Failure("ids_dbver");
}

void CDb::LoadColumns()
{
    ColumnList columns = ColumnsOfTable(*m_connection);
    for (int position = 0; ColumnConfig & column : columns) {
        const bool fixed = position++ < kFixedColumns;
        ReadColumnConfig(*this, column, fixed);
        // Comes after ReadColumnConfig, which may leave the width at 0. With five columns each
        // such column gets 200000.
        if (column.width == 0) column.width = kWholeWidth / int(columns.size());
        if (column.caption.isEmpty()) column.caption = column.id;
        if (!fixed && column.kind != KindFile) column.indexed = IndexExists(column.id);
    }
    // Set in one step at the end: other threads see the old list or the complete new one, and a
    // failure before this leaves the old one.
    SetColumns(std::move(columns));
}

bool CDb::IndexExists(const QString& columnId)
{
    const char* const query = DialectOf(Family()).countIndexes;
    if (!query) return false;
    // MySQL is asked by database and column, the others by the name that MakeIndexName gives. The
    // number of values has to match the question marks in countIndexes.
    const QVariantList values = Family() == FamilyMySql ? QVariantList{m_settings.database, columnId}
                                                        : QVariantList{MakeIndexName(columnId, Family())};
    try {
        return DbQueryInt(*m_connection, {QLatin1String(query), values}) > 0;
    } catch (const CDBException&) {
        if (!IsOpen()) throw;
        return false; // not every user may read the catalogue
    }
}

bool CDb::HoldsAllCharacters(const char* table, const QString& columnId)
{
    const char* const query = DialectOf(Family()).countLimitedTexts;
    // A family without this query has no limited texts to look for. Otherwise one match means that
    // the column has a smaller character set.
    return !query || DbQueryInt(*m_connection, {QLatin1String(query), {QString::fromLatin1(table), columnId}}) == 0;
}

std::unique_ptr<CDatabase> OpenDbConnection(const DbSettings& settings, WithDatabase withDatabase)
{
    const auto open = [&] {
        return std::make_unique<CDatabase>(BuildConnectionString(settings, withDatabase), kLoginTimeoutSeconds);
    };
    std::unique_ptr<CDatabase> connection = open();
    // The new limit counts only for a new connection, so it is opened again. This has to come
    // before the session's sql_mode is set, which would be lost with the old connection.
    if (settings.Family() == FamilyMySql && withDatabase == WithDatabase::Yes && RaisePacketLimit(*connection))
        connection = open();
    // Some servers are set up to store only what fits of a value, without an error.
    if (settings.Family() == FamilyMySql)
        connection->Execute({u"SET SESSION sql_mode = CONCAT(@@sql_mode, ',STRICT_TRANS_TABLES')"_s});
    return connection;
}

std::shared_ptr<CDb> ConnectDb(const DbSettings& settings)
{
    auto db = std::make_shared<CDb>(settings, OpenDbConnection(settings, WithDatabase::Yes));
    // When this throws, the connection is closed with db, and the caller never gets a database
    // without its columns.
    db->LoadSchema();
    return db;
}
