#include "measure/objects/labelitems.h"

#include <algorithm>
#include <initializer_list>

namespace {

constexpr const char* kLabelItemNames[] = {
    "",           "ids_coordinates",   "ids_sheet5",      "ids_perimeter",   "ids_sheet9",           "ids_labelaxis",
    "ids_radius", "ids_sheet3",        "ids_angle",       "ids_sheet4",      "ids_labelwidthheight", "ids_name",
    "ids_ecce",   "ids_seglength",     "ids_ttllength",   "ids_avglength",   "ids_pdegree",          "ids_hollowness",
    "ids_fratio", "ids_meanintensity", "ids_segdistance", "ids_ttldistance", "ids_avgdistance",      "ids_ncr"};

using enum LabelItem;

constexpr struct {
    std::initializer_list<int> shapeKinds;
    std::initializer_list<LabelItem> items;
} kItemsByKind[] = {
    {{0}, {Name, Coordinates}},
    {{1}, {Name, Angle}},
    {{2, 9, 16}, {Name, Length}},
    {{3}, {Name, Area, Perimeter, WidthHeight, MeanIntensity}},
    {{5}, {Name, Area, Perimeter, Axes, Eccentricity, MeanIntensity}},
    {{6, 26}, {Name, Area, Perimeter, MeanIntensity}},
    {{8, 14, 27}, {Name, Distance}},
    {{10, 12}, {Name, Area, Perimeter, Diameter, Radius, MeanIntensity}},
    {{11}, {Name, Length, Diameter, Radius, Angle}},
    {{13}, {Name, Distance, MeanIntensity}},
    {{17, 19}, {Name, TotalLength, SegmentLength, MeanLength}},
    {{18}, {Name}},
    {{20}, {Name, ProfileDegree}},
    {{21, 22}, {Name, Hollowness}},
    {{23}, {Name, FlatnessRatio}},
    {{25}, {Name, TotalDistance, MeanDistance, SegmentDistance}},
    {{28}, {Name, Length, TotalDistance, MeanDistance, SegmentDistance}},
    {{29, 30}, {Name, Ncr}},
};

} // namespace

std::span<const LabelItem> GetKindPropertyIds(int shapeKind)
{
    for (const auto& row : kItemsByKind)
        if (std::ranges::find(row.shapeKinds, shapeKind) != row.shapeKinds.end())
            return {row.items.begin(), row.items.size()};
    return {};
}

LabelItems MaskOf(int shapeKind)
{
    LabelItems mask = 0;
    for (LabelItem item : GetKindPropertyIds(shapeKind))
        mask |= Bit(item);
    return mask;
}

LabelItems MaskPropertyFlagsForKind(LabelItems items, int shapeKind)
{
    return items & MaskOf(shapeKind);
}

const char* LabelItemKey(LabelItem item)
{
    return kLabelItemNames[size_t(item)];
}
