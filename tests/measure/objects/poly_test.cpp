/*
 * Checks the objects made of a row of points: polygons, curves, rectangles, ellipses and shapes
 * with a second ring. Most tests are tables that draw kTriangle or a few clicks through a Desk and
 * compare measures, points or hits with numbers worked out by hand. Tests about drawing call
 * Begin, AddPoint, TrackPoint and RemoveLastPoint themselves, because the state between these
 * calls is what they examine. The points of both rings stand in one list, the outer ring first,
 * and indexes count through it. The tests of records at the end write objects to bytes and read
 * them back, in today's layout and in older ones.
 */
#include "measure/objects/poly.h"

#include "measure/objects/labels.h"
#include "objecttest.h"

#include <numbers>

using std::numbers::pi;
using Ends = Mobj::DrawingEnd;
using Points = std::vector<QPoint>;

namespace {

const Points kTriangle{{10, 10}, {50, 10}, {50, 40}}; // with sides of 40, 30 and 50
// A right triangle with two sides of 10, so its area is 50; it lies within kTriangle.
const Points kInner{{30, 15}, {40, 15}, {40, 25}};

} // namespace

TEST(Poly, MeasuresByItsKind)
{
    Desk desk;
    const struct {
        MeasureMode mode;
        MeasuredValues::Value area, secondArea, length;
        std::vector<double> sides;
        size_t angles;
    } rows[] = {
        {MeasureMode::Polygon, 600, {}, 120, {40, 30, 50}, 3},
        {MeasureMode::Polygon2, 600, {}, 70, {}, 0},
        {MeasureMode::Curve1, {}, {}, 70, {}, 0},
        {MeasureMode::Curve2, {}, {}, 70, {40, 30}, 1},
        {MeasureMode::PolygonHollowness, 600, 50, {}, {}, 0},
        {MeasureMode::Ncr1, 600, 50, {}, {}, 0},
        {MeasureMode::Ncr2, 600, 50, {}, {}, 0},
        {MeasureMode::Rectangle3, 1200, {}, 140, {}, 0},
    };
    // kInner is given to every kind, but Draw uses it just where the first right click leaves the
    // drawing going on. The triangle has an area of 40 * 30 / 2 = 600; its length is 120 where the
    // closing side counts and 70 where it doesn't. As a rectangle, the same clicks give 40 * 30 =
    // 1200 and 140.
    for (const auto& row : rows) {
        SCOPED_TRACE(int(row.mode));
        const auto object = desk.Draw(row.mode, kTriangle, {}, kInner);
        const MeasuredValues values = object->GetValues();
        EXPECT_TRUE(object->IsComplete());
        EXPECT_EQ(values.area, row.area);
        EXPECT_EQ(values.secondArea, row.secondArea);
        EXPECT_EQ(values.length, row.length);
        EXPECT_EQ(values.segments, row.sides);
        EXPECT_EQ(values.vertexAngles.size(), row.angles);
    }
    const auto values = desk.Draw(MeasureMode::Polygon, kTriangle)->GetValues();
    // The corner at (50, 10), between the sides of 40 and 30.
    EXPECT_DOUBLE_EQ(values.vertexAngles[1], pi / 2);
    // The angles of a triangle add up to pi whatever its shape, so their mean is known without
    // working out the other two.
    EXPECT_NEAR(*Mean(values.vertexAngles), pi / 3, 1e-12);
}

