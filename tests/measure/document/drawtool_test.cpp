/*
 * Plays clicks, moves and keys through the drawing tools and checks the points of the objects that
 * result. Draw goes through the whole drawing of a kind: the clicks it needs, then the right click
 * that ends kinds without a fixed number of points. An object is in the document from its first
 * click on, but is reported as a change only when it is whole. If it is deleted, cleared away or
 * left unfinished, the tool must let go of it.
 */
#include "documenttest.h"
#include "measure/document/blob.h"
#include "measure/objects/poly.h"
#include "measure/objects/text.h"

using M = MeasureMode;

namespace {

// All lie in the image and no two are alike. Expected points below are taken from them, and Draw
// has no more than these eight to click.
const std::vector<QPointF> kClicks{{30, 20}, {70, 60}, {80, 30}, {52, 66}, {24, 38}, {52, 9}, {73, 17}, {32, 58}};

void Draw(TestSheet& sheet, M mode)
{
    sheet.Use(mode);
    const int points = KindOf(mode).points;
    // A kind with 0 points has no fixed number: it gets four clicks, and the right click below
    // ends it.
    for (size_t i = 0; i < size_t(points > 0 ? points : 4); ++i) {
        sheet.Move(kClicks[i]);
        sheet.Click(kClicks[i]);
    }
    if (points == 0) sheet.RightClick({100, 90});
    // A hollow polygon is still being drawn here, as the right click ended just its outer outline;
    // three more corners and a right click finish the inner one.
    if (!sheet.tool->IsDrawing()) return;
    for (QPointF inner : {QPointF(50, 30), QPointF(60, 30), QPointF(55, 40)})
        sheet.Click(inner);
    sheet.RightClick({100, 90});
}

} // namespace

TEST(DrawTool, DrawsEveryKindWithClicks)
{
    for (const MobjKind& kind : MobjKinds()) {
        if (kind.objectClass == ObjectClass::None || kind.objectClass == ObjectClass::Scalebar) continue;
        SCOPED_TRACE(int(kind.mode));
        TestSheet sheet;
        // A text without letters would be thrown away. The cast throws if Edit comes for an object
        // that is no Text, which fails the test.
        sheet.edit = [](Mobj& object) { dynamic_cast<Text&>(object).SetText(QStringLiteral("Cell")); };
        Draw(sheet, kind.mode);
        EXPECT_FALSE(sheet.tool->IsDrawing());
        ASSERT_EQ(sheet.doc.GetObjectCount(), 1);
        const Mobj& object = sheet.Object(0);
        EXPECT_EQ(object.GetMeasureMode(), kind.mode);
        EXPECT_TRUE(object.finished && object.selected && !object.isBeingEdited);
        EXPECT_EQ(object.Points().front(), QPoint(30, 20));
        EXPECT_GT(sheet.modified, 0);

        TestSheet other;
        ParseBlob(other.doc, WriteBlob(sheet.doc));
        EXPECT_EQ(other.Object(0).Points(), object.Points());
    }
}

TEST(DrawTool, KeepsLinesStraightWithKeys)
{
    // Shift keeps the x of the point before and Control its y: the mouse at (70, 60) gives (30,
    // 60) or (70, 20). The vertical and horizontal lines do so with no key, and the rectangle
    // doesn't heed Shift.
    const struct {
        M mode;
        Qt::KeyboardModifier key;
        QPoint end; // of a line from (30, 20) to the mouse at (70, 60)
    } rows[] = {
        {M::Line, Qt::NoModifier, {70, 60}},           {M::Line, Qt::ShiftModifier, {30, 60}},
        {M::Line, Qt::ControlModifier, {70, 20}},      {M::Arrow, Qt::ControlModifier, {70, 20}},
        {M::Line3, Qt::ShiftModifier, {30, 60}},       {M::Angle3, Qt::ControlModifier, {70, 20}},
        {M::Polygon, Qt::ShiftModifier, {30, 60}},     {M::Polygon, Qt::ControlModifier, {70, 20}},
        {M::Parallel2, Qt::ShiftModifier, {30, 60}},   {M::VerticalLine, Qt::NoModifier, {30, 60}},
        {M::HorizontalLine, Qt::NoModifier, {70, 20}}, {M::Rectangle2, Qt::ShiftModifier, {70, 60}},
    };
    for (const auto& row : rows) {
        SCOPED_TRACE(testing::Message() << int(row.mode) << " with " << row.key);
        TestSheet sheet;
        sheet.Use(row.mode);
        sheet.Click({30, 20});
        sheet.Move({70, 60}, row.key);
        // The point after the last click follows the mouse and is in Points already.
        EXPECT_EQ(sheet.Object(0).Points()[1], row.end) << "while the mouse moves";
        sheet.Click({70, 60}, row.key);
        EXPECT_EQ(sheet.Object(0).Points()[1], row.end);
    }
}

