#pragma once

#include "capture/live/liverecorder.h"

// The status bar's texts for the live camera: frame rate, sensor temperature and, in the notice field, the progress of
// a recording or a time-lapse.
inline constexpr int kLiveSizeField = 147;
inline constexpr int kFrameRateField = 173;
inline constexpr int kTemperatureField = 31260;
inline constexpr int kPositionField = 31261; // in a played video; over live video, that of marker and watermark
inline constexpr int kStatusPeriodMs = 1234;

QString RateText(double framesPerSecond, uint32_t frame); // and the number of the last frame
QString TemperatureText(int tenths, bool celsius);        // of tenths of a degree Celsius

// The time passed, such as "02:05", with a limit "02:05/10:00"; a limit of 0 is none.
QString TimeText(int seconds, int limit = 0);

// The position within a batch of recordings, which prefixes the text.
struct BatchPosition {
    int recording = 0;
    int number = 0; // 0: there is no series
};
QString RecordingText(const RecordStatus& status, const RecordTarget& goal, int64_t free,
                      const BatchPosition& batch = {});
QString PauseText(const BatchPosition& done, int seconds, int pause, int64_t free); // between two recordings

// Shows the error that ended a recording, if there was one.
void ReportRecordEnd(const RecordStatus& status);

QString TimeLapseText(int taken, int shots, int missed); // shots 0: without a limit
QString TimeLapseVideoText(int64_t bytes, int64_t free); // the free space is negative while it isn't known
QString BackgroundSavesText(int waiting);                // empty for none
