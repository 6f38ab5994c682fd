#pragma once

#include "database/odbc/handle.h"
#include "database/odbc/statement.h"

#include <atomic>
#include <condition_variable>
#include <mutex>

// An open connection to a server, for one thread at a time. What fails throws a CDBException.
class CDatabase {
public:
    CDatabase(const QString& connectionString, int loginTimeoutSeconds);
    ~CDatabase();

    qint64 Execute(const Statement& statement);    // gives the number of rows that it has changed
    void TryToExecute(const Statement& statement); // for tidying up after a failure: also when cancelled; never throws

    // These may be called on any thread.
    bool IsOpen() const { return !m_lost; } // false once the server has gone
    void GiveUp() { m_lost = true; }        // on a server that doesn't answer
    // While it is set, every statement and every commit throws Cancelled.
    void SetCancelled(bool cancelled) { m_cancelled = cancelled; }
    void Interrupt(); // after that: has the server stop the statement that it is working on, and waits until it has

private:
    friend class CRecordset;
    friend class DbTransaction;

    void SetRunning(void* statement);
    void ThrowIfCancelled() const;
    void Check(short result, const OdbcHandle& handle);

    OdbcHandle m_environment;
    OdbcHandle m_handle{OdbcHandle::Kind::Connection, m_environment};
    std::atomic<bool> m_lost = false, m_cancelled = false;
    bool m_isTidying = false; // which neither a Cancel nor Interrupt stops. Only the thread that works here uses it
    std::mutex m_runningMutex;
    std::condition_variable m_ended;
    void* m_running = nullptr; // the statement that is being executed
};

// A transaction, where the driver has them. It is rolled back when its scope is left without Commit.
class DbTransaction {
public:
    explicit DbTransaction(CDatabase& database);
    DbTransaction(const DbTransaction&) = delete;
    ~DbTransaction();

    void Commit();

private:
    CDatabase& m_database;
    bool m_begun, m_committed = false;
};

// The first value of a query's result; 0 without one.
int DbQueryInt(CDatabase& database, const Statement& query);
