#pragma once

#include <cstdint>
#include <span>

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
std::span<const LabelItem>
GetKindPropertyIds(int shapeKind); // that it can show, in the order in which they are offered
LabelItems MaskOf(int shapeKind);
LabelItems MaskPropertyFlagsForKind(LabelItems items, int shapeKind); // without those that it can't show
const char* LabelItemKey(LabelItem item);                             // "ids_" key of its name
