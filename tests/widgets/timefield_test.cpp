#include "widgets/timefield.h"

#include <QLineEdit>
#include <QSignalSpy>
#include <QTest>
#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

TEST(TimeField, TakesATimeAsItIsWritten)
{
    constexpr int kAll = -1;
    const QString iso = u"yyyy-MM-dd HH:mm:ss"_s, day = u"yyyy-MM-dd"_s;
    const struct {
        QString format;
        int cursor;
        QString keys, expected;
    } rows[] = {
        {iso, kAll, u"2026-12-30 08:15:40"_s, u"2026-12-30 08:15:40"_s},
        {iso, 0, u"2026-12-30 8:15:40"_s, u"2026-12-30 08:15:40"_s},
        {iso, 0, u"203\b26-12-30 08:15:40"_s, u"2026-12-30 08:15:40"_s},
        {iso, 2, u"20261230081540"_s, u"2026-12-30 08:15:40"_s},
        {iso, 12, u"08:15:40"_s, u"2001-02-03 08:15:40"_s},
        {iso, 13, u"08:15"_s, u"2001-02-03 08:15:06"_s},
        {iso, 19, u"4142"_s, u"2001-02-03 04:05:42"_s},
        // A whole date, wherever the cursor is.
        {iso, 12, u"2026-12-30 08:15:40"_s, u"2026-12-30 08:15:40"_s},
        {iso, 9, u"2026-12-30 08:15"_s, u"2026-12-30 08:15:06"_s},
        {iso, 12, u"20:15:402026-11-25"_s, u"2026-11-25 20:15:40"_s},
        {iso, 9, u"202612300815"_s, u"2026-12-30 08:15:06"_s},
        {iso, 14, u"2001-02-03"_s, u"2001-02-03 04:05:06"_s}, // the one that is there
        {iso, 14, u"20010203"_s, u"2001-02-03 04:05:06"_s},
        {day, 9, u"2026-11-05"_s, u"2026-11-05"_s},
        {day, 6, u"2026/11/12"_s, u"2026-11-12"_s},
        {day, 9, u"2026-12\b1-05"_s, u"2026-11-05"_s},
        {day, 10, u"20261105"_s, u"2026-11-05"_s},
        {u"dd.MM.yyyy"_s, 0, u"31.03.2026"_s, u"31.03.2026"_s},
        {u"MM/dd/yyyy"_s, 4, u"1/31/2026"_s, u"01/31/2026"_s},
        // It may be corrected, or typed again.
        {iso, 0, u"2025-03-0411"_s, u"2025-03-04 11:05:06"_s},
        {day, 0, u"2026-11-0512"_s, u"2026-11-12"_s},
        {day, 0, u"2026-11-052026-12-24"_s, u"2026-12-24"_s},
        {day, 0, u"2026-11-052025-1-2"_s, u"2025-01-02"_s},
        {day, 0, u"2026-11-052026-02-31"_s, u"2026-11-05"_s},
        {day, 9, u"2026-11-05\b\b7"_s, u"2026-11-07"_s},
        {iso, 9, u"2026-11-05\b7"_s, u"2026-11-07 04:05:06"_s},
        {iso, 9, u"2026-11\b\b\b\b\b\b\b2026-12-05"_s, u"2026-12-05 04:05:06"_s},
        {day, 9, u"2026-11052026-12-05"_s, u"2026-12-05"_s},
        // Two digits of the year, as the format has them.
        {u"yy-MM-dd HH:mm:ss"_s, kAll, u"261105081540"_s, u"26-11-05 08:15:40"_s},
        {u"yy-MM-dd HH:mm:ss"_s, 7, u"26-11-050815"_s, u"26-11-05 08:15:06"_s},
        {u"yy/MM/dd"_s, 7, u"2026/11/05"_s, u"26/11/05"_s},
        {u"MM/dd/yy"_s, 4, u"11/05/26"_s, u"11/05/26"_s},
        {u"yy/MM/dd"_s, 0, u"2626/11/24"_s, u"26/11/24"_s},
        {u"yy-MM-dd HH:mm:ss"_s, 10, u"08.10.25"_s, u"01-02-03 08:10:25"_s},
        {u"yy-MM-dd"_s, 7, u"050607"_s, u"01-02-07"_s},
        {u"yy-MM-dd"_s, 7, u"26-02-30"_s, u"01-02-03"_s},
        {u"MM/dd/yyyy"_s, 0, u"11/24/202611/25/2026"_s, u"11/25/2026"_s},
        {u"MM/dd/yyyy"_s, 7, u"20262025"_s, u"02/03/2025"_s},
        {u"MM/dd/yyyy"_s, 7, u"31/12/2026"_s, u"02/03/2001"_s},
        // One part, or two.
        {day, 0, u"2028-03-"_s, u"2028-03-03"_s},
        {day, 6, u"11"_s, u"2001-11-03"_s},
        {day, 9, u"05"_s, u"2001-02-05"_s},
        {iso, 6, u"11050815"_s, u"2001-11-05 08:15:06"_s},
        {iso, 6, u"11-05 0815"_s, u"2001-11-05 08:15:06"_s},
        {u"MM/dd/yyyy HH:mm"_s, 8, u"20250815"_s, u"02/03/2025 08:15"_s},
        // Back through the parts with Shift+Tab, which is < here.
        {iso, 19, u"40<15<<08<<20"_s, u"2001-02-20 08:15:40"_s},
        {day, 9, u"25<12<<2025"_s, u"2025-12-25"_s},
        // What is no date leaves it as it was.
        {day, 9, u"2026-02-30"_s, u"2001-02-03"_s},
        {day, kAll, u"2026-02-30"_s, u"2001-02-03"_s},
        {day, 0, u"2026-13-1"_s, u"2001-02-03"_s},
        {day, 9, u"2026-00-5"_s, u"2001-02-03"_s},
        {day, 9, u"05.11.2026"_s, u"2001-02-03"_s},
        {iso, kAll, u"05.11.2026"_s, u"2001-02-03 04:05:06"_s},
        {iso, kAll, u"31/12/2025"_s, u"2001-02-03 04:05:06"_s},
    };
    for (const auto& row : rows) {
        SCOPED_TRACE(qPrintable(u"%1 at %2 of %3"_s.arg(row.keys).arg(row.cursor).arg(row.format)));
        TimeField field(QDateTime({2001, 2, 3}, {4, 5, 6}));
        field.setDisplayFormat(row.format);
        auto* text = field.findChild<QLineEdit*>();
        row.cursor == kAll ? text->selectAll() : text->setCursorPosition(row.cursor);
        for (const QChar key : row.keys) {
            if (!key.isDigit()) QTest::keyClick(&field, Qt::Key_Shift);
            if (key == u'<')
                QTest::keyClick(&field, Qt::Key_Backtab);
            else if (key == u'\b')
                QTest::keyClick(&field, Qt::Key_Backspace);
            else
                QTest::keyClicks(&field, key);
        }
        EXPECT_EQ(field.text(), row.expected);
    }
}

