/*
 * Checks the helpers for texts: filling places, writing and reading numbers, scaling integers and
 * formatting times. The number functions go by the default QLocale, which is global, so the tests
 * that change it put the old one back.
 */
#include "base/text.h"
#include "testprogram.h"

#include <QLocale>
#include <QScopeGuard>

using namespace Qt::StringLiterals;

TEST(Text, FillsPlaces)
{
    // An argument isn't searched for places again: "%1 and %2" with "%2" and "b" must not become
    // "b and b". A text without places gets the argument on a line of its own, unless it is empty.
    const struct {
        const char* text;
        QStringList arguments;
        const char* expected;
    } rows[] = {
        {"%2 of %1", {u"a"_s, u"b"_s}, "b of a"},
        {"%1 and %2", {u"%2"_s, u"b"_s}, "%2 and b"},
        {"100% %1", {u"sure"_s}, "100% sure"},
        {"50%", {}, "50%"},
        {"Can't open it.", {u"/x/y.png"_s}, "Can't open it.\n/x/y.png"},
        {"Can't open it.", {QString()}, "Can't open it."},
    };
    for (const auto& row : rows)
        EXPECT_EQ(FillPlaces(QString::fromUtf8(row.text), row.arguments).toStdString(), row.expected);
}

TEST(Text, NumbersFollowTheLanguage)
{
    const QLocale before;
    QLocale::setDefault(QLocale(QLocale::German));
    double value = 7;
    EXPECT_EQ(NumberToText(1234.5, 2), u"1234,50"_s);
    EXPECT_EQ(DecimalSeparator(), u","_s);
    EXPECT_EQ(JoinNumbers({u"1"_s, u"2"_s}), u"1, 2"_s);
    // A number that holds a comma itself makes the list change to semicolons.
    EXPECT_EQ(JoinNumbers({NumberToText(1.5, 1), u"2"_s}), u"1,5; 2"_s);
    EXPECT_TRUE(TextToNumber(u" 1,25 "_s, &value));
    EXPECT_EQ(value, 1.25);
    // A point would be a thousands separator here: refused, not taken for something else.
    for (const char* text : {"1.250", "", "1,2,3", "inf", "nan", "12 mm"})
        EXPECT_FALSE(TextToNumber(QString::fromUtf8(text), &value)) << text;
    // The refused texts have left the last good value alone.
    EXPECT_EQ(value, 1.25);
    QLocale::setDefault(before);
}

TEST(Text, NumbersAreReadAsTheyAreWrittenInEveryLanguage)
{
    const auto restore = qScopeGuard([old = QLocale()] { QLocale::setDefault(old); });
    for (const QLocale& locale :
         QLocale::matchingLocales(QLocale::AnyLanguage, QLocale::AnyScript, QLocale::AnyTerritory)) {
        QLocale::setDefault(locale);
        // Halves and quarters are exact in binary and need no more than two decimals, so the
        // comparison can be exact. The large numbers bring in the group separators.
        for (double number : {-1234567.25, -0.5, 0.0, 1234567.25}) {
            const QString text = NumberToText(number, 2);
            double read = 7;
            EXPECT_TRUE(TextToNumber(text, &read)) << locale.name().toStdString() << ": " << text.toStdString();
            EXPECT_EQ(read, number) << locale.name().toStdString() << ": " << text.toStdString();
        }
    }
}

TEST(Text, MulDivRoundsHalvesAwayFromZero)
{
    // 2000000000 x 96 needs more than 32 bits on the way, though the result fits. A result that
    // doesn't fit and a division by zero both give -1.
    const struct {
        int a, b, c, expected;
    } rows[] = {
        {5, 1, 2, 3},          {-5, 1, 2, -3}, {5, 1, -2, -3}, {4, 1, 3, 1}, {2000000000, 96, 192, 1000000000},
        {INT32_MAX, 2, 1, -1}, {1, 1, 0, -1},
    };
    for (const auto& row : rows)
        EXPECT_EQ(MulDiv(row.a, row.b, row.c), row.expected) << row.a << " x " << row.b << " / " << row.c;
}

TEST(Text, Timestamps)
{
    const QDateTime time(QDate(2026, 6, 5), QTime(7, 8, 9, 12));
    // The pattern is the index into this list; 12 milliseconds are written as 012.
    const char* const expected[] = {"260605070809",        "20260605070809",    "26-06-05-07-08-09",
                                    "2026-06-05-07-08-09", "20260605070809012", "2026-06-05-07-08-09-012"};
    for (int pattern = 0; pattern < 6; ++pattern)
        EXPECT_EQ(FormatTimestamp(pattern, time).toStdString(), expected[pattern]);
}
