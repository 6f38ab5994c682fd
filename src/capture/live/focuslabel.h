#pragma once

#include "capture/live/livecamera.h"

// What a part of a picture tells about its focus, from a grid of places in it.
struct FocusStatistics {
    uint32_t lum = 0;       // the mean luminance, of 255; 0: nothing to go by
    uint64_t sharpness = 0; // the squared differences between neighbours, added up
};
FocusStatistics MeasureFocus(const PackedDib& image, const QRect& area);

// For the focus rectangle: "Focus: Focused, FV = 812, Lum = 120", without what isn't known.
QString FormatFocusAreaLabel(const LiveCamera& camera, const FocusStatistics& statistics);
