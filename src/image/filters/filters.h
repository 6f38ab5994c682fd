#pragma once

#include "image/filters/convolve.h"

// The filters that the user chooses by name.

enum class HistogramMode { Linear, Exponential, Logarithmic, BestFit };

// All that can be set. Each filter takes what its options name.
struct FilterChoice {
    int sizeIndex = 0;    // 0..2: the filter's smallest size, and 2 and 4 pixels more
    int elementIndex = 0; // 0..6: square, row, column, cross, circles of 5, 7 and 11
    HistogramMode mode = HistogramMode::Linear;
    bool local = false; // equalises tiles of the window's size
    int windowSize = 56;
    int threshold = 50; // percent
    int passes = 1;
    int strength = kFullStrength;
    int rank = 50; // percent
};

struct NamedFilter {
    enum Option { Size = 1, Element = 2, Histogram = 4, Threshold = 8, Passes = 16, Strength = 32, Rank = 64 };
    using Routine = bool(PackedDib& image, const NamedFilter& filter, const FilterChoice& choice, Progress& progress);

    const char* name;
    Routine* run; // null: it has no operation
    int options = 0;
    const char* kernel = ""; // the family that it convolves with
    int smallestSize = 3;
    bool takesColor = true;
    bool wholeImage = false; // a pixel depends on more than its neighbourhood
};

// In the order in which they are offered. Settings hold their places, so a new one comes last.
enum class FilterFamily { Enhance, Edge, Morphology };
std::span<const NamedFilter> NamedFilters(FilterFamily family);

// False for a filter without an operation, an index outside its range, and an image that it can't filter.
bool DibApplyFilter(PackedDib& image, const NamedFilter& filter, const FilterChoice& choice, Progress& progress);

// With any structuring element.
enum class MorphType { Erode, Dilate, Open, Close };
bool DibApplyElement(PackedDib& image, MorphType type, const KERNAL& element, int passes, Progress& progress);
