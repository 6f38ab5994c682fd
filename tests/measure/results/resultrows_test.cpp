/*
 * Draws shapes into a Bench and compares the text of the result rows, cells joined with bars,
 * against strings worked out by hand. Objects come first, then the statistics and the user's own
 * rows, and the row number runs on through them. Bench::Define changes the definitions step by
 * step, and Bench::Rows builds a new row set from the state at that moment. One test keeps a row
 * set and feeds it the document's change signal, another reads one while scripts are deferred.
 */
#include "measure/results/resultrows.h"

#include "resulttest.h"
#include "waituntil.h"

using C = ListColumn;
using M = MeasureMode;

// The clicks form triangles with sides of 3, 4 and 5 parts, so lengths are round: from (10, 20) to
// (40, 60) it is 30 by 40, which gives 50.00. The angle of that line is 180 - 53.13 = 126.87.
TEST(ResultRowSet, ShowWhatEachKindMeasures)
{
    // Shape kinds that share a column with others are told apart here: what doesn't apply is empty.
    const struct {
        const char* what;
        M mode;
        // The polygon and the curve repeat their last click, because Bench::Draw takes the last
        // point off again for kinds without a fixed number of points. Three vertices remain. Sides
        // of 30, 40 and 50 make the polygon's perimeter 120.00 and its mean segment 40.00; the
        // open curve has just 30 and 40, so its length is 70.00 and its sample deviation sqrt(25 +
        // 25) = 7.07.
        std::vector<QPoint> clicks;
        std::initializer_list<int> columns;
        // What follows the number and the name, one cell for each entry in columns. An empty cell
        // keeps its bar, so the line's text ends in two bars for two empty cells.
        const char* cells;
    } rows[] = {
        {"a line",
         M::Line,
         {{10, 20}, {40, 60}},
         {C::Length, C::Angle, C::FirstPoint, C::SecondPoint, C::Perimeter, C::CurveLength},
         "50.00|126.87|(10.00, 20.00)|(40.00, 60.00)||"},
        {"a rectangle",
         M::Rectangle2,
         {{0, 0}, {30, 40}},
         {C::Area, C::Width, C::Height, C::Hollowness, C::Perimeter, C::Ncr},
         "1200.00|30.00|40.00||140.00|"},
        {"an angle",
         M::Angle3,
         {{10, 0}, {0, 0}, {0, 10}},
         {C::Angle, C::FirstPoint, C::SecondPoint},
         "90.00|(10.00, 0.00)|(0.00, 10.00)"},
        {"a ring has two of each",
         M::Annulus,
         {{50, 50}, {60, 50}, {70, 50}},
         {C::Diameter, C::Radius, C::Hollowness},
         "20.00, 40.00|10.00, 20.00|"},
        {"a polygon",
         M::Polygon,
         {{0, 0}, {30, 0}, {30, 40}, {30, 40}},
         {C::MeanAngle, C::MeanSegment, C::Perimeter, C::SegmentCount, C::VertexCount},
         "60.00|40.00|120.00||3"},
        {"a curve",
         M::Curve2,
         {{0, 0}, {30, 0}, {30, 40}, {30, 40}},
         {C::StandardDeviation, C::Perimeter, C::CurveLength, C::SegmentCount, C::VertexCount},
         "7.07||70.00|2|"},
        {"its kind", M::Vertical3, {{0, 0}, {30, 0}, {10, 10}}, {C::Type}, "Vertical (3 Points)"},
    };
    for (const auto& row : rows) {
        SCOPED_TRACE(row.what);
        // A new Bench for each row, so that the object is number 1 again and no shapes or columns
        // are left over.
        Bench bench;
        bench.Show(row.columns);
        // Has to be off before Draw, so that the name cell stays empty and "1||" below fits each
        // kind.
        bench.settings.defaults.autoName = false;
        bench.Draw(row.mode, row.clicks);
        EXPECT_EQ(TextOf(bench.Rows()), std::string("1||") + row.cells);
    }
}

