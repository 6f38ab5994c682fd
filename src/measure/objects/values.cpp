/*
 * Converts measured pixels to units in place, and gives the mean and the sample deviation of a
 * list.
 */
#include "measure/objects/values.h"

#include <cmath>
#include <numeric>

void MeasuredValues::Divide(double pixelsPerUnit)
{
    // Angles and the eccentricity don't depend on the scale and are left alone. A second call
    // would divide again.
    for (Value* each : {&length, &secondLength, &radius, &secondRadius, &distance, &width, &height, &meanSegment})
        if (*each) **each /= pixelsPerUnit;
    // Areas take the factor twice: at 10 pixels per unit, 400 square pixels are 4 square units.
    for (Value* each : {&area, &secondArea})
        if (*each) **each /= pixelsPerUnit * pixelsPerUnit;
    for (Place* each : {&center, &firstCenter, &secondCenter, &start, &end})
        if (*each) **each /= pixelsPerUnit;
    for (QPointF& each : points)
        each /= pixelsPerUnit;
    for (double& each : segments)
        each /= pixelsPerUnit;
}

std::optional<double> Mean(const std::vector<double>& values)
{
    if (values.empty()) return std::nullopt;
    return std::accumulate(values.begin(), values.end(), 0.0) / double(values.size());
}

std::optional<double> StandardDeviation(const std::vector<double>& values)
{
    if (values.size() < 2) return std::nullopt;
    const double mean = *Mean(values);
    double sum = 0;
    for (double value : values)
        sum += (value - mean) * (value - mean);
    // For 1, 2 and 3 the squares add up to 2; divided by 3 - 1, the deviation is 1.
    return std::sqrt(sum / double(values.size() - 1));
}
