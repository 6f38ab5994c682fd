#include "database/core/timerange.h"

#include "base/text.h"

#include <QRegularExpression>
#include <QTimeZone>

using namespace Qt::StringLiterals;

namespace {
QStringList WithoutEmptyEnd(QStringList parts)
{
    while (!parts.isEmpty() && parts.back().isEmpty())
        parts.removeLast();
    return parts;
}

std::optional<QList<int>> DateFields(const QStringList& parts)
{
    QList<int> fields;
    for (const QString& part : parts) {
        bool isNumber = false;
        fields << part.toUShort(&isNumber);
        if (!isNumber) return std::nullopt;
    }
    return fields;
}
} // namespace

QDateTime ClockReading(const QDate& date, const QTime& time)
{
    return QDateTime(date, time.addMSecs(-time.msec()), QTimeZone::utc());
}

std::optional<DbTimeRange> ParseDbDateText(const QString& text, const DbFormats& formats)
{
    static const QRegularExpression separator(u"[-/.]"_s);
    std::optional<QList<int>> fields = DateFields(WithoutEmptyEnd(text.split(separator)));
    if (!fields || fields->isEmpty() || fields->size() > 3) return std::nullopt;
    const qsizetype count = fields->size();
    if (count == 3 && formats.MonthFirst()) fields->move(2, 0);

    const int year = fields->front() < 100 ? FullYear(fields->front()) : fields->front();
    const QDate first(year, fields->value(1, 1), fields->value(2, 1));
    const QDate next = count == 3 ? first.addDays(1) : count == 2 ? first.addMonths(1) : first.addYears(1);
    if (!first.isValid() || year > 9999) return std::nullopt;
    return DbTimeRange{ClockReading(first), ClockReading(next)};
}

std::optional<DbTimeRange> BuildDbTimeRange(const QString& text, ColumnKind kind, const DbFormats& formats)
{
    if (kind == KindDate) return ParseDbDateText(text, formats);
    const QStringList words = text.split(u' ', Qt::SkipEmptyParts);
    const std::optional<DbTimeRange> days = ParseDbDateText(words.value(0), formats);
    const QStringList timeParts = WithoutEmptyEnd(words.value(1).split(u':'));
    if (!days || timeParts.isEmpty()) return days;
    if (days->from.daysTo(days->until) > 1) return std::nullopt;

    // More fields than a time has stand for the day's first second.
    const std::optional<QList<int>> fields = timeParts.size() > 3 ? QList<int>{0, 0, 0} : DateFields(timeParts);
    if (!fields) return std::nullopt;
    const QTime time(fields->value(0), fields->value(1), fields->value(2));
    if (!time.isValid()) return std::nullopt;
    constexpr int kSeconds[] = {3600, 60, 1};
    const QDateTime from = ClockReading(days->from.date(), time);
    return DbTimeRange{from, from.addSecs(kSeconds[fields->size() - 1])};
}
