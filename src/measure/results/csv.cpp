#include "measure/results/csv.h"

#include "base/text.h"

#include <QRegularExpression>

using namespace Qt::StringLiterals;

// Spreadsheet programs would calculate a text that looks like a formula, whoever it came from. As the result of one it
// stays the text that it is. Programs that part fields at semicolons or tabs may also find one within a text, and don't
// see its quotes then: there an apostrophe keeps it from being one.
static QString EscapeFormula(QString field)
{
    static const QRegularExpression kInnerStart(uR"(([;\t\r\n]"*)([=+\-@]))"_s);
    field.replace(kInnerStart, u"\\1'\\2"_s);
    static constexpr QStringView kStarts = u"=+-@\t";
    double number = 0;
    const bool isHarmless = field.isEmpty() || !kStarts.contains(field[0]) || TextToNumber(field, &number);
    return isHarmless ? field : u"=\"%1\""_s.arg(field.replace(u'"', u"\"\""_s));
}

static QString CsvField(const QString& text)
{
    static constexpr QStringView kNeedQuotes = u",\"\r\n";
    QString field = EscapeFormula(text);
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