TEST(DrawTool, RightClickEndsTakesBackOrThrowsAway)
{
    // The last two fields give the outcome together: whole and ended (3, false), still being drawn
    // (3, true) or thrown away (0, false).
    const struct {
        const char* what;
        M mode;
        size_t clicks;
        size_t points; // that are left; 0: no object
        bool goesOn;
    } rows[] = {
        {"a rectangle isn't begun any more", M::Rectangle2, 1, 0, false},
        {"an angle lacks a leg", M::Angle3, 2, 0, false},
        {"two corners are no polygon", M::Polygon, 2, 0, false},
        {"a triangle", M::Polygon, 3, 3, false},
        {"a curve", M::Curve2, 3, 3, false},
        {"an ellipse loses its last point", M::Ellipse5, 3, 3, true},
        {"an ellipse loses its only point", M::Ellipse5, 1, 0, false},
        {"the inner polygon begins", M::PolygonHollowness, 3, 3, true},
        {"a line with one parallel", M::ParallelAny, 3, 3, false},
    };
    for (const auto& row : rows) {
        SCOPED_TRACE(row.what);
        TestSheet sheet;
        sheet.Use(row.mode);
        for (size_t i = 0; i < row.clicks; ++i)
            sheet.Click(kClicks[i]);
        EXPECT_TRUE(sheet.RightClick({10, 10}));
        EXPECT_EQ(sheet.tool->IsDrawing(), row.goesOn);
        EXPECT_EQ(sheet.modified > 0, row.points > 0 && !row.goesOn) << "only what is whole is something to save";
        ASSERT_EQ(sheet.doc.GetObjectCount(), row.points > 0);
        if (row.points > 0) {
            EXPECT_EQ(sheet.Object(0).Points().size(), row.points);
        }
        if (!row.goesOn) {
            EXPECT_FALSE(sheet.RightClick({10, 10})) << "with nothing to end, it chooses another tool";
        }
    }
}

TEST(DrawTool, TakesDoubleClicksAndClicksBesideTheImage)
{
    TestSheet sheet;
    sheet.Use(M::Rectangle2);
    sheet.Click({-5, 20});
    EXPECT_EQ(sheet.beeps, 1);
    EXPECT_EQ(sheet.doc.GetObjectCount(), 0);

    // A QRect of 200 x 100 has its last pixel at (199, 99), so its plain contains() would refuse
    // this point.
    sheet.Click({200, 100}); // the far edges belong to it
    // True means that the tool has dealt with it; false, as for (180, 90) below, leaves it to be
    // handled as a further click.
    EXPECT_TRUE(sheet.tool->OnDoubleClick({{200, 100}, {}})) << "is one click";
    sheet.Click({200, 100});
    EXPECT_TRUE(sheet.tool->IsDrawing()) << "a rectangle without extent";
    EXPECT_FALSE(sheet.tool->OnDoubleClick({{180, 90}, {}})) << "two quick clicks at two places";
    sheet.Click({180, 90});
    EXPECT_FALSE(sheet.tool->IsDrawing());
}

TEST(DrawTool, DrawsFreehandWhileTheButtonIsHeld)
{
    TestSheet sheet;
    sheet.Use(M::Curve1);
    // (12, 10) is 2 pixels from the last point kept and is left out; (21, 10) is only 1 pixel on
    // but stays as the end of the drag.
    sheet.Drag({{10, 10}, {12, 10}, {15, 10}, {20, 10}, {21, 10}});
    sheet.RightClick({100, 50});
    EXPECT_EQ(sheet.Object(0).Points(), (std::vector<QPoint>{{10, 10}, {15, 10}, {20, 10}, {21, 10}}));
}

