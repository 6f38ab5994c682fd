#include "database/core/celltext.h"

#include "base/text.h"
#include "database/core/settings.h"
#include "platform/glossan/glossan.h"

using namespace Qt::StringLiterals;

namespace {
// The id and the name in a file column's "id*name"; nothing when it has another form.
QStringList FileCellParts(const QVariant& value)
{
    const QStringList parts = value.toString().split(u'*');
    return parts.size() == 2 ? parts : QStringList();
}
} // namespace

DbFormats DbFormats::Of(const Profile& profile)
{
    return {profile.Get(kDbDateFormat), profile.Get(kDbDecimals)};
}

QString DbFormats::DatePattern() const
{
    static constexpr const char* kPatterns[] = {"yyyy-MM-dd", "yyyy/MM/dd", "yy-MM-dd",   "yy/MM/dd",
                                                "MM/dd/yyyy", "MM/dd/yy",   "yyyy.MM.dd", "yy.MM.dd"};
    return QLatin1String(kPatterns[std::clamp<int>(dbDateFormat, 0, std::size(kPatterns) - 1)]);
}

bool DbFormats::MonthFirst() const
{
    return DatePattern().startsWith(u'M');
}

QString FormatDbDate(const QDate& date, const DbFormats& formats)
{
    return date.toString(formats.DatePattern());
}

QString FormatDbDateTime(const QDateTime& time, const DbFormats& formats)
{
    return time.toString(formats.DatePattern() + " HH:mm:ss"_L1);
}

QString GetDbCellText(const ColumnConfig& column, const QVariant& value, const DbFormats& formats)
{
    if (IsImageColumn(column)) return QString::number(StoredFileIds(column, value).size());
    if (!value.isValid()) return {};
    switch (column.kind) {
    case KindFile:
        return FileCellParts(value).value(1);
    case KindFloat:
        return NumberToText(value.toDouble(), formats.decimals);
    case KindTimestamp:
        return FormatDbDateTime(value.toDateTime(), formats);
    case KindDate:
        return FormatDbDate(value.toDate(), formats);
    case KindBool:
        return glossan_string(value.toBool() ? "ids_true" : "ids_false");
    default:
        return IsTypedKind(column.kind) ? GetDbEditText(column.kind, value) : QString();
    }
}

QString GetDbEditText(ColumnKind kind, const QVariant& value)
{
    QString text = value.toString();
    return IsNumericKind(kind) ? text.replace(u'.', DecimalSeparator()) : text;
}

QString WithPoint(ColumnKind kind, QString text)
{
    return IsNumericKind(kind) ? text.replace(DecimalSeparator(), u"."_s) : text;
}

QStringList StoredFileIds(const ColumnConfig& column, const QVariant& value)
{
    if (IsImageColumn(column)) return value.toString().split(u';', Qt::SkipEmptyParts);
    const QString id = column.kind == KindFile ? FileCellParts(value).value(0) : QString();
    return id.isEmpty() ? QStringList() : QStringList(id);
}
