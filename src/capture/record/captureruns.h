#pragma once

#include "capture/record/batchrecord.h"
#include "capture/record/timelapse.h"

// The captures that run by themselves. The program owns them and destroys them before the camera.
struct CaptureRuns {
    CaptureRuns(Services& services, Naming& naming, LiveCamera& camera)
        : batch(services.jobs, naming, camera), timelapse(services, camera, queue)
    {
    }

    // Pictures that wait for the disk, in image files and in the video of a time-lapse.
    int GetSaveQueueCounts() const { return queue.Waiting() + timelapse.WaitingForVideo(); }

    bool IsCapturing() const { return timelapse.IsRunning() || batch.IsRunning() || externalShots(); }

    // Where the frames of external triggers are being saved; null: nowhere. Set by the program.
    std::function<const ShotTarget*()> externalShots = [] { return nullptr; };

    SaveQueue queue; // shared with triggered frames. Destroyed last: it saves the pictures that wait
    BatchRecord batch;
    Timelapse timelapse;
};
