#pragma once

#include "platform/trelm/trelm.h"

#include <condition_variable>
#include <mutex>
#include <thread>

// The taps of a stream. The camera's thread runs them; any thread adds and removes them.
class TapList : public std::enable_shared_from_this<TapList> {
public:
    std::shared_ptr<TapHold> Add(TapOrder order, FrameTap tap);
    void Run(CameraFrame& frame);

private:
    friend class TapHold;
    struct Tap {
        TapOrder order;
        FrameTap work; // empty once it is removed
    };
    void Remove(const std::shared_ptr<Tap>& tap);

    std::mutex m_mutex;
    std::condition_variable m_finished;
    std::vector<std::shared_ptr<Tap>> m_taps;
    Tap* m_running = nullptr;
    std::thread::id m_thread; // that runs it
};

class TapHold {
public:
    TapHold(std::shared_ptr<TapList> list, std::shared_ptr<TapList::Tap> tap)
        : m_list(std::move(list)), m_tap(std::move(tap))
    {
    }
    ~TapHold() { m_list->Remove(m_tap); }
    TapHold(const TapHold&) = delete;

private:
    std::shared_ptr<TapList> m_list;
    std::shared_ptr<TapList::Tap> m_tap;
};
