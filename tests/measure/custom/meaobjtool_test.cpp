/*
 * Drives CMeaobjTool with made-up clicks and checks that a custom object comes into being whole or
 * not at all. The tool draws the members of a CustomObjectType in their order into the document,
 * and the tests read objects, groups and selection back from the current layer. A right click, a
 * key, another tool or a deletion ends a begun object, while what was drawn before it stays.
 */
#include "measure/custom/meaobjtool.h"

#include "measure/document/documenttest.h"

using M = MeasureMode;

namespace {

// The user draws cells: a circle and a line each.
struct Cells : TestSheet {
    // Circle1 takes two clicks and Point takes one, so a whole cell takes three.
    Cells() { tool = std::make_unique<CMeaobjTool>(doc, *this, CustomObjectType{"cell", {}, {M::Circle1, M::Point}}); }
    // Needs a current layer, which a fresh document lacks: a test draws or adds something before
    // it counts.
    size_t Objects() const { return doc.CurrentLayer()->GetObjects().size(); }
    size_t Groups() const { return doc.CurrentLayer()->Groups().size(); }
};

} // namespace

TEST(MeaobjTool, DrawsOneMemberAfterTheOther)
{
    Cells cells;
    for (size_t count : {1, 2}) {
        cells.Click({50, 50});
        cells.Click({60, 50});
        EXPECT_TRUE(cells.doc.HasUnfinishedObject()) << "its point is missing";
        cells.Click({50, 50});
        ASSERT_EQ(cells.Groups(), count);
        EXPECT_FALSE(cells.doc.HasUnfinishedObject());
    }
    const MeasureGroup& cell = *cells.doc.CurrentLayer()->Groups()[1];
    EXPECT_EQ(cell.type, "cell");
    // Objects 0 and 1 belong to the first cell, so the second has 2 and 3.
    EXPECT_EQ(cell.members, (std::vector<Mobj*>{&cells.Object(2), &cells.Object(3)}));
    EXPECT_EQ(cells.doc.Selected().size(), 2u);
}

TEST(MeaobjTool, ThrowsAwayWhatHasNoEnd)
{
    const struct {
        const char* what;
        std::function<void(Cells&)> end;
    } rows[] = {
        {"a right click",
         [](Cells& cells) {
             EXPECT_TRUE(cells.RightClick({90, 90}));
         }},
        {"a key", [](Cells& cells) { EXPECT_TRUE(cells.tool->OnKeyDown(Qt::Key_Escape, {}, 1)); }},
        {"another tool", [](Cells& cells) { cells.Use(M::Select); }},
        {"a member that somebody deletes",
         [](Cells& cells) {
             cells.doc.DeleteObjects({&cells.Object(1)});
             // The circle at index 1 is gone, so this line gets that index and must outlive the
             // right click; deleting it at the end brings the count back to one.
             cells.Line({0, 0}, {20, 20});
             cells.Click({50, 50}); // begins the next cell
             cells.RightClick({50, 50});
             cells.doc.DeleteObjects({&cells.Object(1)});
         }},
    };
    for (const auto& row : rows) {
        SCOPED_TRACE(row.what);
        Cells cells;
        cells.Line({0, 0}, {10, 10});
        cells.tool =
            std::make_unique<CMeaobjTool>(cells.doc, cells, CustomObjectType{"cell", {}, {M::Circle1, M::Point}});
        cells.Click({50, 50});
        cells.Click({60, 50});
        row.end(cells);
        EXPECT_EQ(cells.Objects(), 1u) << "what was there before stays";
        EXPECT_EQ(cells.Groups(), 0u);
    }
    Cells cells;
    cells.Click({50, 50});
    cells.Click({60, 50});
    cells.RightClick({90, 90});
    EXPECT_FALSE(cells.tool->HasEnded()) << "it starts over";
    cells.RightClick({90, 90});
    EXPECT_TRUE(cells.tool->HasEnded()) << "there was nothing to throw away";
    EXPECT_EQ(cells.modified, 0) << "nor to save";
}

TEST(MeaobjTool, ARightClickThatFinishesAMemberGoesOn)
{
    Cells cells;
    cells.tool =
        std::make_unique<CMeaobjTool>(cells.doc, cells, CustomObjectType{"cell", {}, {M::Polygon, M::Polygon}});
    // Two polygons make one object, so the number of groups that miss nothing grows only after the
    // second and the fourth right click.
    for (size_t whole : {0, 1, 1, 2}) {
        for (QPointF corner : {QPointF(10, 10), QPointF(50, 10), QPointF(50, 50)})
            cells.Click(corner);
        EXPECT_TRUE(cells.RightClick({20, 20}));
        EXPECT_FALSE(cells.tool->HasEnded());
        EXPECT_EQ(cells.doc.Selected().size(), cells.doc.HasUnfinishedObject() ? 1u : 2u);
        EXPECT_EQ(std::ranges::count(cells.doc.CurrentLayer()->Groups(), 0u, &MeasureGroup::missing), whole);
    }
}

TEST(MeaobjTool, LeavesNothingToTheToolOfAnotherType)
{
    Cells cells;
    cells.Click({50, 50});
    cells.Click({60, 50}); // the first of two members
    // Destroys the old tool before the next is built; a plain assignment would build the new one
    // first.
    cells.tool.reset();
    cells.tool = std::make_unique<CMeaobjTool>(cells.doc, cells, CustomObjectType{"dot", {}, {M::Point}});
    EXPECT_EQ(cells.Objects(), 0u);
    cells.Click({50, 50});
    ASSERT_EQ(cells.Groups(), 1u);
    EXPECT_EQ(cells.doc.CurrentLayer()->Groups()[0]->type, "dot");
    EXPECT_GT(cells.modified, 0);
}
