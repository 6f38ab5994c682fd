/*
 * Checks that work runs on other threads while its results come back through the event loop of the
 * thread that owns the runner, which WaitUntil keeps turning. Failures end at one reporter,
 * cancelling is silent, and work that hangs can be left behind. The reporter, the audit writer and
 * the count of left work belong to the whole process, so each test clears what it has set.
 */
#include "base/audit.h"
#include "base/jobs.h"
#include "testprogram.h"
#include "waituntil.h"

#include <QCoreApplication>
#include <QEventLoop>
#include <future>
#include <mutex>

using namespace Qt::StringLiterals;

namespace {
// Collects the failures that would be shown.
class Reported {
public:
    Reported()
    {
        // The function holds this object's address, so the destructor has to take it out again.
        // The lock lets failures arrive on other threads.
        SetFailureReporter([this](const Failure& failure) {
            std::lock_guard lock(m_mutex);
            m_keys += std::string(failure.Key()) + " ";
        });
    }
    ~Reported() { SetFailureReporter({}); }
    std::string Keys()
    {
        std::lock_guard lock(m_mutex);
        return m_keys;
    }

private:
    std::mutex m_mutex;
    std::string m_keys;
};
} // namespace

TEST(Jobs, ResultsComeBackToTheRunnersThread)
{
    JobRunner jobs(4);
    QObject receiver;
    int sum = 0, done = 0;
    bool here = true;
    const auto thread = std::this_thread::get_id();
    for (int i = 0; i < 200; ++i)
        jobs.Run(
            &receiver, [i](Progress&) { return i; },
            [&](JobResult<int> result) {
                // No lock is needed for these variables, as the callbacks run on the test's own
                // thread.
                sum += result.Take();
                here = here && std::this_thread::get_id() == thread;
                ++done;
            });
    EXPECT_TRUE(WaitUntil([&] { return done == 200; }));
    // 0 + 1 + ... + 199 is 199 * 200 / 2 = 19900.
    EXPECT_EQ(sum, 199 * 100);
    EXPECT_TRUE(here);
}

TEST(Jobs, FailuresAreShownAndCancellingIsSilent)
{
    Reported reported;
    JobRunner jobs(2);
    QObject receiver;
    int done = 0;
    const auto take = [&](JobResult<int> result) {
        // Counted first, because Take throws when the work has failed or was cancelled. The
        // exception leaves the callback, and the runner deals with it.
        ++done;
        result.Take();
        ADD_FAILURE() << "there was no result";
    };
    jobs.Run(
        &receiver, [](Progress&) -> int { throw Failure("ids_errordata"); }, take);
    const auto progress = jobs.Run(
        &receiver,
        [](Progress& work) -> int {
            for (;;) {
                work.ThrowIfCancelled();
                std::this_thread::yield();
            }
        },
        take);
    progress->Cancel();
    EXPECT_TRUE(WaitUntil([&] { return done == 2; }));
    // The failure is shown once; the cancelled job adds nothing.
    EXPECT_EQ(reported.Keys(), "ids_errordata ");
}

TEST(Jobs, AReceiverThatIsGoneGetsNothing)
{
    // With one thread the jobs run in turn, so once the second result has come, the first would
    // have come too.
    JobRunner jobs(1);
    QObject receiver;
    auto gone = std::make_unique<QObject>();
    bool called = false, next = false;
    jobs.Run(
        gone.get(), [](Progress&) { return 1; }, [&](JobResult<int>) { called = true; });
    jobs.Run(
        &receiver, [](Progress&) { return 1; }, [&](JobResult<int>) { next = true; });
    // No events have run since the jobs were given, so the result can't have been delivered before
    // the receiver goes.
    gone.reset();
    EXPECT_TRUE(WaitUntil([&] { return next; }));
    EXPECT_FALSE(called);
}

TEST(Jobs, AnOpenDialogHoldsUpNothing)
{
    JobRunner jobs(1);
    QEventLoop dialog;
    bool closed = false;
    jobs.Post([&] {
        // Runs a loop inside a posted call. The other two calls have to be delivered in that inner
        // loop, or nobody would close the dialog; the exception of the second must not break out
        // of it.
        dialog.exec();
        closed = true;
    });
    jobs.Post([] { throw Cancelled(); });
    jobs.Post([&] { dialog.quit(); });
    EXPECT_TRUE(WaitUntil([&] { return closed; }));
}

