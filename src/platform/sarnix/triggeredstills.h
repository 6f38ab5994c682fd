#pragma once

#include "platform/sarnix/camera.h"

// A triggered exposure can't be repeated for a still. So the camera gives it in another format as well.
class ITriggeredStills {
public:
    using Receiver = std::function<void(CameraFrame still)>;
    virtual ~ITriggeredStills() = default;

    // The receiver is called on the camera's thread, just before each triggered frame. An empty one ends that.
    virtual void SendTriggeredStills(CaptureFormat format, Receiver receiver) = 0;
};
