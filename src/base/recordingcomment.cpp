/*
 * Packs a recording's sensor ratio and its burnt-in text flag into one comment string and reads
 * each back, with the same constants on both sides.
 */
#include "base/recordingcomment.h"

static constexpr QLatin1String kBeginning("Sensor pixels per pixel: "), kSeparator("; "), kText("with text");

QString SensorRatioComment(double ratio)
{
    return ratio > 1 ? kBeginning + QString::number(ratio, 'g', 10) : QString();
}

double ReadSensorRatioComment(const QString& comment)
{
    constexpr double kHighest = 1000; // more is a damaged file
    // The section before the first separator drops the flag: "Sensor pixels per pixel: 2; with
    // text" leaves "2".
    const double ratio =
        comment.startsWith(kBeginning) ? comment.sliced(kBeginning.size()).section(kSeparator, 0, 0).toDouble() : 0;
    return ratio > 1 && ratio <= kHighest ? ratio : 1;
}

QString RecordingComment(double ratio, bool hasText)
{
    const QString comment = SensorRatioComment(ratio);
    if (!hasText) return comment;
    return comment.isEmpty() ? QString(kText) : comment + kSeparator + kText;
}

bool ReadTextComment(const QString& comment)
{
    return comment == kText || (comment.startsWith(kBeginning) && comment.endsWith(kSeparator + kText));
}
