#pragma once

#include "capture/live/livecamera.h"

class Shell;

// What the status bar tells of the live camera: how fast it is and how warm its sensor, and in the field of the
// notices, how far a recording is.
inline constexpr int kFrameRateField = 173;
inline constexpr int kTemperatureField = 31260;

QString RateText(double framesPerSecond, uint32_t frame); // and the number of the last frame
QString TemperatureText(int tenths, bool celsius);        // of tenths of a degree Celsius

// The time passed, such as "02:05", with a limit "02:05/10:00"; a limit of 0 is none.
QString TimeText(int seconds, int limit = 0);

// Of a file and of the room on its disk, in bytes. Nothing is said of what isn't known (negative).
QString SizeText(int64_t file, int64_t free);

// How far a series of recordings is, for the beginning of the text.
struct BatchPlace {
    int recording = 0;
    int number = 0; // 0: there is no series
};
QString RecordingText(const RecordStatus& status, const RecordGoal& goal, int64_t free, const BatchPlace& batch = {});
QString PauseText(const BatchPlace& done, int seconds, int pause, int64_t free); // between two recordings

// Names a file that was just written, and lists it among the recent ones.
void ShowSaved(Shell& shell, const QString& path);
