#include "database/serverqueue.h"

#include "database/core/db.h"
#include "database/odbc/database.h"
#include "platform/glossan/glossan.h"
#include "widgets/messages.h"
#include "widgets/progressdlg.h"

#include <QScopedValueRollback>

namespace {
// A thread that can be left behind. Calls ended() on the window's thread, unless it was.
class ServerThread {
public:
    ServerThread(
        JobRunner& jobs, std::function<void()> work, std::function<void()> ended = [] {})
        : m_state(std::make_shared<State>())
    {
        m_state->jobs = &jobs;
        m_thread = std::thread([state = m_state, work = std::move(work), ended = std::move(ended)] {
            std::exception_ptr error;
            try {
                work();
            } catch (...) {
                error = std::current_exception();
            }
            const std::lock_guard lock(state->mutex);
            state->error = std::move(error);
            state->ended = true;
            state->wake.notify_all();
            if (state->jobs) state->jobs->Post(ended); // which also wakes who waits
        });
    }

    ~ServerThread()
    {
        std::unique_lock lock(m_state->mutex);
        m_state->jobs = nullptr;
        m_state->ended ? m_thread.join() : m_thread.detach();
    }

    bool HasEnded(const QDeadlineTimer& by = {}) const // waits until then
    {
        std::unique_lock lock(m_state->mutex);
        return m_state->wake.wait_for(lock, by.remainingTimeAsDuration(), [this] { return m_state->ended; });
    }

    std::exception_ptr TakeError() const // once it has ended
    {
        return std::exchange(m_state->error, nullptr);
    }

private:
    struct State {
        std::mutex mutex;
        std::condition_variable wake;
        JobRunner* jobs = nullptr; // null: nobody waits any more
        bool ended = false;
        std::exception_ptr error;
    };
    std::shared_ptr<State> m_state;
    std::thread m_thread;
};
} // namespace

struct ServerQueue::Running {
    Running(JobRunner& jobs, Call started, const std::function<void()>& ended)
        : call(std::move(started)), thread(jobs, call.work, ended)
    {
    }

    const Call call;
    const ServerThread thread;
};

ServerQueue::ServerQueue(JobRunner& jobs) : m_jobs(jobs) {}

ServerQueue::~ServerQueue() = default;

void ServerQueue::Post(QObject* receiver, std::function<void()> step)
{
    m_steps.emplace_back(receiver, std::move(step));
    GoOnLater();
}

void ServerQueue::GoOnLater()
{
    QMetaObject::invokeMethod(this, &ServerQueue::GoOn, Qt::QueuedConnection);
}

void ServerQueue::GoOn()
{
    if (IsHeld()) return;
    {
        const QScopedValueRollback inStep(m_state, State::InStep);
        const TypingGoesOn typing;
        while (m_running ? m_running->thread.HasEnded() : !m_steps.empty())
            m_running ? Deliver(m_running->thread.TakeError()) : DoNext();
    }
    if (!m_running) emit Idle();
}

void ServerQueue::DoNext()
{
    const auto [receiver, step] = std::move(m_steps.front());
    m_steps.pop_front();
    if (receiver) Guarded(step);
}

void ServerQueue::Start(Call call)
{
    const auto ended = [queue = QPointer(this)] {
        if (queue) queue->GoOn();
    };
    m_running = std::make_shared<Running>(m_jobs, std::move(call), ended);
}

void ServerQueue::Deliver(const std::exception_ptr& error)
{
    const std::shared_ptr<Running> ended = std::exchange(m_running, nullptr);
    Guarded([&] { ended->call.done(error); });
}

void ServerQueue::Run(QWidget* parent, const std::function<void(Done)>& start)
{
    if (m_state == State::Waiting) throw Failure("ids_dbbusy");
    if (IsEnding() || !Finish(parent)) throw Cancelled();
    const auto error = std::make_shared<std::exception_ptr>();
    {
        const QScopedValueRollback inStep(m_state, State::InStep);
        start([error](const std::exception_ptr& thrown) { *error = thrown; });
        while (m_running)
            Await(parent);
    }
    GoOnLater();
    if (*error) std::rethrow_exception(*error);
}

bool ServerQueue::Finish(QWidget* parent)
{
    if (IsHeld()) return true; // in a step, for which all before has come to its end
    bool isCancelled = false;
    {
        const QScopedValueRollback inStep(m_state, State::InStep);
        while (!isCancelled && (m_running || !m_steps.empty()))
            m_running ? void(isCancelled = !Await(parent)) : DoNext();
    }
    GoOnLater();
    return !isCancelled;
}

void ServerQueue::Cancel(QWidget* parent)
{
    if (IsHeld() || !m_running) return;
    {
        const QScopedValueRollback inStep(m_state, State::InStep);
        Await(parent, true);
    }
    GoOnLater();
}

// False when the call has been left.
bool ServerQueue::Await(QWidget* parent, bool isCancelled)
{
    const std::shared_ptr<Running> running = m_running;
    bool isLeft = false;
    std::exception_ptr error;
    try {
        const QScopedValueRollback waiting(m_state, State::Waiting);
        CProgressDlg dialog(parent, glossan_string(running->call.what));
        if (isCancelled) dialog.reject();
        dialog.WaitUntil(
            [&] { return running->thread.HasEnded() || dialog.GetProgress().IsCancelled() || m_end.hasExpired(); });
        isLeft = !running->thread.HasEnded();
        if (isLeft) Interrupt(*running, dialog);
        error = running->thread.TakeError();
    } catch (...) {
        error = std::current_exception();
    }
    if (m_running == running) Deliver(error); // else the end of the program came meanwhile, and has done it
    return !isLeft;
}

void ServerQueue::Interrupt(const Running& running, CProgressDlg& dialog)
{
    const std::shared_ptr<CDb> db = running.call.db;
    if (!db) throw Cancelled();
    CDatabase& connection = db->Connection();
    connection.SetCancelled(true);
    const ServerThread interrupter(m_jobs, [db] { db->Connection().Interrupt(); });
    const auto hasEnded = [&] { return running.thread.HasEnded() && interrupter.HasEnded(); };
    const QDeadlineTimer deadline(m_end.hasExpired() ? 0 : m_cancelTimeoutMs);
    dialog.WaitUntil([&] { return hasEnded() || deadline.hasExpired(); });
    if (!hasEnded()) {
        connection.GiveUp(); // and it stays cancelled, so that nothing is committed later
        throw Failure("ids_dbnoanswer");
    }
    connection.SetCancelled(false);
}

void ServerQueue::End()
{
    m_end.setRemainingTime(m_cancelTimeoutMs);
    const QScopedValueRollback inStep(m_state, State::InStep);
    while (m_running ? m_running->thread.HasEnded(m_end) : !m_steps.empty())
        m_running ? Deliver(m_running->thread.TakeError()) : DoNext();
}
