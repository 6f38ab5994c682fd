/*
 * Checks the shapes that are drawn with two points, and lines with a third one, from drawing to
 * measuring. The tests cover the measured values, the modifier keys that hold a line level or
 * upright, dragging by handles, hit testing and moving. Objects are drawn on a Desk from clicks,
 * and expected results are given as coordinates or plain numbers.
 */
#include "objecttest.h"

#include <numbers>

using std::numbers::pi;

TEST(Rect, MeasuresByItsKind)
{
    Desk desk;
    const std::vector<QPoint> corners{{40, 50}, {10, 10}}; // drawn upwards to the left
    // Width and height come out positive although the second corner lies up and to the left: 30 by
    // 40, so area 1200 and perimeter 140. The start remains the first click.
    const MeasuredValues rectangle = desk.Draw(MeasureMode::Rectangle2, corners)->GetValues();
    EXPECT_EQ(rectangle.area, 1200);
    EXPECT_EQ(rectangle.length, 140);
    EXPECT_EQ(rectangle.width, 30);
    EXPECT_EQ(rectangle.height, 40);
    EXPECT_EQ(rectangle.start, QPointF(40, 50));

    // The half axes are 15 and 20, which gives the area 300 pi and the eccentricity sqrt(1 - 225 /
    // 400) = 0.6614.
    const MeasuredValues ellipse = desk.Draw(MeasureMode::Ellipse2, corners)->GetValues();
    EXPECT_DOUBLE_EQ(*ellipse.area, 300 * pi);
    EXPECT_NEAR(*ellipse.length, 110.52, 0.01);
    EXPECT_EQ(ellipse.radius, 15);
    EXPECT_NEAR(*ellipse.eccentricity, 0.6614, 1e-4);
    // An ellipse without width is a line of 40 that is run along twice, so its length is 80, and
    // it has no eccentricity.
    const MeasuredValues flat = desk.Draw(MeasureMode::Ellipse2, {{10, 10}, {10, 50}})->GetValues();
    EXPECT_EQ(flat.length, 80);
    EXPECT_FALSE(flat.eccentricity);

    const MeasuredValues line = desk.Draw(MeasureMode::Line, corners)->GetValues();
    EXPECT_EQ(line.length, 50);
    EXPECT_FALSE(line.area);
    EXPECT_FALSE(desk.Draw(MeasureMode::Arrow, corners)->GetValues().length);
}

TEST(Rect, LinesKeepTheirDirection)
{
    Desk desk;
    const Qt::KeyboardModifiers none, ctrl = Qt::ControlModifier, shift = Qt::ShiftModifier;
    // The second click is at (60, 40) each time. Ctrl takes over the y of the first point and
    // Shift its x, while the upright and level kinds keep their own direction even when the other
    // key is held.
    const struct {
        const char* what;
        MeasureMode mode;
        Qt::KeyboardModifiers keys;
        QPoint second;
    } drawn[] = {
        {"free", MeasureMode::Line, none, {60, 40}},
        {"level with Ctrl", MeasureMode::Line, ctrl, {60, 10}},
        {"upright with Shift", MeasureMode::Line, shift, {20, 40}},
        {"always upright", MeasureMode::VerticalLine, ctrl, {20, 40}},
        {"always level", MeasureMode::HorizontalLine, shift, {60, 10}},
        {"boxes aren't lines", MeasureMode::Rectangle2, ctrl, {60, 40}},
    };
    for (const auto& row : drawn)
        EXPECT_EQ(desk.Draw(row.mode, {{20, 10}, {60, 40}}, row.keys)->Points()[1], row.second) << row.what;

    const auto level = desk.Draw(MeasureMode::HorizontalLine, {{20, 10}, {60, 10}});
    EXPECT_TRUE(level->DragHandle(1, {80, 30}, none)); // stays at the height of the other end
    EXPECT_EQ(level->Points(), (std::vector<QPoint>{{20, 10}, {80, 10}}));
    // With Ctrl the other end follows to the new height, so the line stays level and both ends lie
    // at y = 30.
    EXPECT_TRUE(level->DragHandle(1, {70, 30}, ctrl)); // takes it along
    EXPECT_EQ(level->Points(), (std::vector<QPoint>{{20, 30}, {70, 30}}));
}

