#include "measure/objects/ellipsefit.h"

#include "measure/objects/geometry.h"
#include "testprogram.h"

#include <numbers>

using std::numbers::pi;

namespace {

// Points on an ellipse that rises by an angle, on whole pixels as a user clicks them.
std::array<QPoint, 5> ClicksOn(QPointF center, double a, double b, double angle)
{
    std::array<QPoint, 5> clicks;
    for (size_t i = 0; i < clicks.size(); ++i) {
        const double turn = 0.4 + double(i) * 2 * pi / 5, x = a * std::cos(turn), y = b * std::sin(turn);
        clicks[i] =
            (center + QPointF(x * std::cos(angle) + y * std::sin(angle), y * std::cos(angle) - x * std::sin(angle)))
                .toPoint();
    }
    return clicks;
}

} // namespace

TEST(EllipseFit, FindsEllipsesAnywhere)
{
    const struct {
        const char* what;
        QPointF center;
        double a, b, angle; // degrees
    } rows[] = {
        {"level", {500, 400}, 300, 100, 0},
        {"rising", {500, 400}, 300, 100, 30},
        {"falling", {500, 400}, 300, 100, 150},
        {"upright", {500, 400}, 300, 100, 90},
        {"through the corner of the image", {300, 0}, 300, 100, 0},
        {"around the corner of the image", {0, 0}, 300, 100, 45},
        {"far out", {120000, 90000}, 300, 100, 60},
        {"as large as any image", {60000, 50000}, 50000, 30000, 10},
        {"flat", {5000, 4000}, 3000, 60, 20},
    };
    for (const auto& row : rows) {
        SCOPED_TRACE(row.what);
        const auto fit = FitEllipseFivePoints(ClicksOn(row.center, row.a, row.b, row.angle * pi / 180));
        ASSERT_TRUE(fit);
        EXPECT_LT(PointDistance(fit->center, row.center), 2);
        EXPECT_NEAR(fit->semiMajor, row.a, 5);
        EXPECT_NEAR(fit->semiMinor, row.b, 2);
        const double angle = LineAngle({}, fit->along) * 180 / pi;
        EXPECT_NEAR(std::remainder(angle - row.angle, 180), 0, 0.5);
    }
}

TEST(EllipseFit, CirclesAreExact)
{
    for (QPoint center : {QPoint(0, 0), QPoint(5, 0), QPoint(100003, 70001)}) {
        const auto fit =
            FitEllipseFivePoints(std::array{center + QPoint(5, 0), center + QPoint(-3, 4), center + QPoint(0, -5),
                                            center + QPoint(-4, -3), center + QPoint(4, 3)});
        ASSERT_TRUE(fit);
        EXPECT_LT(PointDistance(fit->center, center), 1e-9);
        EXPECT_NEAR(fit->semiMajor, 5, 1e-9);
        EXPECT_NEAR(fit->semiMinor, 5, 1e-9);
    }
}

TEST(EllipseFit, RefusesWhatIsNone)
{
    const struct {
        const char* what;
        std::array<QPoint, 5> points;
    } rows[] = {
        {"on a line", {{{10, 10}, {20, 20}, {30, 30}, {40, 40}, {55, 55}}}},
        {"three on a line", {{{10, 10}, {20, 20}, {30, 30}, {10, 40}, {50, 5}}}},
        {"on two parallel lines", {{{10, 13}, {20, 20}, {30, 27}, {110, 20}, {130, 34}}}},
        {"two are the same", {{{10, 10}, {50, 20}, {30, 60}, {50, 20}, {5, 40}}}},
        {"a hyperbola", {{{10, 100}, {20, 50}, {50, 20}, {100, 10}, {-10, -100}}}},
        {"a parabola", {{{0, 0}, {10, 100}, {-10, 100}, {20, 400}, {-30, 900}}}},
    };
    for (const auto& row : rows)
        EXPECT_FALSE(FitEllipseFivePoints(row.points)) << row.what;
    EXPECT_FALSE(FitEllipseThreePoints(std::array{QPoint(10, 10), QPoint(50, 10), QPoint(50, 10)}));
}

TEST(EllipseFit, ThreeCornersHoldOne)
{
    const struct {
        std::array<QPoint, 3> corners;
        QPointF along;
    } rows[] = {
        {{{{10, 10}, {50, 10}, {50, 30}}}, {1, 0}},
        {{{{50, 10}, {50, 50}, {30, 50}}}, {0, 1}},
        {{{{10, 10}, {10, 30}, {50, 30}}}, {1, 0}},
    };
    for (const auto& row : rows) {
        const auto fit = FitEllipseThreePoints(row.corners);
        ASSERT_TRUE(fit);
        EXPECT_EQ(fit->center, (QPointF(row.corners[0]) + row.corners[2]) / 2);
        EXPECT_EQ(fit->semiMajor, 20);
        EXPECT_EQ(fit->semiMinor, 10);
        EXPECT_EQ(fit->along, row.along);
    }
}
