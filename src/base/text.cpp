#include "base/text.h"

#include <QLocale>

QString FillPlaces(const QString& text, const QStringList& arguments)
{
    QString result;
    QList<bool> placed(arguments.size());
    for (qsizetype i = 0; i < text.size(); ++i) {
        const int place = text[i] == u'%' && i + 1 < text.size() ? text[i + 1].unicode() - '1' : -1;
        if (place < 0 || place >= std::min<qsizetype>(arguments.size(), 9)) {
            result += text[i];
            continue;
        }
        result += arguments[place];
        placed[place] = true;
        ++i;
    }
    for (qsizetype i = 0; i < arguments.size(); ++i)
        if (!placed[i] && !arguments[i].isEmpty()) result += u'\n' + arguments[i];
    return result;
}

namespace {
QLocale NumberLocale()
{
    QLocale locale;
    locale.setNumberOptions(QLocale::OmitGroupSeparator | QLocale::RejectGroupSeparator);
    return locale;
}
} // namespace

QString NumberToText(double value, int decimals)
{
    return NumberLocale().toString(value, 'f', decimals);
}

bool TextToNumber(const QString& text, double* value)
{
    bool isNumber = false;
    const double number = NumberLocale().toDouble(text.trimmed(), &isNumber);
    if (!isNumber || !std::isfinite(number)) return false;
    *value = number;
    return true;
}

QString DecimalSeparator()
{
    return QLocale().decimalPoint();
}

QString BytesToText(int64_t bytes)
{
    return QLocale().formattedDataSize(bytes, 1, QLocale::DataSizeTraditionalFormat);
}

int MulDiv(int a, int b, int c)
{
    if (c == 0) return -1;
    const int64_t product = int64_t(a) * b;
    const int64_t half = std::abs(int64_t(c)) / 2;
    const int64_t result = (product < 0 ? product - half : product + half) / c;
    return result == int(result) ? int(result) : -1;
}

QString FormatTimestamp(int pattern, const QDateTime& time)
{
    static const char* const formats[] = {"yyMMddHHmmss", "yyyyMMddHHmmss", "yy-MM-dd-HH-mm-ss", "yyyy-MM-dd-HH-mm-ss",
                                          "yyyyMMddHHmmsszzz"};
    const bool known = pattern >= 0 && pattern < int(std::size(formats));
    return time.toString(QLatin1String(known ? formats[pattern] : "yyyy-MM-dd-HH-mm-ss-zzz"));
}
