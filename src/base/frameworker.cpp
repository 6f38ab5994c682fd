#include "base/frameworker.h"

#include "base/failure.h"

#include <utility>

FrameWorker::FrameWorker(Work work, std::chrono::milliseconds pause)
    : m_thread(
          [this, work = std::move(work), pause](std::stop_token stop) { Guarded([&] { Loop(stop, work, pause); }); })
{
}

void FrameWorker::Offer(const PackedDib& frame)
{
    const std::lock_guard lock(m_mutex);
    if (frame.IsNull() || !std::exchange(m_waiting, false)) return;
    m_frame = frame;
    m_wake.notify_one();
}

void FrameWorker::Loop(std::stop_token stop, const Work& work, std::chrono::milliseconds pause)
{
    std::unique_lock lock(m_mutex);
    while (m_wake.wait(lock, stop, [this] { return !m_frame.IsNull(); })) {
        PackedDib frame = std::exchange(m_frame, {});
        lock.unlock();
        work(frame);
        frame = {}; // the camera can use its memory again
        lock.lock();
        m_wake.wait_for(lock, stop, pause, [] { return false; });
        m_waiting = true;
    }
}
