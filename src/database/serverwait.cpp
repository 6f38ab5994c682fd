#include "database/serverwait.h"

#include "database/core/db.h"
#include "database/odbc/database.h"
#include "widgets/progressdlg.h"

#include <QDeadlineTimer>
#include <QGuiApplication>
#include <QScopeGuard>

namespace {
// A thread whose end wakes the window's thread, and which can be left behind.
class ServerThread {
public:
    ServerThread(JobRunner& jobs, std::function<void()> work) : m_state(std::make_shared<State>())
    {
        m_state->jobs = &jobs;
        m_thread = std::thread([state = m_state, work = std::move(work)] {
            std::exception_ptr error;
            try {
                work();
            } catch (...) {
                error = std::current_exception();
            }
            const std::lock_guard lock(state->mutex);
            state->error = std::move(error);
            state->ended = true;
            if (state->jobs) state->jobs->Post([] {});
        });
    }

    ~ServerThread()
    {
        std::unique_lock lock(m_state->mutex);
        m_state->jobs = nullptr;
        m_state->ended ? m_thread.join() : m_thread.detach();
    }

    bool HasEnded() const
    {
        const std::lock_guard lock(m_state->mutex);
        return m_state->ended;
    }

    void Rethrow() const // once it has ended
    {
        if (m_state->error) std::rethrow_exception(std::exchange(m_state->error, nullptr));
    }

private:
    struct State {
        std::mutex mutex;
        JobRunner* jobs = nullptr; // null: nobody waits any more
        bool ended = false;
        std::exception_ptr error;
    };
    std::shared_ptr<State> m_state;
    std::thread m_thread;
};
} // namespace

void WaitForServer(JobRunner& jobs, QWidget* parent, const QString& what, const std::shared_ptr<CDb>& db, bool isInUse,
                   int cancelTimeoutMs, const QDeadlineTimer& end, std::function<void()> work)
{
    CProgressDlg dialog(parent, what);
    if (isInUse) dialog.LetUserType(); // he may be at the next cell
    QGuiApplication::setOverrideCursor(Qt::BusyCursor);
    const auto restoreCursor = qScopeGuard(QGuiApplication::restoreOverrideCursor);
    const ServerThread worker(jobs, std::move(work));
    dialog.WaitUntil([&] { return worker.HasEnded() || dialog.GetProgress().IsCancelled() || end.hasExpired(); });
    if (!worker.HasEnded()) {
        if (!db) throw Cancelled();
        CDatabase& connection = db->Connection();
        connection.SetCancelled(true);
        const ServerThread interrupter(jobs, [db] { db->Connection().Interrupt(); });
        const QDeadlineTimer deadline(end.hasExpired() ? 0 : cancelTimeoutMs);
        dialog.WaitUntil([&] { return (worker.HasEnded() && interrupter.HasEnded()) || deadline.hasExpired(); });
        if (!worker.HasEnded() || !interrupter.HasEnded()) {
            connection.GiveUp(); // and it stays cancelled, so that nothing is committed later
            throw Failure("ids_dbnoanswer");
        }
        connection.SetCancelled(false);
    }
    worker.Rethrow();
}
