/*
 * Writes a sensor ratio as a number behind a fixed prefix and reads it back, giving 1 when the
 * prefix or a usable number is missing.
 */
#include "base/sensorratio.h"

static constexpr QLatin1String kBeginning("Sensor pixels per pixel: ");

QString SensorRatioComment(double ratio)
{
    return ratio > 1 ? kBeginning + QString::number(ratio, 'g', 10) : QString();
}

double ReadSensorRatioComment(const QString& comment)
{
    constexpr double kHighest = 1000; // more is a damaged file
    const double ratio = comment.startsWith(kBeginning) ? comment.sliced(kBeginning.size()).toDouble() : 0;
    return ratio > 1 && ratio <= kHighest ? ratio : 1;
}
