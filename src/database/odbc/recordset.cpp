#include "database/odbc/recordset.h"

#include <QScopeGuard>
#include <QTimeZone>
#include <sqlext.h>

namespace {
constexpr qsizetype kFirstPiece = 32 << 10;
constexpr qsizetype kPiece = 4 << 20; // of a blob; between two the work can be cancelled
constexpr int kLongestShortText = 2000;

template <class Value> QByteArray BytesOf(const Value& value)
{
    return QByteArray(reinterpret_cast<const char*>(&value), sizeof value);
}
} // namespace

// A value in the form in which the driver takes it.
struct CRecordset::Parameter {
    SQLSMALLINT cType, sqlType;
    QByteArray bytes;
    SQLULEN size = 0;
    SQLSMALLINT scale = 0;
    SQLLEN length = bytes.size();

    static Parameter Of(const QVariant& value);
};

CRecordset::Parameter CRecordset::Parameter::Of(const QVariant& value)
{
    if (value.metaType() == QMetaType::fromType<SqlDecimal>()) {
        const QString digits = value.value<SqlDecimal>().digits;
        return {SQL_C_CHAR, SQL_DECIMAL, digits.toLatin1(), 38, SQLSMALLINT(digits.section(u'.', 1).size())};
    }
    const QDate date = value.toDate();
    switch (value.typeId()) {
    case QMetaType::UnknownType:
        return {SQL_C_CHAR, SQL_VARCHAR, {}, 1, 0, SQL_NULL_DATA};
    case QMetaType::Bool:
        return {SQL_C_BIT, SQL_BIT, BytesOf(SQLCHAR(value.toBool()))};
    case QMetaType::Int:
        return {SQL_C_SLONG, SQL_INTEGER, BytesOf(value.toInt())};
    case QMetaType::LongLong:
        return {SQL_C_SBIGINT, SQL_BIGINT, BytesOf(value.toLongLong())};
    case QMetaType::Double:
        return {SQL_C_DOUBLE, SQL_DOUBLE, BytesOf(value.toDouble())};
    case QMetaType::QDate:
        return {SQL_C_TYPE_DATE, SQL_TYPE_DATE,
                BytesOf(DATE_STRUCT{SQLSMALLINT(date.year()), ushort(date.month()), ushort(date.day())}), 10};
    case QMetaType::QDateTime: {
        const QTime time = value.toDateTime().time();
        const TIMESTAMP_STRUCT stamp{SQLSMALLINT(date.year()), ushort(date.month()),  ushort(date.day()),
                                     ushort(time.hour()),      ushort(time.minute()), ushort(time.second())};
        return {SQL_C_TYPE_TIMESTAMP, SQL_TYPE_TIMESTAMP, BytesOf(stamp), 19};
    }
    case QMetaType::QByteArray: {
        const QByteArray bytes = value.toByteArray();
        return {SQL_C_BINARY, SQL_LONGVARBINARY, bytes, SQLULEN(bytes.size()), 0, SQL_LEN_DATA_AT_EXEC(bytes.size())};
    }
    default: {
        const QString text = value.toString();
        const SQLLEN length = text.size() * SQLLEN(sizeof(QChar));
        return {SQL_C_WCHAR,
                SQLSMALLINT(text.size() > kLongestShortText ? SQL_WLONGVARCHAR : SQL_WVARCHAR),
                QByteArray(reinterpret_cast<const char*>(text.utf16()), length + sizeof(QChar)),
                SQLULEN(std::max<qsizetype>(text.size(), 1)),
                0,
                length};
    }
    }
}

CRecordset::CRecordset(CDatabase& database, const Statement& statement)
    : m_database(database), m_handle(OdbcHandle::Kind::Statement, database.m_handle)
{
    for (const QVariant& value : statement.values)
        Bind(value);
    Execute(statement.text);
}

CRecordset::~CRecordset() = default;

void CRecordset::Bind(const QVariant& value)
{
    Parameter& bound = *m_parameters.emplace_back(std::make_unique<Parameter>(Parameter::Of(value)));
    // For a blob the driver takes a token, which it gives back when it wants the bytes.
    const bool isBlob = bound.cType == SQL_C_BINARY;
    Check(SQLBindParameter(m_handle, SQLUSMALLINT(m_parameters.size()), SQL_PARAM_INPUT, bound.cType, bound.sqlType,
                           bound.size, bound.scale, isBlob ? SQLPOINTER(&bound) : bound.bytes.data(),
                           isBlob ? 0 : bound.bytes.size(), &bound.length));
}

void CRecordset::Execute(const QString& text)
{
    m_database.SetRunning(m_handle);
    const auto ended = qScopeGuard([this] { m_database.SetRunning(nullptr); });
    m_database.ThrowIfCancelled();

    SQLRETURN result = SQLExecDirectW(m_handle, OdbcText(text), SQL_NTS);
    if (result == SQL_NEED_DATA) {
        SQLPOINTER token = nullptr;
        while ((result = SQLParamData(m_handle, &token)) == SQL_NEED_DATA)
            SendBytes(static_cast<Parameter*>(token)->bytes);
    }
    Check(result);
}

