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
using S = ShapeKind;

constexpr struct {
    std::initializer_list<ShapeKind> shapeKinds;
    std::initializer_list<LabelItem> items;
} kItemsByKind[] = {
    {{S::Point}, {Name, Coordinates}},
    {{S::Angle}, {Name, Angle}},
    {{S::Line, S::Vertical, S::Curve1}, {Name, Length}},
    {{S::Rectangle}, {Name, Area, Perimeter, WidthHeight, MeanIntensity}},
    {{S::Ellipse}, {Name, Area, Perimeter, Axes, Eccentricity, MeanIntensity}},
    {{S::Polygon, S::Polygon2}, {Name, Area, Perimeter, MeanIntensity}},
    {{S::Parallel, S::Parallel4, S::Parallel3}, {Name, Distance}},
    {{S::Circle, S::Annulus}, {Name, Area, Perimeter, Diameter, Radius, MeanIntensity}},
    {{S::Arc}, {Name, Length, Diameter, Radius, Angle}},
    {{S::TwoCircles}, {Name, Distance, MeanIntensity}},
    {{S::Curve2, S::LineMulti}, {Name, TotalLength, SegmentLength, MeanLength}},
    {{S::Arrow}, {Name}},
    {{S::ProfileDegree}, {Name, ProfileDegree}},
    {{S::CircleHollowness, S::PolygonHollowness}, {Name, Hollowness}},
    {{S::FlatnessRatio}, {Name, FlatnessRatio}},
    {{S::ParallelAny}, {Name, TotalDistance, MeanDistance, SegmentDistance}},
    {{S::VerticalAny}, {Name, Length, TotalDistance, MeanDistance, SegmentDistance}},
    {{S::Ncr1, S::Ncr2}, {Name, Ncr}},
};

} // namespace

std::span<const LabelItem> GetKindPropertyIds(ShapeKind shapeKind)
{
    for (const auto& row : kItemsByKind)
        if (std::ranges::find(row.shapeKinds, shapeKind) != row.shapeKinds.end())
            return {row.items.begin(), row.items.size()};
    return {};
}

LabelItems MaskOf(ShapeKind shapeKind)
{
    LabelItems mask = 0;
    for (LabelItem item : GetKindPropertyIds(shapeKind))
        mask |= Bit(item);
    return mask;
}

LabelItems MaskPropertyFlagsForKind(LabelItems items, ShapeKind shapeKind)
{
    return items & MaskOf(shapeKind);
}

const char* LabelItemKey(LabelItem item)
{
    return kLabelItemNames[size_t(item)];
}
