/*
 * Fills message templates, converts numbers, byte counts and time stamps to text, and decodes old
 * 8-bit text, with two integer helpers beside them. Nothing is kept between calls. NumberToText
 * and TextToNumber go through the same NumberLocale, so that they agree on the decimal sign and on
 * leaving out group separators.
 */
#include "base/text.h"

#include <QLocale>

using namespace Qt::StringLiterals;

QString FillPlaces(const QString& text, const QStringList& arguments)
{
    QString result;
    QList<bool> placed(arguments.size());
    for (qsizetype i = 0; i < text.size(); ++i) {
        // The distance from '1' is the index: %1 gives 0, while %0 and a % at the very end give -1
        // and are copied as plain text.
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
    // With grouping rejected, "1,234" is no number in an English locale, instead of quietly
    // becoming 1234.
    locale.setNumberOptions(QLocale::OmitGroupSeparator | QLocale::RejectGroupSeparator);
    return locale;
}
} // namespace

QString NumberToText(double value, int decimals)
{
    return NumberLocale().toString(value, 'f', decimals);
}

// QLocale can't read the invisible marks that it writes beside the minus sign where text runs from right to left.
bool TextToNumber(const QString& text, double* value)
{
    const auto isMark = [](QChar c) { return c.category() == QChar::Other_Format; };
    bool isNumber = false;
    const double number = NumberLocale().toDouble(QString(text).removeIf(isMark).trimmed(), &isNumber);
    if (!isNumber || !std::isfinite(number)) return false;
    *value = number;
    return true;
}

QString DecimalSeparator()
{
    return QLocale().decimalPoint();
}

QString JoinNumbers(const QStringList& numbers)
{
    // One decimal comma is enough to change the separator of the whole list.
    const bool haveCommas = std::ranges::any_of(numbers, [](const QString& number) { return number.contains(u','); });
    return numbers.join(haveCommas ? "; "_L1 : ", "_L1);
}

QString BytesToText(int64_t bytes)
{
    return QLocale().formattedDataSize(bytes, 1, QLocale::DataSizeTraditionalFormat);
}

int MulDiv(int a, int b, int c)
{
    if (c == 0) return -1;
    const int64_t product = int64_t(a) * b;
    // Half the divisor is added away from zero because the division truncates: 7 x 1 / 2 becomes
    // (7 + 1) / 2 = 4, and -7 x 1 / 2 gives -4.
    const int64_t half = std::abs(int64_t(c)) / 2;
    const int64_t result = (product < 0 ? product - half : product + half) / c;
    return result == int(result) ? int(result) : -1;
}

int FullYear(int twoDigits)
{
    constexpr int kYearsAhead = 20;
    // The window moves with the clock: in 2026, 46 stays 2046 and 47 becomes 1947.
    const int year = 2000 + twoDigits;
    return year > QDate::currentDate().year() + kYearsAhead ? year - 100 : year;
}

QString FormatTimestamp(int pattern, const QDateTime& time)
{
    static const char* const formats[] = {"yyMMddHHmmss", "yyyyMMddHHmmss", "yy-MM-dd-HH-mm-ss", "yyyy-MM-dd-HH-mm-ss",
                                          "yyyyMMddHHmmsszzz"};
    const bool known = pattern >= 0 && pattern < int(std::size(formats));
    return time.toString(QLatin1String(known ? formats[pattern] : "yyyy-MM-dd-HH-mm-ss-zzz"));
}

QString FromWindows1252(std::span<const uint8_t> bytes)
{
    // Where it isn't Latin-1. Five places have no character.
    static constexpr char16_t kSpecial[] = {0x20AC, 0x81,   0x201A, 0x0192, 0x201E, 0x2026, 0x2020, 0x2021,
                                            0x02C6, 0x2030, 0x0160, 0x2039, 0x0152, 0x8D,   0x017D, 0x8F,
                                            0x90,   0x2018, 0x2019, 0x201C, 0x201D, 0x2022, 0x2013, 0x2014,
                                            0x02DC, 0x2122, 0x0161, 0x203A, 0x0153, 0x9D,   0x017E, 0x0178};
    QString text;
    for (uint8_t byte : bytes) {
        if (byte == 0) break;
        // Only 0x80 to 0x9F need the table: 0x80 becomes U+20AC, while 0xE9 stays U+00E9.
        text += byte >= 0x80 && byte < 0xA0 ? QChar(kSpecial[byte - 0x80]) : QChar(char16_t(byte));
    }
    return text;
}
