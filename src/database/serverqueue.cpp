#include "database/serverqueue.h"

#include "database/core/db.h"
#include "database/odbc/database.h"
#include "platform/glossan/glossan.h"
#include "widgets/progressdlg.h"

#include <QGuiApplication>
#include <QScopeGuard>
#include <QScopedValueRollback>
#include <QTimer>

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
    Running(JobRunner& jobs, Call started, std::function<void()> goOn)
        : call(std::move(started)), ended(std::move(goOn)), thread(jobs, call.work, ended)
    {
    }

    const Call call;
    const std::function<void()> ended;
    const ServerThread thread;
    std::optional<ServerThread> interrupter;
    std::exception_ptr left; // why it is left behind; null: it isn't
};

ServerQueue::ServerQueue(JobRunner& jobs) : m_jobs(jobs) {}

ServerQueue::~ServerQueue() = default;

void ServerQueue::Post(QObject* receiver, std::function<void()> step)
{
    m_steps.emplace_back(receiver, std::move(step));
    GoOnLater();
}

bool ServerQueue::HasWorkFor(const QObject* receiver) const
{
    return (m_running && m_running->call.receiver == receiver) ||
           std::ranges::any_of(m_steps, [=](const auto& step) { return step.first == receiver; });
}

void ServerQueue::GoOnLater()
{
    QMetaObject::invokeMethod(this, &ServerQueue::GoOn, Qt::QueuedConnection);
}

void ServerQueue::GoOn()
{
    if (IsHeld()) return;
    {
        const QScopedValueRollback held(m_isHeld, true);
        while (m_running ? IsOver() : !m_steps.empty())
            m_running ? Deliver() : DoNext();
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
    const auto goOn = [queue = QPointer(this)] {
        if (queue) queue->GoOn();
    };
    m_running = std::make_shared<Running>(m_jobs, std::move(call), goOn);
}

void ServerQueue::Interrupt()
{
    if (!m_running || m_running->interrupter || m_running->left) return;
    const std::shared_ptr<CDb> db = m_running->call.db;
    if (!db) {
        m_running->left = std::make_exception_ptr(Cancelled());
        return GoOnLater();
    }
    db->Connection().SetCancelled(true);
    m_running->interrupter.emplace(
        m_jobs, [db] { db->Connection().Interrupt(); }, m_running->ended);
    QTimer::singleShot(m_cancelTimeoutMs, this, [this, interrupted = std::weak_ptr(m_running)] {
        if (m_running && m_running == interrupted.lock() && !IsOver()) Leave();
    });
}

// The connection stays cancelled, so that nothing is committed later.
void ServerQueue::Leave()
{
    if (m_running->call.db) m_running->call.db->Connection().GiveUp();
    m_running->left = std::make_exception_ptr(Failure("ids_dbnoanswer"));
    GoOnLater();
}

// Waits until then.
bool ServerQueue::IsOver(const QDeadlineTimer& by)
{
    if (!m_running->call.receiver) Interrupt();
    return m_running->left ||
           (m_running->thread.HasEnded(by) && (!m_running->interrupter || m_running->interrupter->HasEnded(by)));
}

void ServerQueue::Deliver()
{
    const std::shared_ptr<Running> over = std::exchange(m_running, nullptr);
    if (over->interrupter && !over->left) over->call.db->Connection().SetCancelled(false);
    const std::exception_ptr error = over->left ? over->left : over->thread.TakeError();
    Guarded([&] { over->call.done(error); });
}

void ServerQueue::Run(QWidget* parent, const std::function<void(Done)>& start)
{
    if (m_isHeld) throw Failure("ids_dbbusy");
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

// One dialog for all that the user waits for, or it would come and go.
void ServerQueue::Wait(QWidget* parent, const std::function<void(CProgressDlg&)>& last)
{
    constexpr std::chrono::milliseconds kShowDelay(1000), kLeastTime(1500); // so it doesn't only flash
    CProgressDlg dialog(parent, {});
    dialog.SetDelay(kShowDelay);
    const QDeadlineTimer leastTime(kLeastTime);
    const QScopedValueRollback held(m_isHeld, true);
    const auto goOn = qScopeGuard([this] { GoOnLater(); });
    while (!dialog.GetProgress().IsCancelled() && (m_running || !m_steps.empty()))
        m_running ? Await(dialog) : DoNext();
    last(dialog);
    dialog.WaitUntil([&] {
        return !dialog.isVisible() || dialog.GetProgress().IsCancelled() || leastTime.hasExpired() || IsEnding();
    });
}

void ServerQueue::Await(CProgressDlg& dialog)
{
    const std::shared_ptr<Running> running = m_running;
    {
        QGuiApplication::setOverrideCursor(Qt::BusyCursor);
        const auto restoreCursor = qScopeGuard(QGuiApplication::restoreOverrideCursor);
        dialog.SetText(glossan_string(running->call.what));
        dialog.WaitUntil([&] {
            if (m_running != running) return true; // the end of the program came meanwhile, and has done it
            if (dialog.GetProgress().IsCancelled()) Interrupt();
            if (m_end.hasExpired() && !IsOver()) Leave();
            return IsOver();
        });
    }
    if (m_running == running) Deliver();
}

void ServerQueue::End()
{
    m_end.setRemainingTime(m_cancelTimeoutMs);
    const QScopedValueRollback held(m_isHeld, true);
    while (m_running ? IsOver(m_end) : !m_steps.empty())
        m_running ? Deliver() : DoNext();
}
