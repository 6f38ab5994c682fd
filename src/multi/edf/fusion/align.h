#pragma once

#include "multi/edf/fusion/pairsearch.h"
#include "multi/edf/fusion/slices.h"

#include <QTransform>
#include <array>

// Slices shift, change their scale and turn between shots. Each is corrected to the brightness and the geometry of the
// last one.

using ChannelGains = std::array<int, 3>; // blue, green and red, in 64ths

struct SliceCorrection {
    ChannelGains gains{64, 64, 64};
    SliceMotion motion; // the sum of all steps from here to the last slice
};

// Holds two slices at a time. maxAngle in tenths of a degree. The progress goes from 0 to the given fraction.
std::vector<SliceCorrection> edf_align(Slices& slices, EdfAlignMode mode, int maxAngle, Progress& progress,
                                       double fraction = 1);

PackedDib Corrected(PackedDib slice, const SliceCorrection& correction, EdfAlignMode mode);
QTransform SourceOf(QSize size, const SliceMotion& motion, EdfAlignMode mode); // of a corrected slice's pixels

// A colour that would be clipped keeps its proportions.
void edf_equalise_brightness(PackedDib& slice, const ChannelGains& gains);
