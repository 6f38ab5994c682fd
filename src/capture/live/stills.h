#pragma once

#include "capture/live/livecamera.h"

// A picture of the camera, with what is known about it.
struct LiveImage {
    PackedDib image;
    CaptureInfo capture;
    LiveGeometry geometry;
};
LiveImage DescribeLiveImage(const CaptureContext& context, const CameraFrame& frame, QSize still = {});

// Gets the picture for a capture: the frame on the screen, or a separate still when the user has chosen another format
// or size. A frozen picture is captured as it is shown. Throws a Failure while another still is taken, and for RAW when
// frozen. Where the still couldn't be the live stack, the user is asked which of them to take. The receiver may be
// called later, while its owner lives.
void GrabLiveImage(LiveCamera& camera, LiveImage shown, bool isFrozen, const QObject* owner,
                   const std::function<void(const LiveImage&)>& receiver);

// Whether the user has chosen 8 bits although the camera offers more.
bool SavesEightBits(const LiveCamera& camera);

// Whether a picture can be taken now, in the chosen format and size.
bool CanCaptureImage(const LiveCamera& camera);
