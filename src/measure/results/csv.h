#pragma once

#include "base/profile.h"

#include <QStringList>

// Tables of text, with commas between the fields.

// Some programs read them as UTF-8 only behind a byte order mark.
inline constexpr const char* kUtf8Bom = "\xEF\xBB\xBF";
inline constexpr BoolSetting kCsvUtf8{"Settings", "CSVUTF8"};

QByteArray CsvLine(const QStringList& fields); // UTF-8
