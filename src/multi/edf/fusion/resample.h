#pragma once

#include "base/packeddib.h"
#include "multi/edf/fusion/matcherror.h"

inline constexpr double kFullTurn = 6.28318;

// For the search. The target has its size already.
void edf_halve_image(const ColorPlane& source, ColorPlane& half);
void edf_rotate_nearest(const ColorPlane& source, double angle, ColorPlane& turned); // what leaves wraps around

// A slice as it lies after this motion, with bilinear interpolation.
PackedDib edf_resample_shift_scale(const PackedDib& slice, const SliceMotion& motion); // repeats its edges
PackedDib edf_resample_rotation(const PackedDib& slice, const SliceMotion& motion);    // is mirrored at its edges
