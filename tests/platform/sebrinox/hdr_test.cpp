/*
 * Merges made-up exposures of a random texture whose true look is known. The scenes are cut from a
 * larger picture, so that frames can be shifted against each other, and the result is compared
 * with the texture before light and shade were laid over it.
 */
#include "platform/sebrinox/hdr.h"

#include "scene.h"

#include <gtest/gtest.h>

namespace {
// The parts count from the frame's corner. The light changes at column 128 of the frame, 38
// columns away from both.
const cv::Rect kFrame(10, 10, 256, 192), kShade(20, 40, 70, 110), kSun(166, 40, 70, 110);

PackedDib Merge(const std::vector<PackedDib>& images)
{
    Progress progress;
    return dulex_hdr(images, progress);
}

TEST(Hdr, ShowsShadeAndSunOfShiftedExposuresInPlace)
{
    const cv::Mat texture = Blotches({276, 212}, 1), light = texture.clone();
    light.colRange(0, 138) /= 3;
    light.colRange(138, 276) *= 3;
    const struct {
        int bitCount, white;
    } rows[] = {{8, 255}, {24, 255}, {36, 4095}, {16, 4095}, {48, 65535}};
    for (const auto& [bitCount, white] : rows) {
        SCOPED_TRACE(bitCount);
        // The exposures differ by 9 times. The unshifted one comes last, and the result must lie
        // in its place.
        const PackedDib merged = Merge({DibOfScene(light(kFrame + cv::Point(5, -3)) * 3, bitCount, white),
                                        DibOfScene(light(kFrame - cv::Point(4, 6)) / 3, bitCount, white),
                                        DibOfScene(light(kFrame), bitCount, white)});
        ASSERT_EQ(merged.BitCount(), bitCount);
        const cv::Mat result = SceneOfDib(merged, white);
        EXPECT_LE(cv::norm(result, cv::NORM_INF), 1.0001);
        for (const cv::Rect& part : {kShade, kSun}) {
            cv::Mat likeness, mean, contrast, trueContrast;
            // Equal sizes give a single value. It ignores contrast, which is therefore checked on
            // its own.
            cv::matchTemplate(result(part), texture(kFrame)(part), likeness, cv::TM_CCOEFF_NORMED);
            cv::meanStdDev(result(part), mean, contrast);
            cv::meanStdDev(texture(kFrame)(part), mean, trueContrast);
            EXPECT_GT(likeness.at<float>(0), 0.9);
            EXPECT_GT(contrast.at<double>(0), 0.7 * trueContrast.at<double>(0));
        }
    }
}

TEST(Hdr, LeavesEqualImagesAsTheyAre)
{
    for (const cv::Size size : {cv::Size(101, 67), cv::Size(1, 1), cv::Size(90, 2)}) {
        const PackedDib image = DibOfScene(Blotches({101, 67}, 2)({{}, size}), 24, 255);
        EXPECT_TRUE(SameImage(Merge({image, image}), image)) << size;
    }
}

TEST(Hdr, RefusesImagesThatDifferInSizeOrDepth)
{
    const cv::Mat scene = Blotches({80, 80}, 3);
    // A refusal is an empty image.
    EXPECT_FALSE(Merge({DibOfScene(scene, 24, 255), DibOfScene(scene, 16, 255)}));
    EXPECT_FALSE(Merge({DibOfScene(scene, 8, 255), DibOfScene(scene.rowRange(0, 70), 8, 255)}));
}
} // namespace
