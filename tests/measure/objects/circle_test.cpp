/*
 * Checks circles, arcs, rings and pairs of circles, which are all driven by one table of clicks
 * per kind. The tests draw an object on a desk and then compare its values, handles, hits,
 * brightness and painting with numbers that follow from radii of 10 and 20. Later tests click
 * their own points where the shape matters, such as points in a line or far outside the image. The
 * record tests fix the layout, read versions 1 to 20 and make sure that a wrong number of points
 * is refused.
 */
#include "measure/objects/circle.h"

#include "measure/objects/shapepainter.h"
#include "objecttest.h"

#include <numbers>

using std::numbers::pi;
using M = MeasureMode;
using Points = std::vector<QPoint>;

namespace {

// Clicks for every kind. Circles have a radius of 10 or 20 and lie around (50, 50) and (100, 50).
const struct Kind {
    M mode;
    Points clicks;
    // The clicked points plus a centre for each circle that is drawn through its points: two ends
    // of a diameter make 3 handles, two circles through three points each make 6 + 2 = 8. An arc
    // has no handle for its centre.
    size_t handles;
} kKinds[] = {
    {M::Circle1, {{50, 50}, {60, 50}}, 2},
    {M::Circle2, {{40, 50}, {60, 50}}, 3},
    {M::Circle3, {{40, 50}, {60, 50}, {50, 60}}, 4},
    {M::Arc, {{60, 50}, {50, 60}, {40, 50}}, 3},
    {M::Annulus, {{50, 50}, {60, 50}, {50, 70}}, 3},
    {M::Annulus3, {{40, 50}, {60, 50}, {50, 60}, {50, 70}}, 5},
    {M::TwoCircles1, {{50, 50}, {60, 50}, {100, 50}, {100, 70}}, 4},
    {M::TwoCircles3, {{40, 50}, {60, 50}, {50, 60}, {80, 50}, {120, 50}, {100, 70}}, 8},
    {M::CircleHollowness, {{40, 50}, {60, 50}, {50, 60}, {80, 50}, {120, 50}, {100, 70}}, 8},
};

// The kind has to be in the table, since the result of the search is used without a check.
std::unique_ptr<Mobj> DrawRound(Desk& desk, M mode)
{
    return desk.Draw(mode, std::ranges::find(kKinds, mode, &Kind::mode)->clicks);
}

} // namespace

TEST(Circle, MeasuresByItsKind)
{
    Desk desk;
    using Value = MeasuredValues::Value;
    const struct {
        M mode;
        bool filled;
        // An empty value means that the kind must not report it. A filled ring has a single area,
        // 400 - 100 = 300, while an unfilled one reports both circles.
        Value area, secondArea, length, secondLength, distance, angle; // areas and lengths: for pi
    } rows[] = {
        {M::Circle1, true, 100, {}, 20, {}, {}, {}},
        {M::Circle2, false, 100, {}, 20, {}, {}, {}},
        {M::Circle3, false, 100, {}, 20, {}, {}, {}},
        {M::Arc, false, {}, {}, 10, {}, {}, pi},
        {M::Annulus, false, 100, 400, 20, 40, {}, {}},
        {M::Annulus, true, 300, {}, 20, 40, {}, {}},
        {M::Annulus3, false, 100, 400, 20, 40, {}, {}},
        {M::Annulus3, true, 300, {}, 20, 40, {}, {}},
        {M::TwoCircles1, true, 100, 400, 20, 40, 50, 0},
        {M::TwoCircles3, false, 100, 400, 20, 40, 50, 0},
        {M::CircleHollowness, false, 100, 400, 20, 40, {}, {}},
    };
    const auto expect = [](const Value& value, const Value& expected, double factor, const char* what) {
        // Stops only this lambda, so the other values of the row are still checked. Comparing
        // presence first keeps a missing value from passing as 0.
        ASSERT_EQ(value.has_value(), expected.has_value()) << what;
        EXPECT_NEAR(value.value_or(0), expected.value_or(0) * factor, 1e-9) << what;
    };
    for (const auto& row : rows) {
        SCOPED_TRACE(testing::Message() << int(row.mode) << (row.filled ? " filled" : ""));
        const auto object = DrawRound(desk, row.mode);
        object->look.filled = row.filled;
        const MeasuredValues values = object->GetValues();
        expect(values.area, row.area, pi, "area");
        expect(values.secondArea, row.secondArea, pi, "second area");
        expect(values.length, row.length, pi, "length");
        expect(values.secondLength, row.secondLength, pi, "second length");
        expect(values.distance, row.distance, 1, "distance");
        expect(values.angle, row.angle, 1, "angle");
        // A pair reports its centres as first and second, everything else has one centre. In both
        // cases the first circle lies around (50, 50).
        const bool isPair = values.secondCenter.has_value();
        EXPECT_EQ(isPair ? values.firstCenter : values.center, QPointF(50, 50));
        EXPECT_NE(values.center.has_value(), isPair) << "two circles have no single centre";
    }
    // These points lie in a line, so no circle runs through them. The object still has to be hit
    // and its handles have to work, or it could never be repaired: moving point 1 to (40, 10)
    // completes it.
    const auto none = desk.Draw(M::Circle3, {{10, 10}, {20, 20}, {40, 40}});
    EXPECT_FALSE(none->IsComplete());
    EXPECT_FALSE(none->GetValues().radius);
    EXPECT_TRUE(none->HitTest({30, 30})); // there is the line that joins its points
    EXPECT_TRUE(none->DragHandle(1, {40, 10}, {}));
    EXPECT_TRUE(none->IsComplete());
}

