#pragma once

#include "base/jobs.h"
#include "multi/edf/fusion/matcherror.h"
#include "multi/edf/fusion/paddedframe.h"
#include "multi/edf/fusion/pyramid.h"

// Finds the motion of each slice relative to the one before it; the first has none. It minimises the match error by
// whole pixels, from the top of an image pyramid down.
class PairSearch {
public:
    PairSearch(const PaddedFrame& frame, const Progress& progress);

    SliceMotion edf_align_shift_scale(const PackedDib& slice);
    SliceMotion edf_align_rotation(const PackedDib& slice, int maxAngle); // in tenths of a degree

private:
    struct Trial {
        SliceMotion motion;
        int64_t error = kExcluded;
    };
    void Store(const PackedDib& slice, ColorPlane& plane) const;
    SliceMotion SearchLevels();
    Trial TryAngle(double angle);
    SliceMotion SearchAngle(int maxAngle);

    const PaddedFrame m_frame;
    const Progress& m_progress;
    Pyramid<uint32_t> m_reference, m_moving;
    ColorPlane m_unturned;
    bool m_hasReference = false;
};
