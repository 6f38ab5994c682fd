#pragma once

#include "base/failure.h"
#include "base/frameworker.h"

#include <QSize>
#include <optional>

// What builds one picture from the frames of a camera while they come. The work is done on a thread of its own, and
// frames that come meanwhile are dropped. Results have 24 bits.
class LiveSession {
public:
    // Both are called on the session's thread. After a failure no more frames are taken.
    struct Callbacks {
        std::function<void()> changed;
        std::function<void(const Failure&)> failed;
    };

    explicit LiveSession(QSize frameSize) : m_frameSize(frameSize) {}
    virtual ~LiveSession() = default; // stop it first
    QSize FrameSize() const { return m_frameSize; }

    void Start(Callbacks callbacks);
    void Feed(const PackedDib& frame); // from any thread between Start and Stop; never waits
    void Stop();                       // no callback runs once it has returned

    // Processes a frame on the caller's thread, for sessions that aren't started. A frame of another size is ignored.
    void Add(const PackedDib& frame);

private:
    virtual void AddColorFrame(const PackedDib& frame) = 0;

    const QSize m_frameSize;
    std::optional<FrameWorker> m_worker;
};
