#pragma once

#include <QString>

// The sensor ratio of a recording (sensor pixels across one of its pixels) as the comment of its file. Without it,
// lengths would be wrong in recordings that were binned or of a lower resolution.
QString SensorRatioComment(double ratio);              // empty for the full resolution and for an unknown one
double ReadSensorRatioComment(const QString& comment); // 1 for any other comment

// The same, with a flag for frames that already have text burnt in, so that playing them doesn't add it again.
QString RecordingComment(double ratio, bool hasText);
bool ReadTextComment(const QString& comment);
