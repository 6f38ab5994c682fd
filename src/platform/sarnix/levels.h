#pragma once

#include "base/frameworker.h"
#include "platform/sarnix/camera.h"

// Computes the histograms of a camera's frames and stretches them between their black and white points.
class Leveller : public ILevels {
public:
    CameraLevels get_Levels() override;
    void put_Levels(const CameraLevels& levels) override;
    void AutoLevelsOnce() override;
    void put_HistogramCallback(HistogramCallback callback) override;

    // On the camera's thread, with the levels from before the frame: new ones are told of before they show. isGray: by
    // the levels of grey.
    void Process(CameraFrame& frame, CameraLevels levels, bool isGray);

private:
    std::mutex m_mutex;
    CameraLevels m_levels;
    bool m_findsLevels = false;
    std::unique_ptr<FrameWorker> m_counter;
};

// Through tables: level(sample, channel) gives the new sample. Grey of 8 bits changes its pixels, not its palette,
// since recordings take those.
void MapCameraSamples(PackedDib& picture, const std::function<int(int sample, int channel)>& level);
