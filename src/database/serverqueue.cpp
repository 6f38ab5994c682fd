#include "database/serverqueue.h"

#include "database/core/db.h"
#include "database/odbc/database.h"
#include "platform/glossan/glossan.h"
#include "widgets/messages.h"
#include "widgets/progressdlg.h"

#include <QGuiApplication>
#include <QScopeGuard>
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
    const auto error = std::make_shared<std::exception_ptr>();
    Wait(parent, [&](CProgressDlg& dialog) {
        if (IsEnding() || dialog.GetProgress().IsCancelled()) throw Cancelled();
        start([error](const std::exception_ptr& thrown) { *error = thrown; });
        while (m_running)
            Await(dialog);
    });
    if (*error) std::rethrow_exception(*error);
}

bool ServerQueue::Finish(QWidget* parent)
{
    bool isCancelled = false;
    Wait(parent, [&](CProgressDlg& dialog) { isCancelled = dialog.GetProgress().IsCancelled(); });
    return !isCancelled;
}

void ServerQueue::Cancel(QWidget* parent)
{
    if (IsHeld() || !m_running) return;
    CProgressDlg dialog(parent, {});
    dialog.reject();
    const QScopedValueRollback inStep(m_state, State::InStep);
    Await(dialog);
    GoOnLater();
}

// One dialog for all that the user waits for, or it would come and go. In a step, what was posted before is done.
void ServerQueue::Wait(QWidget* parent, const std::function<void(CProgressDlg&)>& last)
{
    constexpr std::chrono::milliseconds kShowDelay(1000), kLeastTime(1500); // it doesn't only flash
    CProgressDlg dialog(parent, {});
    dialog.SetDelay(kShowDelay);
    const QDeadlineTimer leastTime(kLeastTime);
    const bool isFirst = !IsHeld();
    const QScopedValueRollback inStep(m_state, State::InStep);
    const auto goOn = qScopeGuard([this] { GoOnLater(); });
    while (isFirst && !dialog.GetProgress().IsCancelled() && (m_running || !m_steps.empty()))
        m_running ? Await(dialog) : DoNext();
    last(dialog);
    dialog.WaitUntil(
        [&] { return !dialog.isVisible() || dialog.GetProgress().IsCancelled() || leastTime.hasExpired(); });
}

void ServerQueue::Await(CProgressDlg& dialog)
{
    const std::shared_ptr<Running> running = m_running;
    std::exception_ptr error;
    try {
        const QScopedValueRollback waiting(m_state, State::Waiting);
        QGuiApplication::setOverrideCursor(Qt::BusyCursor);
        const auto restoreCursor = qScopeGuard(QGuiApplication::restoreOverrideCursor);
        dialog.SetText(glossan_string(running->call.what));
        dialog.WaitUntil(
            [&] { return running->thread.HasEnded() || dialog.GetProgress().IsCancelled() || m_end.hasExpired(); });
        if (!running->thread.HasEnded()) Interrupt(*running, dialog);
        error = running->thread.TakeError();
    } catch (...) {
        error = std::current_exception();
    }
    if (m_running == running) Deliver(error); // else the end of the program came meanwhile, and has done it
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
