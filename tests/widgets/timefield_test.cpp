#include "widgets/timefield.h"

#include <QCalendarWidget>
#include <QSignalSpy>
#include <QTest>
#include <QTimeZone>
#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

TEST(TimeField, IsTheDateThatStandsThereOrNone)
{
    const QString iso = u"yyyy-MM-dd"_s, american = u"MM/dd/yyyy"_s, shortIso = u"yy-MM-dd"_s;
    const QString refused;
    const struct {
        QString pattern, typed, expected;
    } rows[] = {
        {iso, u"2026-11-05"_s, u"2026-11-05"_s},
        {iso, u"2026/1/5"_s, u"2026-01-05"_s},
        {iso, u"20261105"_s, u"2026-11-05"_s},
        {iso, u"2026,1,5"_s, u"2026-01-05"_s}, // by a number pad
        {u"yyyy-MM-dd HH:mm:ss"_s, u"20261230081540"_s, u"2026-12-30 08:15:40"_s},
        {u"yy-MM-dd HH:mm"_s, u"261230 0815"_s, u"26-12-30 08:15"_s},
        {u"yyyy-MM-dd HH:mm:ss"_s, u"2026,12,30 8,15,40"_s, u"2026-12-30 08:15:40"_s},
        {american, u"11/05/2026"_s, u"11/05/2026"_s},
        {american, u"1/5/26"_s, u"01/05/2026"_s},
        {american, u"2026-11-05"_s, u"11/05/2026"_s},
        {american, u"11052026"_s, u"11/05/2026"_s},
        {american, u"20261105"_s, u"11/05/2026"_s},
        {shortIso, u"000229"_s, u"00-02-29"_s},
        {u"MM/dd/yy"_s, u"11/05/2026"_s, u"11/05/26"_s},
        {shortIso, u"26-11-5"_s, u"26-11-05"_s},
        {shortIso, u"2026-11-05"_s, u"26-11-05"_s},
        {u"yyyy-MM-dd HH:mm:ss"_s, u"2026-12-30 8:15:40"_s, u"2026-12-30 08:15:40"_s},
        // The date or the time of day may be missing.
        {u"yyyy-MM-dd HH:mm"_s, u"2026-12-30"_s, u"2026-12-30 04:05"_s},
        {u"yyyy-MM-dd HH:mm"_s, u"8:15"_s, u"2001-02-03 08:15"_s},
        // No such day, no such time, or more than one way to read it.
        {iso, u"2026-02-30"_s, refused},
        {iso, u"20261305"_s, refused},
        {iso, u"26-11-05"_s, refused},
        {iso, u"05.11.26"_s, refused},
        {iso, u"5"_s, refused},
        {iso, u"/2026/1/5"_s, refused},
        {u"yyyy-MM-dd HH:mm:ss"_s, u"261230081540"_s, refused},
        {iso, u" "_s, refused},
        {american, u"31/12/2026"_s, refused},
        {u"yyyy-MM-dd HH:mm"_s, u"2026-12-30 25:00"_s, refused},
    };
    for (const auto& [pattern, typed, expected] : rows) {
        SCOPED_TRACE(qPrintable(typed + u" in "_s + pattern));
        TimeField field(pattern, QDateTime({2001, 2, 3}, {4, 5, 6}));
        field.selectAll();
        QTest::keyClicks(&field, typed);
        EXPECT_EQ(field.Read(), !expected.isEmpty());
        EXPECT_EQ(field.text(), expected.isEmpty() ? typed : expected);
    }
}

TEST(TimeField, AYearOfTwoDigitsStaysInItsCentury)
{
    TimeField field(u"yy-MM-dd"_s, QDateTime({1998, 2, 3}, {}));
    EXPECT_TRUE(field.Read());
    EXPECT_EQ(field.Time().date(), QDate(1998, 2, 3));
    for (const auto& [typed, year] : {std::pair(u"65-02-03"_s, 1965), {u"26-02-03"_s, 2026}}) {
        field.setText(typed);
        EXPECT_TRUE(field.Read());
        EXPECT_EQ(field.Time().date(), QDate(year, 2, 3));
    }
}

