#pragma once

#include "base/jobs.h"
#include "multi/composite/composition.h"

// Composes the live composite on a thread of its own. Requests that come while it works merge into the next
// composition, and compositions that the window hasn't taken yet into one. Its lock is held only to hand over values,
// so neither the camera nor the window ever waits for a composition.
class CompositeWorkerThread {
public:
    struct Done {
        PackedDib image;
        std::optional<CompositeLevels> bestFit; // if requested; they are applied to the image already
    };

    // ready is called on the worker's thread, and again only after Take.
    explicit CompositeWorkerThread(std::function<void()> ready);

    // Any thread.
    void RequestRecompose(Composition composition, bool bestFit = false);
    void SetLiveFrame(PackedDib frame, bool recompose);
    PackedDib LiveFrame() const;
    std::optional<Done> Take();

private:
    void Run(std::stop_token stop);

    const std::function<void()> m_ready;
    mutable std::mutex m_mutex; // guards what follows
    std::condition_variable_any m_wakeUp;
    std::optional<Composition> m_composition;
    PackedDib m_liveFrame;
    bool m_workPending = false;
    bool m_autoLevelPending = false;
    std::optional<Done> m_done;

    std::jthread m_thread; // last: it uses all of the above
};
