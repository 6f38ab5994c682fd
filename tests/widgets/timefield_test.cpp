#include "widgets/timefield.h"

#include <QTest>
#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

TEST(TimeField, TakesATimeAsItIsWritten)
{
    constexpr int kAll = -1;
    const struct {
        int cursor;
        QString keys;
        QDateTime expected;
    } rows[] = {
        {kAll, u"2026-12-30 08:15:40"_s, {{2026, 12, 30}, {8, 15, 40}}},
        {0, u"2026-12-30 8:15:40"_s, {{2026, 12, 30}, {8, 15, 40}}},
        {0, u"203\b26-12-30 08:15:40"_s, {{2026, 12, 30}, {8, 15, 40}}},
        {2, u"20261230081540"_s, {{2026, 12, 30}, {8, 15, 40}}},
        {12, u"08:15:40"_s, {{2001, 2, 3}, {8, 15, 40}}},
        {13, u"08:15"_s, {{2001, 2, 3}, {8, 15, 6}}},
        {19, u"4142"_s, {{2001, 2, 3}, {4, 5, 42}}},
    };
    for (const auto& row : rows) {
        SCOPED_TRACE(row.cursor);
        TimeField field(QDateTime({2001, 2, 3}, {4, 5, 6}));
        field.setDisplayFormat(u"yyyy-MM-dd HH:mm:ss"_s);
        auto* text = field.findChild<QLineEdit*>();
        row.cursor == kAll ? text->selectAll() : text->setCursorPosition(row.cursor);
        for (const QChar key : row.keys) {
            if (!key.isDigit()) QTest::keyClick(&field, Qt::Key_Shift);
            key == u'\b' ? QTest::keyClick(&field, Qt::Key_Backspace) : QTest::keyClicks(&field, key);
        }
        EXPECT_EQ(field.dateTime(), row.expected) << field.text().toStdString();
    }
}