TEST(Circle, ArcsRunThroughTheirMiddlePoint)
{
    Desk desk;
    // All lie on the circle around (50, 50) with radius 10, also (58, 56), as 8 and 6 make 10.
    // Since y grows downwards, "low" has the larger y.
    const QPoint right{60, 50}, left{40, 50}, low{50, 60}, high{50, 40}, lowRight{58, 56};
    const struct {
        const char* what;
        Points clicks;
        double span;
        // Doesn't depend on the order of the clicks: the lower half begins on the right, whether
        // it was clicked from the right or from the left.
        QPoint first; // of its ends, clockwise
        QPointF on, off;
    } rows[] = {
        {"the lower half", {right, low, left}, pi, right, low, high},
        {"the upper half", {right, high, left}, pi, left, high, low},
        {"the other way round", {left, low, right}, pi, right, low, high},
        {"a quarter", {right, lowRight, low}, pi / 2, right, lowRight, left},
        {"three quarters", {right, left, low}, 3 * pi / 2, low, high, lowRight},
    };
    for (const auto& row : rows) {
        SCOPED_TRACE(row.what);
        const auto arc = desk.Draw(M::Arc, row.clicks);
        const MeasuredValues values = arc->GetValues();
        EXPECT_NEAR(*values.angle, row.span, 1e-9);
        // The length is radius times angle, so a quarter has 10 * pi / 2, about 15.7.
        EXPECT_NEAR(*values.length, 10 * row.span, 1e-9);
        // The value named "end" holds the end where the arc begins when followed clockwise.
        EXPECT_EQ(values.end, QPointF(row.first));
        EXPECT_TRUE(arc->HitTest(row.on));
        EXPECT_FALSE(arc->HitTest(row.off));
    }
}

TEST(Circle, KeysKeepPointsInLine)
{
    Desk desk;
    const Points third{{10, 10}, {30, 20}, {60, 60}};
    const Qt::KeyboardModifiers shift = Qt::ShiftModifier, ctrl = Qt::ControlModifier;
    const struct {
        const char* what;
        M mode;
        Points clicks;
        Qt::KeyboardModifiers keys;
        // Each point is held in line with the one reached before it, not with the click. With
        // Control, the third point of a circle stays free, because three points in a line give no
        // circle. In a ring from its centre that point only sets a radius, so (60, 10) is fine.
        Points reached;
    } rows[] = {
        {"square", M::Circle3, third, shift, {{10, 10}, {10, 20}, {60, 20}}},
        {"a line would be no circle", M::Circle3, third, ctrl, {{10, 10}, {30, 10}, {60, 60}}},
        {"but may be a ring", M::Annulus, third, ctrl, {{10, 10}, {30, 10}, {60, 10}}},
        {"the inner circle is free",
         M::Annulus3,
         {{10, 10}, {30, 20}, {60, 60}, {70, 80}},
         shift,
         {{10, 10}, {10, 20}, {60, 20}, {70, 80}}},
        {"each circle for itself",
         M::TwoCircles1,
         {{10, 10}, {30, 20}, {60, 60}, {70, 80}},
         ctrl,
         {{10, 10}, {30, 10}, {60, 60}, {70, 60}}},
    };
    for (const auto& row : rows)
        EXPECT_EQ(desk.Draw(row.mode, row.clicks, row.keys)->Points(), row.reached) << row.what;
}

