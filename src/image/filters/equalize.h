#pragma once

#include "image/filters/neighbourhood.h"

// The shape that equalising gives the histogram. The exponential one spreads the dark levels, the logarithmic one the
// bright ones.
enum class EqualizeCurve { Linear, Exponential, Logarithmic };

// Colour images go by the histogram of their luminance, through which each channel is mapped.
bool DibEqualize(PackedDib& image, EqualizeCurve curve);
bool DibStretch(PackedDib& image); // the levels at 3 % and 97 % become black and white

// The same for each square tile by itself; those at the right and the bottom take what is left over. Colours are scaled
// to their new luminance.
bool DibLocalEqualize(PackedDib& image, EqualizeCurve curve, int tileSize, Progress& progress);
bool DibLocalStretch(PackedDib& image, int tileSize, Progress& progress); // nearly uniform tiles stay