TEST(Poly, MeasuresEllipses)
{
    Desk desk;
    // It rises by atan(1 / 2); on the screen, y grows downwards.
    const auto ellipse = desk.Draw(MeasureMode::Ellipse3, {{20, 70}, {100, 30}, {110, 50}});
    const MeasuredValues values = ellipse->GetValues();
    // The clicks are three corners of the box around the ellipse, so its half axes are half the
    // two sides. The center lies midway between the first and third corner: (20 + 110) / 2 = 65
    // and (70 + 50) / 2 = 60.
    const double a = std::sqrt(80 * 80 + 40 * 40) / 2, b = std::sqrt(10 * 10 + 20 * 20) / 2;
    EXPECT_DOUBLE_EQ(*values.radius, a);
    EXPECT_DOUBLE_EQ(*values.secondRadius, b);
    EXPECT_DOUBLE_EQ(*values.area, pi * a * b);
    EXPECT_DOUBLE_EQ(*values.angle, std::atan(0.5));
    EXPECT_EQ(values.center, QPointF(65, 60));

    // Five points on one line fit no ellipse. The object still has a center, the mean of its
    // points, (10 + 20 + 30 + 40 + 60) / 5 = 32. It can be hit at the points themselves, but not
    // between them at (50, 50).
    const auto none = desk.Draw(MeasureMode::Ellipse5, {{10, 10}, {20, 20}, {30, 30}, {40, 40}, {60, 60}});
    EXPECT_FALSE(none->IsComplete());
    EXPECT_FALSE(none->GetValues().area);
    EXPECT_EQ(none->GetValues().center, QPointF(32, 32));
    EXPECT_TRUE(none->HitTest({30, 30}));
    EXPECT_FALSE(none->HitTest({50, 50}));
}

TEST(Poly, EndsWithEnoughPoints)
{
    Desk desk;
    const struct {
        const char* what;
        MeasureMode mode;
        size_t clicks;
        Ends end;
        // Points still held afterwards, with the one at the mouse counted if it stays. Two clicks
        // and the mouse make 3, which TooFew leaves alone; a finished triangle has lost the
        // mouse's point and has 3 as well.
        size_t left;
    } rows[] = {
        {"a triangle", MeasureMode::Polygon, 3, Ends::Finished, 3},
        {"no polygon", MeasureMode::Polygon, 2, Ends::TooFew, 3},
        {"the outer ring", MeasureMode::PolygonHollowness, 3, Ends::GoesOn, 3},
        {"no outer ring", MeasureMode::PolygonHollowness, 2, Ends::TooFew, 3},
        {"takes back a corner", MeasureMode::Rectangle3, 2, Ends::GoesOn, 2},
        {"takes back a point", MeasureMode::Ellipse5, 3, Ends::GoesOn, 3},
        {"the first corner", MeasureMode::Ellipse3, 1, Ends::TooFew, 2},
    };
    for (const auto& row : rows) {
        SCOPED_TRACE(row.what);
        const auto object = MakeMobj(desk.scene, row.mode);
        object->Begin(kTriangle[0]);
        for (size_t i = 1; i < row.clicks; ++i)
            EXPECT_TRUE(object->AddPoint(kTriangle[i], {}));
        // Puts a point at the mouse behind the clicks, as there is one when the right click comes.
        // For an Ellipse5 with three clicks this makes 4 points, and taking one back leaves 3.
        object->TrackPoint({90, 90}, {});
        EXPECT_EQ(object->RemoveLastPoint(), row.end);
        EXPECT_EQ(object->Points().size(), row.left);
    }

    const auto hollow = MakeMobj(desk.scene, MeasureMode::PolygonHollowness);
    hollow->Begin(kTriangle[0]);
    // Starts with the place given to Begin once more; this must not add a second corner there, as
    // the comparison with kTriangle below shows.
    for (QPoint click : kTriangle)
        hollow->AddPoint(click, {});
    EXPECT_EQ(hollow->RemoveLastPoint(), Ends::GoesOn);
    hollow->TrackPoint({90, 90}, {}); // the inner ring has no point yet
    EXPECT_EQ(hollow->Points(), kTriangle);
    hollow->AddPoint(kInner[0], {});
    hollow->AddPoint(kInner[1], {});
    // Two points make no ring, so both are dropped while the outer ring stays, and the object
    // isn't complete until an inner ring is drawn.
    EXPECT_EQ(hollow->RemoveLastPoint(), Ends::GoesOn); // too small: it is drawn again
    EXPECT_EQ(hollow->Points(), kTriangle);
    EXPECT_FALSE(hollow->IsComplete());
}

