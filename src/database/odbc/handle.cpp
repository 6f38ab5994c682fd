#include "database/odbc/handle.h"

#include <sqlext.h>

using namespace Qt::StringLiterals;

static_assert(sizeof(SQLWCHAR) == sizeof(QChar));

OdbcHandle::OdbcHandle() : m_kind(Kind::Environment)
{
    if (!SQL_SUCCEEDED(SQLAllocHandle(SQL_HANDLE_ENV, nullptr, &m_handle))) throw Failure("ids_odbchandle");
    SQLSetEnvAttr(m_handle, SQL_ATTR_ODBC_VERSION, SQLPOINTER(SQL_OV_ODBC3), 0);
}

OdbcHandle::OdbcHandle(Kind kind, const OdbcHandle& parent) : m_kind(kind)
{
    const SQLRETURN result = SQLAllocHandle(SQLSMALLINT(kind), parent, &m_handle);
    if (!SQL_SUCCEEDED(result)) throw CDBException(result, parent.Diagnostics());
}

OdbcHandle::~OdbcHandle()
{
    SQLFreeHandle(SQLSMALLINT(m_kind), m_handle);
}

QList<CDBException::Diagnostic> OdbcHandle::Diagnostics() const
{
    QList<CDBException::Diagnostic> diagnostics;
    for (SQLSMALLINT record = 1;; ++record) {
        char16_t state[6] = {}, message[1024] = {};
        SQLINTEGER native = 0;
        SQLSMALLINT length = 0;
        if (!SQL_SUCCEEDED(SQLGetDiagRecW(SQLSMALLINT(m_kind), m_handle, record, reinterpret_cast<SQLWCHAR*>(state),
                                          &native, reinterpret_cast<SQLWCHAR*>(message), std::size(message) - 1,
                                          &length)))
            return diagnostics;
        diagnostics.append({QString::fromUtf16(state), native, QString::fromUtf16(message)});
    }
}

namespace {
[[noreturn]] void ReportOdbcDiagnostics(const OdbcHandle& environment, SQLRETURN result)
{
    if (result == SQL_INVALID_HANDLE) throw Failure("ids_odbchandle");
    QStringList lines;
    for (const CDBException::Diagnostic& each : environment.Diagnostics())
        if (each.state != "01004"_L1) // a text was cut
            lines << u"odbc: [%1] %2 (%3)"_s.arg(each.state, each.message, QString::number(each.native));
    throw Failure("ids_dberror", {lines.isEmpty() ? FormatDbException(result, {}) : lines.join(u'\n')});
}
} // namespace

QStringList InstalledOdbcDrivers()
{
    const OdbcHandle environment;
    QStringList drivers;
    for (SQLUSMALLINT direction = SQL_FETCH_FIRST;; direction = SQL_FETCH_NEXT) {
        char16_t name[260] = {};
        SQLSMALLINT length = 0, attributesLength = 0;
        const SQLRETURN result = SQLDriversW(environment, direction, reinterpret_cast<SQLWCHAR*>(name), std::size(name),
                                             &length, nullptr, 0, &attributesLength);
        if (result < 0 && drivers.isEmpty()) ReportOdbcDiagnostics(environment, result);
        if (!SQL_SUCCEEDED(result)) return drivers;
        drivers << QString::fromUtf16(name);
    }
}
