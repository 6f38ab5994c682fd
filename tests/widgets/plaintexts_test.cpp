#include "widgets/plaintexts.h"

#include <gtest/gtest.h>

TEST(WrapTip, BreaksLongTextsOfAnyLanguage)
{
    const struct {
        const char* what;
        QString text;
    } rows[] = {
        {"words", QStringLiteral("one word after the other ").repeated(20)},
        {"no spaces", QStringLiteral("细胞核的面积").repeated(50)},
        {"a path", QStringLiteral("/specimens").repeated(30)},
        {"lines of its own", QStringLiteral("first\n\nthird")},
    };
    for (const auto& row : rows) {
        SCOPED_TRACE(row.what);
        const QString tip = WrapTip(row.text);
        for (const QString& line : tip.split(u'\n'))
            EXPECT_LE(line.size(), 71);
        EXPECT_TRUE(row.text.size() >= 70 || tip == row.text);
        EXPECT_EQ(QString(tip).remove(u'\n'), QString(row.text).remove(u'\n')) << "nothing is lost";
    }
}