// The ring's pair of diameters gives no statistics, but in the length column its first value
// counts: Count is 3 and the mean (10 + 20 + 62.83) / 3 = 30.94. The angles 0 and 90 tell the two
// deviations apart: sqrt(4050 / 2) = 45.00, and for the sample sqrt(4050 / 1) = 63.64.
TEST(ResultRowSet, CountWhatIsShown)
{
    Bench bench;
    bench.Show({C::Diameter, C::Length, C::Angle});
    bench.Define([](DefinitionSet& set) { set.statistics.fill(true); });
    // Without objects there are no statistics rows either, although they are switched on.
    EXPECT_EQ(TextOf(bench.Rows()), "");
    bench.Draw(M::Line, {{0, 0}, {10, 0}});
    bench.Draw(M::Line, {{0, 0}, {0, 20}});
    bench.Draw(M::Text, {{0, 0}, {10, 10}}); // is in no list
    bench.Draw(M::Annulus, {{50, 50}, {60, 50}, {70, 50}});
    EXPECT_EQ(TextOf(bench.Rows()), "1|L1||10.00|0.00\n"
                                    "2|L2||20.00|90.00\n"
                                    "3|An1|20.00, 40.00|62.83, 125.66|\n"
                                    "4|Count||3|2\n"
                                    "5|Mean||30.94|45.00\n"
                                    "6|Maximum||62.83|90.00\n"
                                    "7|Minimum||10.00|0.00\n"
                                    "8|Standard deviation||22.91|45.00\n"
                                    "9|Sample standard deviation||28.06|63.64");
}

TEST(ResultRowSet, CustomObjectsAreOneRow)
{
    Bench bench;
    bench.Show({C::Length});
    bench.Define([](DefinitionSet& set) {
        set.AddObjectType(QStringLiteral("Cell"), {M::Line, M::Line});
        set.showSubobj = false;
    });
    // The type's guid is read back after Define has stored it. The same group goes to Draw twice
    // with missing still at 2: the second line joins the object that the first one began, and
    // completes it.
    const MeasureGroup cell{.type = bench.definitions.Get().objectTypes[0].guid, .missing = 2};
    Mobj& first = bench.Draw(M::Line, {{0, 0}, {10, 0}}, &cell);
    bench.Draw(M::Line, {{0, 0}, {20, 0}}, &cell);
    Mobj& alone = bench.Draw(M::Line, {{0, 0}, {30, 0}});
    // Members use up names even while they have no rows, so the line outside the cell is L3.
    EXPECT_EQ(TextOf(bench.Rows()), "1|Cell1|\n2|L3|30.00");
    // A hidden member leads to the row of its custom object. These indexes count from 0, the
    // numbers in the text from 1.
    EXPECT_EQ(bench.Rows().GetListRowOfObject(first), 0);
    EXPECT_EQ(bench.Rows().GetListRowOfObject(alone), 1);

    bench.Define([](DefinitionSet& set) { set.showSubobj = true; });
    EXPECT_EQ(TextOf(bench.Rows()), "1|L1|10.00\n2|L2|20.00\n3|Cell1|\n4|L3|30.00");
    // The line now has a row of its own at 0, yet the lookup still gives the row of the custom
    // object, which stands behind its members.
    EXPECT_EQ(bench.Rows().GetListRowOfObject(first), 2);

    // This makes five rows: two members, Cell1, L3 and the new line. Combining the last two must
    // neither merge their rows nor add one.
    bench.doc.Selection().Select({&alone, &bench.Draw(M::Line, {{0, 0}, {40, 0}})});
    bench.doc.CombineSelection(true);
    EXPECT_EQ(bench.Rows().Count(), 5) << "what the user has combined stays apart";
}

