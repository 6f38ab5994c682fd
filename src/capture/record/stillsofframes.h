#pragma once

#include "capture/live/livecamera.h"

// The frames of the live camera in the format of the user's captures, where that isn't their own.
class StillsOfFrames {
public:
    explicit StillsOfFrames(LiveCamera& camera) : m_camera(camera) {}
    ~StillsOfFrames() { Choose(CaptureFormat::Rgb24); }

    // Window's thread. RGB24 is what the frames have. False when the camera takes stills only one by one.
    bool Choose(CaptureFormat format);

    // Camera's thread. Nothing for a frame that was under way when the format was chosen.
    std::optional<CameraFrame> Of(const CameraFrame& frame, CaptureFormat format) const;

private:
    struct Slot {
        std::mutex mutex;
        CaptureFormat format = CaptureFormat::Rgb24;
        CameraFrame still; // of the frame that comes next
    };
    LiveCamera& m_camera;
    const std::shared_ptr<Slot> m_slot = std::make_shared<Slot>();
};
