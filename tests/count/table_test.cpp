/*
 * Checks how counted objects become tables, and how those tables become CSV, Excel and plain text.
 * TableOf builds a segmentation result from known areas and wraps it as a table, Rows flattens a
 * table into one string, and the tests compare that string or an exporter's output with literal
 * text. Expected words such as Total and Others depend on the language that the fixture's
 * constructor sets.
 */
#include "count/countexport.h"
#include "image/convert.h"
#include "platform/glossan/glossan.h"
#include "sourcepath.h"

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

namespace {

using enum CountResultDisplay;

class CountTables : public testing::Test {
protected:
    CountTables() { glossan_init(SourcePath("lang"), u"en"_s); }

    // Objects of these areas in the first of two categories; each has the perimeter 4 and the intensity 50.
    CountTable TableOf(CountResultDisplay display, std::initializer_list<double> areas, double total,
                       CountSort sort = {}, double pixelsPerMetre = 0) const
    {
        SegmentationResult result{.totalArea = total};
        for (const double area : areas)
            result.objects.push_back({int(result.objects.size()) + 1, 0, {area, 1}, 50, area, 4, {}});
        // The comma in the first label makes the CSV output need quotes, while the second category
        // stays without objects.
        return {display,
                {std::make_shared<SegmentationResult>(result), {{u"a,b"_s}, {u"none"_s}}},
                units,
                pixelsPerMetre,
                sort};
    }
    static std::string Rows(const CountTable& table)
    {
        QString text;
        for (int row = 0; row < table.RowCount(); ++row) {
            for (int column = 0; column < table.Titles().size(); ++column)
                text += table.Text(row, column) + u'|';
            text += u'\n';
        }
        return text.toStdString();
    }

    UnitTable units;
};

TEST_F(CountTables, ObjectsWithTotalAndAverage)
{
    EXPECT_EQ(TableOf(Objects, {10}, 100).RowCount(), 1);
    units.currentUnit = int(std::ranges::find(units.units, 1e6, &LengthUnit::factor) - units.units.begin());
    // At 2e6 pixels per metre an area of 10 becomes 10 * 0.25 = 2.50 and the perimeter 4 becomes
    // 2.00. The share, 10 of 100, doesn't depend on the scale.
    const CountTable table = TableOf(Objects, {30, 10}, 100, {4, true}, 2e6); // half a micrometre for a pixel
    EXPECT_EQ(Rows(table), "2|a,b|(5.00, 0.50)|2.00|2.50|10.00|50.00|\n"
                           "1|a,b|(15.00, 0.50)|2.00|7.50|30.00|50.00|\n"
                           "Total|||4.00|10.00|40.00|100.00|\n"
                           "Mean|||2.00|5.00|20.00|50.00|\n");
    EXPECT_EQ(table.IdAt(0), 2);
    EXPECT_LT(table.IdAt(2), 0);
    EXPECT_EQ(ExportCountResultsCsv(table, true), "\xEF\xBB\xBF\"a,b\",\"(5.00, 0.50)\",2.00,2.50,10.00,50.00\r\n"
                                                  "\"a,b\",\"(15.00, 0.50)\",2.00,7.50,30.00,50.00");
    EXPECT_EQ(TableOf(Objects, {20, 30, 10}, 100, {1, false}).IdAt(0), 3); // only turned round
}

TEST_F(CountTables, CategoriesWithTheirStatistics)
{
    // The areas 1, 2 and 3 have the mean 2 and the deviation sqrt(2/3) = 0.82, with the count as
    // divisor and not the count less one. Their sum 6 is 10 % of 60.
    EXPECT_EQ(Rows(TableOf(Categories, {1, 2, 3}, 60, {1, true})),
              "none|0|0.00||||||||\n"
              "a,b|3|100.00|50.00|0.00|2.00|0.82|10.00|4.00|0.00|\n");
    EXPECT_EQ(TableOf(Categories, {}, 60).RowCount(), 0);
}

TEST_F(CountTables, SharesAddUpToTheWhole)
{
    const CountTable thirds = TableOf(AreaShares, {5, 5, 5}, 15);
    EXPECT_EQ(Rows(thirds), "a,b|5.00|33.33|\na,b|5.00|33.33|\na,b|5.00|33.33|\nOthers|0.00|0.01|\n");
    EXPECT_LT(thirds.IdAt(3), 0);
    // 1/800 is 0.125 % and 799/800 is 99.875 %. Both round up, to 100.01 together, so the rest
    // must be -0.01.
    EXPECT_EQ(ExportCountResultsCsv(TableOf(AreaShares, {1, 799}, 800), false),
              "\"a,b\",1.00,0.13\r\n\"a,b\",799.00,99.88\r\nOthers,0.00,-0.01");
    EXPECT_EQ(FixedDecimal(49.5, 0).ToText(), u"50");
    EXPECT_EQ(FixedDecimal(100, 6).ToText(), u"100.000000");
}

TEST_F(CountTables, WorkbookHoldsThePicture)
{
    QImage picture(8, 6, QImage::Format_RGB888);
    picture.fill(Qt::gray);
    // A workbook is a zip archive, which keeps the names of its parts uncompressed, so a plain
    // search finds the picture.
    EXPECT_TRUE(
        ExportCountResultsExcel(TableOf(Objects, {1, 2}, 48), DibFromImage(picture)).contains("xl/media/image1.png"));
}

TEST_F(CountTables, ManualCountsAsText)
{
    CountManualClasses classes{{u"A"_s}, {}};
    // Without marks there is nothing to divide by: the percentages stay empty and the total row is
    // left out.
    EXPECT_EQ(ManualCountsAsText(classes), u"Type\tCount\tPercent\r\nA\t0\t\r\nNo name\t0\t\r\n");
    classes[0].marks.resize(1);
    classes[1].marks.resize(2);
    EXPECT_EQ(ManualCountsAsText(classes),
              u"Type\tCount\tPercent\r\nA\t1\t33.33%\r\nNo name\t2\t66.67%\r\nTotal\t3\t100%");
}

} // namespace
