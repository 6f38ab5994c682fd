/*
 * Checks the table that shows an object's points and results, and what happens when a point is
 * typed into it. ResultsOf and PointsOf turn the rows from FillSheet into values that are easy to
 * compare, while BeginDrawing leaves an object in the middle of being drawn. Typed points go in
 * through SetPointFromSheet and are read back from the table, so both directions are covered. The
 * last two tests look at the measured values themselves.
 */
#include "measure/objects/objectsheet.h"

#include "objecttest.h"

#include <gmock/gmock.h>

using namespace Qt::StringLiterals;
using M = MeasureMode;
using Points = std::vector<QPoint>;

namespace {

// "|Width=10|Height=5|"
std::string ResultsOf(const Mobj& object)
{
    // The leading bar puts one on both sides of every row, so a test can look for a whole row,
    // even the first.
    QString text = u"|"_s;
    for (const SheetResultRow& row : FillSheet(object).results)
        text += row.name + u'=' + row.text + u'|';
    return text.toStdString();
}

Points PointsOf(const Mobj& object)
{
    Points points;
    for (const SheetPoint& row : FillSheet(object).points)
        points.push_back(row.point);
    return points;
}

// The last point follows the mouse.
std::unique_ptr<Mobj> BeginDrawing(const Desk& desk, M mode, const Points& points)
{
    auto object = MakeMobj(desk.scene, mode);
    object->Begin(points[0]);
    // Stops one short, since the last point goes to TrackPoint and stays open. There must be at
    // least one point.
    for (size_t i = 1; i + 1 < points.size(); ++i)
        object->AddPoint(points[i], {});
    object->TrackPoint(points.back(), {});
    return object;
}

} // namespace

TEST(ObjectSheet, KeepsATypedCoordinateAndLetsTheRestFollow)
{
    const Points level{{10, 10}, {50, 10}, {10, 30}, {50, 30}}, sloped{{10, 10}, {50, 30}, {10, 40}, {50, 60}};
    const struct {
        const char* what;
        M mode;
        Points clicks;
        int point;
        QPoint typed;
        Points expected;
    } rows[] = {
        {"along", M::Parallel2, level, 3, {70, 30}, {{10, 10}, {50, 10}, {10, 30}, {70, 30}}},
        {"across", M::Parallel2, level, 3, {50, 45}, {{10, 10}, {50, 10}, {10, 45}, {50, 45}}},
        {"x on a slope", M::Parallel2, sloped, 3, {70, 60}, {{10, 10}, {50, 30}, {10, 40}, {70, 70}}},
        {"y on a slope", M::Parallel2, sloped, 0, {10, 20}, {{30, 20}, {50, 30}, {10, 40}, {50, 60}}},
        {"across a vertical",
         M::Vertical4,
         {{10, 10}, {50, 10}, {30, 20}, {30, 60}},
         2,
         {35, 20},
         {{10, 10}, {50, 10}, {35, 20}, {35, 60}}},
        {"the foot",
         M::Vertical3,
         {{10, 10}, {50, 10}, {30, 40}},
         3,
         {42, 10},
         {{10, 10}, {50, 10}, {42, 40}, {42, 10}}},
        {"the foot can't leave its line",
         M::Vertical3,
         {{10, 10}, {50, 10}, {30, 40}},
         3,
         {30, 15},
         {{10, 10}, {50, 10}, {30, 40}, {30, 10}}},
        {"the foot follows",
         M::Vertical3,
         {{10, 10}, {50, 10}, {30, 40}},
         2,
         {20, 40},
         {{10, 10}, {50, 10}, {20, 40}, {20, 10}}},
        {"free lines", M::FlatnessRatio, level, 3, {50, 45}, {{10, 10}, {50, 10}, {10, 30}, {50, 45}}},
    };
    Desk desk;
    for (const auto& row : rows) {
        const auto object = desk.Draw(row.mode, row.clicks);
        // The coordinate that differs from the old one is kept and the other is worked out. On the
        // slope of 1/2, x = 70 for the last point gives y = 40 + 60 / 2 = 70; y = 20 for the first
        // gives x = 50 - 20 = 30.
        object->SetPointFromSheet(row.point, row.typed);
        EXPECT_EQ(PointsOf(*object), row.expected) << row.what;
    }
}

TEST(ObjectSheet, ShowsWhatAnObjectHasWhileItIsDrawn)
{
    const struct {
        M mode;
        Points points;
        const char* shown;
    } rows[] = {
        {M::Polygon, {{10, 10}, {50, 10}, {50, 40}}, "=30.00|"}, // the edge at the mouse
        {M::LineMulti, {{10, 10}, {50, 10}, {70, 10}}, "=20.00|"},
        {M::TwoCircles1, {{20, 20}, {30, 20}}, "|Area.1=314.16|Area.2=n/a|"},
        {M::Parallel2, {{10, 10}, {50, 10}}, "|Length=40.00|Distance=n/a|"},
        {M::Rectangle2, {{10, 10}, {20, 15}}, "|Width=10|Height=5|"},
    };
    Desk desk;
    for (const auto& row : rows)
        EXPECT_THAT(ResultsOf(*BeginDrawing(desk, row.mode, row.points)), testing::HasSubstr(row.shown));

    const Points clicks{{10, 10}, {60, 20}, {50, 70}, {20, 60}, {5, 30}, {90, 40}, {95, 80}, {70, 90}};
    for (const MobjKind& kind : MobjKinds()) {
        if (kind.objectClass == ObjectClass::None || kind.points == 1) continue;
        // Kinds that take any number of points have 0 here and are tried with up to 4.
        for (int count = 2; count <= (kind.points ? kind.points : 4); ++count) {
            const auto object = BeginDrawing(desk, kind.mode, {clicks.begin(), clicks.begin() + count});
            // Up to two empty results may stand; a third fails, as does a number that came out as
            // nan or inf.
            EXPECT_THAT(ResultsOf(*object), testing::Not(testing::ContainsRegex("nan|inf|=\\|.*=\\|.*=\\|")))
                << int(kind.mode) << " with " << count;
        }
    }
}

TEST(ObjectSheet, TwoCirclesHaveNoSingleCenter)
{
    Desk desk;
    EXPECT_FALSE(desk.Draw(M::TwoCircles1, {{20, 20}, {30, 20}, {20, 60}, {40, 60}})->GetValues().center);
}

TEST(ObjectSheet, ALevelEllipseHasNoAngle)
{
    Desk desk;
    // The shifts carry the clicks as far as (1014, 1283), far beyond the usual image of a Desk.
    desk.scene.image = {0, 0, 2000, 2000};
    for (int shift = 0; shift < 60; ++shift) {
        // These lie on a level ellipse around (591, 629) with half axes of 10 and 5, where x² / 4
        // + y² = 25: the last click is 6 and 4 away, which gives 9 + 16.
        Points clicks{{583, 626}, {591, 634}, {591, 624}, {601, 629}, {597, 633}};
        for (QPoint& click : clicks)
            click += QPoint(7 * shift, 11 * shift);
        // Compared exactly, so any remainder of rounding fails, at whichever shift it appears.
        EXPECT_EQ(desk.Draw(M::Ellipse5, clicks)->GetValues().angle, 0.0) << shift;
    }
}
