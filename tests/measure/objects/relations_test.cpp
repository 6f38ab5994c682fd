/*
 * Checks which rows are worked out for a pair of objects. AddRelationRows fills an empty sheet,
 * TextOf joins the rows into one string, and the table gives the string expected for each pair,
 * from plain distances to pairs that share nothing. Each pair of different kinds is also compared
 * in reverse.
 */
#include "measure/objects/relations.h"

#include "objecttest.h"

namespace {

QString TextOf(const Mobj& first, const Mobj& second)
{
    ObjectValues sheet;
    AddRelationRows(sheet, first, second);
    QStringList texts;
    for (const SheetResultRow& line : sheet.results)
        texts << line.name + QStringLiteral("=") + line.text;
    return texts.join(u'|');
}

} // namespace

TEST(Relations, CompareTwoObjects)
{
    using M = MeasureMode;
    Desk desk;
    // The first centres are 30 and 40 apart, so their distance is 50. The two boxes have their
    // centres at (5, 5) and (40, 5), hence 35, and the ratio is the first area over the second,
    // 100 / 200. The upright line at x = 0 ends at y = 20 and would meet the other at y = 50, so
    // there is an angle but no intersection.
    const struct {
        const char* what;
        M first;
        std::vector<QPoint> firstClicks;
        M second;
        std::vector<QPoint> secondClicks;
        const char16_t* text;
    } rows[] = {
        {"centres", M::Point, {{10, 10}}, M::Circle1, {{40, 50}, {45, 50}}, u"Distance=50.00"},
        {"from a point to a line", M::Point, {{10, 10}}, M::Line, {{0, 50}, {100, 50}}, u"Distance=40.00"},
        {"to two lines",
         M::Point,
         {{10, 10}},
         M::Parallel2,
         {{0, 20}, {50, 20}, {10, 40}, {60, 40}},
         u"Distance.1=10.00|Distance.2=30.00"},
        {"lines that cross",
         M::Line,
         {{0, 0}, {20, 20}},
         M::Line,
         {{0, 20}, {20, 0}},
         u"Angle=90.00|Length.1=28.28|Length.2=28.28|Mean=28.28|Ratio=1.00|Intersection=(10.00, 10.00)"},
        {"lines that would cross further on",
         M::Line,
         {{0, 0}, {0, 20}},
         M::Line,
         {{10, 50}, {20, 50}},
         u"Angle=90.00|Length.1=20.00|Length.2=10.00|Mean=15.00|Ratio=2.00|Intersection=n/a"},
        {"a line and parallels",
         M::Line,
         {{0, 0}, {20, 0}},
         M::Parallel2,
         {{0, 20}, {20, 40}, {10, 20}, {30, 40}},
         u"Angle=45.00"},
        {"two areas",
         M::Rectangle2,
         {{0, 0}, {10, 10}},
         M::Rectangle2,
         {{30, 0}, {50, 10}},
         u"Distance=35.00|Area.1=100.00|Area.2=200.00|Mean=150.00|Ratio=0.50|Perimeter.1=40.00|Perimeter.2=60.00"
         u"|Mean=50.00|Ratio=0.67"},
        {"two angles",
         M::Angle3,
         {{10, 0}, {0, 0}, {0, 10}},
         M::Angle3,
         {{10, 0}, {0, 0}, {10, 10}},
         u"Angle.1=90.00|Angle.2=45.00|Mean=67.50|Ratio=2.00"},
        {"nothing in common", M::Text, {{0, 0}, {10, 10}}, M::Line, {{0, 0}, {10, 10}}, u""},
    };
    for (const auto& row : rows) {
        SCOPED_TRACE(row.what);
        const auto first = desk.Draw(row.first, row.firstClicks), second = desk.Draw(row.second, row.secondClicks);
        EXPECT_EQ(TextOf(*first, *second), row.text);
        const bool isSame = row.first == row.second; // then the order tells which is the first
        // For different kinds the order must not matter. For two of one kind a swap would exchange
        // the values .1 and .2 and turn a ratio of 0.50 into 2.00, so the same order is simply
        // checked once more.
        EXPECT_EQ(isSame ? TextOf(*first, *second) : TextOf(*second, *first), row.text);
    }
}
