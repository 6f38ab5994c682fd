#pragma once

#include "base/profile.h"

#include <QStringList>

// Tables of text, with commas between the fields.

// By the mark at their beginning some programs know that they are UTF-8.
inline constexpr const char* kUtf8Mark = "\xEF\xBB\xBF";
inline constexpr BoolSetting kMarksCsv{"Settings", "CSVUTF8"};

QByteArray CsvLine(const QStringList& fields); // UTF-8