TEST(Circle, CentersMoveTheirCircle)
{
    Desk desk;
    for (const Kind& kind : kKinds) {
        const auto count = desk.Draw(kind.mode, kind.clicks)->GetHandles().size();
        EXPECT_EQ(count, kind.handles) << int(kind.mode);
        for (size_t i = 0; i < count; ++i) {
            SCOPED_TRACE(testing::Message() << int(kind.mode) << ", handle " << i);
            // Each handle gets an untouched object, so that the steps don't add up.
            const auto object = desk.Draw(kind.mode, kind.clicks);
            const ObjectHandle handle = object->GetHandles()[i];
            const MeasuredValues before = object->GetValues();
            const QPoint step(3, 4);
            // DragHandle takes the new place and not a distance. A centre that is computed from
            // other points must also end up exactly there.
            EXPECT_TRUE(object->DragHandle(int(i), handle.place.toPoint() + step, {}));
            EXPECT_EQ(object->GetHandles()[i].place, handle.place + step);
            // Only handles with a negative xOf go on. They are the centres, which have to shift
            // their circle without changing its radius.
            if (handle.xOf >= 0) continue;
            const MeasuredValues after = object->GetValues();
            EXPECT_NEAR(*after.radius, *before.radius, 1e-9);
            EXPECT_EQ(after.secondRadius.has_value(), before.secondRadius.has_value());
            // Only centres get here, and in the table those of second circles are at x = 100, all
            // others at x = 50.
            const bool isSecond = handle.place.x() == 100;
            // Picks the member to compare, because a pair leaves the single centre empty.
            const auto first = before.center ? &MeasuredValues::center : &MeasuredValues::firstCenter;
            EXPECT_EQ(after.*first, *(before.*first) + (isSecond ? QPoint() : step));
            // Without a second centre both sides become (0, 0). With one, it moves only if its own
            // handle was dragged.
            const QPointF second = before.secondCenter.value_or(QPointF()) + (isSecond ? step : QPoint());
            EXPECT_EQ(after.secondCenter.value_or(QPointF()), second);
        }
    }
}

TEST(Circle, IsHitWhereItIsDrawn)
{
    Desk desk;
    const struct {
        const char* what;
        M mode;
        bool filled;
        QPointF at;
        bool hit;
        // The index of the circle that can be moved alone. It is -1 where nothing is hit, but also
        // where a hit belongs to the whole object, as on the line between two centres.
        int part;
    } rows[] = {
        {"on it", M::Circle1, false, {50, 41}, true, -1},
        {"inside", M::Circle1, false, {50, 45}, false, -1},
        {"inside when filled", M::Circle1, true, {50, 45}, true, -1},
        {"on the outer circle", M::Annulus, false, {50, 30}, true, -1},
        {"between both", M::Annulus, false, {50, 65}, false, -1},
        {"between both when filled", M::Annulus, true, {50, 65}, true, -1},
        {"but not inside the inner one", M::Annulus, true, {50, 50}, false, -1},
        {"the first of two", M::TwoCircles1, false, {50, 60}, true, 0},
        {"the second", M::TwoCircles3, false, {100, 30}, true, 1},
        {"the line between them", M::TwoCircles3, false, {70, 50}, true, -1},
        {"where there is none", M::CircleHollowness, false, {70, 50}, false, -1},
    };
    // The point (50, 41) is 9 pixels from the centre of a circle with radius 10, so a hit may miss
    // the line by a pixel.
    for (const auto& row : rows) {
        const auto object = DrawRound(desk, row.mode);
        object->look.filled = row.filled;
        EXPECT_EQ(object->HitTest(row.at), row.hit) << row.what;
        EXPECT_EQ(object->HitTestPart(row.at), row.part) << row.what;
    }
}

TEST(Circle, MeasuresTheBrightnessInside)
{
    Desk desk;
    // The tests above need no pixels, but statistics do. This image has 8 bits per pixel and the
    // size that the last rows rely on.
    desk.scene.pixels = PackedDib(200, 100, 8);
    // A radius of 3 has an area of about 28.3 and covers 27 pixels. The ring is clicked with its
    // larger radius first, which must not matter. Pixels outside the image don't count: a centre
    // on the left edge leaves 16 of the 27.
    const struct {
        const char* what;
        M mode;
        Points clicks;
        int64_t pixels; // 0: none
    } rows[] = {
        {"a disk", M::Circle1, {{50, 50}, {53, 50}}, 27},
        {"a ring", M::Annulus, {{50, 50}, {53, 50}, {52, 50}}, 18},
        {"one pixel says nothing", M::Circle2, {{10, 10}, {11, 10}}, 0},
        {"half out of the image", M::Circle1, {{0, 50}, {3, 50}}, 16},
        {"far out of it", M::Circle3, {{0, 0}, {100, 1}, {199, 0}}, 200},
        {"two circles", M::TwoCircles1, {{50, 50}, {60, 50}, {100, 50}, {100, 70}}, 0},
        {"an arc", M::Arc, {{60, 50}, {50, 60}, {40, 50}}, 0},
    };
    for (const auto& row : rows) {
        const auto stats = desk.Draw(row.mode, row.clicks)->GetIntensityStats();
        // Missing statistics count as 0. The circle far out has a radius of about 5000 and its
        // centre high above the image, so it covers only a strip along the top, 200 pixels wide.
        EXPECT_EQ(stats ? stats->count : 0, row.pixels) << row.what;
    }
}

