/*
 * Checks that the motion between two pictures is found, that pictures without a common scene are
 * refused, and that warping undoes a motion. The pictures are computed from a scene and a known
 * transform, so the right answer is exact. Where both pictures of a pair have noise, their seeds
 * differ; equal noise would itself match at no shift.
 */
#include "platform/sebrinox/matcher.h"

#include "scenes.h"

#include <QLineF>
#include <gtest/gtest.h>

namespace {
constexpr QSize kSceneSize(240, 180);

// A disc of radius 14 in the middle of the scene. Its brightness falls along a logistic curve, and
// a larger edge makes it softer.
Scene Planet(double edge)
{
    return [edge](double x, double y) { return 4 + 180 / (1 + std::exp((std::hypot(x - 120, y - 90) - 14) / edge)); };
}

Scene StarScene(unsigned seed)
{
    return Spots(seed, 110, kSceneSize, 12, 25, 220, 1.5);
}
} // namespace

TEST(Matcher, FindsAKnownMotion)
{
    const Scene sharp = Specimen(1, kSceneSize);
    const Scene dim = [=](double x, double y) { return 20 + 0.4 * sharp(x, y); };
    const struct {
        const char* what;
        Scene reference, frame;
        QTransform moved;
        double noise, within;
    } rows[] = {
        {"a shift", sharp, sharp, Moved(kSceneSize, 3.3, -7.6), 0, 0.03},
        {"a far shift", sharp, sharp, Moved(kSceneSize, -61.5, 38.25), 0, 0.03},
        {"noisy", sharp, sharp, Moved(kSceneSize, 5.5, 2.25), 20, 0.1},
        {"defocused", sharp, Specimen(1, kSceneSize, 4), Moved(kSceneSize, -4.7, 9.4), 1, 0.1},
        {"dimmed", sharp, dim, Moved(kSceneSize, 1.2, 0.4), 2, 0.1},
        {"a planet on black", Planet(1), Planet(2), Moved(kSceneSize, 40.3, -25.8), 6, 0.1},
        {"focus breathing", sharp, Specimen(1, kSceneSize, 1.5), Moved(kSceneSize, 2, 1, 0, 1.13), 1, 0.3},
        {"a field that has turned a little", StarScene(2), StarScene(2), Moved(kSceneSize, 6.1, 3.7, 0.8), 4, 0.15},
        {"and far", StarScene(2), StarScene(2), Moved(kSceneSize, -9, 4, 131), 4, 0.15},
    };
    for (const auto& row : rows) {
        SCOPED_TRACE(row.what);
        FrameMatcher matcher(Picture(row.reference, kSceneSize, {}, row.noise, 1));
        const auto found = matcher.Find(Picture(row.frame, kSceneSize, row.moved, row.noise, 2));
        EXPECT_TRUE(found);
        // Two points far apart also show errors of turn and scale. Without a result, value_or
        // compares the true motion with itself, so only the check above fails.
        for (const QPointF point : {QPointF(40, 30), QPointF(200, 150)})
            EXPECT_LT(QLineF(found.value_or(row.moved).map(point), row.moved.map(point)).length(), row.within);
    }
}

TEST(Matcher, RefusesOtherScenes)
{
    const Scene flat = [](double, double) { return 90; };
    const struct {
        const char* what;
        Scene reference, frame;
    } rows[] = {
        {"another specimen", Specimen(1, kSceneSize), Specimen(2, kSceneSize)},
        {"other stars", StarScene(2), StarScene(3)},
        {"the planet is gone", Planet(1), flat},
        {"only noise", flat, flat},
    };
    for (const auto& row : rows) {
        SCOPED_TRACE(row.what);
        FrameMatcher matcher(Picture(row.reference, kSceneSize, {}, 3, 1));
        EXPECT_FALSE(matcher.Find(Picture(row.frame, kSceneSize, {}, 3, 2)));
    }
    // Each round has new noise and another fraction of a pixel in the shift.
    for (int i = 0; i < 6; ++i) {
        FrameMatcher planet(Picture(Planet(1), kSceneSize, {}, 3, 2 * i + 1));
        EXPECT_FALSE(planet.Find(
            Picture(Specimen(1, kSceneSize), kSceneSize, Moved(kSceneSize, 20.3 + 1.37 * i, -15.8 + 0.61 * i))))
            << "some spot always looks like a planet";
    }
    FrameMatcher tiny(Picture(flat, {3, 1}, {}, 9, 1));
    EXPECT_FALSE(tiny.Find(Picture(flat, {3, 1}, {}, 9, 2)));
}

TEST(Matcher, AlignsInPlaceAndFillsFromTheReference)
{
    const Scene scene = Specimen(4, kSceneSize);
    FrameMatcher matcher(Picture(scene, kSceneSize));
    PackedDib work = Picture(scene, kSceneSize, Moved(kSceneSize, 20.5, -11.3, 2));
    ASSERT_TRUE(dulex_matcher(work, matcher));
    // No rim is left out here, so the margins uncovered by the shift of 20.5 pixels count too and
    // must come from the reference.
    EXPECT_LT(Distance(work, Picture(scene, kSceneSize)), 1.2);
}

TEST(Matcher, WarpsPicturesOfAnyWidth)
{
    // 40,000 columns are more than a signed 16-bit number can hold. The turn of 0.005 degrees
    // moves the ends up or down by 1.7 pixels; with the shift of 1.3 that stays within the rim of
    // 8.
    const QSize size(40'000, 32);
    const QTransform moved = Moved(size, 5.5, -1.3, 0.005);
    const Scene waves = [](double x, double y) { return 128 + 90 * std::sin(x / 9) * std::cos(y / 7); };
    const PackedDib wanted = Picture(waves, size);
    const PackedDib black = Picture([](double, double) { return 0; }, size);
    EXPECT_LT(Distance(WarpOntoReference(Picture(waves, size, moved), moved, black), wanted, 8), 1.2);
}

TEST(Matcher, EntropyNamesTheSharpest)
{
    const QSize size(80, 60);
    // The blurs are 3, 1.5, 0 and 1.5, so index 2 is the sharp one.
    EXPECT_EQ(dulex_entropy(4, [&](int index) { return Picture(Specimen(1, size, std::abs(index - 2) * 1.5), size); }),
              2);
}
