#include "camera/valuerow.h"

#include "camera/panecamera.h"
#include "waituntil.h"

using namespace Qt::StringLiterals;

TEST(ValueRow, WritesEachUnit)
{
    const struct {
        int value;
        Unit unit;
        const char* text;
    } rows[] = {
        {150, Unit::Times, "1.50"},
        {-180, Unit::Number, "-180"},
        {1500, Unit::Time, "1.5ms"},
        {31'250, Unit::Milliseconds, "31.250ms"},
        {1'500'000, Unit::WholeMilliseconds, "1500ms"},
    };
    for (const auto& row : rows)
        EXPECT_EQ(ValueToText(row.value, row.unit), QLatin1String(row.text));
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

TEST_F(PaneFixture, AValueRowFollowsTheCameraButNotAgainstTheUser)
{
    constexpr auto kTime = CameraOptionCode::ExposureTime;
    camera->settings = {{kTime, {{100, 1'000'000, 20'000}, 20'000}}};
    Open();
    CValueRow row(live, kTime, u"Time:"_s, Unit::Time);
    QObject::connect(&live, &LiveCamera::OptionChanged, &row, &CValueRow::ShowValue);
    QSlider& slider = *row.findChild<QSlider*>();
    const int before = slider.value();
    slider.setSliderDown(true);
    camera->Take(kTime, 125'000);
    EXPECT_TRUE(WaitUntil([&] { return row.findChild<QLabel*>(u"Time:"_s)->text() == "125ms"_L1; }));
    EXPECT_EQ(slider.value(), before);
    slider.setSliderDown(false);
    EXPECT_EQ(slider.value(), 500);
}
