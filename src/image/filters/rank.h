#pragma once

#include "image/filters/neighbourhood.h"

constexpr int kMedianRank = 50;

// Each sample becomes the one that stands at rank percent of the sorted window around it. window: 3, 5 or 7 pixels
// square. Pixels at which it doesn't fit keep their values.
bool DibRankFilter(PackedDib& image, int window, int passes, int rank, Progress& progress);
