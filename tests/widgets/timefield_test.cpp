#include "widgets/timefield.h"

#include <QTest>
#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

TEST(TimeField, TakesATimeAsItIsWritten)
{
    for (const QString& keys : {u"2026-12-30 08:15:40"_s, u"2026-12-30 8:15:40"_s, u"20261230081540"_s}) {
        TimeField field(QDateTime({2001, 2, 3}, {4, 5, 6}));
        field.setDisplayFormat(u"yyyy-MM-dd HH:mm:ss"_s);
        field.setSelectedSection(QDateTimeEdit::YearSection);
        for (const QChar key : keys) {
            if (!key.isDigit()) QTest::keyClick(&field, Qt::Key_Shift);
            QTest::keyClicks(&field, key);
        }
        EXPECT_EQ(field.dateTime(), QDateTime({2026, 12, 30}, {8, 15, 40})) << keys.toStdString();
    }
}