TEST(Poly, FreehandPointsKeepTheirDistance)
{
    Desk desk;
    // Made directly, not by MakeMobj, because DrawOn is called on a Poly here.
    Poly line(desk.scene, MeasureMode::Curve1);
    line.Begin({10, 10});
    // The mouse passes every pixel from 10 to 30, but a point is kept just every 4 pixels: 10, 14,
    // 18 and so on to 30.
    for (int x = 10; x <= 30; ++x)
        line.DrawOn({x, 10});
    // Kept although it is 1 pixel from the point before: the distance holds for DrawOn, not for
    // AddPoint.
    line.AddPoint({31, 10}, {}); // where the button comes up
    line.TrackPoint({90, 90}, {});
    EXPECT_EQ(line.RemoveLastPoint(), Ends::Finished);
    EXPECT_EQ(line.Points(), (Points{{10, 10}, {14, 10}, {18, 10}, {22, 10}, {26, 10}, {30, 10}, {31, 10}}));
}

TEST(Poly, KeysKeepSidesStraight)
{
    Desk desk;
    const struct {
        const char* what;
        Points clicked;
        Qt::KeyboardModifiers keys;
        QPoint to, reached;
    } rows[] = {
        {"free", {{10, 10}}, kNone, {50, 20}, {50, 20}},
        {"level", {{10, 10}}, kCtrl, {50, 20}, {50, 10}},
        {"upright", {{10, 10}}, kShift, {50, 20}, {10, 20}},
        {"going on", {{10, 10}, {30, 20}}, kCtrl, {50, 50}, {50, 30}},
        {"square", {{10, 10}, {30, 20}}, kShift, {50, 50}, {15, 50}},
    };
    for (const auto& row : rows) {
        const auto polygon = MakeMobj(desk.scene, MeasureMode::Polygon);
        polygon->Begin(row.clicked[0]);
        for (QPoint click : row.clicked)
            polygon->AddPoint(click, {});
        // With one corner the keys give level and upright sides. With a side from (10, 10) to (30,
        // 20) they follow its direction: Ctrl goes on along it, where 20 further in x means 10 in
        // y, so (50, 30); Shift turns square to it, where 30 further in y means 15 back in x, so
        // (15, 50).
        polygon->TrackPoint(row.to, row.keys);
        EXPECT_EQ(polygon->Points().back(), row.reached) << row.what;
    }
}

TEST(Poly, KeepsItsShape)
{
    Desk desk;
    const struct {
        const char* what;
        MeasureMode mode;
        Points clicks;
        int handle;
        QPoint to;
        Points reached;
    } rows[] = {
        {"corners are square",
         MeasureMode::Rectangle3,
         {{10, 10}, {50, 10}, {70, 40}},
         1,
         {50, 20},
         {{10, 10}, {50, 20}, {45, 40}}},
        {"one line",
         MeasureMode::LineMulti,
         {{10, 10}, {30, 20}, {60, 90}},
         2,
         {90, 90},
         {{10, 10}, {30, 20}, {90, 50}}},
        {"its first point, too",
         MeasureMode::LineMulti,
         {{10, 10}, {30, 20}, {50, 30}},
         0,
         {20, 90},
         {{20, 15}, {30, 20}, {50, 30}}},
        {"though two coincide",
         MeasureMode::LineMulti,
         {{10, 10}, {50, 10}, {30, 50}, {50, 10}},
         0,
         {0, 70},
         {{0, 10}, {50, 10}, {30, 10}, {50, 10}}},
    };
    for (const auto& row : rows) {
        const auto object = desk.Draw(row.mode, row.clicks);
        // The points given to Draw needn't fit the shape, so the expected ones show what became of
        // them. The rectangle's side now runs by (40, 10), and the next by (-5, 20), which is
        // square to it as -200 + 200 = 0. On the line with a slope of 1/2, x = 90 gives y = 10 +
        // 80 / 2 = 50. In the last row, two of the remaining points are the same, so the direction
        // has to come from a pair that differs.
        EXPECT_TRUE(object->DragHandle(row.handle, row.to, {}));
        EXPECT_EQ(object->Points(), row.reached) << row.what;
    }
}