TEST(Jobs, TheEndCancelsWhatRunsAndDropsWhatWaits)
{
    std::atomic<int> started = 0;
    QObject receiver;
    {
        JobRunner jobs(1);
        for (int i = 0; i < 3; ++i)
            jobs.Run(
                &receiver,
                [&](Progress& progress) {
                    ++started;
                    // Ends only by being cancelled, so the runner's destructor has to cancel it or
                    // it would wait without end.
                    while (!progress.IsCancelled())
                        std::this_thread::yield();
                    return 0;
                },
                [](JobResult<int>) { ADD_FAILURE() << "nobody is left to hear of it"; });
        // Makes sure that one job is running when the runner is destroyed; the other two still
        // wait for the single thread.
        while (started == 0)
            std::this_thread::yield();
    }
    // A result that was still queued would be delivered now and fail the test.
    QCoreApplication::processEvents();
    EXPECT_EQ(started, 1);
}

TEST(Failures, GuardedShowsWhatEndsAnAction)
{
    Reported reported;
    EXPECT_TRUE(Guarded([] {}));
    EXPECT_FALSE(Guarded([] { throw Failure("ids_errordata"); }));
    EXPECT_FALSE(Guarded([] { throw std::bad_alloc(); }));
    EXPECT_FALSE(Guarded([] { throw std::runtime_error("x"); }));
    EXPECT_FALSE(Guarded([] { throw Cancelled(); }));
    // A Failure keeps its key, lack of memory has its own, other exceptions share a general one,
    // and Cancelled shows nothing though Guarded returns false for it.
    EXPECT_EQ(reported.Keys(), "ids_errordata ids_memory ids_errgeneric ");
}

TEST(Audit, WritesOnlyWhileThereIsAWriter)
{
    QStringList written;
    WriteAuditLog("ids_login", u"early"_s);
    SetAuditWriter(
        [&](const char* key, const QString& what, bool) { written += QString::fromUtf8(key) + u' ' + what; });
    // The writer is called from another thread here. The join at the end of the line makes it
    // right to read the list later without a lock.
    std::jthread([] { WriteAuditLog("ids_snap", u"a.png"_s); }).join();
    // The writer refers to a local list and must be gone before that is.
    SetAuditWriter({});
    WriteAuditLog("ids_snap", u"late"_s);
    EXPECT_EQ(written, QStringList(u"ids_snap a.png"_s));
}

TEST(Jobs, WorkThatIsHeldIsLeftAfterCancel)
{
    std::promise<void> release;
    Progress progress;
    // A shared future can be copied along with the work and waited for more than once, so the same
    // work serves again below, where it returns at once.
    const auto work = [held = release.get_future().share()](Progress&) {
        held.wait();
        return 7;
    };
    std::thread user([&] {
        std::this_thread::sleep_for(std::chrono::milliseconds(50));
        progress.Cancel();
    });
    // Throws about 50 ms later, though the work is still held; that goes on alone and counts as
    // left until it is released.
    EXPECT_THROW(ValueOrLeave(work, progress), Cancelled);
    user.join();
    EXPECT_TRUE(IsWorkLeft());
    release.set_value();
    EXPECT_TRUE(WaitUntil([] { return !IsWorkLeft(); }));
    // The progress is still cancelled, but the value is there in time and is returned.
    EXPECT_EQ(ValueOrLeave(work, progress), 7) << "what ends soon after it still counts";
}

TEST(Jobs, ThoseThatWaitForASilentDriveHoldUpNoOther)
{
    constexpr int kWaiting = 50;
    JobRunner jobs;
    QObject receiver;
    std::promise<void> drive;
    int ended = 0;
    const auto count = [&](auto) { ++ended; };
    const auto wait = [answer = drive.get_future().share()](Progress&) { return answer.wait(), 0; };
    for (int i = 0; i < kWaiting; ++i)
        jobs.Run(&receiver, Leavable(wait), count);
    jobs.Run(
        &receiver, [](Progress&) { return 0; }, count);
    // The 50 jobs wait for the drive and may not use up the threads, so the plain one that was
    // given last ends first.
    EXPECT_TRUE(WaitUntil([&] { return ended == 1; }));
    drive.set_value();
    // The jobs that were left waiting still deliver their results, which makes 51.
    EXPECT_TRUE(WaitUntil([&] { return ended == 1 + kWaiting; }));
}
