#include "platform/sebrinox/stitch.h"

#include "scene.h"

#include <gtest/gtest.h>

namespace {
const cv::Size kTile(220, 200), kScene(418, 380);
const cv::Point kCorners[] = {{198, 180}, {0, 0}, {0, 180}, {198, 0}}; // a tenth overlaps

std::vector<PackedDib> Cut(const cv::Mat& scene, int bitCount, int white)
{
    std::vector<PackedDib> tiles;
    for (const cv::Point corner : kCorners)
        tiles.push_back(DibOfScene(scene({corner, kTile}), bitCount, white));
    return tiles;
}

Panorama Stitch(const std::vector<PackedDib>& images, const StitchOptions& options = {})
{
    Progress progress;
    return dulex_stitch(options, images, progress);
}

double Rms(const cv::Mat& a, const cv::Mat& b)
{
    return cv::norm(a, b) / std::sqrt(double(a.total()));
}

TEST(Stitch, PutsCutTilesTogetherSampleForSample)
{
    using enum StitchSeamFinder;
    const struct {
        int bitCount, white;
        StitchSeamFinder seams;
    } rows[] = {{8, 255, None}, {24, 255, GraphCutColor}, {16, 65535, Voronoi}, {48, 4095, GraphCutColorGradient}};
    const cv::Mat scene = Blotches(kScene, 1);
    for (const auto& row : rows) {
        SCOPED_TRACE(row.bitCount);
        const Panorama panorama = Stitch(Cut(scene, row.bitCount, row.white), {.seamFinder = row.seams});
        EXPECT_TRUE(SameImage(panorama.image, DibOfScene(scene, row.bitCount, row.white)));
    }
}

TEST(Stitch, FindsFractionalShiftsDespiteNoiseVignettingAndDust)
{
    const cv::Mat scene = Blotches(kScene + cv::Size(2, 2), 2);
    cv::Mat lens =
        cv::getGaussianKernel(kTile.height, 160, CV_32F) * cv::getGaussianKernel(kTile.width, 160, CV_32F).t();
    cv::normalize(lens, lens, 1, 0, cv::NORM_INF);
    cv::RNG random(3);
    for (int speck = 0; speck < 30; ++speck)
        cv::circle(lens, {random.uniform(25, 195), random.uniform(25, 175)}, random.uniform(2, 6), 0.1, cv::FILLED);
    std::vector<PackedDib> tiles;
    std::vector<cv::Point2f> corners;
    for (const cv::Point2f corner : kCorners) {
        corners.push_back(corner + cv::Point2f(random.uniform(0.f, 1.f), random.uniform(0.f, 1.f)));
        cv::Mat tile, noise(kTile, CV_32F);
        cv::getRectSubPix(scene, kTile, corners.back() + cv::Point2f(109.5, 99.5), tile);
        random.fill(noise, cv::RNG::NORMAL, 0, 0.02);
        tiles.push_back(DibOfScene(tile.mul(lens) + noise, 8, 255));
    }
    const Panorama panorama = Stitch(tiles);
    for (size_t tile = 0; tile < tiles.size(); ++tile) {
        ASSERT_TRUE(panorama.corners[tile]);
        const QPointF shift = *panorama.corners[tile] - *panorama.corners[0];
        EXPECT_NEAR(shift.x(), corners[tile].x - corners[0].x, 0.25);
        EXPECT_NEAR(shift.y(), corners[tile].y - corners[0].y, 0.25);
    }
}

TEST(Stitch, EvensOutTheExposureWhenAskedTo)
{
    const cv::Mat scene = Blotches(kScene, 4);
    std::vector<PackedDib> tiles = Cut(scene, 8, 255);
    EditMat(tiles[0]) *= 0.7;
    const auto unevenness = [&](StitchExposure exposure) {
        const cv::Mat result = SceneOfDib(Stitch(tiles, {.exposureCompensation = exposure}).image, 255);
        return Rms(result, scene * (cv::mean(result)[0] / cv::mean(scene)[0]));
    };
    EXPECT_GT(unevenness(StitchExposure::None), 0.05);
    EXPECT_LT(unevenness(StitchExposure::Gain), 0.005);
    EXPECT_LT(unevenness(StitchExposure::BlocksGain), 0.005);
}

TEST(Stitch, BlendingHidesAStepInBrightness)
{
    const cv::Mat scene = Blotches({300, 200}, 5);
    const std::vector tiles{DibOfScene(scene.colRange(0, 200), 8, 255),
                            DibOfScene(scene.colRange(100, 300) + 0.1, 8, 255)};
    const auto steepestStep = [&](int strength) {
        const StitchOptions options{.exposureCompensation = StitchExposure::None, .blendStrength = strength};
        const cv::Mat added = SceneOfDib(Stitch(tiles, options).image, 255) - scene;
        return cv::norm(added.colRange(0, 298), added.colRange(2, 300), cv::NORM_INF);
    };
    EXPECT_GT(steepestStep(0), 0.07);
    EXPECT_LT(steepestStep(20), 0.03);
}

TEST(Stitch, LeavesOutWhatDoesNotBelong)
{
    const cv::Mat scene = Blotches(kScene, 6);
    const PackedDib stranger = DibOfScene(Blotches(kTile, 7), 8, 255);
    const PackedDib blank = DibOfScene(cv::Mat::zeros(kTile, CV_32F), 8, 255);
    const PackedDib tiny = DibOfScene(scene({0, 0, 3, 2}), 8, 255);
    std::vector<PackedDib> images = Cut(scene, 8, 255);
    images.insert(images.begin(), {stranger, blank, tiny});
    const Panorama panorama = Stitch(images);
    EXPECT_TRUE(SameImage(panorama.image, DibOfScene(scene, 8, 255)));
    for (size_t index = 0; index < images.size(); ++index)
        EXPECT_EQ(panorama.corners[index].has_value(), index >= 3) << index;

    EXPECT_FALSE(Stitch({stranger, images.back()}).image);
    EXPECT_FALSE(Stitch({blank, blank}).image);
    EXPECT_FALSE(Stitch({tiny, tiny}).image);
}

// What a microscope sees of a slide that was pushed and turned by hand, through a lens that may stand a little askew,
// and enlarge one side.
PackedDib SlideView(const cv::Mat& slide, cv::Point2f middle, double degrees, double askew)
{
    const cv::Size size(400, 320);
    const cv::Matx23d turn = cv::getRotationMatrix2D(middle, degrees, 1);
    const cv::Matx33d toMiddle(turn(0, 0), turn(0, 1), turn(0, 2) - middle.x, //
                               turn(1, 0), turn(1, 1), turn(1, 2) - middle.y, 0, 0, 1);
    const cv::Matx33d lens(1, 0, 0, 0, 1, 0, askew, 0, 1);
    const cv::Matx33d toCorner(1, 0, size.width / 2, 0, 1, size.height / 2, 0, 0, 1);
    cv::Mat view;
    cv::warpPerspective(slide, view, toCorner * lens * toMiddle, size, cv::INTER_CUBIC);
    return DibOfScene(view, 8, 255);
}

// Four views round a corner. The last two may lie the other way round, as after a telescope's meridian flip.
TEST(Stitch, KeepsTheLengthsOnASlideThatWasMovedByHand)
{
    const struct {
        const char* what;
        std::array<double, 4> degrees;
        double askew;
    } rows[] = {{"by hand", {0, 1.5, -1, 2}, 0},
                {"the other way round", {0, 0.2, 180, 179.6}, 0},
                {"a lens askew", {0, 1.5, -1, 2}, 2e-5}};
    const cv::Mat scene = Blotches({760, 620}, 9);
    const cv::Point2f middles[] = {{240, 200}, {510, 205}, {505, 410}, {235, 405}};
    for (const auto& [what, degrees, askew] : rows) {
        SCOPED_TRACE(what);
        std::vector<PackedDib> views;
        for (size_t i = 0; i < degrees.size(); ++i)
            views.push_back(SlideView(scene, middles[i], degrees[i], askew));
        const cv::Mat result = SceneOfDib(Stitch(views).image, 255);
        ASSERT_GT(result.cols, 600);
        const auto placeOf = [&](const cv::Rect& part) {
            cv::Mat scores;
            cv::Point place;
            cv::matchTemplate(result, scene(part), scores, cv::TM_CCOEFF_NORMED);
            cv::minMaxLoc(scores, nullptr, nullptr, nullptr, &place);
            return place;
        };
        const cv::Point across = placeOf({590, 450, 60, 60}) - placeOf({110, 110, 60, 60});
        EXPECT_NEAR(across.x, 480, 1);
        EXPECT_NEAR(across.y, 340, 1);
    }
}

// The ends of this slide look alike.
TEST(Stitch, ARepeatedPartLaysNoPictureOnAnother)
{
    const cv::Mat scene = Blotches({1200, 400}, 10);
    scene({40, 40, 180, 320}).copyTo(scene({980, 40, 180, 320}));
    std::vector<PackedDib> views;
    for (int i = 0; i < 4; ++i)
        views.push_back(SlideView(scene, {float(215 + 255 * i), 200}, i % 2 ? 1.5 : -1, 2e-5));
    EXPECT_FALSE(Stitch(views).image) << "rather none than a wrong one";
}

// What a camera sees of a wall when it is turned sideways by that angle.
PackedDib TurnedView(const cv::Mat& wall, double angle)
{
    constexpr double kFocal = 300;
    const cv::Size size(260, 200);
    const cv::Matx33d camera(kFocal, 0, size.width / 2, 0, kFocal, size.height / 2, 0, 0, 1);
    const cv::Matx33d front(kFocal, 0, wall.cols / 2, 0, kFocal, wall.rows / 2, 0, 0, 1);
    const cv::Matx33d turn(std::cos(angle), 0, std::sin(angle), 0, 1, 0, -std::sin(angle), 0, std::cos(angle));
    cv::Mat view;
    cv::warpPerspective(wall, view, front * turn * camera.inv(), size, cv::INTER_CUBIC | cv::WARP_INVERSE_MAP);
    return DibOfScene(view, 16, 65535);
}

std::vector<PackedDib> FourTurnedViews(const cv::Mat& wall)
{
    return {TurnedView(wall, 0.5), TurnedView(wall, 0.17), TurnedView(wall, -0.17), TurnedView(wall, -0.5)};
}

cv::Mat WallOfFewMarks(int seed)
{
    cv::RNG random(seed);
    cv::Mat wall(280, 800, CV_32F, cv::Scalar(0.5));
    for (int i = 0; i < 60; ++i)
        cv::circle(wall, {random.uniform(0, 800), random.uniform(0, 280)}, random.uniform(2, 8), random.uniform(0., 1.),
                   cv::FILLED);
    cv::GaussianBlur(wall, wall, {}, 0.8);
    return wall;
}

TEST(Stitch, JoinsAPairThatIsJustAsSureAsAsked)
{
    const cv::Mat wall = WallOfFewMarks(118);
    EXPECT_TRUE(Stitch({TurnedView(wall, 0.17), TurnedView(wall, -0.17)}).image);
}

// Of few marks, some pairs of pictures have only wrong matches.
TEST(Stitch, AWrongMatchMakesNoSlideOfAPanorama)
{
    for (const int seed : {45, 226, 493}) {
        SCOPED_TRACE(seed);
        const PackedDib panorama = Stitch(FourTurnedViews(WallOfFewMarks(seed)), {.panoramaConfidence = 40}).image;
        EXPECT_NEAR(panorama.Width(), 570, 10);
        EXPECT_NEAR(panorama.Height(), 201, 5);
    }
}

// Where marks are alike, all matches of a pair can lead to the same one. It then has no inliers.
TEST(Stitch, JoinsTheOthersWhenAllMatchesOfAPairMeet)
{
    cv::RNG random(20646);
    const auto point = [&](int width, int height) {
        return cv::Point{random.uniform(0, width), random.uniform(0, height)};
    };
    cv::Mat wall(280, 800, CV_32F, cv::Scalar(0.5));
    for (int i = 0; i < 60; ++i)
        cv::circle(wall, point(800, 280), 4, 0.9, cv::FILLED);
    for (int i = 0; i < 30; ++i) {
        const cv::Point start = point(800, 280), way = point(80, 80) - cv::Point(40, 40);
        cv::line(wall, start, start + way, random.uniform(0., 0.4), 3);
    }
    cv::GaussianBlur(wall, wall, {}, 0.8);
    EXPECT_TRUE(Stitch(FourTurnedViews(wall), {.panoramaConfidence = 10}).image);
}

class TurnedCamera : public testing::TestWithParam<int> {};

// In the middle every projection shows the wall as it is: upright, unmirrored and at its size.
TEST_P(TurnedCamera, KeepsTheMiddleOfTheScene)
{
    const cv::Mat wall = Blotches({560, 280}, 8);
    const StitchOptions options{.projection = StitchProjection(GetParam()),
                                .bundleAdjust = StitchBundleAdjust(GetParam() % 2)};
    const Panorama panorama = Stitch({TurnedView(wall, 0.2), TurnedView(wall, -0.2)}, options);
    ASSERT_EQ(panorama.image.BitCount(), 16);
    EXPECT_GT(panorama.image.Width(), 350);
    cv::Mat scores;
    cv::matchTemplate(SceneOfDib(panorama.image, 65535), wall({250, 110, 60, 60}), scores, cv::TM_CCOEFF_NORMED);
    EXPECT_GT(cv::norm(scores, cv::NORM_INF), 0.9);
}
INSTANTIATE_TEST_SUITE_P(Projections, TurnedCamera, testing::Range(0, 7));
} // namespace
