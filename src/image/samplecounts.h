#pragma once

#include "base/packeddib.h"

#include <array>
#include <vector>

// How often each value occurs in an image of any depth.
struct SampleCounts {
    int bits = 0; // of a sample
    bool mono = false;
    std::vector<uint32_t> counts; // 2^bits for grey; for colour three times as many: red, green, blue
};

struct CountOptions {
    bool asGray = false;  // three channels that are known to be equal count as one
    bool oneCore = false; // leaves the others to a live picture
};

// Palette images count with their colours. Fills what it is given, so that the memory serves the next frame too.
void CountSamples(const PackedDib& image, SampleCounts& result, CountOptions options = {});

// The histograms of the histogram dialog.
struct ImageHistograms {
    enum Channel { Luminosity, Red, Green, Blue };
    using Levels = std::vector<int64_t>; // for each value of a sample

    std::array<Levels, 4> counts{};     // as CountedAsEightBits gives them
    std::array<Levels, 4> cumulative{}; // up to and with the level
    std::array<int64_t, 4> maximum{};
};

// Luminosity is 36 % red, 53 % green and 11 % blue.
ImageHistograms ComputeImageHistograms(const PackedDib& image);
