#pragma once

#include <QString>

class LiveCamera;

// Exposure times, in microseconds, for all that show or set one besides the camera's panels.

QString FormatExposureTime(int time); // "2s500ms"

// Sets the camera to an exposure that was recorded: automatic, or else time and gain. Cameras that are set as USB
// cameras stay as they are.
void SetManualExposure(LiveCamera& camera, int time, int gain, bool automatic);
