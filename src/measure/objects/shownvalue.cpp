#include "measure/objects/shownvalue.h"

using namespace Qt::StringLiterals;

namespace {

using Value = MeasuredValues::Value;

// What two values give, the smaller one first, where there are two. Rings without an area have no ratio.
ShownValue Ratio(Value a, Value b, double (*ratio)(double smaller, double larger))
{
    if (!a || !b) return {};
    const auto [smaller, larger] = std::minmax(*a, *b);
    const double result = ratio(smaller, larger);
    return std::isfinite(result) ? ShownValue{result} : ShownValue();
}

ShownValue Times(double factor, Value first, Value second)
{
    if (first) *first *= factor;
    if (second) *second *= factor;
    return {first, second};
}

} // namespace

QString ShownValue::Text(const UnitTable& units) const
{
    if (!first) return {};
    if (form == Count) return QString::number(int(*first));
    if (form == Place) return units.FormatPoint(*first, *second);
    const QString text = units.FormatNumber(*first);
    return second ? text + u", "_s + units.FormatNumber(*second) : text;
}

ShownValue ShownPlace(const std::optional<QPointF>& place)
{
    return place ? ShownValue{place->x(), place->y(), ShownValue::Place} : ShownValue();
}

ShownValue GetShownValue(const Mobj& object, const MeasuredValues& values, LabelItem item)
{
    switch (item) {
    case LabelItem::Coordinates:
        return ShownPlace(values.center);
    case LabelItem::Length:
    case LabelItem::Perimeter:
    case LabelItem::TotalLength:
        return {values.length, values.secondLength};
    case LabelItem::Distance:
    case LabelItem::TotalDistance:
        return {values.distance};
    case LabelItem::MeanLength:
    case LabelItem::MeanDistance:
        return {values.meanSegment};
    case LabelItem::Axes:
    case LabelItem::Diameter:
        return Times(2, values.radius, values.secondRadius);
    case LabelItem::Radius:
        return {values.radius, values.secondRadius};
    case LabelItem::Angle:
        return Times(object.Scene().settings.units.AngleFactor(), values.angle, values.secondAngle);
    case LabelItem::Area:
        return {values.area, values.secondArea};
    case LabelItem::WidthHeight:
        return {values.width, values.height};
    case LabelItem::Eccentricity:
        return {values.eccentricity};
    case LabelItem::MeanIntensity: {
        const auto& stats = object.GetIntensityStats();
        return stats ? ShownValue{stats->mean} : ShownValue();
    }
    case LabelItem::ProfileDegree:
        return Ratio(values.length, values.secondLength, [](double a, double b) { return 100 - a * 100 / b; });
    case LabelItem::Hollowness:
        return Ratio(values.area, values.secondArea, [](double a, double b) { return a * 100 / b; });
    case LabelItem::Ncr:
        return Ratio(values.area, values.secondArea, [](double a, double b) { return a / (b - a); });
    case LabelItem::FlatnessRatio: {
        const bool hasBoth = values.length && values.secondLength && *values.secondLength > 0;
        return hasBoth ? ShownValue{*values.length / *values.secondLength} : ShownValue();
    }
    case LabelItem::Name:
    case LabelItem::SegmentLength: // the object places them one by one
    case LabelItem::SegmentDistance:
        break;
    }
    return {};
}
