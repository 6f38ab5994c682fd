#pragma once

#include "base/packeddib.h"

#include <chrono>
#include <condition_variable>
#include <functional>
#include <mutex>
#include <thread>

// A thread that works on the frames of a stream without slowing the stream: frames that come while it is busy are
// dropped, never queued. The destructor returns once the work no longer runs.
class FrameWorker {
public:
    using Work = std::function<void(const PackedDib& frame)>;              // a failure is shown, and ends the thread
    explicit FrameWorker(Work work, std::chrono::milliseconds pause = {}); // pause: after each frame

    void Offer(const PackedDib& frame); // from any thread; never waits for the work

private:
    void Loop(std::stop_token stop, const Work& work, std::chrono::milliseconds pause);

    std::mutex m_mutex;
    std::condition_variable_any m_wake;
    bool m_waiting = true;
    PackedDib m_frame;
    std::jthread m_thread;
};
