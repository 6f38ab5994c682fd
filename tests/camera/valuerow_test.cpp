#include "camera/valuerow.h"

#include "camera/panecamera.h"

#include <QLineEdit>

using namespace Qt::StringLiterals;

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

class ValueRowField : public PaneFixture {
protected:
    static constexpr auto kTime = CameraOptionCode::ExposureTime;
    void SetUp() override
    {
        camera->settings = {{kTime, {{100, 1'000'000, 20'000}, 20'000}}};
        Open();
        QObject::connect(&live, &LiveCamera::OptionChanged, &row, &CValueRow::ShowValue);
        row.ShowValue();
        row.show();
        ASSERT_TRUE(QTest::qWaitForWindowActive(&row));
        edit.setFocus();
    }
    void Type(const char* text, int key)
    {
        edit.setFocus();
        edit.selectAll();
        QTest::keyClicks(&edit, QLatin1String(text));
        QTest::keyClick(&edit, Qt::Key(key));
    }

    CValueRow row{live, kTime, u"Time:"_s, Unit::Time};
    QLineEdit& edit = *row.findChild<QLineEdit*>();
    QSlider& slider = *row.findChild<QSlider*>();
};

TEST_F(ValueRowField, RefusesWhatTheCameraCannotTake)
{
    const struct {
        const char* typed;
        int key;
        QStringList failures;
    } rows[] = {
        {"2s", Qt::Key_Return, {u"ids_outofrange"_s}},
        {"4294967.396", Qt::Key_Return, {u"ids_inputv"_s}},
        {"0", Qt::Key_Return, {u"ids_outofrange"_s}},
        {"abc", Qt::Key_Return, {u"ids_inputv"_s}},
        {"abc", Qt::Key_Tab, {}}, // left without a word, the value from before is back
        {"30ms", Qt::Key_Escape, {}},
    };
    for (const auto& each : rows) {
        SCOPED_TRACE(each.typed);
        shell.failures.clear();
        Type(each.typed, each.key);
        EXPECT_EQ(shell.failures, each.failures);
        EXPECT_EQ(camera->get_Option(kTime), 20'000);
        EXPECT_EQ(edit.text(), "20ms"_L1);
    }
    Type("30ms", Qt::Key_Tab);
    EXPECT_EQ(camera->get_Option(kTime), 30'000);
}

TEST_F(ValueRowField, FollowsTheCameraButNotAgainstTheUser)
{
    const int before = slider.value();
    slider.setSliderDown(true);
    camera->Take(kTime, 125'000);
    EXPECT_TRUE(QTest::qWaitFor([&] { return edit.text() == "125ms"_L1; }));
    EXPECT_EQ(slider.value(), before);
    slider.setSliderDown(false);
    EXPECT_EQ(slider.value(), 500);

    QTest::keyClicks(&edit, u"7"_s);
    const QString typed = edit.text();
    camera->Take(kTime, 1'000'000);
    EXPECT_TRUE(QTest::qWaitFor([&] { return slider.value() == 1000; }));
    EXPECT_EQ(edit.text(), typed);
}
