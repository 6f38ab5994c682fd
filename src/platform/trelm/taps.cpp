#include "platform/trelm/taps.h"

#include "base/failure.h"

std::shared_ptr<TapHold> TapList::Add(TapOrder order, TapPictures pictures, FrameTap work)
{
    auto tap = std::make_shared<Tap>(Tap{order, pictures, std::move(work)});
    std::lock_guard lock(m_mutex);
    m_taps.insert(std::ranges::upper_bound(m_taps, order, {}, [](const auto& other) { return other->order; }), tap);
    return std::make_shared<TapHold>(shared_from_this(), std::move(tap));
}

void TapList::Run(CameraFrame& frame, TapPicture kind)
{
    std::vector<std::shared_ptr<Tap>> taps; // a copy, as they may come and go meanwhile; destroyed after the lock
    std::unique_lock lock(m_mutex);
    if (kind != TapPicture::Still || frame.format != CaptureFormat::Raw) taps = m_taps;
    for (const auto& tap : taps) {
        if (!tap->pictures.testFlag(kind)) continue;
        m_finished.wait(lock, [&] { return tap->runner == std::thread::id(); });
        if (tap->removed) continue;
        tap->runner = std::this_thread::get_id();
        lock.unlock();
        Guarded([&] { tap->work(frame); });
        lock.lock();
        tap->runner = {};
        m_finished.notify_all();
    }
    frame.unlevelled = {};
}

void TapList::Remove(const std::shared_ptr<Tap>& tap)
{
    FrameTap work; // destroyed after the lock: it may hold what takes locks of its own
    std::unique_lock lock(m_mutex);
    std::erase(m_taps, tap);
    tap->removed = true;
    if (tap->runner == std::this_thread::get_id()) return; // it removes itself, and runs to its end
    m_finished.wait(lock, [&] { return tap->runner == std::thread::id(); });
    work.swap(tap->work);
}
