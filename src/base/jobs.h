#pragma once

#include "base/failure.h"

#include <QObject>
#include <QPointer>
#include <atomic>
#include <condition_variable>
#include <deque>
#include <functional>
#include <memory>
#include <mutex>
#include <optional>
#include <thread>
#include <vector>

// Progress and cancellation of a job. Any thread may call it.
class Progress {
public:
    void Report(double done, double total) { m_fraction = total > 0 ? done / total : 0; }
    double Fraction() const { return m_fraction; } // 0..1, negative while nothing is known
    void Cancel() { m_cancelled = true; }
    bool IsCancelled() const { return m_cancelled; }
    void ThrowIfCancelled() const
    {
        if (m_cancelled) throw Cancelled();
    }

private:
    std::atomic<double> m_fraction = -1;
    std::atomic<bool> m_cancelled = false;
};

// Runs work(progress) on a thread of its own and waits for it. Reading from a network drive that no longer answers
// blocks for ever and can't be interrupted. So after a Cancel the work gets a moment to stop, and is then abandoned: it
// must own all that it uses. Its progress is forwarded to report.
void RunOrLeave(std::function<void(Progress&)> work, const Progress& cancel, Progress* report = nullptr);
bool IsWorkLeft(); // abandoned work is still blocked: the program mustn't destroy what it may use

template <class Work> auto ValueOrLeave(Work work, const Progress& cancel, Progress* report = nullptr)
{
    const auto value = std::make_shared<std::optional<decltype(work(std::declval<Progress&>()))>>();
    RunOrLeave([value, work = std::move(work)](Progress& progress) mutable { value->emplace(work(progress)); }, cancel,
               report);
    return std::move(**value);
}

template <class Work> auto Leavable(Work work) // for JobRunner::Run
{
    return [work = std::move(work)](Progress& progress) { return ValueOrLeave(work, progress, &progress); };
}

// The result of a job: Take returns its value, or throws what the job threw.
template <class T> class JobResult {
public:
    explicit JobResult(T value) : m_value(std::move(value)) {}
    explicit JobResult(std::exception_ptr error) : m_error(std::move(error)) {}

    T Take()
    {
        if (m_error) std::rethrow_exception(m_error);
        return std::move(*m_value);
    }

private:
    std::optional<T> m_value;
    std::exception_ptr m_error;
};

// Runs long work on threads of its own and brings the results to the thread on which it was made. A job that waits for
// a drive holds up no other: another thread is started whenever none is free. The program makes one runner for all,
// before anything that uses it.
class JobRunner : public QObject {
public:
    explicit JobRunner(size_t maxThreads = 100) : m_maxThreads(maxThreads) {}
    ~JobRunner() override;
    void Stop(); // cancels the running jobs and waits for them

    // Runs work(progress) on a worker, then done(result) on the runner's thread, inside Guarded: so a done that calls
    // result.Take() shows the failure of its job. done isn't called when the receiver is gone by then.
    template <class Work, class Done> std::shared_ptr<Progress> Run(QObject* receiver, Work work, Done done)
    {
        using Value = decltype(work(std::declval<Progress&>()));
        auto progress = std::make_shared<Progress>();
        Add({progress, [this, progress, receiver = QPointer<QObject>(receiver), work = std::move(work),
                        done = std::move(done)]() mutable {
                 std::shared_ptr<JobResult<Value>> result;
                 try {
                     progress->ThrowIfCancelled();
                     result = std::make_shared<JobResult<Value>>(work(*progress));
                 } catch (...) {
                     result = std::make_shared<JobResult<Value>>(std::current_exception());
                 }
                 Post([receiver = std::move(receiver), done = std::move(done), result]() mutable {
                     if (receiver) done(std::move(*result));
                 });
             }});
        return progress;
    }

    // Calls action on the runner's thread, soon. For loops that own their thread and have results to hand over.
    void Post(std::function<void()> action);

protected:
    void customEvent(QEvent*) override; // something was posted

private:
    struct Job {
        std::shared_ptr<Progress> progress;
        std::function<void()> run;
    };
    void Add(Job job);
    void Work(std::stop_token stop);

    const size_t m_maxThreads;
    std::mutex m_mutex;
    std::condition_variable_any m_wake;
    std::deque<Job> m_jobs;
    std::vector<std::shared_ptr<Progress>> m_running;
    std::deque<std::function<void()>> m_posted;
    std::vector<std::jthread> m_threads;
};
