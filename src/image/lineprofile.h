#pragma once

#include "base/packeddib.h"

#include <QPolygon>
#include <algorithm>
#include <vector>

// One sample of a profile, in the range of its image.
struct COLORREF16 {
    uint16_t red = 0, green = 0, blue = 0;

    int Gray() const { return (299 * red + 587 * green + 114 * blue) / 1000; }
    bool operator==(const COLORREF16&) const = default;
};

inline bool IsGrayProfile(std::span<const COLORREF16> samples)
{
    return std::ranges::all_of(samples, [](COLORREF16 s) { return s.red == s.green && s.red == s.blue; });
}

struct ProfileLine {
    QPolygon points;
    bool closed = false;
    bool operator==(const ProfileLine&) const = default;
};

// Samples the pixels along the segments from point to point, each corner once. Points outside the image are left out.
std::vector<COLORREF16> SampleAlong(const PackedDib& image, const ProfileLine& line);
