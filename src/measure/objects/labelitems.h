#pragma once

#include "measure/objects/kinds.h"

#include <cstdint>

// What a label can show. Each is a bit of the labelItems below.
enum class LabelItem {
    Coordinates = 1,
    Length,
    Perimeter,
    Distance,
    Axes,
    Radius,
    Diameter,
    Angle,
    Area,
    WidthHeight,
    Name,
    Eccentricity,
    SegmentLength,
    TotalLength,
    MeanLength,
    ProfileDegree,
    Hollowness,
    FlatnessRatio,
    MeanIntensity,
    SegmentDistance,
    TotalDistance,
    MeanDistance,
    Ncr,
};
using LabelItems = uint64_t;
constexpr LabelItems Bit(LabelItem item)
{
    return LabelItems(1) << int(item);
}
// Those that it can show, in the order in which they are offered.
std::span<const LabelItem> GetKindPropertyIds(ShapeKind shapeKind);
LabelItems MaskOf(ShapeKind shapeKind);
LabelItems MaskPropertyFlagsForKind(LabelItems items, ShapeKind shapeKind); // without those that it can't show
const char* LabelItemKey(LabelItem item);                                   // "ids_" key of its name
