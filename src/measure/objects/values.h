#pragma once

#include <QPointF>
#include <optional>
#include <vector>

// The measured values of an object. Those that don't apply to it are empty.
struct MeasuredValues {
    using Value = std::optional<double>;
    using Place = std::optional<QPointF>;

    // A second value stands beside the first: an inner ring, another line, the other half axis.
    Value area, secondArea;
    Value length, secondLength; // perimeters too
    Value angle, secondAngle;   // radians
    Value radius, secondRadius;
    Value distance;
    Value width, height;
    Value eccentricity;
    Place center;
    Place firstCenter, secondCenter; // of two circles, which have no centre in common
    Place start, end;
    std::vector<QPointF> points;
    std::vector<double> segments;     // lengths or distances, in their order
    std::vector<double> vertexAngles; // radians
    Value meanSegment;                // of the segments, or of two lines

    void Divide(double pixelsPerUnit); // from pixels to units
};

// Of an empty list: nothing. The deviation is that of a sample and needs two.
std::optional<double> Mean(const std::vector<double>& values);
std::optional<double> StandardDeviation(const std::vector<double>& values);
