#pragma once

#include "capture/record/batchrecord.h"
#include "capture/record/timelapse.h"

// The captures that run by themselves. The program owns them; they go before the camera.
struct CaptureRuns {
    CaptureRuns(Services& services, Naming& naming, LiveCamera& camera)
        : batch(naming, camera), timelapse(services, camera)
    {
    }

    BatchRecord batch;
    Timelapse timelapse;
};
