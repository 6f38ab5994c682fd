#pragma once

#include "platform/sarnix/camera.h"

// An exposure can't be repeated for a still. So the camera gives each frame in another format as well.
class IFrameStills {
public:
    using Receiver = std::function<void(CameraFrame still)>;
    virtual ~IFrameStills() = default;

    // The receiver is called on the camera's thread, just before each frame and with its number. Each user has one; an
    // empty one ends that.
    virtual void SendFrameStills(const void* user, CaptureFormat format, Receiver receiver) = 0;
};
