#include "measure/objects/geometry.h"

#include <gtest/gtest.h>
#include <numbers>

using std::numbers::pi;

TEST(Geometry, Angles)
{
    EXPECT_DOUBLE_EQ(LineAngle({0, 0}, {10, -10}), pi / 4); // up to the right
    EXPECT_DOUBLE_EQ(LineAngle({10, -10}, {0, 0}), pi / 4);
    EXPECT_DOUBLE_EQ(LineAngle({0, 0}, {10, 10}), 3 * pi / 4);
    EXPECT_DOUBLE_EQ(LineAngle({5, 0}, {5, 9}), pi / 2);
    EXPECT_DOUBLE_EQ(LineAngle({9, 5}, {0, 5}), 0);

    EXPECT_DOUBLE_EQ(VertexAngle({0, 0}, {5, 0}, {9, 0}), pi);
    EXPECT_DOUBLE_EQ(VertexAngle({5, 0}, {0, 0}, {9, 0}), 0);
    EXPECT_DOUBLE_EQ(VertexAngle({0, 5}, {0, 0}, {9, 0}), pi / 2);
    EXPECT_DOUBLE_EQ(VertexAngle({0, 5}, {0, 5}, {9, 0}), 0);
}

TEST(Geometry, SnapsPointsToLines)
{
    const struct {
        const char* what;
        QPoint a, b, point, onLine, onPerpendicular;
    } rows[] = {
        {"level", {0, 5}, {10, 5}, {7, 9}, {7, 5}, {10, 9}},
        {"upright", {5, 0}, {5, 10}, {9, 7}, {5, 7}, {9, 10}},
        {"flat: x stays on it, y square to it", {0, 0}, {10, 5}, {7, 9}, {7, 4}, {8, 9}},
        {"steep: the other way round", {0, 0}, {5, 10}, {9, 7}, {4, 7}, {9, 8}},
        {"no line at all", {3, 4}, {3, 4}, {9, 7}, {9, 4}, {9, 4}},
    };
    for (const auto& row : rows) {
        SCOPED_TRACE(row.what);
        EXPECT_EQ(SnapToLine(row.a, row.b, row.point), row.onLine);
        EXPECT_EQ(SnapToPerpendicular(row.a, row.b, row.point), row.onPerpendicular);
    }
}

TEST(Geometry, Lines)
{
    EXPECT_EQ(IntersectLines({0, 0, 10, 10}, {20, 0, 30, -10}), QPointF(10, 10)); // beyond their ends
    EXPECT_FALSE(IntersectLines({0, 0, 10, 10}, {5, 0, 15, 10}));
    EXPECT_TRUE(IsBetween({5, 5}, {0, 0}, {10, 10}));
    EXPECT_FALSE(IsBetween({11, 11}, {0, 0}, {10, 10}));
    EXPECT_FALSE(IsBetween({3, 11}, {3, 0}, {3, 10}));
    EXPECT_DOUBLE_EQ(PointLineDistance({0, 10}, {10, 0}, {20, 0}), 10);
    EXPECT_EQ(ProjectSegmentToParallel({0, 0}, {10, 0}, {50, 7}), QLineF(0, 7, 10, 7));
    EXPECT_EQ(LineAcrossRect({0, 0, 100, 50}, {20, 10}, {1, 0}), QLineF(20, 0, 20, 50));
    EXPECT_EQ(LineAcrossRect({0, 0, 100, 50}, {20, 10}, {1, -1}), QLineF(10, 0, 60, 50));
}

TEST(Geometry, LengthsAndAreas)
{
    const QPoint square[] = {{1, 1}, {11, 1}, {11, 11}, {1, 11}};
    EXPECT_DOUBLE_EQ(PolygonArea(square), 100);
    EXPECT_DOUBLE_EQ(PolylineLength(square, false), 30);
    EXPECT_DOUBLE_EQ(PolylineLength(square, true), 40);
    EXPECT_DOUBLE_EQ(PolylineLength({square, 1}, true), 0);
    EXPECT_NEAR(EllipsePerimeter(10, 10), 20 * pi, 1e-9);
    EXPECT_NEAR(EllipsePerimeter(20, 10), 96.8845, 1e-4);
}

TEST(Geometry, WhatIsThinIsHitAllTheSame)
{
    const HitMargins thin{0, 3.2}, thick{5, 3.2};
    EXPECT_TRUE(HitTestSegment({0, 0}, {50, 0}, {25, 1.6}, thin));
    EXPECT_FALSE(HitTestSegment({0, 0}, {50, 0}, {25, 1.7}, thin));
    EXPECT_TRUE(HitTestSegment({0, 0}, {50, 0}, {25, 5}, thick));
    EXPECT_FALSE(HitTestSegment({0, 0}, {50, 50}, {25, 30}, thin)); // in its box, but off the line
    EXPECT_TRUE(HitTestRect({0, 0, 10, 10}, {-5, 15}, thick));
    EXPECT_FALSE(HitTestRect({0, 0, 10, 10}, {-0.1, 5}, thin));
}
