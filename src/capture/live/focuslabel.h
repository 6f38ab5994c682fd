#pragma once

#include "capture/live/livecamera.h"

// Brightness and sharpness of a part of a picture, sampled on a grid.
struct FocusStatistics {
    uint32_t lum = 0;       // the mean luminance, up to 255; 0: there is no picture
    uint64_t sharpness = 0; // the sum of the squared differences between neighbouring pixels
};
FocusStatistics MeasureFocus(const PackedDib& image, const QRect& area);

// The label of the focus area, such as "Focus: Focused, FV = 812, Lum = 120". Unknown values are left out.
QString FormatFocusAreaLabel(const LiveCamera& camera, const FocusStatistics& statistics);