TEST(Poly, DragsLoseNothingOnTheirWay)
{
    Desk desk;
    const auto box = desk.Draw(MeasureMode::Rectangle3, kTriangle);
    // The reference and the flag are set before the first drag, as for a user who holds the mouse
    // button through both drags.
    box->StoreReferenceLine();
    box->isBeingEdited = true;
    EXPECT_TRUE(box->DragHandle(1, {50, 60}, {}));
    EXPECT_EQ(box->GetValues().area, 0); // flat for a moment
    // At no area the points alone no longer tell how far apart the sides were. Dragging the corner
    // back must still restore the old shape exactly, so a drag can't build on the points that the
    // previous one left.
    EXPECT_TRUE(box->DragHandle(1, kTriangle[1], {}));
    EXPECT_EQ(box->Points(), kTriangle);
}

TEST(Poly, TakesAndLosesCorners)
{
    Desk desk;
    // The outer ring has the indexes 0 to 2 and the inner one 3 to 5, so the two refusals below
    // concern one ring each.
    const auto hollow = desk.Draw<Poly>(MeasureMode::PolygonHollowness, kTriangle, {}, kInner);
    const double inner = *hollow->GetValues().secondArea;
    EXPECT_FALSE(hollow->RemovePoint(0)); // three must stay
    EXPECT_FALSE(hollow->RemovePoint(5));
    // The new point comes after the one named, and its index is returned. The outer ring becomes a
    // rectangle of 40 x 30, so 1200, and the inner ring moves up to 4 to 6.
    EXPECT_EQ(hollow->InsertPoint(2, {10, 40}), 3);
    EXPECT_EQ(hollow->GetValues().area, 1200);
    EXPECT_EQ(hollow->GetValues().secondArea, inner);
    // Index 6 is now the last point of the inner ring, so the new one must join that ring and not
    // start or extend another. It turns the triangle of 50 into a square of 100.
    EXPECT_EQ(hollow->InsertPoint(6, {30, 25}), 7);
    EXPECT_EQ(hollow->GetValues().secondArea, 2 * inner);
    // Allowed now that the outer ring has four corners. What is left is again half the rectangle,
    // and the inner ring must not lose or gain a point as its indexes move down.
    EXPECT_TRUE(hollow->RemovePoint(0));
    EXPECT_EQ(hollow->GetValues().area, 600);
    EXPECT_EQ(hollow->GetValues().secondArea, 2 * inner);
}

TEST(Poly, IsHitWhereItIsDrawn)
{
    Desk desk;
    const Points ellipse{{10, 20}, {110, 20}, {110, 60}};
    const struct {
        const char* what;
        MeasureMode mode;
        Points clicks;
        bool filled;
        QPointF at;
        bool hit;
    } rows[] = {
        {"inside when filled", MeasureMode::Polygon, kTriangle, true, {45, 20}, true},
        {"not inside otherwise", MeasureMode::Polygon, kTriangle, false, {45, 20}, false},
        {"the side that closes it", MeasureMode::Polygon, kTriangle, false, {30, 25}, true},
        {"curves aren't closed", MeasureMode::Curve2, kTriangle, false, {30, 25}, false},
        {"curves aren't filled", MeasureMode::Curve2, kTriangle, true, {43, 18}, false},
        {"the fourth corner", MeasureMode::Rectangle3, kTriangle, false, {10, 40}, true},
        {"an ellipse", MeasureMode::Ellipse3, ellipse, false, {60, 21}, true},
        {"not its corners", MeasureMode::Ellipse3, ellipse, false, {14, 22}, false},
        {"not its middle", MeasureMode::Ellipse3, ellipse, false, {60, 40}, false},
        {"but when filled", MeasureMode::Ellipse3, ellipse, true, {60, 40}, true},
    };
    for (const auto& row : rows) {
        const auto object = desk.Draw(row.mode, row.clicks);
        // Set after drawing, so filling has to be looked up when the hit is tested. (30, 25) is
        // the middle of the side from (50, 40) back to (10, 10), which a polygon has and a curve
        // doesn't. The ellipse fills a box from (10, 20) to (110, 60): its top is at (60, 20), and
        // (14, 22) is near the box's corner but far from the curve.
        object->look.filled = row.filled;
        EXPECT_EQ(object->HitTest(row.at), row.hit) << row.what;
    }
    const auto hollow = desk.Draw(MeasureMode::PolygonHollowness, kTriangle, {}, kInner);
    // Part 0 is the outer ring and part 1 the inner one. Moving part 1 must leave index 0 alone
    // and shift index 3, the first inner point.
    EXPECT_EQ(hollow->HitTestPart({20, 10}), 0);
    EXPECT_EQ(hollow->HitTestPart({35, 15}), 1);
    EXPECT_TRUE(hollow->MovePart(1, {2, 0}));
    EXPECT_EQ(hollow->Points()[0], kTriangle[0]);
    EXPECT_EQ(hollow->Points()[3], kInner[0] + QPoint(2, 0));
}

