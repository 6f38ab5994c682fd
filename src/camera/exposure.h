#pragma once

#include "capture/live/exposuretime.h"

#include <QString>

// Exposure times, in microseconds, as people see and set them.

// Sliders are scaled by the cube root of the time, so that short times stay selectable. The lowest and the highest
// position are exactly the ends of the range.
struct SliderEnds {
    int bottom, top;
};
SliderEnds ExposureSliderEnds(int64_t min, int64_t max);
int ExposureTimeToSliderPos(int64_t time, int64_t min, int64_t max);
int64_t SliderPosToExposureTime(int position, int64_t min, int64_t max);

QString FormatMilliseconds(int64_t time, int decimals); // "31.250ms"
QString FormatShortTime(int64_t time);                  // "1.2ms": milliseconds with the first decimal that counts

// The user's choice of how a gain reads, always against the camera's lowest.
enum class GainShow { Percent, Multiple, Decibels };
QString FormatGain(int64_t gain, int64_t lowest, GainShow show);
