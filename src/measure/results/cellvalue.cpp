#include "measure/results/cellvalue.h"

namespace {

using ShapeKinds = std::initializer_list<int>;
using F = ValueFormatter;

constexpr int kLength = 5, kFirstEnd = 7, kSecondEnd = 8, kPerimeter = 20, kCurveLength = 21, kType = 26;

constexpr struct MeasuredColumn {
    int column;
    F::Format format;
    ShapeKinds only{}; // empty: all that have the value
    bool isCounted = true;
    ShapeKinds notCounted{};      // since one of their two numbers says little
    F::Format fallback = nullptr; // for what hasn't got the value
} kColumns[] = {
    {2, &F::FormatCenter, {}, false},
    {3, &F::FormatDiameter, {}, true, {5, 12, 13}},
    {4, &F::FormatArea},
    {kLength, &F::FormatLength, {}, true, {8, 9, 14}},
    {6, &F::FormatAngle},
    {kFirstEnd, &F::FormatEndPoint, {}, false},
    {kSecondEnd, &F::FormatStartPoint, {}, false},
    {9, &F::FormatDistance},
    {10, &F::FormatWidth},
    {11, &F::FormatHeight},
    {12, &F::FormatEccentricity},
    {13, &F::FormatMeanAngle, {}, false},
    {14, &F::FormatMeanSegment, {}, false},
    {15, &F::FormatSegmentStdDev, {}, false, {}, &F::FormatAngleStdDev},
    {16, &F::FormatRadius, {}, true, {5, 12, 13}},
    {17, &F::FormatHollowness, {21, 22}},
    {18, &F::FormatProfileDegree, {20}},
    {19, &F::FormatFlatnessRatio, {23}},
    {kPerimeter, &F::FormatPerimeter},
    {kCurveLength, &F::FormatCurveLength},
    {22, &F::FormatSegmentCount, {}, false},
    {23, &F::FormatVertexCount, {}, false},
    {24, &F::FormatMeanIntensity},
    {25, &F::FormatNcr, {29, 30}},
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
    const bool isEnd = column == kFirstEnd || column == kSecondEnd;
    return startsFirst && isEnd ? kFirstEnd + kSecondEnd - column : column;
}

} // namespace

CellValue MeasuredCell(const Mobj& object, const MeasuredValues& values, int column)
{
    if (column == kType) return {{}, MeasureModeName(object.GetMeasureMode())};
    const MeasuredColumn* row = FindMeasuredColumn(ColumnFor(object, column));
    const int shape = object.GetShapeKind();
    if (!row || (row->only.size() > 0 && !IsOneOf(shape, row->only))) return {};
    const ValueFormatter formatter(object, values);
    ShownValue value = (formatter.*row->format)();
    if (!value.first && row->fallback) value = (formatter.*row->fallback)();
    return {value, {}, row->isCounted && !IsOneOf(shape, row->notCounted)};
}

bool CountsCustomValue(const Mobj& object, int column)
{
    const int shape = object.GetShapeKind();
    if (column == kLength) return !IsOneOf(shape, FindMeasuredColumn(kLength)->notCounted);
    if (column == kPerimeter) return HasPerimeter(shape);
    return column != kCurveLength || IsCurve(shape);
}