TEST(Poly, MeasuresTheBrightnessInside)
{
    Desk desk;
    // As large as the Desk's image. Just the number of pixels is compared, so their brightness
    // doesn't matter.
    desk.scene.pixels = PackedDib(200, 100, 8);
    const struct {
        const char* what;
        MeasureMode mode;
        Points clicks;
        int64_t pixels; // 0: it has no inside
    } rows[] = {
        {"a box", MeasureMode::Polygon, {{10, 10}, {30, 10}, {30, 20}, {10, 20}}, 200},
        {"the other way round", MeasureMode::Polygon, {{10, 20}, {30, 20}, {30, 10}, {10, 10}}, 200},
        {"wound twice",
         MeasureMode::Polygon,
         {{10, 10}, {30, 10}, {30, 20}, {10, 20}, {10, 10}, {20, 10}, {20, 20}, {10, 20}},
         200},
        {"a triangle", MeasureMode::Polygon, {{0, 0}, {20, 20}, {0, 20}}, 190},
        {"reaches out of the image", MeasureMode::Polygon, {{190, 10}, {250, 10}, {250, 20}, {190, 20}}, 100},
        {"a rectangle without its edges", MeasureMode::Rectangle3, {{10, 10}, {30, 10}, {30, 20}}, 19 * 9},
        {"an ellipse", MeasureMode::Ellipse3, {{20, 20}, {100, 20}, {100, 60}}, 2497},
        {"a freehand polygon", MeasureMode::Polygon2, {{10, 10}, {30, 10}, {30, 20}, {10, 20}}, 0},
    };
    for (const auto& row : rows) {
        // A box from 10 to 30 and 10 to 20 holds 20 * 10 = 200 pixels in either direction, and
        // pixels enclosed twice count once. The triangle has 0 + 1 + ... + 19 = 190. Of the box
        // that reaches out, the columns 190 to 199 remain, 10 * 10 = 100. The ellipse stays a
        // little below its area of pi * 40 * 20, about 2513.
        const auto stats = desk.Draw(row.mode, row.clicks)->GetIntensityStats();
        EXPECT_EQ(stats ? stats->count : 0, row.pixels) << row.what;
    }
}

TEST(Poly, LabelsItsSides)
{
    Desk desk;
    const auto line = desk.Draw(MeasureMode::Curve2, kTriangle);
    line->look.labelItems = Bit(LabelItem::SegmentLength) | Bit(LabelItem::TotalLength);
    const auto labels = PlaceLabels(*line, QFont(), 1, {});
    // Has to stop the test if it fails, since the lines below read three labels. The total comes
    // first, then the sides in their order.
    ASSERT_EQ(labels.size(), 3u);
    EXPECT_EQ(labels[0].text, u"70.00px");
    EXPECT_EQ(labels[1].text, u"40.00px");
    EXPECT_EQ(labels[2].text, u"30.00px");
    // The second side stands upright at x = 50, so its label begins 4 pixels to the right of it.
    EXPECT_EQ(labels[2].rect.left(), 54);
}

// ---- Records