TEST(DrawTool, AddsAndRemovesCorners)
{
    TestSheet sheet;
    Draw(sheet, M::Polygon);
    const Mobj& polygon = sheet.Object(0);
    sheet.Click({120, 50}, Qt::ControlModifier);
    EXPECT_EQ(polygon.Points().size(), 4u) << "away from its corners";

    // Control and a press on a corner insert a new one after it, which the drag takes to (90, 70).
    sheet.Drag({{70, 60}, {90, 70}}, Qt::ControlModifier);
    EXPECT_EQ(polygon.Points(), (std::vector<QPoint>{{30, 20}, {70, 60}, {90, 70}, {80, 30}, {52, 66}}));
    EXPECT_TRUE(sheet.RightClick({30, 20}, Qt::ControlModifier));
    EXPECT_TRUE(sheet.RightClick({90, 70}, Qt::ShiftModifier));
    EXPECT_EQ(polygon.Points(), (std::vector<QPoint>{{70, 60}, {80, 30}, {52, 66}}));
    // A polygon needs three corners, so this is refused, with the only beep of the test.
    sheet.RightClick({80, 30}, Qt::ControlModifier);
    EXPECT_EQ(polygon.Points().size(), 3u) << "the last three stay";
    EXPECT_EQ(sheet.beeps, 1);

    sheet.Click({10, 10}); // the next polygon isn't taken for the corner that was dragged
    sheet.Move({40, 40});
    EXPECT_EQ(sheet.Object(1).Points(), (std::vector<QPoint>{{10, 10}, {40, 40}}));
}

TEST(DrawTool, ThrowsAwayATextThatStaysEmpty)
{
    TestSheet sheet;
    Draw(sheet, M::Text);
    EXPECT_EQ(sheet.doc.GetObjectCount(), 0);
    EXPECT_EQ(sheet.modified, 0);
    // The tool is aborted from within its own call of Edit, so it has to cope with that when Edit
    // returns.
    sheet.edit = [&](Mobj&) { sheet.tool->AbortToolAction(); }; // by another window that comes before the dialog
    Draw(sheet, M::Text);
    EXPECT_EQ(sheet.doc.GetObjectCount(), 0);
    sheet.edit = [&](Mobj& object) {
        // The letters that are there after Edit decide whether the text stays, not the abort.
        sheet.tool->AbortToolAction();
        dynamic_cast<Text&>(object).SetText(QStringLiteral("Cell"));
    };
    Draw(sheet, M::Text);
    EXPECT_EQ(sheet.doc.GetObjectCount(), 1);
    // Here the object is destroyed during Edit, so the tool must not touch it afterwards.
    sheet.edit = [&](Mobj&) { sheet.doc.ClearLayers(); };
    Draw(sheet, M::Text);
    EXPECT_EQ(sheet.doc.GetObjectCount(), 0);
}

// Whatever happens to the document, a tool never works on an object that is gone, and nothing unfinished stays.
TEST(DrawTool, LosesItsObject)
{
    const struct {
        const char* what;
        std::function<void(TestSheet&)> act;
        int objects; // that are left, with the line
    } rows[] = {
        {"deleted", [](TestSheet& sheet) { sheet.doc.DeleteObjects({&sheet.Object(1)}); }, 1},
        {"deleted with its key", [](TestSheet& sheet) { sheet.tool->OnKeyDown(Qt::Key_Delete, {}, 1); }, 1},
        {"everything is cleared", [](TestSheet& sheet) { sheet.doc.ClearObjects(); }, 0},
        {"another document", [](TestSheet& sheet) { ParseBlob(sheet.doc, WriteBlob(sheet.doc)); }, 1},
        {"another layer", [](TestSheet& sheet) { sheet.doc.AddLayer(); }, 1},
        {"another tool", [](TestSheet& sheet) { sheet.Use(M::Polygon); }, 1},
        {"the mouse is taken away", [](TestSheet& sheet) { sheet.tool->AbortToolAction(); }, 1},
    };
    for (const auto& row : rows) {
        SCOPED_TRACE(row.what);
        TestSheet sheet;
        sheet.Line({10, 10}, {50, 10});
        sheet.Use(M::Polygon);
        // Four corners would do for a polygon, yet no row may finish it: what is being drawn is
        // lost.
        for (size_t i = 0; i < 4; ++i)
            sheet.Click(kClicks[i]);
        row.act(sheet);
        EXPECT_FALSE(sheet.tool->IsDrawing());
        // Counts the objects of all layers: after AddLayer the line is in one that isn't current.
        EXPECT_EQ(sheet.doc.GetObjectCount(), row.objects);
        EXPECT_EQ(sheet.questions, 0);
        sheet.Move({60, 60});
        EXPECT_FALSE(sheet.RightClick({60, 60}));
        Draw(sheet, M::Polygon);
        EXPECT_EQ(sheet.doc.GetObjectCount(), row.objects + 1);
    }
}
