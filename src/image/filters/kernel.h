#pragma once

#include <QString>
#include <span>
#include <vector>

// A neighbour that takes part in a filter: dx to the right of the pixel, dy above it.
struct Tap {
    int dx = 0, dy = 0;
    int weight = 0; // 0 in flat structuring elements
    bool operator==(const Tap&) const = default;
};

// A convolution kernel or a structuring element.
struct KERNAL {
    QString name;
    int width = 3, height = 3;    // of the box in which all taps lie
    int xOffset = 1, yOffset = 1; // the anchor: the columns to its left, the rows above it
    int boost = 0;                // added to every result of a convolution
    std::vector<Tap> taps;

    bool operator==(const KERNAL&) const = default;
    bool IsValid() const; // the anchor and every tap lie in the box
};

// The kernels behind the filters that have a name, and those with which the user's lists begin.
std::span<const KERNAL> BuiltinKernelTable();
const KERNAL& BuiltinKernel(const char* name);
const KERNAL& BuiltinKernel(const char* family, int size); // "gauss", 5: "gauss 5x5"
