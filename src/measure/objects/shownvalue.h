#pragma once

#include "measure/objects/labelitems.h"
#include "measure/objects/mobj.h"

// A value as labels, lists, statistics and exports show it: one number, or two beside each other. In the current units.
struct ShownValue {
    enum Form { Number, Count, Place };

    std::optional<double> first{}, second{};
    Form form = Number;

    ShownValue Times(double factor) const;
    QString Text(const UnitTable& units) const; // without its unit; empty where there is no value
};

// The values of one object as they are shown. What doesn't apply to it comes back empty.
class ValueFormatter {
public:
    using Format = ShownValue (ValueFormatter::*)() const;

    ValueFormatter(const Mobj& object, const MeasuredValues& values) : m_object(object), m_values(values) {}

    ShownValue FormatLabelItem(LabelItem item) const;

    ShownValue FormatCenter() const;
    ShownValue FormatStartPoint() const;
    ShownValue FormatEndPoint() const;

    // Both, where there are two.
    ShownValue FormatArea() const { return {m_values.area, m_values.secondArea}; }
    ShownValue FormatLength() const { return {m_values.length, m_values.secondLength}; }
    ShownValue FormatRadius() const { return {m_values.radius, m_values.secondRadius}; }
    ShownValue FormatDiameter() const { return FormatRadius().Times(2); }
    ShownValue FormatAngle() const { return InAngleUnit({m_values.angle, m_values.secondAngle}); }
    ShownValue FormatPerimeter() const;   // the length of what is closed
    ShownValue FormatCurveLength() const; // and of curves

    ShownValue FormatDistance() const { return {m_values.distance}; }
    ShownValue FormatWidth() const { return {m_values.width}; }
    ShownValue FormatHeight() const { return {m_values.height}; }
    ShownValue FormatEccentricity() const { return {m_values.eccentricity}; }
    ShownValue FormatMeanIntensity() const;

    ShownValue FormatSegmentCount() const; // of what is open
    ShownValue FormatVertexCount() const;  // of a polygon
    ShownValue FormatMeanSegment() const { return {m_values.meanSegment}; }
    ShownValue FormatSegmentStdDev() const { return {StandardDeviation(m_values.segments)}; }
    ShownValue FormatMeanAngle() const { return InAngleUnit({Mean(m_values.vertexAngles)}); }
    ShownValue FormatAngleStdDev() const { return InAngleUnit({StandardDeviation(m_values.vertexAngles)}); }

    // Ratios of its two areas or lengths.
    ShownValue FormatHollowness() const;    // percent
    ShownValue FormatProfileDegree() const; // percent
    ShownValue FormatFlatnessRatio() const;
    ShownValue FormatNcr() const;

private:
    ShownValue InAngleUnit(const ShownValue& radians) const;
    ShownValue CountSegmentsOf(std::initializer_list<ShapeKind> shapeKinds) const;

    const Mobj& m_object;
    const MeasuredValues& m_values;
};
