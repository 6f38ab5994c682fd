#pragma once

#include <QString>

// Exposure times, in microseconds, for all that show one besides the camera's panels.

QString FormatExposureTime(int64_t time); // "2s500ms"
