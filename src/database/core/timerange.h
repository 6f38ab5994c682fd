#pragma once

#include "database/core/celltext.h"

#include <optional>

// The range of time that a typed date stands for: a year, a month, a day, an hour, a minute or a second. Its ends are
// clock times without daylight saving, like those in the database.
struct DbTimeRange {
    QDateTime from;
    QDateTime until; // the first moment after it
};

// Both give nothing for a text that is no date.
std::optional<DbTimeRange> ParseDbDateText(const QString& text, const DbFormats& formats);
// For KindTimestamp a time of day may follow the date.
std::optional<DbTimeRange> BuildDbTimeRange(const QString& text, ColumnKind kind, const DbFormats& formats);

QDateTime ClockReading(const QDate& date, const QTime& time = QTime(0, 0)); // to the second
