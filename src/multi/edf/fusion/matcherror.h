#pragma once

#include "multi/edf/fusion/plane.h"

// The motion of a slice relative to the one before it, about the centre of the padded frame: first it is turned by the
// angle; then the point x of the slice before is at (x - dx) / scale in this one.
struct SliceMotion {
    int dx = 0, dy = 0;
    float scale = 1;
    double angle = 0; // radians

    auto operator<=>(const SliceMotion&) const = default;
};

using ColorPlane = Plane<uint32_t>; // blue in the lowest byte; the highest one is 0

// The error of a shift of more than an eighth of the size, or of a scale that is more than 5 % off.
inline constexpr int64_t kExcluded = int64_t(1) << 60;

// The squared differences on a grid of at most some thousand points each way. The angle isn't looked at.
int64_t edf_match_error(const ColorPlane& moving, const ColorPlane& reference, const SliceMotion& motion);

// The same within a disc, which shows the same part of a slice at every angle.
int64_t edf_match_error_disc(const ColorPlane& moving, const ColorPlane& reference, const SliceMotion& motion);
