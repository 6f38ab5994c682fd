/*
 * Checks angles that are measured at a vertex from three points or between two lines from four.
 * The tests draw an angle on a desk through a list of clicks and then look at its values, points,
 * hits, labels and painted marker. Markers are found by comparing two paintings, so the tests need
 * no knowledge of how they are drawn. The last two tests fix the bytes of a record and build
 * records of versions 1 to 20 to read them back.
 */
#include "measure/objects/angle.h"

#include "measure/objects/labels.h"
#include "measure/objects/shapepainter.h"
#include "objecttest.h"

#include <numbers>
#include <numeric>

using std::numbers::pi;
using Points = std::vector<QPoint>;

namespace {

const Points kCrossed{{20, 20}, {100, 80}, {20, 80}, {100, 20}}; // in (60, 50)

// The number of clicks chooses the kind: three make an angle at a vertex, any other number one
// between two lines.
std::unique_ptr<Mobj> DrawAngle(Desk& desk, const Points& clicks, Qt::KeyboardModifiers keys = {})
{
    return desk.Draw(clicks.size() == 3 ? MeasureMode::Angle3 : MeasureMode::Angle4, clicks, keys);
}

// The pixels that its marker covers.
Points MarkerOf(Mobj& angle)
{
    std::array<QImage, 2> images;
    for (bool marker : {false, true}) {
        QImage& image = images[marker];
        image = QImage(200, 100, QImage::Format_RGB32);
        image.fill(Qt::white);
        QPainter canvas(&image);
        ShapePainter painter(canvas, 1, {}, false);
        angle.look.marker = marker;
        angle.Draw(painter);
    }
    Points ink;
    for (int y = 0; y < 100; ++y)
        for (int x = 0; x < 200; ++x)
            if (images[0].pixel(x, y) != images[1].pixel(x, y)) ink.emplace_back(x, y);
    return ink;
}

} // namespace

TEST(Angle, MeasuresItsAngle)
{
    Desk desk;
    // The second of three clicks is the vertex. With four clicks each line has a direction, from
    // its first point to its second, so swapping the ends of one turns 45 degrees into 135. A side
    // without length gives 0.
    const struct {
        const char* what;
        Points clicks;
        double degrees;
    } rows[] = {
        {"at a vertex", {{50, 10}, {10, 10}, {50, 50}}, 45},
        {"beyond a right one", {{50, 10}, {10, 10}, {0, 20}}, 135},
        {"straight", {{0, 10}, {10, 10}, {50, 10}}, 180},
        {"no angle at all", {{10, 10}, {10, 10}, {50, 10}}, 0},
        {"between directions", {{0, 0}, {40, 0}, {10, 90}, {50, 50}}, 45},
        {"one of them reversed", {{0, 0}, {40, 0}, {50, 50}, {10, 90}}, 135},
        {"parallels", {{0, 0}, {40, 0}, {0, 50}, {40, 50}}, 0},
        {"a line without length", {{0, 0}, {40, 0}, {50, 50}, {50, 50}}, 0},
    };
    // The value is in radians and has to be converted first.
    for (const auto& row : rows)
        EXPECT_NEAR(*DrawAngle(desk, row.clicks)->GetValues().angle * 180 / pi, row.degrees, 1e-9) << row.what;

    // Only the first of its two lines is there, so there is neither an angle nor a label yet.
    Angle drawn(desk.scene, MeasureMode::Angle4);
    drawn.Begin({10, 10});
    drawn.AddPoint({50, 10}, {});
    EXPECT_FALSE(drawn.GetValues().angle);
    EXPECT_TRUE(drawn.GetLabels().empty());
}