TEST(Rect, CornersAndSidesAreHandles)
{
    Desk desk;
    // The handles tried here fit a clockwise count from the first corner: 0, 4 and 6 are corners
    // and move both coordinates, 1 and 3 are sides and move one. A handle may be pulled past the
    // opposite side without the points being swapped.
    const struct {
        int handle;
        QRect reached;
    } rows[] = {
        {0, {QPoint(90, 80), QPoint(50, 40)}}, // across the other corner
        {1, {QPoint(10, 80), QPoint(50, 40)}}, {3, {QPoint(10, 20), QPoint(90, 40)}},
        {4, {QPoint(10, 20), QPoint(90, 80)}}, {6, {QPoint(90, 20), QPoint(50, 80)}},
    };
    for (const auto& row : rows) {
        const auto box = desk.Draw(MeasureMode::Rectangle2, {{10, 20}, {50, 40}});
        EXPECT_EQ(box->GetHandles().size(), 8u);
        EXPECT_TRUE(box->DragHandle(row.handle, {90, 80}, {}));
        // The QRect serves as a pair of points. Its two corners are returned as they were given,
        // even where they are the wrong way round.
        EXPECT_EQ(box->Points(), (std::vector<QPoint>{row.reached.topLeft(), row.reached.bottomRight()})) << row.handle;
    }
}

TEST(Rect, IsHitWhereItIsDrawn)
{
    Desk desk;
    const std::vector<QPoint> corners{{100, 60}, {20, 20}};
    const auto hits = [&](MeasureMode mode, bool filled, QPointF at) {
        const auto object = desk.Draw(mode, corners);
        object->look.filled = filled;
        return object->HitTest(at);
    };
    // The box reaches from (20, 20) to (100, 60). A point 3 inside its edge hits the outline, and
    // one 4 outside misses. (22, 22) lies within the box but outside the ellipse. The line passes
    // through (60, 40), so (60, 46) is more than 5 away from it.
    EXPECT_TRUE(hits(MeasureMode::Rectangle2, true, {60, 30}));
    EXPECT_FALSE(hits(MeasureMode::Rectangle2, false, {60, 30}));
    EXPECT_TRUE(hits(MeasureMode::Rectangle2, false, {60, 23}));
    EXPECT_FALSE(hits(MeasureMode::Rectangle2, false, {60, 16}));
    EXPECT_TRUE(hits(MeasureMode::Ellipse2, true, {60, 30}));
    EXPECT_FALSE(hits(MeasureMode::Ellipse2, true, {22, 22}));
    EXPECT_FALSE(hits(MeasureMode::Ellipse2, false, {60, 30}));
    EXPECT_TRUE(hits(MeasureMode::Ellipse2, false, {60, 22}));
    EXPECT_TRUE(hits(MeasureMode::Line, false, {60, 41}));
    EXPECT_FALSE(hits(MeasureMode::Line, false, {60, 46}));
}

TEST(Rect, ThreePointLinesCarryADimensionLine)
{
    Desk desk;
    // The third click sets how far off the dimension line lies. It runs at y = 50 between the feet
    // of both ends, so the x of 90 has no influence on the length of 40.
    const auto line = desk.Draw(MeasureMode::Line3, {{20, 20}, {60, 20}, {90, 50}});
    const MeasuredValues values = line->GetValues();
    EXPECT_EQ(values.length, 40);
    EXPECT_EQ(values.end, QPointF(20, 50));
    EXPECT_EQ(values.start, QPointF(60, 50));
    EXPECT_TRUE(line->HitTest({40, 50}));
    EXPECT_TRUE(line->HitTest({20, 55})); // its extension lines go on a little
    EXPECT_FALSE(line->HitTest({40, 20}));
    // The move is cut short for the whole object: of the 100 asked for, 50 are left until the
    // third point stands at y = 100.
    EXPECT_TRUE(line->MoveBy({0, 100})); // its third point reaches the edge first
    EXPECT_EQ(line->Points().back(), QPoint(90, 100));

    // With the third point on the line itself the dimension line has no distance from it, and the
    // object must still be hit.
    const auto flat = desk.Draw(MeasureMode::Line3, {{20, 20}, {60, 20}, {90, 20}});
    EXPECT_TRUE(flat->HitTest({40, 20}));
}
