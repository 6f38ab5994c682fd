/*
 * Turns the measured values of one object into the numbers that are shown, and those into text. A
 * label item is looked up in a table of member function pointers; the method found there picks one
 * or two optionals from the measured values, or works out a ratio, and returns them as a
 * ShownValue. Object and values are held by reference and read anew at each call, so both have to
 * outlive the formatter. An empty first value means that nothing applies, and it ends as an empty
 * text.
 */
#include "measure/objects/shownvalue.h"

#include "base/text.h"

using namespace Qt::StringLiterals;

namespace {

using Value = MeasuredValues::Value;

// What two values give, the smaller one first, where there are two. Rings without an area have no ratio.
ShownValue Ratio(Value a, Value b, double (*ratio)(double smaller, double larger))
{
    if (!a || !b) return {};
    const auto [smaller, larger] = std::minmax(*a, *b);
    // Two equal areas make FormatNcr divide by zero, and 0 of 0 isn't a number. Either result
    // comes back as no value.
    const double result = ratio(smaller, larger);
    return std::isfinite(result) ? ShownValue{result} : ShownValue();
}

ShownValue ShownPlace(const MeasuredValues::Place& place)
{
    return place ? ShownValue{place->x(), place->y(), ShownValue::Place} : ShownValue();
}

using F = ValueFormatter;

// The name and the values of single segments aren't among them: the object places those.
constexpr std::pair<LabelItem, F::Format> kLabelFormats[] = {
    {LabelItem::Coordinates, &F::FormatCenter},
    {LabelItem::Length, &F::FormatLength},
    {LabelItem::Perimeter, &F::FormatLength},
    {LabelItem::TotalLength, &F::FormatLength},
    {LabelItem::Distance, &F::FormatDistance},
    {LabelItem::TotalDistance, &F::FormatDistance},
    {LabelItem::MeanLength, &F::FormatMeanSegment},
    {LabelItem::MeanDistance, &F::FormatMeanSegment},
    {LabelItem::Axes, &F::FormatDiameter},
    {LabelItem::Diameter, &F::FormatDiameter},
    {LabelItem::Radius, &F::FormatRadius},
    {LabelItem::Angle, &F::FormatAngle},
    {LabelItem::Area, &F::FormatArea},
    {LabelItem::Eccentricity, &F::FormatEccentricity},
    {LabelItem::MeanIntensity, &F::FormatMeanIntensity},
    {LabelItem::ProfileDegree, &F::FormatProfileDegree},
    {LabelItem::Hollowness, &F::FormatHollowness},
    {LabelItem::FlatnessRatio, &F::FormatFlatnessRatio},
    {LabelItem::Ncr, &F::FormatNcr},
};

} // namespace

ShownValue ShownValue::Times(double factor) const
{
    // An empty value stays empty, and the form is kept. Radii of 2 and 3 times 2 give the
    // diameters 4 and 6.
    const auto times = [=](Value value) { return value ? Value(*value * factor) : std::nullopt; };
    return {times(first), times(second), form};
}

QString ShownValue::Text(const UnitTable& units) const
{
    if (!first) return {};
    if (form == Count) return QString::number(int(*first));
    // The second value is read unchecked here: ShownPlace fills both or neither.
    if (form == Place) return units.FormatPoint(*first, *second);
    const QString text = units.FormatNumber(*first);
    return second ? JoinNumbers({text, units.FormatNumber(*second)}) : text;
}

ShownValue ValueFormatter::FormatLabelItem(LabelItem item) const
{
    // An item that isn't in the table gives the same empty result as a value that doesn't apply.
    for (const auto& [each, format] : kLabelFormats)
        if (each == item) return (this->*format)();
    return {};
}

ShownValue ValueFormatter::FormatCenter() const
{
    return ShownPlace(m_values.center);
}

ShownValue ValueFormatter::FormatStartPoint() const
{
    return ShownPlace(m_values.start);
}

ShownValue ValueFormatter::FormatEndPoint() const
{
    return ShownPlace(m_values.end);
}

ShownValue ValueFormatter::FormatPerimeter() const
{
    return HasPerimeter(m_object.GetShapeKind()) ? FormatLength() : ShownValue();
}

ShownValue ValueFormatter::FormatCurveLength() const
{
    return IsCurve(m_object.GetShapeKind()) ? FormatLength() : ShownValue();
}

ShownValue ValueFormatter::FormatMeanIntensity() const
{
    const auto& stats = m_object.GetIntensityStats();
    return stats ? ShownValue{stats->mean} : ShownValue();
}

ShownValue ValueFormatter::FormatSegmentCount() const
{
    // These kinds and the polygon of FormatVertexCount don't overlap, so an object has one of the
    // two counts at most.
    return CountSegmentsOf({ShapeKind::Curve2, ShapeKind::LineMulti, ShapeKind::ParallelAny, ShapeKind::VerticalAny});
}

ShownValue ValueFormatter::FormatVertexCount() const
{
    return CountSegmentsOf({ShapeKind::Polygon});
}

ShownValue ValueFormatter::FormatHollowness() const
{
    // The smaller area in percent of the larger, whichever ring came first: 25 and 100 give 25.
    return Ratio(m_values.area, m_values.secondArea, [](double a, double b) { return a * 100 / b; });
}

ShownValue ValueFormatter::FormatProfileDegree() const
{
    // How far the shorter length falls below the longer: 90 and 100 give 10, equal ones 0.
    return Ratio(m_values.length, m_values.secondLength, [](double a, double b) { return 100 - a * 100 / b; });
}

ShownValue ValueFormatter::FormatFlatnessRatio() const
{
    // Unlike the other ratios this one keeps the order of the lengths: 3 and 2 give 1.5, but 2 and
    // 3 about 0.67. The check keeps zero out of the divisor.
    const bool hasBoth = m_values.length && m_values.secondLength && *m_values.secondLength > 0;
    return hasBoth ? ShownValue{*m_values.length / *m_values.secondLength} : ShownValue();
}

ShownValue ValueFormatter::FormatNcr() const
{
    // The smaller area by what the larger has beyond it: 20 and 100 give 20 / 80 = 0.25.
    return Ratio(m_values.area, m_values.secondArea, [](double a, double b) { return a / (b - a); });
}

ShownValue ValueFormatter::InAngleUnit(const ShownValue& radians) const
{
    return radians.Times(m_object.Scene().settings.units.AngleFactor());
}

ShownValue ValueFormatter::CountSegmentsOf(std::initializer_list<ShapeKind> shapeKinds) const
{
    if (!IsOneOf(m_object.GetShapeKind(), shapeKinds)) return {};
    return {double(m_values.segments.size()), {}, ShownValue::Count};
}