void CRecordset::SendBytes(const QByteArray& bytes)
{
    auto unfinished = qScopeGuard([this] { SQLCancel(m_handle); }); // or the statement couldn't be freed
    qsizetype sent = 0;
    do {
        m_database.ThrowIfCancelled();
        const qsizetype count = std::min(kPiece, bytes.size() - sent);
        Check(SQLPutData(m_handle, const_cast<char*>(bytes.constData()) + sent, count));
        sent += count;
    } while (sent < bytes.size());
    unfinished.dismiss();
}

qint64 CRecordset::ChangedRows()
{
    SQLLEN rows = 0;
    Check(SQLRowCount(m_handle, &rows));
    return rows;
}

std::vector<CRecordset::Field> CRecordset::Fields()
{
    SQLSMALLINT count = 0;
    Check(SQLNumResultCols(m_handle, &count));
    std::vector<Field> fields;
    for (SQLSMALLINT number = 1; number <= count; ++number) {
        char16_t name[260] = {};
        SQLSMALLINT length = 0, type = 0, scale = 0, nullable = 0;
        SQLULEN size = 0;
        Check(SQLDescribeColW(m_handle, number, reinterpret_cast<SQLWCHAR*>(name), std::size(name) - 1, &length, &type,
                              &size, &scale, &nullable));
        fields.push_back({QString::fromUtf16(name), type, scale});
    }
    return fields;
}

bool CRecordset::Next()
{
    m_database.ThrowIfCancelled();
    const SQLRETURN result = SQLFetch(m_handle);
    Check(result);
    return result != SQL_NO_DATA;
}

template <class Value> std::optional<Value> CRecordset::Read(int field, SQLSMALLINT cType)
{
    Value value{};
    SQLLEN length = 0;
    Check(SQLGetData(m_handle, field + 1, cType, &value, sizeof value, &length));
    return length == SQL_NULL_DATA ? std::nullopt : std::optional(value);
}

// terminator: the bytes of the zero with which the driver ends each piece.
std::optional<QByteArray> CRecordset::ReadInPieces(int field, SQLSMALLINT cType, qsizetype terminator)
{
    QByteArray bytes;
    for (qsizetype done = 0, room = kFirstPiece;; done += room, room = kPiece) {
        m_database.ThrowIfCancelled();
        bytes.resize(done + room + terminator);
        SQLLEN left = 0;
        const SQLRETURN result = SQLGetData(m_handle, field + 1, cType, bytes.data() + done, room + terminator, &left);
        Check(result);
        if (result == SQL_NO_DATA) left = 0;
        if (left == SQL_NULL_DATA) return std::nullopt;
        if (left == SQL_NO_TOTAL) continue;
        if (left <= room) {
            bytes.truncate(done + left);
            return bytes;
        }
        if (done == 0) bytes.reserve(left + kPiece + terminator);
    }
}

QVariant CRecordset::Text(int field)
{
    const std::optional<QByteArray> bytes = ReadInPieces(field, SQL_C_WCHAR, sizeof(QChar));
    if (!bytes) return {};
    return QString(reinterpret_cast<const QChar*>(bytes->constData()), bytes->size() / sizeof(QChar));
}

QVariant CRecordset::Integer(int field)
{
    const auto number = Read<qlonglong>(field, SQL_C_SBIGINT);
    return number ? QVariant(*number) : QVariant();
}

QVariant CRecordset::Double(int field)
{
    const auto number = Read<double>(field, SQL_C_DOUBLE);
    return number ? QVariant(*number) : QVariant();
}

QVariant CRecordset::DateTime(int field)
{
    const auto stamp = Read<TIMESTAMP_STRUCT>(field, SQL_C_TYPE_TIMESTAMP);
    if (!stamp) return {};
    // It has no zone. In the user's own, an hour of each spring would not exist.
    return QDateTime(QDate(stamp->year, stamp->month, stamp->day), QTime(stamp->hour, stamp->minute, stamp->second),
                     QTimeZone::utc());
}

QByteArray CRecordset::Bytes(int field)
{
    return ReadInPieces(field, SQL_C_BINARY, 0).value_or(QByteArray());
}

std::vector<int> CRecordset::AllIntegers()
{
    SQLINTEGER number = 0;
    SQLLEN length = 0;
    Check(SQLBindCol(m_handle, 1, SQL_C_SLONG, &number, sizeof number, &length));
    const auto unbind = qScopeGuard([this] { SQLFreeStmt(m_handle, SQL_UNBIND); });
    std::vector<int> numbers;
    while (Next())
        if (length != SQL_NULL_DATA) numbers.push_back(number);
    return numbers;
}