// A custom calculation stands where nothing is built in, and counts.
TEST(ResultRowSet, ShowCustomCalculations)
{
    Bench bench;
    bench.Define([](DefinitionSet& set) {
        set.AddColumn(QStringLiteral("Double"));
        // The calculations and the layout name the column by this guid, so AddColumn has to come
        // first.
        const ListColumn own{0, set.columns[0].guid};
        const QByteArray twice = "function main(objects) return 2 * objects[1].length end";
        set.AddCalculation({.code = twice, .column = own, .target = M::Line});
        set.AddCalculation({.code = twice, .column = {5}, .target = M::Line}); // the length itself stays
        set.AddRow(QStringLiteral("Objects"));
        // A row's calculation is tied to its row by targetGuid and not to a kind of shape. Its
        // script gets both lines, so #objects is 2. It is meant for own alone, which leaves the
        // length cell of that row empty.
        set.AddCalculation(
            {.code = "function main(objects) return #objects end", .column = own, .targetGuid = set.rows[0].guid});
        set.statistics[size_t(Statistic::Mean)] = true;
        // Replaces the whole layout, with own in fourth place. The mean covers the script's values
        // too: (20.00 + 40.00) / 2 = 30.00.
        set.layout = {{{ListColumn::Index}}, {{ListColumn::Name}}, {{C::Length}}, {own}};
    });
    bench.Draw(M::Line, {{0, 0}, {10, 0}});
    bench.Draw(M::Line, {{0, 0}, {20, 0}});
    EXPECT_EQ(TextOf(bench.Rows()), "1|L1|10.00|20.00\n2|L2|20.00|40.00\n3|Mean|15.00|30.00\n4|Objects||2.00");
}

// A ring's pair of diameters doesn't count, but a calculation for it does; a line has no perimeter to count.
TEST(ResultRowSet, FallBackOnCalculationsWhereTheColumnAllowsIt)
{
    Bench bench;
    bench.Show({C::Diameter, C::Perimeter});
    bench.Define([](DefinitionSet& set) {
        const QByteArray seven = "function main() return 7 end";
        // The cell still shows the pair; the 7 turns up in the statistics, where the minimum is
        // 7.00.
        set.AddCalculation({.code = seven, .column = {3}, .target = M::Annulus});
        // Here the script fills the line's empty cell but stays out of the statistics: the minimum
        // is 62.83, the ring's first value, and not 7.00.
        set.AddCalculation({.code = seven, .column = {20}, .target = M::Line});
        set.statistics[size_t(Statistic::Min)] = true;
    });
    bench.Draw(M::Annulus, {{50, 50}, {60, 50}, {70, 50}});
    bench.Draw(M::Line, {{0, 0}, {10, 0}});
    EXPECT_EQ(TextOf(bench.Rows()), "1|An1|20.00, 40.00|62.83, 125.66\n2|L1||7.00\n3|Minimum|7.00|62.83");
}

// Rows that are kept while things change show the same as new ones.
TEST(ResultRowSet, FollowEveryChange)
{
    Bench bench;
    // With each column and statistic on, a value that goes stale anywhere shows up in the
    // comparison.
    bench.Define([](DefinitionSet& set) {
        set.statistics.fill(true);
        for (ListColumnSetting& each : set.layout)
            each.visible = true;
    });
    Mobj& line = bench.Draw(M::Line, {{0, 0}, {10, 0}});
    Mobj& circle = bench.Draw(M::Circle1, {{50, 50}, {60, 50}});
    ResultRowSet kept = bench.Rows();
    // kept starts with the two shapes drawn so far and learns of what follows through this signal.
    QObject::connect(&bench.doc, &CMeasureDoc::Changed,
                     [&](const MeasureChange& change) { kept.OnDocChanged(change); });
    // Shared by the two member steps: the first leaves the object half done, the second completes
    // it, and kept has to follow both states.
    const MeasureGroup pair{.type = "pair", .missing = 2};
    const auto addMember = [&] { bench.Draw(M::Line, {{0, 0}, {25, 0}}, &pair); };
    // The steps build on each other, so their order matters. The circle is selected before it is
    // moved, and line must not be used after the step that deletes its object.
    const struct {
        const char* what;
        std::function<void()> change;
    } steps[] = {
        {"nothing", [] {}},
        {"a drag",
         [&] {
             line.DragHandle(1, {30, 40}, {});
             bench.doc.NotifyChanged(line);
         }},
        {"a selection", [&] { bench.doc.Selection().Select(&circle); }},
        {"a move with the keys",
         [&] {
             bench.doc.Selection().MoveSelected({5, 5});
         }},
        {"a new object",
         [&] {
             bench.Draw(M::Rectangle2, {{0, 0}, {30, 40}});
         }},
        {"another order", [&] { bench.doc.ReorderSelection(CMeasureDoc::Move::BringSelectedToTop); }},
        {"a calibration", [&] { bench.doc.SetCalibrationScale(2e6, {}); }},
        {"a unit",
         [&] {
             bench.settings.units.currentUnit = 4;
             bench.doc.OnSettingsChanged();
         }},
        {"an image", [&] { bench.doc.AttachImage(PackedDib(200, 100, 8)); }},
        {"one less", [&] { bench.doc.DeleteObjects({&line}); }},
        {"another one instead",
         [&] {
             bench.Draw(M::Line, {{0, 0}, {0, 70}});
         }},
        {"the first member of a custom object", addMember},
        {"its last one", addMember},
        {"none", [&] { bench.doc.ClearObjects(); }},
    };
    for (const auto& step : steps) {
        SCOPED_TRACE(step.what);
        step.change();
        // Compared after each step and not just at the end, where a later change could hide one
        // that was missed.
        EXPECT_EQ(TextOf(kept), TextOf(bench.Rows()));
    }
}

