#pragma once

#include "base/packeddib.h"
#include "image/curves.h"

// Curves, input range and threshold, for every pixel format. Levels are those of the image: 0..4095 where a sample has
// 12 bits. Palette images change their palette.

using CurveTables = std::array<CurveTable, 4>; // for all channels first, then red, green and blue

// Grey palettes and those of 1 and 4 bits go through the first curve only. Deep samples lie between its levels.
bool DibApplyCurves(PackedDib& image, const CurveTables& curves);

struct LevelRange {
    int low = 0, high = 255;
    bool operator==(const LevelRange&) const = default;
};

// Stretches the range to all levels. Where high equals low, it is raised by one.
bool DibMapRange(PackedDib& image, LevelRange range);

// The range that cuts off half a percent of the pixels at each end; the full one when the image has nothing to stretch.
LevelRange DibAutoRange(const PackedDib& image);

// Into 1 bit: white where the luminance is above the threshold.
bool DibBinarize(PackedDib& image, int threshold);
int DibMedianLuminance(const PackedDib& image);

enum class HistogramChannel { Red = 1, Green = 2, Blue = 3, Luminance = 4 };
using LevelCounts = std::vector<int64_t>; // for each level
LevelCounts DibChannelHistogram(const PackedDib& image, HistogramChannel channel);

// For a graph: each level with the count of all that are one level in 8 bits. A deep picture has only a few pixels at
// each of its own, which nobody would see beside those that are white.
LevelCounts CountedAsEightBits(LevelCounts counts);
