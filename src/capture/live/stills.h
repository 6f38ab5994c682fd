#pragma once

#include "capture/live/livecamera.h"
#include "view/imagesource.h"

// Gets the picture that the user keeps: the frame that shows, or one that the camera takes for it, where he wants
// another format or size.
class StillTaker : public QObject {
public:
    explicit StillTaker(LiveCamera& camera);

    // isHeld: the picture is frozen, and no other will do. Throws a Failure while another picture is being taken.
    void GrabLiveImage(const PackedDib& shown, const CaptureInfo& capture, bool isHeld,
                       ImageSource::StillCallback handOver);

private:
    void OnStill(const CameraFrame& still);

    LiveCamera& m_camera;
    StillRequest m_request;
    ImageSource::StillCallback m_handOver; // while the camera takes one for it
};

// Where the user has the choice between all bits and 8, he gets those that he chose.
bool SavesEightBits(const LiveCamera& camera);

// Whether a picture can be taken now, as the user wants it.
bool CanCaptureImage(const LiveCamera& camera);