TEST(ResultRows, LeaveSlowScriptsForLaterOnTheScreenOnly)
{
    // Rows and columns count from 0. The objects fill rows 0 to 29, so kObjects is the row of the
    // mean; behind the number and the name, the area is column 2 and the length column 3.
    constexpr int kObjects = 30, kColumn = 2, kMeasured = 3;
    Bench bench;
    bench.Show({C::Area, C::Length});
    bench.Define([](DefinitionSet& set) {
        // Three million turns make the script slow enough to be put off. It returns the length, so
        // the area column ends up with the same mean as the length column.
        const char* slow = "function main(o) local s = 0 for i = 1, 3e6 do s = s + i end return o[1].length end";
        set.AddCalculation({CustomValueKind::Real, {}, slow, {4}, M::Line});
        set.statistics[size_t(Statistic::Mean)] = true;
    });
    // Line i is i long, so the mean is (1 + 30) / 2 = 15.50.
    for (int i = 1; i <= kObjects; ++i)
        bench.Draw(M::Line, {{0, i}, {i, i}});
    const ResultRowSet rows = bench.Rows();
    const std::string placeholder = CustomValues::Placeholder().text.toStdString();
    {
        const CustomValues::Deferring deferring(bench.own);
        EXPECT_NE(TextOf(rows).find(placeholder), std::string::npos);
        EXPECT_EQ(rows.Text(kObjects, kColumn).toStdString(), placeholder) << "no statistic of a part";
        EXPECT_EQ(rows.Text(kObjects, kMeasured), u"15.50") << "no script has to do with it";
    }
    int resumed = 0;
    QObject::connect(&bench.own, &CustomValues::Deferred, [&] { ++resumed; });
    ASSERT_TRUE(WaitUntil([&] { return resumed > 0; }));
    EXPECT_NE(TextOf(rows).find("|15.50"), std::string::npos) << "the mean of all";
    // Outside the scope of Deferring no cell may show the placeholder, the mean included.
    EXPECT_EQ(TextOf(rows).find(placeholder), std::string::npos);

    bench.Show({C::Area});
    // Fewer columns and more decimals change the text but not the numbers, so the values that own
    // already holds must do.
    bench.settings.units.decimals = 4;
    EXPECT_TRUE(bench.own.FindMissing([&] { TextOf(bench.Rows()); }).empty()) << "another look runs no script";
}

TEST(ResultRows, ExportNothingOfAHalfDrawnCustomObject)
{
    Bench bench;
    bench.Define([](DefinitionSet& set) { set.AddObjectType(QStringLiteral("Cell"), {M::Line, M::Line}); });
    bench.Draw(M::Line, {{0, 0}, {30, 0}});
    const MeasureGroup cell{.type = bench.definitions.Get().objectTypes[0].guid, .missing = 2};
    bench.Draw(M::Line, {{0, 0}, {10, 0}}, &cell);
    // Bench::Rows leaves the purpose at its default, so the set is built by hand. The cell has one
    // of its two members, and that member isn't exported on its own either, which leaves the
    // single line.
    const ResultRowSet rows(bench.doc, *bench.doc.CurrentLayer(), bench.definitions.Get(), bench.own,
                            ResultRowSet::Purpose::Export);
    EXPECT_EQ(rows.GetListRowCount(), 1);
}
