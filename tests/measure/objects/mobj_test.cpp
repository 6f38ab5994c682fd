/*
 * Checks what kinds of objects share: moving and dragging at the edges of the image, hits on
 * handles and outlines, units and names. Each test draws on a Desk of 200 x 100 pixels, then calls
 * the object or changes the scene and settings behind it. Objects follow such changes after they
 * are drawn, so the order of changes and checks matters.
 */
#include "objecttest.h"

TEST(Mobj, MovesAndDragsStayInTheImage)
{
    Desk desk;
    const struct {
        const char* what;
        QPoint place, offset, reached;
    } rows[] = {
        {"as far as wanted", {50, 50}, {-20, 10}, {30, 60}},
        {"up to the edge", {5, 50}, {-20, 0}, {0, 50}},
        {"the far edges belong to it", {190, 90}, {50, 50}, {200, 100}},
        {"no further out", {-3, 50}, {-20, 0}, {-3, 50}},
        {"but back in", {-3, 50}, {10, 0}, {7, 50}},
    };
    for (const auto& row : rows) {
        SCOPED_TRACE(row.what);
        const auto point = desk.Draw(MeasureMode::Point, {row.place});
        // MoveBy tells whether anything moved, so a row that is already where it ends expects
        // false. From x = 5, a move by -20 stops at 0.
        EXPECT_EQ(point->MoveBy(row.offset), row.reached != row.place);
        EXPECT_EQ(point->Points()[0], row.reached);
    }
    const auto point = desk.Draw(MeasureMode::Point, {{10, 50}});
    EXPECT_TRUE(point->DragHandle(0, {10, -40}, {}));
    EXPECT_EQ(point->Points()[0], QPoint(10, 0));
    // The same drag again ends at the same place and returns false, as does a handle that a point
    // doesn't have.
    EXPECT_FALSE(point->DragHandle(0, {10, -40}, {}));
    EXPECT_FALSE(point->DragHandle(1, {10, 50}, {}));
}

TEST(Mobj, ShapesThatReachOutOfTheImageMoveFreely)
{
    using M = MeasureMode;
    Desk desk;
    const struct {
        M mode;
        std::vector<QPoint> points;
        int moved; // of 20 to the left
    } rows[] = {
        {M::Angle3, {{5, 10}, {40, 10}, {40, 40}}, 5},    {M::Angle3, {{-3, 10}, {40, 10}, {40, 40}}, 20},
        {M::Circle1, {{5, 10}, {40, 101}}, 20},           {M::Polygon, {{-3, 10}, {40, 10}, {40, 40}}, 20},
        {M::Parallel3, {{5, 10}, {40, 10}, {9, -1}}, 20}, {M::Line3, {{5, 10}, {40, 10}, {9, -1}}, 20},
        {M::Line3, {{-3, 10}, {40, 10}, {9, 30}}, 0},     {M::Line, {{-3, 10}, {40, 10}}, 0},
    };
    for (const auto& row : rows) {
        const auto object = desk.Draw(row.mode, row.points);
        // An Angle3 at x = 5 stops after 5, but with a point already out at -3 it goes the full
        // 20, while a Line with such a point stays.
        object->MoveBy({-20, 0});
        EXPECT_EQ(object->Points()[0], row.points[0] - QPoint(row.moved, 0)) << int(row.mode);
    }
}

TEST(Mobj, HandlesAndOutlinesKeepTheirSizeOnTheScreen)
{
    Desk desk;
    const auto circle = desk.Draw(MeasureMode::Circle1, {{50, 50}, {70, 50}});
    EXPECT_EQ(circle->GetHandleAt({53, 47}), 0);
    EXPECT_EQ(circle->GetHandleAt({53.1, 50}), -1);
    // The outline has a radius of 20, so 73.9 is 3.9 away from it and 74 is 4 away, which is too
    // far.
    EXPECT_TRUE(circle->HitTest({50, 73.9}));
    EXPECT_FALSE(circle->HitTest({50, 74}));

    const auto point = desk.Draw(MeasureMode::Point, {{50, 50}}); // all of its cross is the handle
    EXPECT_EQ(point->GetHandleAt({58, 42}), 0);
    EXPECT_EQ(point->GetHandleAt({58.1, 50}), -1);
    // At a tenth of the zoom the reach in the image grows tenfold, from 8 to 80 for the point and
    // from 3 to 30 for the circle's handle, so 29 still hits.
    desk.scene.zoom = 0.1;
    EXPECT_EQ(point->GetHandleAt({79, 50}), 0);
    EXPECT_EQ(circle->GetHandleAt({50, 79}), 0);
}

TEST(Mobj, ValuesFollowTheUnit)
{
    Desk desk;
    const auto line = desk.Draw(MeasureMode::Line, {{10, 10}, {40, 50}});
    EXPECT_DOUBLE_EQ(*line->GetValues().length, 50);
    // Two pixels now make one unit: 50 pixels become 25, and the end (40, 50) becomes (20, 25).
    desk.Calibrate(2);
    EXPECT_DOUBLE_EQ(*line->GetValues().length, 25);
    EXPECT_EQ(line->GetValues().end, QPointF(20, 25));
    desk.settings.units.currentUnit = 0;
    EXPECT_DOUBLE_EQ(*line->GetValues().length, 50);
}

TEST(Mobj, NamesItselfUnlessItHasAName)
{
    Desk desk;
    const auto line = desk.Draw(MeasureMode::Line, {{10, 10}, {40, 50}});
    line->number = 3;
    EXPECT_EQ(line->GetDisplayName(), u"L3");
    desk.settings.defaults.autoName = false;
    EXPECT_EQ(line->GetDisplayName(), u"");
    line->name = QStringLiteral("Axis");
    EXPECT_EQ(line->GetDisplayName(), u"Axis");
    // Turned on again first, as without automatic names the empty name of a text would prove
    // nothing.
    desk.settings.defaults.autoName = true;
    EXPECT_EQ(desk.Draw(MeasureMode::Text, {{1, 1}, {9, 9}})->GetDisplayName(), u"");
}
