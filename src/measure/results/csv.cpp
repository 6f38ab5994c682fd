#include "measure/results/csv.h"

#include "base/text.h"

#include <QRegularExpression>

using namespace Qt::StringLiterals;

// Protects against CSV injection: spreadsheet programs calculate a text that looks like a formula, whoever it came
// from. So the field becomes a formula with that text as its result. Programs that separate fields at semicolons or
// tabs may also find a formula within a text, and ignore its quotes: there an apostrophe is put before it.
static QString EscapeFormula(QString field)
{
    static const QRegularExpression kInnerStart(uR"(([;\t\r\n]"*)([=+\-@]))"_s);
    field.replace(kInnerStart, u"\\1'\\2"_s);
    static constexpr QStringView kStarts = u"=+-@\t";
    double number = 0;
    const bool isHarmless = field.isEmpty() || !kStarts.contains(field[0]) || TextToNumber(field, &number);
    return isHarmless ? field : u"=\"%1\""_s.arg(field.replace(u'"', u"\"\""_s));
}

// Other programs take a number for a text when it has an invisible mark, as where text runs from right to left, or the
// long minus sign of Swedish.
static QString WithPlainSigns(QString field)
{
    static const QRegularExpression kDirections(u"[\\x{61C}\\x{200E}\\x{200F}\\x{2066}-\\x{2069}]"_s);
    double number = 0;
    field.remove(kDirections);
    return field.contains(u'\u2212') && TextToNumber(field, &number) ? field.replace(u'\u2212', u'-') : field;
}

static QString CsvField(const QString& text)
{
    static constexpr QStringView kNeedQuotes = u",\"\r\n";
    QString field = EscapeFormula(WithPlainSigns(text));
    const bool needsQuotes = std::ranges::any_of(field, [](QChar each) { return kNeedQuotes.contains(each); });
    return needsQuotes ? u'"' + field.replace(u'"', u"\"\""_s) + u'"' : field;
}

QByteArray CsvLine(const QStringList& fields)
{
    QStringList quoted;
    for (const QString& field : fields)
        quoted << CsvField(field);
    return (quoted.join(u',') + u"\r\n"_s).toUtf8();
}