TEST(PolyRecord, FreehandPointsComeBackFromFarOut)
{
    Desk desk;
    desk.scene.image = QRect(0, 0, 100000, 80000);
    // Such a record keeps each coordinate in 16 bits, as the next test shows. The first triangle
    // fits; the second crosses 32767, as 32760 + 50 = 32810; the third lies beyond 65535. Each
    // must come back whole, in both rings.
    for (QPoint at : {QPoint(10, 10), QPoint(32760, 32760), QPoint(90000, 70000)}) {
        Points clicks;
        for (QPoint point : kTriangle)
            clicks.push_back(at + point);
        const auto line = desk.Draw(MeasureMode::Ncr2, clicks, {}, clicks);
        EXPECT_EQ(FromRecord(RecordOf(*line), desk.scene)->Points(), line->Points());
    }
}

TEST(PolyRecord, HasItsLayout)
{
    Desk desk;
    // Cuts off the 211 bytes before the number of points, so changes in that part don't show here.
    // The rectangle has its coordinates in 32 bits, x before y with the low byte first: 32 00 00
    // 00 is 50. The freehand rings have 16 bits each, and the second ring begins with a count of
    // its own.
    const auto tail = [](const Mobj& object) { return RecordOf(object).mid(211).toHex(' '); };
    const auto box = desk.Draw(MeasureMode::Rectangle3, kTriangle);
    box->look.cross = true;
    EXPECT_EQ(tail(*box), "03 00 00 00 0a 00 00 00 0a 00 00 00 32 00 00 00 0a 00 00 00 32 00 00 00 28 00 00 00 "
                          "04 00 00 00 50 4f 4c 59");
    const auto rings = desk.Draw(MeasureMode::Ncr2, kTriangle, {}, kInner);
    EXPECT_EQ(tail(*rings), "03 00 00 00 0a 00 0a 00 32 00 0a 00 32 00 28 00 "
                            "03 00 00 00 1e 00 0f 00 28 00 0f 00 28 00 19 00 00 00 00 00");
}

TEST(PolyRecord, ReadsOldVersions)
{
    Desk desk;
    // 5 and 6 stand on both sides of the change in how points are stored, 13 and 14 on both sides
    // of the added last number.
    for (int version : {1, 5, 6, 13, 14, 20}) {
        SCOPED_TRACE(version);
        OldRecord old(version, 16, {10, 10}, {50, 40});
        old.Add({3});
        // Before version 6 a coordinate takes a whole number; from then on a point does, with x in
        // the low half and y in the high half, so (50, 40) is 50 | 40 << 16.
        if (version < 6)
            old.Add({10, 10, 50, 10, 50, 40});
        else
            old.Add({10 | 10 << 16, 50 | 10 << 16, 50 | 40 << 16});
        if (version > 13) old.Add({1});
        const auto curve = FromRecord(old.Finish(), desk.scene, version);
        EXPECT_EQ(curve->GetMeasureMode(), MeasureMode::Curve1);
        EXPECT_EQ(curve->Points(), kTriangle);
        // Without the last number in the record, connection points have to be off.
        EXPECT_EQ(curve->look.connectionPoints, version > 13);
    }
}

TEST(PolyRecord, HoldsAllThatCanBeDrawn)
{
    Desk desk;
    Poly line(desk.scene, MeasureMode::Curve1);
    line.Begin({0, 0});
    // The clicks sweep the image row by row, so that each differs from the one before and none can
    // be dropped as a repetition.
    for (int i = 1; i < 40000; ++i)
        line.AddPoint({i % 200, i / 200 % 100}, {});
    EXPECT_EQ(line.Points().size(), Poly::kMaxPoints);
    const QByteArray record = RecordOf(line);
    EXPECT_EQ(FromRecord(record, desk.scene)->Points(), line.Points());

    // A copy of the full record with one more point, which takes 4 bytes for a freehand curve. Its
    // size at 0 and its count at 211 are both raised to match, so that the count above the limit
    // is what makes reading fail, not a record that ends too early or too late.
    ByteWriter larger;
    larger.Append({reinterpret_cast<const uint8_t*>(record.constData()), size_t(record.size())});
    larger.Write(int32_t(0)); // one more
    larger.Patch(0, uint32_t(larger.Size()));
    larger.Patch(211, uint32_t(Poly::kMaxPoints + 1));
    EXPECT_EQ(FailureKeyOf([&] { FromRecord(larger.Bytes(), desk.scene); }), "ids_errordata");
}
