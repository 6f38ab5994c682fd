#include "camera/valuerow.h"

#include <gtest/gtest.h>

TEST(ValueRow, WritesAndReadsEachUnit)
{
    const struct {
        int value;
        Unit unit;
        const char* text;
        const char* typed;
    } rows[] = {
        {150, Unit::Percent, "150%", " 150 % "},
        {150, Unit::Times, "1.50", "1.5"},
        {150, Unit::Decibels, "1.76dB", "1.76 DB"},
        {-105, Unit::Celsius, "-10.5 °C", "-10.5"},
        {-105, Unit::Fahrenheit, "13.1 °F", "13.1"},
        {-180, Unit::Number, "-180", "-180"},
        {1500, Unit::Time, "1.5ms", "1.5"},
        {31'250, Unit::Milliseconds, "31.250ms", "31.25"},
        {1'500'000, Unit::WholeMilliseconds, "1500ms", "1.5s"},
    };
    for (const auto& row : rows) {
        SCOPED_TRACE(row.text);
        EXPECT_EQ(ValueToText(row.value, row.unit), QString::fromUtf8(row.text));
        EXPECT_EQ(TextToValue(QString::fromUtf8(row.text), row.unit), row.value);
        EXPECT_EQ(TextToValue(QString::fromUtf8(row.typed), row.unit), row.value);
        EXPECT_EQ(TextToValue(QStringLiteral("1e99"), row.unit), std::nullopt);
    }
}

TEST(ValueRow, ShortTimesShowTheFirstDecimalThatCounts)
{
    const struct {
        int time;
        const char* text;
    } rows[] = {{0, "0ms"}, {5, "0.005ms"}, {55, "0.05ms"}, {1234, "1.2ms"}, {1050, "1ms"}, {2'500'000, "2500ms"}};
    for (const auto& row : rows)
        EXPECT_EQ(ValueToText(row.time, Unit::ShortMilliseconds), QLatin1String(row.text));
}
