#pragma once

#include "users/logtable.h"

#include <QObject>
#include <condition_variable>
#include <mutex>
#include <thread>

// The only writer of the log. Any thread adds rows; a thread of its own writes them in order, all pending ones in one
// transaction. Rows that the database refuses are reported once, kept and tried again.
class LogQueue : public QObject {
    Q_OBJECT
public:
    explicit LogQueue(const SqliteFile& file);

    void Add(NewLogRow row); // never waits for the database
    bool Flush();            // waits for the rows added so far; false when the next try fails too

signals:
    void RowsWritten(); // on the window's thread

protected:
    void customEvent(QEvent*) override;

private:
    void Work(std::stop_token stop);
    bool Write(const std::vector<NewLogRow>& rows, bool reportFailure);

    SqliteConnection m_db; // the writing thread's
    std::mutex m_mutex;
    std::condition_variable_any m_changed;
    std::vector<NewLogRow> m_rows;
    size_t m_added = 0, m_written = 0, m_failedTries = 0;
    std::atomic<bool> m_isSignalPosted = false;
    std::jthread m_thread;
};
