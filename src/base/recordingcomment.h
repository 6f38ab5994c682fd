#pragma once

#include <QString>

// How many sensor pixels lie across one of a recording's. It stands in the comment of the file: without it, what was
// recorded binned or at a lower resolution would measure a wrong length when it is played.
QString SensorRatioComment(double ratio);              // empty for the full resolution and for an unknown one
double ReadSensorRatioComment(const QString& comment); // 1 for any other comment

// The same, with a note whether the program has written text into the pictures: played, they need no second one.
QString RecordingComment(double ratio, bool hasText);
bool ReadTextComment(const QString& comment);
