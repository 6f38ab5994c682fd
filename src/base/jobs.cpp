#include "base/jobs.h"

#include "base/givenup.h"

#include <QCoreApplication>
#include <QEvent>
#include <future>

static std::atomic<int> workRunning = 0;
static thread_local const Progress* leavableWork = nullptr; // what this thread runs

void RunOrLeave(std::function<void(Progress&)> work, const Progress& cancel, Progress* report)
{
    constexpr std::chrono::milliseconds kPollInterval(20);
    constexpr int kPollsPerSecond = 50;
    struct Call {
        Progress progress;
        std::atomic<bool> hasBegun = false;
        std::promise<void> end;
    };
    const auto call = std::make_shared<Call>();
    std::future<void> end = call->end.get_future();
    std::thread([call, work = std::move(work)]() mutable {
        ++workRunning;
        call->hasBegun = true;
        leavableWork = &call->progress;
        std::exception_ptr error;
        try {
            work(call->progress);
        } catch (...) {
            error = std::current_exception();
        }
        work = nullptr; // what it holds is freed before the caller goes on
        --workRunning;
        error ? call->end.set_exception(error) : call->end.set_value();
    }).detach();
    for (int afterCancel = 0; end.wait_for(kPollInterval) != std::future_status::ready;) {
        if (report) report->Report(call->progress.Fraction(), 1);
        if (!cancel.IsCancelled()) continue;
        call->progress.Cancel();
        // What hasn't begun waits for a busy machine, not for a drive.
        if (call->hasBegun && ++afterCancel == kPollsPerSecond) throw Cancelled();
    }
    end.get();
}

bool IsWorkLeft()
{
    return workRunning > 0;
}

void ThrowIfGivenUp()
{
    if (leavableWork) leavableWork->ThrowIfCancelled();
}

JobRunner::~JobRunner()
{
    Stop();
}

void JobRunner::Stop()
{
    std::deque<Job> dropped; // what they hold is freed outside the lock
    std::vector<std::jthread> threads;
    {
        std::lock_guard lock(m_mutex);
        dropped.swap(m_jobs);
        threads.swap(m_threads);
        for (const auto& progress : m_running)
            progress->Cancel();
    }
    for (std::jthread& thread : threads)
        thread.request_stop();
    threads.clear(); // waits
}

void JobRunner::Add(Job job)
{
    {
        std::lock_guard lock(m_mutex);
        m_jobs.push_back(std::move(job));
        const size_t wanted = std::min(m_running.size() + m_jobs.size(), m_maxThreads);
        if (m_threads.size() < wanted) m_threads.emplace_back(std::bind_front(&JobRunner::Work, this));
    }
    m_wake.notify_one();
}

void JobRunner::Work(std::stop_token stop)
{
    std::unique_lock lock(m_mutex);
    while (m_wake.wait(lock, stop, [this] { return !m_jobs.empty(); })) {
        Job job = std::move(m_jobs.front());
        m_jobs.pop_front();
        m_running.push_back(job.progress);
        lock.unlock();
        job.run();
        job.run = nullptr; // what the job holds is freed here, not under the lock
        lock.lock();
        std::erase(m_running, job.progress);
    }
}

void JobRunner::Post(std::function<void()> action)
{
    std::lock_guard lock(m_mutex);
    if (m_posted.empty()) QCoreApplication::postEvent(this, new QEvent(QEvent::User));
    m_posted.push_back(std::move(action));
}

// One action for each event: one that opens a dialog, and so an event loop of its own, doesn't hold up the others.
void JobRunner::customEvent(QEvent*)
{
    std::function<void()> action;
    {
        std::lock_guard lock(m_mutex);
        action = std::move(m_posted.front());
        m_posted.pop_front();
        if (!m_posted.empty()) QCoreApplication::postEvent(this, new QEvent(QEvent::User));
    }
    Guarded(action);
}
