#include "base/failure.h"
#include "base/text.h"
#include "database/core/query.h"
#include "database/core/statements.h"
#include "database/core/timerange.h"

#include <QRegularExpression>

using namespace Qt::StringLiterals;

namespace {

// "*" stands for any text, all else for itself.
QString LikePattern(const QString& text, DbmsFamily family)
{
    const QStringView special = family == FamilySqlServer ? QStringView(u"/%_[") : QStringView(u"/%_");
    QString pattern;
    for (const QChar each : text) {
        if (special.contains(each)) pattern += u'/';
        pattern += each == u'*' ? u'%' : each;
    }
    return pattern;
}

// Converts a user's local time to the server's, to compare it with CTIME.
Statement OnServersClock(const QDateTime& own, DbmsFamily family)
{
    const QDateTime local(own.date(), own.time().addMSecs(-own.time().msec()));
    return {QLatin1String(DialectOf(family).clockOfUtc).arg(u'?'), {local.toUTC()}};
}

// Turns a find text into conditions on a column of numbers or dates, each beginning with " AND".
class FindCondition {
public:
    FindCondition(const ColumnConfig& column, DbmsFamily family, const DbFormats& formats)
        : m_kind(column.kind), m_name(ColumnSqlName(column, family)), m_isRecordTime(IsTimeColumn(column)),
          m_family(family), m_formats(formats)
    {
    }

    // A value, two values with a mark between them, or one or two comparisons.
    Statement Parse(const QString& text) const
    {
        const QStringList parts = SplitAtRangeMarks(text);
        if (parts.size() > 2 || parts.contains(QString())) throw Failure("ids_inputv");
        if (text.contains(u'<') || text.contains(u'>')) {
            Statement all;
            for (const QString& part : parts)
                all += Comparison(part);
            return all;
        }
        if (IsDateKind(m_kind)) return Within({Times(parts.front()).from, Times(parts.back()).until});
        return parts.size() == 1 ? Compare(u"="_s, SingleNumber(text)) : NumberRange(parts.front(), parts.back());
    }

private:
    // Where the comma is the decimal separator, it can't also be a mark.
    QStringList SplitAtRangeMarks(QString text) const
    {
        const bool hasFraction = m_kind == KindFloat || m_kind == KindDecimal;
        if (!hasFraction || DecimalSeparator() != u',') text.replace(u',', u';');
        QStringList parts = text.split(u';');
        for (QString& part : parts)
            part = part.trimmed();
        return parts;
    }

    Statement Compare(const QString& sign, const QVariant& value, const char* link = " AND ") const
    {
        Statement condition{QLatin1String(link) + m_name + u' ' + sign + u' '};
        if (m_isRecordTime) return condition += OnServersClock(value.toDateTime(), m_family);
        return condition += {u"?"_s, {SqlValueOf(m_kind, value)}};
    }

    Statement Within(const DbTimeRange& range) const
    {
        return Compare(u">="_s, range.from) += Compare(u"<"_s, range.until);
    }

    DbTimeRange Times(const QString& text) const
    {
        const std::optional<DbTimeRange> range = BuildDbTimeRange(text, m_kind, m_formats);
        if (!range) throw Failure("ids_inputv");
        return *range;
    }

    QVariant Number(const QString& text) const
    {
        return ParseCellValue(IsNumericKind(m_kind) ? m_kind : KindFloat, text);
    }

    QVariant SingleNumber(const QString& text) const
    {
        bool isInteger = false;
        text.toLongLong(&isInteger);
        if (IsIntegerKind(m_kind) && !isInteger) throw Failure("ids_inputv");
        return Number(text);
    }

    Statement NumberRange(const QString& first, const QString& second) const
    {
        QVariant low = Number(first), high = Number(second);
        if (low == high) return Compare(u"="_s, low);
        if (IsIntegerKind(m_kind) ? low.toLongLong() > high.toLongLong() : low.toDouble() > high.toDouble())
            low.swap(high);
        return Compare(u">="_s, low) += Compare(u"<="_s, high);
    }

    Statement Comparison(const QString& text) const
    {
        static const QRegularExpression form(uR"(^(<=|>=|<>|<|>|=)\s*([^<>=\s].*)$)"_s);
        const QRegularExpressionMatch match = form.match(text);
        if (!match.hasMatch()) throw Failure("ids_inputv");
        const QString sign = match.captured(1), value = match.captured(2);
        return IsDateKind(m_kind) ? CompareTimes(sign, Times(value)) : Compare(sign, SingleNumber(value));
    }

    // After March is from April on.
    Statement CompareTimes(const QString& sign, const DbTimeRange& range) const
    {
        if (sign == "="_L1) return Within(range);
        if (sign == "<>"_L1)
            return (Compare(u"<"_s, range.from, " AND (") += Compare(u">="_s, range.until, " OR ")) += {u")"_s};
        const bool atItsEnd = sign == ">"_L1 || sign == "<="_L1;
        return Compare(sign.startsWith(u'<') ? u"<"_s : u">="_s, atItsEnd ? range.until : range.from);
    }

    ColumnKind m_kind;
    QString m_name;
    bool m_isRecordTime;
    DbmsFamily m_family;
    DbFormats m_formats;
};

} // namespace

Statement BuildWhereClause(const DbQuery& query, const ColumnList& columns, DbmsFamily family)
{
    Statement clause{u"WHERE CTIME >= "_s};
    clause += OnServersClock(query.timeFrom, family);
    clause += {u" AND CTIME < "_s};
    clause += OnServersClock(query.timeTo.addSecs(1), family); // stored times have fractions: the last second is whole
    const int index = FindColumnById(columns, query.findColumnId);
    if (index < 0 || query.findText.isEmpty()) return clause;

    const ColumnConfig& column = columns[index];
    if (column.kind != KindText) return clause += FindCondition(column, family, query.formats).Parse(query.findText);
    const QString like = u" AND %1 LIKE ?"_s.arg(ColumnSqlName(column, family));
    if (query.sqlSearch) return clause += {like, {query.findText}};
    return clause += {like + " ESCAPE '/'"_L1, {LikePattern(query.findText, family)}};
}