TEST(TimeField, AnHourThatIsLeftOutInSpringIsOneBesideIt)
{
    const auto restoreZone =
        qScopeGuard([zone = qgetenv("TZ")] { zone.isNull() ? qunsetenv("TZ") : qputenv("TZ", zone); });
    qputenv("TZ", "America/New_York");
    TimeField field(u"yyyy-MM-dd HH:mm"_s, QDateTime({2027, 3, 13}, {2, 30}));
    for (const int day : {14, 15}) {
        QTest::keyClick(&field, Qt::Key_Down, Qt::AltModifier);
        emit field.findChild<QCalendarWidget*>()->clicked({2027, 3, day});
        EXPECT_EQ(field.text(), u"2027-03-%1 02:30"_s.arg(day));
        const QTime time = field.LocalTime().time();
        EXPECT_TRUE(time == QTime(2, 30) || (day == 14 && (time == QTime(1, 30) || time == QTime(3, 30))));
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    }
}

TEST(TimeField, WhatItDoesntShowStays)
{
    TimeField start(u"yy-MM-dd"_s, QDateTime({1965, 3, 4}, {})),
        end(u"yyyy-MM-dd HH:mm"_s, QDateTime({2026, 3, 4}, {23, 59, 59}));
    for (TimeField* field : {&start, &end}) {
        const QDateTime before = field->Time();
        field->setText(QString(field->text()).replace(u"-04"_s, u"-05"_s));
        EXPECT_TRUE(field->Read());
        EXPECT_EQ(field->Time(), before.addDays(1));
    }
}

TEST(TimeField, KeysStepThePartAtTheCursorAndTellOnlyWhatIsDone)
{
    TimeField field(u"yyyy-MM-dd HH:mm"_s, QDateTime({2026, 1, 31}, {4, 5}));
    QSignalSpy changes(&field, &TimeField::TimeChanged);
    for (const auto& [cursor, expected] : {std::pair(4, u"2027-01-31 04:05"_s),
                                           {5, u"2027-02-28 04:05"_s},
                                           {7, u"2027-03-31 04:05"_s},
                                           {10, u"2027-04-01 04:05"_s},
                                           {16, u"2027-04-01 04:06"_s}}) {
        field.setCursorPosition(cursor);
        QTest::keyClick(&field, Qt::Key_Up);
        EXPECT_EQ(field.text(), expected);
    }
    EXPECT_EQ(changes.size(), 5);
    field.selectAll();
    QTest::keyClicks(&field, u"2026-11-05"_s);
    EXPECT_EQ(changes.size(), 5);
    QTest::keyClick(&field, Qt::Key_Return);
    EXPECT_EQ(changes.size(), 6);
}

TEST(TimeField, TheFirstClickSelectsItAllAndADoubleClickOnePart)
{
    QWidget window;
    auto* before = new QLineEdit(&window);
    auto* field = new TimeField(u"yyyy-MM-dd"_s, QDateTime({2001, 2, 3}, {}), &window);
    field->move(0, 100);
    window.show();
    before->setFocus();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&window));
    QTest::mouseClick(field, Qt::LeftButton);
    EXPECT_EQ(field->selectedText(), field->text());
    QTest::mouseClick(field, Qt::LeftButton);
    EXPECT_FALSE(field->hasSelectedText());
    const int day = field->fontMetrics().horizontalAdvance(u"2001-02-0"_s);
    for (const auto& [x, part] : {std::pair(5, u"2001"_s), {day, u"03"_s}}) {
        QTest::mouseDClick(field, Qt::LeftButton, {}, {x, field->height() / 2});
        EXPECT_EQ(field->selectedText(), part);
        field->end(false);
    }
}

TEST(TimeField, TakesADayOfItsCalendar)
{
    TimeField field(u"yyyy-MM-dd HH:mm"_s, QDateTime({2001, 2, 3}, {4, 5}));
    field.show();
    QTest::keyClick(&field, Qt::Key_Down, Qt::AltModifier);
    auto* calendar = field.findChild<QCalendarWidget*>();
    ASSERT_TRUE(calendar);
    EXPECT_EQ(calendar->selectedDate(), QDate(2001, 2, 3));
    for (const Qt::Key key : {Qt::Key_1, Qt::Key_5, Qt::Key_Return})
        QTest::keyClick(calendar->focusWidget(), key);
    EXPECT_EQ(field.Time().date(), QDate(2001, 2, 3));
    emit calendar->activated({2001, 2, 4});
    EXPECT_EQ(field.text(), u"2001-02-04 04:05"_s);
}
