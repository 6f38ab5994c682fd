/*
 * Feeds computed frames to a live stack and checks the picture, status and exposure count that its
 * callback hands back. The frames come from scenes with known drift and noise, so the right result
 * can be worked out beforehand. A small fixture keeps the values of the latest callback and counts
 * on it having run before the add call returns.
 */
#include "platform/sebrinox/livestack.h"

#include "platform/sebrinox/scenes.h"

#include <gtest/gtest.h>

namespace {

constexpr QSize kSize(200, 150);

// The callback writes through this, so a Stack must stay where it was built. handle is declared
// last so that it is destroyed first, while the fields it writes to still exist.
struct Stack {
    Stack(LiveStackMode mode, LiveStackType type, int number, bool align)
        : handle(sebrinox_livestack_new(mode, type,
                                        [this](LiveStackStatus newStatus, const PackedDib& image, int newExposures) {
                                            status = newStatus;
                                            exposures = newExposures;
                                            if (image) stacked = image;
                                        }))
    {
        sebrinox_livestack_setnum(*handle, number);
        sebrinox_livestack_setalign(*handle, align);
    }
    LiveStackStatus Add(const PackedDib& frame)
    {
        sebrinox_livestack_add(*handle, frame);
        return status;
    }

    LiveStackStatus status{};
    PackedDib stacked;
    int exposures = 0;
    LiveStackHandle handle;
};

Scene Stars(unsigned seed)
{
    return Spots(seed, 80, kSize, 40, 60, 200, 2);
}

// A striped disc of radius 30 whose rim falls off linearly between 28.5 and 31.5 pixels.
double Planet(double x, double y)
{
    return 40 + std::clamp(0.5 + (30 - std::hypot(x - 100, y - 75)) / 3, 0.0, 1.0) * (140 + 25 * std::sin(y / 3));
}

Scene Even(double level)
{
    return [level](double, double) { return level; };
}

} // namespace

TEST(LiveStack, AlignsWhatDriftsAndTurns)
{
    const struct {
        LiveStackType type;
        Scene scene;
        double degrees; // a frame
    } rows[] = {{LiveStackType::DeepSky, Stars(3), 0.6}, {LiveStackType::Planet, Planet, 0}};
    for (const auto& row : rows) {
        constexpr double kNoise = 6;
        Stack stack(LiveStackMode::Average, row.type, 9, true);
        for (int i = 0; i < 9; ++i)
            ASSERT_EQ(
                stack.Add(Picture(row.scene, kSize, Moved(kSize, 1.3 * i, -0.7 * i, row.degrees * i), kNoise, i + 1)),
                LiveStackStatus::Normal);
        // Nine frames cut the noise from 6 to 6 / 3 = 2, so 2.2 is the limit. The last frame is
        // shifted by 10.4 pixels and turned by up to 4.8 degrees; the rim of 20 leaves out what
        // that uncovers.
        EXPECT_LT(Distance(stack.stacked, Picture(row.scene, kSize), 20), 1.1 * kNoise / 3) << int(row.type);
    }
}

TEST(LiveStack, NoiseFallsWithTheRootOfTheNumberAndStaysThere)
{
    constexpr QSize kSmall(64, 64);
    Stack stack(LiveStackMode::Average, LiveStackType::Planet, 16, false);
    for (int count = 1; count <= 64; ++count) {
        stack.Add(Picture(Even(100), kSmall, {}, 20, count));
        // At most 16 frames count: 20 falls to 10 after 4 and to 5 after 16, and remains 5 up to
        // 64.
        const double expected = 20 / std::sqrt(std::min(count, 16));
        EXPECT_NEAR(Distance(stack.stacked, Picture(Even(100), kSmall)), expected, 0.06 * expected) << count;
    }
}

TEST(LiveStack, AddsUpToWhiteAndBeginsAnewWithOtherFrames)
{
    Stack stack(LiveStackMode::Additive, LiveStackType::Planet, 3, false);
    const auto add = [&](int width, uint16_t level) {
        PackedDib frame(width, 1, 12);
        std::fill_n(EditRows<uint16_t>(frame)[0], width, level);
        stack.Add(frame);
        return ReadRows<uint16_t>(stack.stacked)[0][0];
    };
    for (const int sum : {1000, 2000, 3000, 3000}) {
        EXPECT_EQ(add(8, 1000), sum);
        EXPECT_EQ(stack.exposures, sum / 1000);
    }
    // Another width starts a new sum. The second frame would make 6000, which stops at 4095, the
    // white of 12 bits.
    EXPECT_EQ(add(4, 3000), 3000);
    EXPECT_EQ(add(4, 3000), 4095);
}

TEST(LiveStack, LevelsActOnTheWholeStackAlsoUnderClouds)
{
    const PackedDib stars = Picture(Stars(3), kSize), clouds = Picture(Even(40), kSize);
    PackedDib brighter = stars; // the mean of the sky is 40.5
    MapSamples(brighter, [](int sample, int) { return std::min(255, sample + 1); });
    for (const auto& [mode, exposures] : {std::pair(LiveStackMode::Average, 1), {LiveStackMode::Additive, 2}}) {
        Stack stack(mode, LiveStackType::DeepSky, 5, true);
        const auto sky = [&] { return int(stack.stacked.Row(0)[0]); };
        stack.Add(stars);
        sebrinox_livestack_setlevels(*stack.handle, {.low = {40, 40, 40, 40}, .high = {50, 50, 50, 50}});
        EXPECT_EQ(stack.Add(brighter), LiveStackStatus::Normal);
        // The sky is 40 and then 41, so (40.5 - 40) / 10 * 255 = 12.75; the additive stack shows
        // twice that.
        EXPECT_NEAR(sky(), 12.75 * exposures, 0.5);
        sebrinox_livestack_setlevels(*stack.handle, {});
        // The clouds add nothing, yet the callback delivers the stack again, now without the
        // levels.
        EXPECT_EQ(stack.Add(clouds), LiveStackStatus::NoStars);
        EXPECT_NEAR(sky(), 40.5 * exposures, 0.5);
        EXPECT_EQ(stack.exposures, exposures);
    }
}

TEST(LiveStack, TellsWhyItLeavesAFrameOut)
{
    const PackedDib clouds = Picture(Even(40), kSize, {}, 5), stars = Picture(Stars(3), kSize);
    EXPECT_EQ(Stack(LiveStackMode::Average, LiveStackType::Planet, 5, true).Add(clouds),
              LiveStackStatus::ValidationFailed);
    Stack stack(LiveStackMode::Average, LiveStackType::DeepSky, 5, true);
    EXPECT_EQ(stack.Add(Picture(Planet, kSize)), LiveStackStatus::NoStars);
    EXPECT_EQ(stack.Add(stars), LiveStackStatus::Normal);
    EXPECT_EQ(stack.Add(clouds), LiveStackStatus::NoStars);
    EXPECT_EQ(stack.Add(Picture(Stars(4), kSize)), LiveStackStatus::NoMatches);
    EXPECT_EQ(stack.Add(stars), LiveStackStatus::Normal);
    // The mean of equal frames is the frame itself, so a trace of the refused ones would show.
    EXPECT_TRUE(SameImage(stack.stacked, stars));
}
