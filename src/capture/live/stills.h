#pragma once

#include "capture/live/livecamera.h"

// A picture of the camera, with what is known about it.
struct LiveImage {
    PackedDib image;
    CaptureInfo capture;
    LiveGeometry geometry;
};
LiveImage DescribeLiveImage(const CaptureContext& context, const CameraFrame& frame, QSize still = {});

// Gets the picture that the user keeps: the frame on the screen, or a separate still where he has chosen another format
// or size.
class StillTaker : public QObject {
public:
    using Receiver = std::function<void(const LiveImage&)>;
    explicit StillTaker(LiveCamera& camera);

    // Of a frozen picture no other is taken. Throws a Failure while a still is under way, and for RAW when frozen.
    void GrabLiveImage(LiveImage shown, bool isFrozen, Receiver receiver);

private:
    void OnStill(const CameraFrame& still);

    LiveCamera& m_camera;
    StillRequest m_request;
    Receiver m_receiver; // while its still is under way
};

// Whether the user could have all bits, and has chosen 8.
bool SavesEightBits(const LiveCamera& camera);

// Whether a picture can be taken now, in the chosen format and size.
bool CanCaptureImage(const LiveCamera& camera);
