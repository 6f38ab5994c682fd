#include "camera/exposure.h"

#include <gtest/gtest.h>

TEST(Exposure, WritesTimes)
{
    const struct {
        int time;
        const char* text;
    } rows[] = {
        {0, "0ms"},
        {500, "0.5ms"},
        {10, "0.01ms"},
        {1250, "1.25ms"},
        {1001, "1.001ms"},
        {120'000, "120ms"},
        {2'000'000, "2s"},
        {2'500'000, "2s500ms"},
        {2'000'300, "2s.3ms"},
        {2'500'001, "2s500.001ms"},
        {INT32_MAX, "2147s483.647ms"},
    };
    for (const auto& row : rows) {
        SCOPED_TRACE(row.text);
        EXPECT_EQ(FormatExposureTime(row.time), QLatin1String(row.text));
    }
}

TEST(Exposure, SlidersRunByTheCubeRoot)
{
    const struct {
        int min, max, position, time;
    } rows[] = {
        {100, 1'000'000, 1000, 1'000'000},
        {100, 1'000'000, 47, 100},
        {100, 1'000'000, 500, 125'000},
        {1, 800, 800, 800}, // a range below a millisecond has positions too
        {1, 800, 400, 100},
    };
    for (const auto& row : rows) {
        SCOPED_TRACE(row.position);
        EXPECT_EQ(SliderPosToExposureTime(row.position, row.min, row.max), row.time);
        EXPECT_EQ(ExposureTimeToSliderPos(row.time, row.min, row.max), row.position);
    }
    EXPECT_EQ(ExposureSliderEnds(100, 1'000'000).bottom, 47);
    EXPECT_EQ(ExposureSliderEnds(100, 1'000'000).top, 1000);
}

TEST(Exposure, PositionsAreTruncated)
{
    EXPECT_EQ(ExposureTimeToSliderPos(125'700, 100, 1'000'000), 500); // 500.93
}

TEST(Exposure, GainsReadAgainstTheLowest)
{
    using enum GainShow;
    const struct {
        int lowest;
        GainShow show;
        const char* text;
    } rows[] = {{100, Percent, "150%"}, {100, Multiple, "1.50"}, {100, Decibels, "1.76dB"}, {40, Percent, "375%"},
                {0, Percent, "150%"},   {0, Multiple, "150"},    {0, Decibels, "150"}};
    for (const auto& row : rows)
        EXPECT_EQ(FormatGain(150, row.lowest, row.show), QLatin1String(row.text));
}
