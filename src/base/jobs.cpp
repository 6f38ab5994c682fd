#include "base/jobs.h"

#include "base/givenup.h"

#include <QCoreApplication>
#include <QEvent>
#include <future>

static std::atomic<int> workRunning = 0;
static thread_local const Progress* leavableWork = nullptr; // what this thread runs
// Set on the threads of a JobRunner: starts another one for the jobs that wait, and this one ends after its job.
static thread_local std::function<void()> replaceThread;

static int64_t CpuTime(clockid_t clock) // nanoseconds
{
    timespec time{};
    clock_gettime(clock, &time);
    return time.tv_sec * 1'000'000'000 + time.tv_nsec;
}

void RunOrLeave(std::function<void(Progress&)> work, const Progress& cancel, Progress* report)
{
    constexpr std::chrono::milliseconds kPollInterval(20);
    constexpr int kPollsPerSecond = 50;
    constexpr int64_t kComputes = 10'000'000; // CPU time in a second; work that waits for a drive takes less
    struct Call {
        Progress progress;
        std::atomic<bool> hasBegun = false;
        std::promise<void> end;
    };
    const auto call = std::make_shared<Call>();
    std::future<void> end = call->end.get_future();
    std::thread worker([call, work = std::move(work)]() mutable {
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
    });
    clockid_t cpuClock = CLOCK_MONOTONIC; // for work that has ended already
    pthread_getcpuclockid(worker.native_handle(), &cpuClock);
    worker.detach();
    int64_t cpuTime = 0;
    for (int polls = 1, afterCancel = 0; end.wait_for(kPollInterval) != std::future_status::ready; ++polls) {
        if (replaceThread && polls % kPollsPerSecond == 0) {
            const int64_t before = std::exchange(cpuTime, CpuTime(cpuClock));
            if (cpuTime - before < kComputes) replaceThread(); // or silent drives could hold all of them
        }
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

JobRunner::JobRunner(int threads)
{
    // One is left for the window; two at least, so that a long job doesn't hold up a short one.
    if (threads <= 0) threads = std::max(2, int(std::thread::hardware_concurrency()) - 1);
    for (int i = 0; i < threads; ++i)
        m_threads.emplace_back([this](std::stop_token stop) { Work(stop); });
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
    }
    m_wake.notify_one();
}

void JobRunner::Work(std::stop_token stop)
{
    bool isReplaced = false;
    replaceThread = [&] {
        std::lock_guard lock(m_mutex);
        if (isReplaced || m_threads.empty()) return; // the runner has been stopped
        m_threads.emplace_back(std::bind_front(&JobRunner::Work, this));
        isReplaced = true;
    };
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
        if (!isReplaced) continue;
        const auto self = std::ranges::find(m_threads, std::this_thread::get_id(), &std::jthread::get_id);
        if (self == m_threads.end()) return; // Stop waits for it
        self->detach();
        m_threads.erase(self);
        return;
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
