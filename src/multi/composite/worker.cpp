/*
 * Requests and frames are left in members under the lock. Run copies them, composes without the
 * lock and leaves the result for Take, which the ready callback announces.
 */
#include "multi/composite/worker.h"

#include <utility>

CompositeWorkerThread::CompositeWorkerThread(std::function<void()> ready)
    : m_ready(std::move(ready)), m_thread([this](std::stop_token stop) { Run(stop); })
{
}

void CompositeWorkerThread::RequestRecompose(Composition composition, bool bestFit)
{
    std::optional<Composition> other = std::move(composition); // the old one's pictures are freed after the lock
    std::lock_guard lock(m_mutex);
    m_composition.swap(other);
    m_workPending = true;
    // A later request without best fit mustn't cancel one that still waits.
    m_autoLevelPending |= bestFit;
    m_wakeUp.notify_one();
}

void CompositeWorkerThread::SetLiveFrame(PackedDib frame, bool recompose)
{
    std::lock_guard lock(m_mutex);
    std::swap(m_liveFrame, frame);
    if (!recompose || !m_composition) return;
    m_workPending = true;
    m_wakeUp.notify_one();
}

PackedDib CompositeWorkerThread::LiveFrame() const
{
    std::lock_guard lock(m_mutex);
    return m_liveFrame;
}

std::optional<CompositeWorkerThread::Done> CompositeWorkerThread::Take()
{
    std::lock_guard lock(m_mutex);
    return std::exchange(m_done, {});
}

void CompositeWorkerThread::Run(std::stop_token stop)
{
    for (;;) {
        std::unique_lock lock(m_mutex);
        // With work pending the wait returns true even on a stop, hence the second test. Work is
        // pending only once a composition was set, so m_composition has a value below.
        if (!m_wakeUp.wait(lock, stop, [this] { return m_workPending; }) || stop.stop_requested()) return;
        Composition composition = *m_composition;
        const PackedDib frame = m_liveFrame;
        const bool bestFit = std::exchange(m_autoLevelPending, false);
        m_workPending = false;
        lock.unlock();

        std::optional<Done> done = Done();
        const bool composed = Guarded([&] {
            if (bestFit) done->bestFit = composition.global.levels = composition.BestFit(frame);
            done->image = composition.Recompose(frame);
        });
        if (!composed) continue;

        lock.lock();
        // Keeps the levels of a result that is replaced before Take.
        if (m_done && !done->bestFit) done->bestFit = m_done->bestFit;
        m_done.swap(done);
        lock.unlock();
        // After the swap, done holds the result that still waited. Two compositions before a Take
        // thus give one call and the newer image.
        if (!done) m_ready();
    }
}