// Or the database would be asked meanwhile, and its progress dialog take the keys.
TEST(TimeField, TellsADateWhenTheTypingHasEnded)
{
    TimeField field(QDateTime({2001, 2, 3}, {4, 5}));
    field.setDisplayFormat(u"yyyy-MM-dd HH:mm"_s);
    field.setKeyboardTracking(false);
    QSignalSpy changes(&field, &TimeField::dateTimeChanged);
    for (const int day : {24, 25}) {
        changes.clear();
        field.findChild<QLineEdit*>()->setCursorPosition(day == 24 ? 0 : 6);
        QTest::keyClicks(&field, u"2026-11-%1 08:15"_s.arg(day));
        EXPECT_EQ(changes.size(), 0);
        QTest::keyClick(&field, Qt::Key_Return);
        EXPECT_EQ(changes.size(), 1);
        EXPECT_EQ(field.dateTime(), QDateTime({2026, 11, day}, {8, 15}));
    }
}

TEST(TimeField, AClickBeginsAnew)
{
    TimeField field(QDateTime({2001, 2, 3}, {}));
    field.setDisplayFormat(u"yyyy-MM-dd"_s);
    auto* text = field.findChild<QLineEdit*>();
    QTest::keyClicks(&field, u"2026-11-1"_s);
    for (const auto& [cursor, keys] : {std::pair(6, u"2"_s), {9, u"05"_s}}) {
        QTest::mouseClick(text, Qt::LeftButton);
        text->setCursorPosition(cursor);
        QTest::keyClicks(&field, keys);
    }
    EXPECT_EQ(field.date(), QDate(2026, 2, 5));
}

// Until the user has another date, or has been told.
TEST(TimeField, RemembersThatADateDoesNotExist)
{
    using Act = void (*)(TimeField&);
    const std::tuple<const char*, Act, bool> rows[] = {
        {"nothing", [](TimeField&) {}, true},
        {"a time", [](TimeField& field) { QTest::keyClicks(&field, u" 08:15"_s); }, true},
        {"the hour",
         [](TimeField& field) {
             field.setSelectedSection(TimeField::HourSection);
             QTest::keyClicks(&field, u"14"_s);
         },
         true},
        {"the next minute",
         [](TimeField& field) {
             field.setSelectedSection(TimeField::MinuteSection);
             QTest::keyClick(&field, Qt::Key_Up);
         },
         true},
        {"elsewhere and back",
         [](TimeField& field) {
             QFocusEvent back(QEvent::FocusIn, Qt::BacktabFocusReason);
             QApplication::sendEvent(&field, &back);
         },
         true},
        {"another day", [](TimeField& field) { QTest::keyClicks(&field, u"\b\b28"_s); }, false},
        {"another date", [](TimeField& field) { QTest::keyClicks(&field, u"2026-12-24"_s); }, false},
        {"the next day",
         [](TimeField& field) {
             field.setSelectedSection(TimeField::DaySection);
             QTest::keyClick(&field, Qt::Key_Up);
         },
         false},
        {"the calendar",
         [](TimeField& field) {
             field.setDate({2026, 12, 24});
         },
         false},
        {"the same date there", [](TimeField& field) { field.TakeChosenDate(); }, false},
    };
    const Act beginnings[] = {
        [](TimeField&) {},
        [](TimeField& field) { // of a day
            field.setSelectedSection(TimeField::DaySection);
            QTest::keyClicks(&field, u"3"_s);
            field.selectAll();
        },
        [](TimeField& field) { // a part of the year is gone
            for (const Qt::Key key : {Qt::Key_Home, Qt::Key_Delete, Qt::Key_Delete})
                QTest::keyClick(&field, key);
        },
    };
    for (const auto& [name, act, expected] : rows)
        for (const Act begin : beginnings) {
            TimeField field(QDateTime({2026, 12, 1}, {}));
            field.setDisplayFormat(u"yyyy-MM-dd HH:mm"_s);
            begin(field);
            QTest::keyClicks(&field, u"2026-02-31"_s);
            EXPECT_EQ(field.text(), u"2026-12-01 00:00"_s);
            act(field);
            EXPECT_EQ(field.TakeNoSuchDate(), expected) << name;
            EXPECT_FALSE(field.TakeNoSuchDate()) << name;
        }
}
