/*
 * Carries log rows from the threads that add them to the database. Add appends under the mutex and
 * wakes Work, which takes the whole list and writes it with the mutex released. The counters only
 * grow, so Flush can compare them with what it saw at its start. After a commit, an event takes
 * the news to the thread of this object.
 */
#include "users/logqueue.h"

#include "users/userdb.h"
#include "widgets/messages.h"

#include <QCoreApplication>
#include <QEvent>

// The thread is the last member: it starts when all it uses exists, and is stopped and joined
// before any of that goes.
LogQueue::LogQueue(const SqliteFile& file)
    : m_db(OpenUserDb(file)), m_thread([this](std::stop_token stop) { Work(stop); })
{
}

void LogQueue::Add(NewLogRow row)
{
    {
        std::lock_guard lock(m_mutex);
        m_rows.push_back(std::move(row));
        ++m_added;
    }
    m_changed.notify_all();
}

bool LogQueue::Flush()
{
    std::unique_lock lock(m_mutex);
    const size_t added = m_added, failedTries = m_failedTries;
    // With 7 rows added and 5 written, this waits until 7 are written or one more try fails. Rows
    // added later don't prolong it.
    m_changed.wait(lock, [&] { return m_written >= added || m_failedTries > failedTries; });
    return m_written >= added;
}

void LogQueue::customEvent(QEvent*)
{
    m_isSignalPosted = false;
    emit RowsWritten();
}

void LogQueue::Work(std::stop_token stop)
{
    constexpr std::chrono::milliseconds kRetryDelay(200);
    std::vector<NewLogRow> batch; // not empty between two rounds: it was refused
    std::unique_lock lock(m_mutex);
    // After a stop request this returns at once and tells whether rows are left, so fresh rows
    // still get one try. A batch that was refused before ends the thread instead.
    while (m_changed.wait(lock, stop, [&] { return !m_rows.empty() || !batch.empty(); })) {
        const bool isRetry = !batch.empty();
        // The condition is never true, so the full delay passes unless a stop cuts it short. Add
        // can go on meanwhile, as waiting releases the mutex.
        if (isRetry) m_changed.wait_for(lock, stop, kRetryDelay, [] { return false; });
        if (isRetry && stop.stop_requested()) return;
        std::vector<NewLogRow> taken = std::exchange(m_rows, {});
        lock.unlock();
        std::ranges::move(taken, std::back_inserter(batch));
        const size_t written = Write(batch, !isRetry) ? std::exchange(batch, {}).size() : 0;
        lock.lock();
        m_written += written;
        m_failedTries += written == 0;
        m_changed.notify_all();
    }
}

bool LogQueue::Write(const std::vector<NewLogRow>& rows, bool reportFailure)
{
    try {
        SqliteTransaction transaction(m_db, SqliteTransaction::Kind::Write);
        for (const NewLogRow& row : rows)
            InsertLogRow(m_db, row);
        transaction.Commit();
    } catch (const Failure& failure) {
        if (reportFailure) ReportFailure(Failure("ids_logwaits", {}, FailureText(failure)));
        return false;
    }
    // At most one event is pending, however many batches are written. customEvent clears the flag
    // before it emits, so a batch written during the slots posts a new one.
    if (!m_isSignalPosted.exchange(true)) QCoreApplication::postEvent(this, new QEvent(QEvent::User));
    return true;
}
