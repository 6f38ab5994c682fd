/*
 * Makes zooms as integer fractions and steps them along a fixed row. Of and Fit don't clamp, so In
 * and Out also have to cope with ratios between and beyond the steps.
 */
#include "view/zoom.h"

#include <cmath>
#include <iterator>

namespace {

// What the zoom commands step through.
constexpr Zoom kSteps[] = {{1, 20}, {1, 16}, {1, 12}, {1, 8}, {1, 6}, {1, 4}, {1, 3},  {1, 2}, {2, 3},
                           {1, 1},  {2, 1},  {3, 1},  {4, 1}, {6, 1}, {8, 1}, {12, 1}, {16, 1}};

} // namespace

Zoom Zoom::Clamped(Zoom zoom)
{
    if (zoom.num <= 0 || zoom.den <= 0) return {};
    if (zoom.Ratio() < kSteps[0].Ratio()) return kSteps[0];
    if (zoom.Ratio() > std::rbegin(kSteps)->Ratio()) return *std::rbegin(kSteps);
    return zoom;
}

Zoom Zoom::Of(double ratio)
{
    constexpr int kParts = 100000;
    return {std::max(1, int(std::lround(std::min(ratio, 1000.0) * kParts))), kParts};
}

Zoom Zoom::Fit(QSize image, QSize room)
{
    if (image.isEmpty() || room.isEmpty()) return {};
    // Cross products in 64 bits compare the proportions without overflow. An image of 4000 x 3000
    // in a room of 1000 x 1000 gives 3,000,000 < 4,000,000: the width decides, and the zoom is
    // 1000/4000.
    const bool wide = int64_t(room.width()) * image.height() < int64_t(room.height()) * image.width();
    return wide ? Zoom{room.width(), image.width()} : Zoom{room.height(), image.height()};
}

Zoom Zoom::In() const
{
    for (const Zoom& step : kSteps)
        if (step.Ratio() > Ratio() * 1.001) return step;
    return *this;
}

Zoom Zoom::Out() const
{
    // The margin skips the step that the zoom already stands on: Of(2.0 / 3) is 66667/100000,
    // slightly above 2/3, and would otherwise step out to 2/3 again.
    for (auto step = std::rbegin(kSteps); step != std::rend(kSteps); ++step)
        if (step->Ratio() < Ratio() * 0.999) return *step;
    return Of(Ratio() / 2); // only images that don't fit at the smallest step get that far
}
