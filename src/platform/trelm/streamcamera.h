#pragma once

#include "platform/sarnix/camera.h"
#include "platform/trelm/videofile.h"

#include <mutex>
#include <thread>

// Gives the next frame, and nothing at the end. Returns soon once the progress is cancelled. Throws a Failure.
using FrameFeed = std::function<std::optional<VideoFrame>(const Progress& progress)>;

struct FrameSource {
    enum class Kind {
        Recorded, // played at its own pace, again and again
        Live,     // sends by itself; its end is that of the camera
    };
    Kind kind;
    QString name;
    std::function<FrameFeed(const Progress& progress)> open; // throws a Failure
};

// A video that serves as a camera. It has nothing to set. Callbacks can't stop it.
class StreamCamera final : public ISarnixCamera {
public:
    // Opens the source and waits for its first frame. Throws a Failure, or Cancelled.
    StreamCamera(FrameSource source, const Progress& progress);
    ~StreamCamera() override { Stop(); }

    const CameraModelInfo& Model() const override { return m_model; }
    void Start(CameraSink sink) override;
    void Stop() override;

private:
    struct Opened {
        FrameFeed feed;
        std::optional<VideoFrame> first;
    };
    class Run;

    Opened Open(const Progress& progress) const;

    const FrameSource m_source;
    Opened m_opened; // until it is started
    const CameraModelInfo m_model;

    std::mutex m_control; // one thread at a time starts and stops
    std::jthread m_thread;
};
