#pragma once

#include <QString>

// An exposure time in microseconds as text, such as "2s500ms". The camera's panels have a format of their own.
QString FormatExposureTime(int64_t time);
