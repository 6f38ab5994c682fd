#pragma once

#include "capture/live/livecamera.h"

// Brings each live frame's still along when the user's capture format differs from that of the frames.
class StillsOfFrames {
public:
    explicit StillsOfFrames(LiveCamera& camera) : m_camera(camera) {}
    ~StillsOfFrames() { Choose(CaptureFormat::Rgb24); }

    // Window's thread. RGB24 is the format of the frames: there are no stills then. False when the camera takes stills
    // only one by one.
    bool Choose(CaptureFormat format);

    // Camera's thread. Empty for a frame that was taken before the format was chosen.
    std::optional<CameraFrame> Of(const CameraFrame& frame, CaptureFormat format) const;

private:
    struct Slot {
        std::mutex mutex;
        CameraFrame still; // of the frame that comes next
    };
    LiveCamera& m_camera;
    const std::shared_ptr<Slot> m_slot = std::make_shared<Slot>();
};
