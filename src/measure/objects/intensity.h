#pragma once

#include "base/packeddib.h"

#include <QRect>
#include <functional>
#include <optional>
#include <span>

// The brightness of the pixels inside an object.
struct IntensityStats {
    int64_t count = 0;
    uint32_t min = 0, max = 0;
    double mean = 0;
    double stdDev = 0;       // of all that there are
    double sampleStdDev = 0; // of a sample
};

// The pixels that an object encloses. They may lie outside the image.
struct ObjectRegion {
    QRect box;

    // Of the pixels (x, y), (x + 1, y) and so on, sets those to 1 that belong to it; they come as 0. Runs on several
    // threads at once. Empty: all of the box belongs to it.
    std::function<void(int x, int y, std::span<uint8_t> inside)> mark;
};

// Empty with fewer than two pixels.
std::optional<IntensityStats> MeasureIntensity(const PackedDib& image, const ObjectRegion& region);
