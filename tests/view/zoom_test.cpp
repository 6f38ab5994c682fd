/*
 * Checks the arithmetic of zoom ratios and of the ruler that depends on them, mostly with tables
 * of inputs and expected results. Zooms are compared as fractions, so a fit of 1:5 has to come out
 * exactly. The last test goes through a whole view, because those ticks depend on the calibration
 * of the image as well as on the zoom.
 */
#include "view/zoom.h"

#include "view/ruler.h"
#include "view/scopeview.h"
#include "view/shell.h"
#include "view/stillimage.h"

#include <gtest/gtest.h>

TEST(Zoom, FitShowsTheWholeImage)
{
    // The smaller ratio wins: 800/4000 is 1/5 and 600/2000 is 3/10, so the first row gives 1/5.
    // The last row gives 1/250, far below the 1/20 at which Clamped stops.
    const struct {
        QSize image, room;
        Zoom expected;
    } rows[] = {
        {{4000, 2000}, {800, 600}, {1, 5}},  // the width decides
        {{2000, 4000}, {800, 600}, {3, 20}}, // the height decides
        {{100, 100}, {800, 600}, {6, 1}},    // enlarged
        {{0, 0}, {800, 600}, {1, 1}},        // no image
        {{100, 100}, {0, 0}, {1, 1}},        // no room yet
        {{200000, 100000}, {800, 600}, {1, 250}},
    };
    for (const auto& row : rows)
        EXPECT_EQ(Zoom::Fit(row.image, row.room), row.expected) << row.image.width() << " in " << row.room.width();
}

TEST(Zoom, StepsLeadUpAndDownTheSameRow)
{
    std::vector<int> up, down;
    // In() returns the same zoom at the top, which ends the loop before 1600 is added. The way
    // down therefore starts one step below 16:1.
    for (Zoom zoom{1, 20}; !(zoom == zoom.In()); zoom = zoom.In())
        up.push_back(zoom.Percent());
    EXPECT_EQ(up, (std::vector{5, 6, 8, 13, 17, 25, 33, 50, 67, 100, 200, 300, 400, 600, 800, 1200}));
    for (Zoom zoom = Zoom{16, 1}.Out(); down.size() < up.size(); zoom = zoom.Out())
        down.insert(down.begin(), zoom.Percent());
    EXPECT_EQ(down, up);
    EXPECT_EQ(Zoom::Of(0.37).In(), (Zoom{1, 2})); // from between two steps
    EXPECT_EQ(Zoom::Of(0.37).Out(), (Zoom{1, 3}));
}

TEST(Zoom, StaysInItsLimits)
{
    EXPECT_EQ(Zoom::Clamped({1, 100}), (Zoom{1, 20}));
    EXPECT_EQ(Zoom::Clamped({100, 1}), (Zoom{16, 1}));
    EXPECT_EQ(Zoom::Clamped({3, 0}), (Zoom{1, 1}));
    EXPECT_EQ(Zoom::Clamped({2, 3}), (Zoom{2, 3}));
}

TEST(Ruler, TicksKeepTheirDistance)
{
    // Step times scale stays between 5 and 25 in these rows.
    const struct {
        double scale;
        int step;
    } rows[] = {{0.01, 500}, {0.04, 200}, {0.1, 100}, {0.5, 50}, {0.51, 20}, {1, 10}, {2, 10}, {4, 5}, {8, 2}, {16, 1}};
    for (const auto& row : rows)
        EXPECT_EQ(ComputeRulerTickStep({row.scale, {}}), row.step) << row.scale;
}

TEST(Ruler, CountsInTheUsersUnit)
{
    // At 2e6 pixels per metre and 1e6 units in a metre, a unit is 2 pixels. Zoom 4 makes that 8 on
    // the screen, so a major step of 20 units takes 160.
    const struct {
        double scale;  // pixels per metre
        double factor; // units in a metre
        double zoom;
        double major;
        const char* third; // number
    } rows[] = {
        {2e6, 1e6, 1, 100, "200"}, // 200 pixels
        {2e6, 1e6, 4, 20, "40"},      {2e6, 1e3, 1, 0.1, "0.2"}, {3e3, 1e3, 0.05, 1000, "2000"},
        {1e9, 1e6, 16, 0.01, "0.02"}, {0, 1e6, 1, 100, "200"}, // no calibration: pixels
        {2e6, 0, 1, 100, "200"},
    };
    for (const auto& row : rows) {
        CScopeView view(ViewKind::Still, std::make_unique<StillImage>());
        view.Still()->Load(PackedDib(8, 8, 8), {});
        view.Still()->SetCalibrationScale(row.scale);
        view.SetZoomRatio(Zoom::Of(row.zoom));
        RulerUnit unit;
        unit.Set(row.factor, QString());
        const RulerTicks ticks = ComputeRulerTicks(view, unit);
        EXPECT_NEAR(ticks.major, row.major, 1e-9) << row.scale << ' ' << row.factor;
        // Ten ticks make one major step, so tick 20 reads twice that: 40 for a major step of 20.
        EXPECT_EQ(ticks.Number(20), QLatin1String(row.third));
    }
}
