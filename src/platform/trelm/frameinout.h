#pragma once

#include "platform/trelm/taps.h"

// Puts pictures that another thread has made from the frames back into the stream. The newest replaces the frames, and
// stills of its size and depth.
class FrameOutput {
public:
    // From any thread. exposures: of how many frames the picture has the light.
    void Put(const PackedDib& image, int exposures);

private:
    friend std::shared_ptr<void> trelm_frame_inout(TapList&, std::function<void(const CameraFrame&)>, FrameOutput&);
    void ExpectNew();
    void Replace(CameraFrame& frame, std::chrono::microseconds timeout); // waits so long for a new one

    std::mutex m_mutex;
    std::condition_variable m_changed;
    PackedDib m_image;
    int m_exposures = 1;
    bool m_isNew = false;
};

// Hands every live frame to input, on the camera's thread, for as long as the result is kept. The output outlives it.
[[nodiscard]] std::shared_ptr<void> trelm_frame_inout(TapList& taps, std::function<void(const CameraFrame&)> input,
                                                      FrameOutput& output);
