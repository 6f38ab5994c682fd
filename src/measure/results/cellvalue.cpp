/*
 * Makes the cell of one object in one built-in column. A constant table pairs column numbers with
 * the formatter method that gets the value, the shapes it is limited to and whether statistics may
 * use it. MeasuredCell finds the row, calls its method on a formatter made for this object and
 * returns the value with that flag. CountsCustomValue reads the same table for lengths, so both
 * agree on the shapes whose length isn't counted.
 */
#include "measure/results/cellvalue.h"

namespace {

using S = ShapeKind;
using ShapeKinds = std::initializer_list<S>;
using C = ListColumn;
using F = ValueFormatter;

// Rows are found by column number, so their order is free. A column without a row, such as the
// type, needs its own branch in MeasuredCell or its cell stays empty.
constexpr struct MeasuredColumn {
    int column;
    F::Format format;
    ShapeKinds only{}; // empty: all that have the value
    bool isCounted = true;
    ShapeKinds notCounted{};      // since one of their two numbers says little
    F::Format fallback = nullptr; // for what hasn't got the value
} kColumns[] = {
    {C::Center, &F::FormatCenter, {}, false},
    {C::Diameter, &F::FormatDiameter, {}, true, {S::Ellipse, S::Annulus, S::TwoCircles}},
    {C::Area, &F::FormatArea},
    {C::Length, &F::FormatLength, {}, true, {S::Parallel, S::Vertical, S::Parallel4}},
    {C::Angle, &F::FormatAngle},
    {C::FirstPoint, &F::FormatEndPoint, {}, false},
    {C::SecondPoint, &F::FormatStartPoint, {}, false},
    {C::Distance, &F::FormatDistance},
    {C::Width, &F::FormatWidth},
    {C::Height, &F::FormatHeight},
    {C::Eccentricity, &F::FormatEccentricity},
    {C::MeanAngle, &F::FormatMeanAngle, {}, false},
    {C::MeanSegment, &F::FormatMeanSegment, {}, false},
    {C::StandardDeviation, &F::FormatSegmentStdDev, {}, false, {}, &F::FormatAngleStdDev},
    {C::Radius, &F::FormatRadius, {}, true, {S::Ellipse, S::Annulus, S::TwoCircles}},
    {C::Hollowness, &F::FormatHollowness, {S::CircleHollowness, S::PolygonHollowness}},
    {C::ProfileDegree, &F::FormatProfileDegree, {S::ProfileDegree}},
    {C::FlatnessRatio, &F::FormatFlatnessRatio, {S::FlatnessRatio}},
    {C::Perimeter, &F::FormatPerimeter},
    {C::CurveLength, &F::FormatCurveLength},
    {C::SegmentCount, &F::FormatSegmentCount, {}, false},
    {C::VertexCount, &F::FormatVertexCount, {}, false},
    {C::MeanIntensity, &F::FormatMeanIntensity},
    {C::Ncr, &F::FormatNcr, {S::Ncr1, S::Ncr2}},
};

const MeasuredColumn* FindMeasuredColumn(int column)
{
    const auto row = std::ranges::find(kColumns, column, &MeasuredColumn::column);
    return row == std::end(kColumns) ? nullptr : row;
}

// Lines know their first point as the start, everything else as the end.
int ColumnFor(const Mobj& object, int column)
{
    const bool startsFirst = object.Kind().objectClass == ObjectClass::Rect && object.Kind().points == 2;
    // The sum of both numbers minus one of them gives the other: were they 5 and 6, 5 would become
    // 11 - 5 = 6.
    const bool isEnd = column == C::FirstPoint || column == C::SecondPoint;
    return startsFirst && isEnd ? C::FirstPoint + C::SecondPoint - column : column;
}

} // namespace

CellValue MeasuredCell(const Mobj& object, const MeasuredValues& values, int column)
{
    if (column == C::Type) return {{}, MeasureModeName(object.GetMeasureMode())};
    const MeasuredColumn* row = FindMeasuredColumn(ColumnFor(object, column));
    const S shape = object.GetShapeKind();
    if (!row || (row->only.size() > 0 && !IsOneOf(shape, row->only))) return {};
    const ValueFormatter formatter(object, values);
    ShownValue value = (formatter.*row->format)();
    if (!value.first && row->fallback) value = (formatter.*row->fallback)();
    // The flag comes from the table even when the value is empty, so callers have to test the
    // value as well.
    return {value, {}, row->isCounted && !IsOneOf(shape, row->notCounted)};
}

bool CountsCustomValue(const Mobj& object, int column)
{
    const S shape = object.GetShapeKind();
    // The result isn't tested for null: this relies on the table keeping its row for the length.
    if (column == C::Length) return !IsOneOf(shape, FindMeasuredColumn(C::Length)->notCounted);
    if (column == C::Perimeter) return HasPerimeter(shape);
    return column != C::CurveLength || IsCurve(shape);
}
