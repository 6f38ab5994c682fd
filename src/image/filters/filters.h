#pragma once

#include "image/filters/convolve.h"

// The filters that the user chooses by name. The numbers of the choices are stored in the settings. A choice without an
// operation, or an index outside its range, gives false.

// What several kinds of filter have.
struct FilterOptions {
    int sizeIndex = 0; // 0..2: 3, 5 or 7 pixels square; for HighGauss 5, 7 or 9
    int passes = 1;
    int strength = kFullStrength;
};

enum class EnhanceType { LowPass, HighPass, Gauss, HighGauss, Equalization, Sharpness, Flatten, Median, Rank };
enum class HistogramMode { Linear, Exponential, Logarithmic, BestFit };
struct EnhanceChoice {
    EnhanceType type = EnhanceType::LowPass;
    FilterOptions options;
    int rank = 50; // percent
    HistogramMode mode = HistogramMode::Linear;
    bool local = false; // equalises tiles of the window's size
    int windowSize = 56;
};
bool DibApplyEnhanceFilter(PackedDib& image, const EnhanceChoice& choice, Progress& progress);

enum class EdgeType { Sobel, Roberts, Sculpt, Laplace, Variance, Horizontal, Vertical };
bool DibApplyEdgeFilter(PackedDib& image, EdgeType type, const FilterOptions& options, Progress& progress);

enum class MorphType { Erode, Dilate, Open, Close, TopHat, Well, Gradient, Distance, Thinning, Watershed };
struct MorphChoice {
    MorphType type = MorphType::Erode;
    FilterOptions options;
    int elementIndex = 0; // 0..6: square, row, column, cross, circles of 5, 7 and 11
    int threshold = 50;   // percent
};
bool DibApplyMorphFilter(PackedDib& image, const MorphChoice& choice, Progress& progress);

// Erode, Dilate, Open or Close with any element.
bool DibApplyElement(PackedDib& image, MorphType type, const KERNAL& element, int passes, Progress& progress);
