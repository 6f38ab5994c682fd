#pragma once

#include "capture/live/livecamera.h"

class Shell;

// The status bar's texts for the live camera: frame rate, sensor temperature and, in the notice field, the progress of
// a recording.
inline constexpr int kFrameRateField = 173;
inline constexpr int kTemperatureField = 31260;

QString RateText(double framesPerSecond, uint32_t frame); // and the number of the last frame
QString TemperatureText(int tenths, bool celsius);        // of tenths of a degree Celsius

// The time passed, such as "02:05", with a limit "02:05/10:00"; a limit of 0 is none.
QString TimeText(int seconds, int limit = 0);

// File size and free disk space, in bytes. Unknown (negative) values are left out.
QString SizeText(int64_t file, int64_t free);

// The position within a batch of recordings, which prefixes the text.
struct BatchPosition {
    int recording = 0;
    int number = 0; // 0: there is no series
};
QString RecordingText(const RecordStatus& status, const RecordTarget& goal, int64_t free,
                      const BatchPosition& batch = {});
QString PauseText(const BatchPosition& done, int seconds, int pause, int64_t free); // between two recordings

// Names a file that was just written, and lists it among the recent ones.
void ShowSaved(Shell& shell, const QString& path);