TEST(Angle, KeysKeepItsSidesStraight)
{
    Desk desk;
    // Shift puts (30, 20) above or below the first point, at (10, 20). The third click is then
    // held level with that reached point, at (60, 20). Of four clicks the third is free, since it
    // starts a new line.
    const Points bent{{10, 10}, {30, 20}, {60, 60}}, apart{{10, 10}, {30, 20}, {60, 60}, {90, 70}};
    const struct {
        const char* what;
        Points clicks;
        Qt::KeyboardModifiers keys;
        Points reached;
    } rows[] = {
        {"free", bent, kNone, bent},
        {"upright, then square to it", bent, kShift, {{10, 10}, {10, 20}, {60, 20}}},
        {"level, then on its line", bent, kCtrl, {{10, 10}, {30, 10}, {60, 10}}},
        {"two upright lines", apart, kShift, {{10, 10}, {10, 20}, {60, 60}, {60, 70}}},
        {"two level lines", apart, kCtrl, {{10, 10}, {30, 10}, {60, 60}, {90, 60}}},
    };
    for (const auto& row : rows)
        EXPECT_EQ(DrawAngle(desk, row.clicks, row.keys)->Points(), row.reached) << row.what;
}

TEST(Angle, ItsLinesMoveAlone)
{
    Desk desk;
    const auto angle = DrawAngle(desk, kCrossed);
    // At x = 80 the first line is at y = 65 and the second at y = 35. The point (60, 20) is on
    // neither.
    EXPECT_EQ(angle->HitTestPart({80, 65}), 0);
    EXPECT_EQ(angle->HitTestPart({80, 35}), 1);
    EXPECT_EQ(angle->HitTestPart({60, 20}), -1);
    EXPECT_TRUE(angle->MovePart(1, {5, 0}));
    EXPECT_EQ(angle->Points(), (Points{{20, 20}, {100, 80}, {25, 80}, {105, 20}}));

    // The sides share their vertex, so a hit on one of them names no part: the angle moves as a
    // whole.
    const auto vertex = DrawAngle(desk, {{10, 10}, {50, 10}, {50, 60}});
    EXPECT_TRUE(vertex->HitTest({50, 40}));
    EXPECT_FALSE(vertex->HitTest({30, 35})); // its ends aren't joined
    EXPECT_EQ(vertex->HitTestPart({50, 40}), -1);
}

TEST(Angle, MarksWhatItMeasures)
{
    Desk desk;
    const struct {
        const char* what;
        Points clicks;
        // A row without a marker relies on the null point, so no marker may be expected at (0, 0).
        QPointF middle; // of the marker; null: there is none
    } rows[] = {
        {"between the sides", {{80, 10}, {10, 10}, {80, 50}}, {22, 14}},
        {"too narrow", {{190, 10}, {10, 10}, {190, 40}}, {}},
        {"too short", {{80, 10}, {10, 10}, {20, 20}}, {}},
        {"where lines cross, on their longer side", {{10, 50}, {100, 50}, {10, 20}, {100, 65}}, {58, 47}},
        {"where they would meet, from there", {{10, 10}, {50, 30}, {10, 90}, {50, 70}}, {78, 50}},
        {"where nothing lies between", {{10, 50}, {60, 50}, {130, 70}, {170, 90}}, {}},
        {"a right one, on any side", {{10, 50}, {60, 50}, {100, 60}, {100, 90}}, {89, 60}},
    };
    for (const auto& row : rows) {
        SCOPED_TRACE(row.what);
        const Points ink = MarkerOf(*DrawAngle(desk, row.clicks));
        EXPECT_EQ(ink.empty(), row.middle.isNull());
        // An empty list would lead to a division by zero below.
        if (ink.empty()) continue;
        // The mean of all marker pixels. It may be up to two pixels off, which leaves room for how
        // the curve is rasterized.
        const QPointF middle = std::accumulate(ink.begin(), ink.end(), QPointF()) / double(ink.size());
        EXPECT_LT(PointDistance(middle, row.middle), 2) << middle.x() << ", " << middle.y();
    }

    // An arc beside a label that says 90 degrees would look wrong.
    const auto almost = DrawAngle(desk, {{150, 0}, {0, 0}, {1, 150}});
    desk.settings.units.angleUnit = AngleUnit::Degrees;
    // The square covers (13, 13) and the arc doesn't. Each call paints again and so uses the
    // current settings.
    const auto isSquare = [&] { return std::ranges::count(MarkerOf(*almost), QPoint(13, 13)) > 0; };
    EXPECT_FALSE(isSquare());
    desk.settings.units.decimals = 0;
    EXPECT_TRUE(isSquare());
}

