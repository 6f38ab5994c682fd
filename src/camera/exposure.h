#pragma once

#include "capture/live/exposuretime.h"

#include <QString>
#include <optional>

// Exposure times, in microseconds, as people see and set them.

// Sliders are scaled by the cube root of the time, so that short times stay selectable. The lowest and the highest
// position are exactly the ends of the range.
struct SliderEnds {
    int bottom, top;
};
SliderEnds ExposureSliderEnds(int min, int max);
int ExposureTimeToSliderPos(int time, int min, int max);
int SliderPosToExposureTime(int position, int min, int max);

QString FormatMilliseconds(int time, int decimals); // "31.250ms"
QString FormatShortTime(int time);                  // "1.2ms": milliseconds with the first decimal that counts

// Reads a time with its units, as it is written above or as people type it: "1.5 s", "20ms", "500 us". A number alone
// counts milliseconds. Empty when it doesn't parse.
std::optional<int> ParseExposureTime(const QString& text);
