#pragma once

#include "multi/edf/fusion/slices.h"

// Averages the slices, each pixel weighted by how much a boost of the high frequencies changes its surroundings, and
// boosts the average. Slices that don't match the reference are left out; it fails when none does.
PackedDib edf_quick_fuse(Slices& slices, bool autoReference, Progress& progress);