TEST(Angle, LabelsStandWhereTheLinesMeet)
{
    Desk desk;
    const struct {
        const char* what;
        Points clicks;
        // In the third row the lines would meet only at x = 4010, far outside the image, so the
        // label goes to the end of the first line that is nearer to that point.
        QPointF anchor;
    } rows[] = {
        {"at the vertex", {{10, 10}, {50, 20}, {50, 60}}, {50, 20}},
        {"where they cross", kCrossed, {60, 50}},
        {"out of the image: at the nearer end", {{10, 10}, {60, 10}, {10, 90}, {60, 89}}, {60, 10}},
        {"parallels: at the beginning", {{10, 10}, {60, 10}, {10, 90}, {60, 90}}, {10, 10}},
    };
    for (const auto& row : rows)
        EXPECT_EQ(DrawAngle(desk, row.clicks)->GetLabels()[0].anchor, row.anchor) << row.what;
    // They would meet in (150, 10), 130 pixels past the end of the first line and 70 past that of
    // the second.
    const auto beyond = DrawAngle(desk, {{10, 10}, {20, 10}, {150, 90}, {150, 80}});
    EXPECT_TRUE(beyond->Extent().contains(QPointF(150, 10))); // its dotted lines reach there
}

TEST(AngleRecord, HasItsLayout)
{
    Desk desk;
    // Different coordinates make swapped or missing ones show up.
    const auto angle = DrawAngle(desk, {{1, 2}, {3, 4}, {5, 6}, {7, 8}});
    angle->look.marker = true;
    angle->look.arrow2 = 2;
    // After 211 bytes come a byte that tells four points from three, the coordinates as
    // little-endian 32-bit numbers, the byte for arrow2 and the marker as a 32-bit number.
    EXPECT_EQ(RecordOf(*angle).mid(211).toHex(' '), "01 01 00 00 00 02 00 00 00 03 00 00 00 04 00 00 00 05 00 00 00 "
                                                    "06 00 00 00 07 00 00 00 08 00 00 00 02 01 00 00 00");
}

TEST(AngleRecord, ReadsAllVersions)
{
    Desk desk;
    for (int version = 1; version <= 20; ++version)
        for (const Points& points : {Points{{10, 10}, {50, 20}, {50, 60}}, kCrossed}) {
            SCOPED_TRACE(testing::Message() << "version " << version << ", " << points.size() << " points");
            const bool isFour = points.size() == 4;
            OldRecord old(version, 1, {}, {});
            // Older records have no such byte. Their two kinds differ only in the points and in
            // what follows them.
            if (version >= 20) old.bytes.Write(uint8_t(isFour));
            for (QPoint point : points)
                old.Add({point.x(), point.y()});
            // Only angles between two lines have this byte, from version 12 on.
            if (isFour && version >= 12) old.bytes.Write(uint8_t(2));
            if (version >= 19) old.Add({1});
            const auto angle = FromRecord(old.Finish(), desk.scene, version);
            EXPECT_EQ(angle->GetMeasureMode(), isFour ? MeasureMode::Angle4 : MeasureMode::Angle3);
            EXPECT_EQ(angle->Points(), points);
            // What a version doesn't store yet has to come out as 0 or false, not as bytes of
            // another field.
            EXPECT_EQ(angle->look.arrow2, isFour && version >= 12 ? 2 : 0);
            EXPECT_EQ(angle->look.marker, version >= 19);
        }
}
