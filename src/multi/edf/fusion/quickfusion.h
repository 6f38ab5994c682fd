#pragma once

#include "multi/edf/fusion/slices.h"

// Averages the slices, each pixel weighted by how much detail there is around it, and boosts the high frequencies of
// the average. Slices that don't match the reference are left out; it fails when none does.
PackedDib edf_quick_fuse(Slices& slices, bool autoReference, Progress& progress);
