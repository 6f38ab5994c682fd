/*
 * Splits a loop into bands that the calling thread and a fixed set of helper threads work off
 * together. ForEachBand decides on the number of bands. Run puts a Call, which lives on the
 * caller's stack, into a shared list, and caller and helpers draw bands from it in RunBand. One
 * mutex guards the list and the counters, and is released while the work runs.
 */
#include "base/parallel.h"

#include <algorithm>
#include <condition_variable>
#include <exception>
#include <mutex>
#include <thread>
#include <vector>

namespace {

// The threads that help. They serve every caller at once, the newest first: so painting the window stays quick while a
// long job works, too.
class Helpers {
public:
    Helpers()
    {
        for (unsigned i = 1; i < std::thread::hardware_concurrency(); ++i)
            m_threads.emplace_back([this](std::stop_token stop) {
                std::unique_lock lock(m_mutex);
                while (m_wake.wait(lock, stop, [this] { return !m_calls.empty(); }))
                    RunBand(*m_calls.back(), lock);
            });
    }

    int64_t Threads() const { return int64_t(m_threads.size()) + 1; }

    void Run(int64_t count, int64_t bands, const std::function<void(int64_t, int64_t)>& work)
    {
        Call call{.work = work, .count = count, .bands = bands};
        std::unique_lock lock(m_mutex);
        m_calls.push_back(&call);
        m_wake.notify_all();
        while (call.next < bands)
            RunBand(call, lock);
        // Needed even after an error: helpers may still run bands that point into this stack
        // frame.
        m_done.wait(lock, [&] { return call.running == 0; });
        if (call.error) std::rethrow_exception(call.error);
    }

private:
    struct Call {
        const std::function<void(int64_t, int64_t)>& work;
        int64_t count, bands;
        int64_t next = 0; // the first band that nobody has begun
        int running = 0;
        std::exception_ptr error;
    };

    void RunBand(Call& call, std::unique_lock<std::mutex>& lock)
    {
        const int64_t band = call.next++;
        if (call.next == call.bands) std::erase(m_calls, &call);
        ++call.running;
        lock.unlock();
        std::exception_ptr error;
        try {
            // Neighbouring bands share a bound, so nothing is left out or done twice: 10 items in
            // 4 bands are cut at 0, 2, 5, 7 and 10.
            call.work(call.count * band / call.bands, call.count * (band + 1) / call.bands);
        } catch (...) {
            error = std::current_exception();
        }
        lock.lock();
        if (error) call.error = error;
        if (--call.running == 0) m_done.notify_all();
    }

    std::mutex m_mutex;
    std::condition_variable_any m_wake;
    std::condition_variable m_done;
    std::vector<Call*> m_calls; // that have bands left
    // Declared last, so destroyed first: the threads are stopped and joined while the mutex and
    // the list still exist.
    std::vector<std::jthread> m_threads;
};

} // namespace

void ForEachBand(int64_t count, int64_t itemBytes, const std::function<void(int64_t first, int64_t last)>& work)
{
    static Helpers helpers;
    constexpr int64_t kWorthIt = 256 << 10; // bytes for which waking other cores pays
    // 1000 rows of 4096 bytes are worth 15 bands, if there are enough threads; below 512 KiB the
    // caller works alone.
    const int64_t bands = std::min({count, count * itemBytes / kWorthIt, 4 * helpers.Threads()});
    if (bands >= 2)
        helpers.Run(count, bands, work);
    else if (count > 0)
        work(0, count);
}
