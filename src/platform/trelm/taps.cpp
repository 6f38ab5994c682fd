#include "platform/trelm/taps.h"

#include "base/failure.h"

std::shared_ptr<TapHold> TapList::Add(TapOrder order, FrameTap work)
{
    auto tap = std::make_shared<Tap>(Tap{order, std::move(work)});
    std::lock_guard lock(m_mutex);
    m_taps.insert(std::ranges::upper_bound(m_taps, order, {}, [](const auto& other) { return other->order; }), tap);
    return std::make_shared<TapHold>(shared_from_this(), std::move(tap));
}

void TapList::Run(CameraFrame& frame)
{
    std::unique_lock lock(m_mutex);
    if (m_taps.empty()) return;
    const auto taps = m_taps; // they may come and go meanwhile
    m_thread = std::this_thread::get_id();
    for (const auto& tap : taps) {
        if (!tap->work) continue;
        m_running = tap.get();
        lock.unlock();
        Guarded([&] { tap->work(frame); });
        lock.lock();
        m_running = nullptr;
        m_finished.notify_all();
    }
}

void TapList::Remove(const std::shared_ptr<Tap>& tap)
{
    FrameTap work; // goes after the lock: it may hold what takes locks of its own
    std::unique_lock lock(m_mutex);
    std::erase(m_taps, tap);
    // A tap that removes itself is left to its end, and then forgotten.
    if (m_running == tap.get() && m_thread == std::this_thread::get_id()) return;
    m_finished.wait(lock, [&] { return m_running != tap.get(); });
    work.swap(tap->work);
    lock.unlock();
}