// Three points that almost lie on a line make a huge circle, which still has to run through them.
TEST(Circle, LargeOnesRunThroughTheirPoints)
{
    Desk desk;
    for (M mode : {M::Circle3, M::Arc})
        for (int length : {40, 200, 1000, 5000}) {
            // The middle point is one pixel below the straight line between the others. For a
            // length of 40 this makes a radius of about 1000, for 5000 one of over 15 million
            // pixels.
            const auto circle =
                desk.Draw(mode, {{10, 10}, {10 + length, 11 + length * 2 / 5}, {10 + length * 2, 10 + length * 4 / 5}});
            QImage image(200, 200, QImage::Format_RGB32);
            image.fill(Qt::white);
            QPainter canvas(&image);
            // With zoom 10 and no offset the first point, (10, 10), is painted at (100, 100),
            // which is the pixel checked below.
            ShapePainter painter(canvas, 10, {}, false);
            circle->Draw(painter);
            EXPECT_NE(image.pixel(100, 100), qRgb(255, 255, 255)) << int(mode) << " of " << length;
        }
}

TEST(CircleRecord, HasItsLayout)
{
    Desk desk;
    const auto circles = desk.Draw(M::TwoCircles1, {{1, 2}, {3, 4}, {5, 6}, {7, 8}});
    // Only the second and third offset appear after the first 211 bytes, as 9 to 12.
    circles->labelOffsets = {QPoint(), {9, 10}, {11, 12}};
    circles->look.cross = true;
    const QByteArray bytes = RecordOf(*circles);
    ByteReader record(bytes);
    record.Skip(211);
    // Each circle has room for three points, and those that a kind doesn't use are written as
    // zeros. The 4 between them is the number of points. In the last number 2 stands for the
    // cross, and the 3 in the next test sets the diameter too.
    for (int expected : {5, 1, 2, 3, 4, 0, 0, 4, 5, 6, 7, 8, 0, 0, 9, 10, 11, 12, 2})
        EXPECT_EQ(record.Read<int32_t>(), expected);
    EXPECT_EQ(record.Left(), 0u);
}

TEST(CircleRecord, ReadsAllVersions)
{
    Desk desk;
    for (int version = 1; version <= 20; ++version) {
        SCOPED_TRACE(version);
        OldRecord old(version, 10, {}, {});
        // The first three points give a radius of 10 around (50, 50). Version 1 ends after them,
        // so its ring has only three points and no outer circle.
        old.Add({8, 40, 50, 60, 50, 50, 60, version < 2 ? 3 : 4}); // a ring through points
        // The fourth point, (50, 70), with two empty ones behind it.
        if (version >= 2) old.Add({50, 70, 0, 0, 0, 0});
        if (version >= 4) old.Add({1, 2, 3, 4});
        if (version >= 13) old.Add({3});
        const auto ring = FromRecord(old.Finish(), desk.scene, version);
        EXPECT_EQ(ring->GetMeasureMode(), M::Annulus3);
        EXPECT_DOUBLE_EQ(*ring->GetValues().radius, 10);
        // The kind stays a ring in version 1, but its second radius has to be missing instead of
        // being computed from a point that isn't there.
        EXPECT_EQ(ring->GetValues().secondRadius.has_value(), version >= 2);
        EXPECT_EQ(ring->labelOffsets[2], version >= 4 ? QPoint(3, 4) : QPoint());
        EXPECT_EQ(ring->look.diameter, version >= 13);
        EXPECT_EQ(ring->look.cross, version >= 13);
    }
}

TEST(CircleRecord, RefusesWrongNumbersOfPoints)
{
    Desk desk;
    // Two circles through points need 6. Tried are a negative number, none, too few, one too many
    // and the largest possible.
    for (int count : {-1, 0, 1, 7, INT32_MAX}) {
        ByteWriter record;
        const QByteArray whole = RecordOf(*DrawRound(desk, M::TwoCircles3));
        record.Append({reinterpret_cast<const uint8_t*>(whole.constData()), size_t(whole.size())});
        // The number comes after the kind and the three points of the first circle, which are 7
        // numbers of 4 bytes.
        record.Patch(211 + 28, count);
        EXPECT_EQ(FailureKeyOf([&] { FromRecord(record.Bytes(), desk.scene); }), "ids_errordata") << count;
    }
}
