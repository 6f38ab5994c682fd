/*
 * Draws the night scene row by row into a field with one value for each pixel. A row begins with
 * the glow of the sky, AddStar and AddPlanet add their light to it, and the sum is stored as its
 * square root. Rows don't depend on each other, so bands of them can be drawn in parallel, each
 * with its own buffers. The stars are made once and only read afterwards.
 */
#include "platform/sarnix/lightfield.h"

#include "base/parallel.h"
#include "platform/sarnix/simulated/texture.h"

#include <algorithm>
#include <cmath>
#include <random>

// A field of stars with a banded planet and its moons. Light is counted in parts of the brightest star's middle.

namespace {

// By how much the blur grows with each step away from focus 500: 100 steps make 2 pixels.
constexpr float kStarBlurPerFocus = 0.02f;
constexpr float kSharpestStar = 1.6f;
constexpr float kGlow = 6e-6f; // of the sky;
constexpr float kPlanet = 0.06f;

struct Star {
    float x, y;
    float light; // in its middle when it is sharp
};

// The middle and the half width, in the same pixels of the sensor as the stars.
constexpr float kPlanetX = 1600, kPlanetY = 960, kRadius = 185;

std::vector<Star> MakeStars()
{
    // The fixed seed keeps the sky the same in each run. One draw more or less in the loop would
    // move the stars after it.
    std::mt19937 random(1610);
    const auto between = [&](double low, double high) {
        return float(low + (high - low) * double(random()) / double(std::mt19937::max()));
    };
    std::vector<Star> stars;
    for (int i = 0; i < 1400; ++i) { // many faint ones, few bright ones
        // The exponent is spread evenly, so halfway a star has 10^-2.1, or 0.008, of the full
        // light, before the last factor dims it further.
        const Star star{between(-kSceneEdge, kSky.width() + kSceneEdge),
                        between(-kSceneEdge, kSky.height() + kSceneEdge),
                        std::pow(10.0f, -between(0, 1) * 4.2f) * between(0.3, 1)};
        if (std::hypot(star.x - kPlanetX, star.y - kPlanetY) > kRadius + 8) stars.push_back(star); // not behind it
    }
    for (const float distance : {-3.4f, -1.7f, 2.2f, 5.1f}) // the moons, on a line through the planet
        stars.push_back({kPlanetX + distance * kRadius, kPlanetY - 0.18f * distance * kRadius, 0.15f});
    return stars;
}

void AddStar(std::vector<float>& row, const Star& star, const SceneView& view, double y)
{
    // Its light spreads over a wider spot out of focus, and over the pixels that are read as one.
    const float blur = kStarBlurPerFocus * std::abs(500 - float(view.focus));
    // The variance of a Gaussian spot. Independent blurs add up by their squares; n pixels read as
    // one add (n * n - 1) / 12, which is 0.25 for two.
    const float width = kSharpestStar * kSharpestStar + blur * blur + float(view.scale * view.scale - 1) / 12;
    // A wider spot gets a lower peak, so the star's whole light stays the same. 100 steps out of
    // focus the width is 2.56 + 4 = 6.56, and the middle keeps 0.39 of its light.
    const float peak = star.light * kSharpestStar * kSharpestStar / width;
    // 4.5 standard deviations, where only 4e-5 of the peak is left to cut off.
    const float reach = 4.5f * std::sqrt(width);
    const float dy = float(y) - star.y;
    if (std::abs(dy) >= reach) return;
    const auto pixel = [&](float x) { return int((x + float(view.margin)) / float(view.scale)); };
    // For a star beside the field, first isn't below last and the loop does nothing.
    const int first = std::max(0, pixel(star.x - reach));
    const int last = std::min(int(row.size()), pixel(star.x + reach) + 1);
    for (int i = first; i < last; ++i) {
        const float dx = float(view.ToSensor(i)) - star.x;
        row[size_t(i)] += peak * std::exp(-(dx * dx + dy * dy) / (2 * width));
    }
}

void AddPlanet(std::vector<float>& row, const SceneView& view, double y, const std::vector<float>& clouds)
{
    const float blur = kSharpestStar + kStarBlurPerFocus * std::abs(500 - float(view.focus));
    const float v = (float(y) - kPlanetY) / kRadius;
    for (size_t i = 0; i < row.size(); ++i) {
        const float u = (float(view.ToSensor(int(i))) - kPlanetX) / kRadius;
        const float distance = u * u + v * v * 1.12f; // it spins, so it is flattened
        // Near the rim this is 0.5 + gap / (2 * blur), with the gap in pixels, so the edge fades
        // over the blur to both sides of it.
        const float inside = std::clamp(0.5f + (1 - distance) * kRadius / (4 * blur), 0.0f, 1.0f);
        if (inside == 0) continue;
        // Darkens from 1 in the middle to 0.35 at the rim. The soft edge reaches beyond a distance
        // of 1, where the root would otherwise be of a negative number.
        const float limb = 0.35f + 0.65f * std::sqrt(std::max(0.0f, 1 - distance));
        const float latitude = v + 0.05f * u * u + 0.03f * clouds[i];
        // Fades the bands instead of blurring them: 0.88 in focus, 0.51 at 500 steps from it.
        const float contrast = 1 / (1 + blur / 12);
        const float bands = 0.78f + contrast * (0.14f * std::sin(latitude * 17) + 0.08f * std::sin(latitude * 41 + 1));
        row[i] += kPlanet * inside * limb * (bands + contrast * 0.05f * clouds[i]);
    }
}

} // namespace

LightField DrawSky(const SceneView& view)
{
    static const std::vector<Star> stars = MakeStars();
    const QSize size = view.FieldSize();
    LightField field(size, 1);
    std::vector<float> positions;
    for (int x = 0; x < size.width(); ++x)
        positions.push_back(float(view.ToSensor(x)));
    const Texture coarse(1, 50, 9, positions), fine(2, 14, 4, positions);

    ForEachBand(size.height(), int64_t(size.width()) * 32, [&](int64_t first, int64_t last) {
        std::vector<float> row, clouds;
        for (int64_t line = first; line < last; ++line) {
            const double y = view.ToSensor(int(line));
            row.assign(size_t(size.width()), kGlow);
            for (const Star& star : stars)
                AddStar(row, star, view, y);
            // The flattened planet reaches 175 pixels up and down; the rest is room for its
            // blurred rim.
            if (std::abs(y - kPlanetY) < kRadius * 1.5) {
                clouds.assign(row.size(), 0.0f);
                coarse.AddRow(clouds.data(), y, 0.7f);
                fine.AddRow(clouds.data(), y, 0.5f);
                AddPlanet(row, view, y, clouds);
            }
            // The root saves the faint end: the glow of 6e-6 becomes 160, where a linear value
            // would be cut to 0. Overlapping lights can exceed 1, which wouldn't fit into 16 bits.
            std::ranges::transform(row, field.Row(int(line)),
                                   [](float light) { return uint16_t(65535 * std::sqrt(std::min(light, 1.0f))); });
        }
    });
    return field;
}
