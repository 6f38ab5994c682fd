#include "measure/results/cellvalue.h"

namespace {

using ShapeKinds = std::initializer_list<int>;
using enum LabelItem;

template <LabelItem Item> ShownValue Shown(const Mobj& object, const MeasuredValues& values)
{
    return GetShownValue(object, values, Item);
}

template <MeasuredValues::Value MeasuredValues::*Member> ShownValue Plain(const Mobj&, const MeasuredValues& values)
{
    return {values.*Member};
}

ShownValue InAngleUnit(const Mobj& object, std::optional<double> radians)
{
    if (radians) *radians *= object.Scene().settings.units.AngleFactor();
    return {radians};
}

ShownValue MeanVertexAngle(const Mobj& object, const MeasuredValues& values)
{
    return InAngleUnit(object, Mean(values.vertexAngles));
}

ShownValue Deviation(const Mobj& object, const MeasuredValues& values)
{
    const auto ofLengths = StandardDeviation(values.segments);
    return ofLengths ? ShownValue{ofLengths} : InAngleUnit(object, StandardDeviation(values.vertexAngles));
}

ShownValue SegmentCount(const Mobj&, const MeasuredValues& values)
{
    return {double(values.segments.size()), {}, ShownValue::Count};
}

// Lines know their first point as the start, everything else as the end.
template <bool First> ShownValue End(const Mobj& object, const MeasuredValues& values)
{
    const bool isDrawnFirst = object.Kind().objectClass == ObjectClass::Rect && object.Kind().points == 2;
    return ShownPlace(isDrawnFirst == First ? values.start : values.end);
}

constexpr struct {
    int column;
    ShownValue (*get)(const Mobj& object, const MeasuredValues& values);
    ShapeKinds only{}; // empty: all that have the value
    bool isCounted = true;
    ShapeKinds notCounted{}; // since one of their two numbers says little
} kColumns[] = {
    {2, Shown<Coordinates>, {}, false},
    {3, Shown<Diameter>, {}, true, {5, 12, 13}},
    {4, Shown<Area>},
    {5, Shown<Length>, {}, true, {8, 9, 14}},
    {6, Shown<LabelItem::Angle>},
    {7, End<true>, {}, false},
    {8, End<false>, {}, false},
    {9, Shown<Distance>},
    {10, Plain<&MeasuredValues::width>},
    {11, Plain<&MeasuredValues::height>},
    {12, Shown<Eccentricity>},
    {13, MeanVertexAngle, {}, false},
    {14, Shown<MeanLength>, {}, false},
    {15, Deviation, {}, false},
    {16, Shown<Radius>, {}, true, {5, 12, 13}},
    {17, Shown<Hollowness>, {21, 22}},
    {18, Shown<ProfileDegree>, {20}},
    {19, Shown<FlatnessRatio>, {23}},
    {20, Shown<Perimeter>, {3, 5, 6, 10, 12, 13, 21, 22, 26, 29, 30}},
    {21, Shown<TotalLength>, {16, 17, 19}},
    {22, SegmentCount, {17, 19, 25, 28}, false},
    {23, SegmentCount, {6}, false},
    {24, Shown<MeanIntensity>},
    {25, Shown<Ncr>, {29, 30}},
};

bool Has(ShapeKinds kinds, int kind)
{
    return std::ranges::find(kinds, kind) != kinds.end();
}

} // namespace

CellValue MeasuredCell(const Mobj& object, const MeasuredValues& values, int column)
{
    constexpr int kType = 26;
    if (column == kType) return {{}, MeasureModeName(object.GetMeasureMode())};
    const auto row = std::ranges::find(kColumns, column, [](const auto& each) { return each.column; });
    const int shape = object.GetShapeKind();
    if (row == std::end(kColumns) || (row->only.size() > 0 && !Has(row->only, shape))) return {};
    return {row->get(object, values), {}, row->isCounted && !Has(row->notCounted, shape)};
}

bool CountsCustomValue(const Mobj& object, int column)
{
    constexpr int kLength = 5, kPerimeter = 20, kCurveLength = 21;
    const auto row = std::ranges::find(kColumns, column, [](const auto& each) { return each.column; });
    if (column == kLength) return !Has(row->notCounted, object.GetShapeKind());
    return (column != kPerimeter && column != kCurveLength) || Has(row->only, object.GetShapeKind());
}
