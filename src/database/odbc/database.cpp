#include "database/odbc/database.h"

#include "database/odbc/recordset.h"

#include <sqlext.h>

using namespace Qt::StringLiterals;

constexpr std::chrono::milliseconds kInterruptInterval(300);

CDatabase::CDatabase(const QString& connectionString, int loginTimeoutSeconds)
{
    SQLSetConnectAttrW(m_handle, SQL_ATTR_LOGIN_TIMEOUT, SQLPOINTER(intptr_t(loginTimeoutSeconds)), 0);
    const SQLRETURN result = SQLDriverConnectW(m_handle, nullptr, OdbcText(connectionString), SQL_NTS, nullptr, 0,
                                               nullptr, SQL_DRIVER_NOPROMPT);
    if (!SQL_SUCCEEDED(result)) throw CDBException(result, m_handle.Diagnostics());
}

CDatabase::~CDatabase()
{
    SQLDisconnect(m_handle);
}

qint64 CDatabase::Execute(const Statement& statement)
{
    return CRecordset(*this, statement).ChangedRows();
}

void CDatabase::TryToExecute(const Statement& statement)
{
    m_isTidying = true;
    try {
        Execute(statement);
    } catch (...) { // the first failure is the one to tell
    }
    m_isTidying = false;
}

void CDatabase::Interrupt()
{
    // Not at once: drivers can only cancel a statement that has reached the server.
    std::unique_lock lock(m_runningMutex);
    while (!m_ended.wait_for(lock, kInterruptInterval, [this] { return !m_running || m_lost; }))
        SQLCancel(m_running);
}

void CDatabase::SetRunning(void* statement)
{
    const std::lock_guard lock(m_runningMutex);
    m_running = m_isTidying ? nullptr : statement;
    m_ended.notify_all();
}

void CDatabase::ThrowIfCancelled() const
{
    if (m_cancelled && !m_isTidying) throw Cancelled();
}

void CDatabase::Check(SQLRETURN result, const OdbcHandle& handle)
{
    if (SQL_SUCCEEDED(result) || result == SQL_NO_DATA) return;
    const CDBException failure(result, handle.Diagnostics());
    SQLUINTEGER dead = SQL_CD_FALSE;
    SQLGetConnectAttrW(m_handle, SQL_ATTR_CONNECTION_DEAD, &dead, 0, nullptr);
    const auto ofConnection = [](const CDBException::Diagnostic& each) { return each.state.startsWith("08"_L1); };
    if (dead == SQL_CD_TRUE || std::ranges::any_of(failure.Diagnostics(), ofConnection)) m_lost = true;
    if (!m_lost) ThrowIfCancelled();
    throw failure;
}

namespace {
SQLRETURN SetAutoCommit(SQLHDBC connection, bool on)
{
    return SQLSetConnectAttrW(connection, SQL_ATTR_AUTOCOMMIT, SQLPOINTER(on ? SQL_AUTOCOMMIT_ON : SQL_AUTOCOMMIT_OFF),
                              0);
}
} // namespace

DbTransaction::DbTransaction(CDatabase& database) : m_database(database)
{
    SQLUSMALLINT capable = SQL_TC_NONE;
    database.Check(SQLGetInfoW(database.m_handle, SQL_TXN_CAPABLE, &capable, sizeof capable, nullptr),
                   database.m_handle);
    m_begun = capable != SQL_TC_NONE;
    if (m_begun) database.Check(SetAutoCommit(database.m_handle, false), database.m_handle);
}

DbTransaction::~DbTransaction()
{
    if (!m_begun) return;
    // Turning auto-commit on commits what is open, so not after a rollback that has failed.
    const bool ended = m_committed || SQL_SUCCEEDED(SQLEndTran(SQL_HANDLE_DBC, m_database.m_handle, SQL_ROLLBACK));
    if (!ended || !SQL_SUCCEEDED(SetAutoCommit(m_database.m_handle, true))) m_database.GiveUp();
}

void DbTransaction::Commit()
{
    if (!m_begun) return;
    m_database.ThrowIfCancelled();
    m_database.Check(SQLEndTran(SQL_HANDLE_DBC, m_database.m_handle, SQL_COMMIT), m_database.m_handle);
    m_committed = true;
}

int DbQueryInt(CDatabase& database, const Statement& query)
{
    CRecordset result(database, query);
    return result.Next() ? result.Integer(0).toInt() : 0;
}
