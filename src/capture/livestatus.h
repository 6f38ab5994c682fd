#pragma once

#include "capture/livecamera.h"

// What the status bar tells of the live camera: how fast it is, and in the field of the notices, how far a recording
// is.
inline constexpr int FrameRateField = 173;

QString RateText(double framesPerSecond);

// The time passed, such as "02:05", with a limit "02:05/10:00"; a limit of 0 is none.
QString TimeText(int seconds, int limit = 0);

// Nothing is said of the room on the disk while it isn't known (negative).
QString RecordingText(const RecordStatus& status, const RecordGoal& goal, int64_t freeBytes);
