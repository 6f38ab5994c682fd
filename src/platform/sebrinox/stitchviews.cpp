// Places the pictures of a camera that was turned between them.
#include "platform/sebrinox/cvimage.h"
#include "platform/sebrinox/series.h"
#include "platform/sebrinox/stitchlayout.h"

#include <opencv2/features2d.hpp>
#include <opencv2/imgproc.hpp>
#include <opencv2/stitching/detail/matchers.hpp>
#include <opencv2/stitching/detail/motion_estimators.hpp>
#include <opencv2/stitching/warpers.hpp>

using namespace cv::detail;

namespace {
constexpr double kFeaturePixels = 0.6e6;
constexpr int kAdjustedMatches = 100; // of a pair: more only slow the bundle adjustment down
constexpr double kMaxGrowth = 12;     // of an image's area; a plane can't hold a wide panorama

struct Projection {
    const char* name;
    float scale = 1; // in focal lengths, for a pitch of 1 in the middle
    cv::Matx33f turn = cv::Matx33f::eye();
};
// In the order of StitchProjection. The two round ones are centred on a pole, which is turned to face the scene.
const Projection kProjections[] = {
    {"plane"},
    {"cylindrical"},
    {"spherical"},
    {"fisheye", 1, {0, 1, 0, 0, 0, -1, 1, 0, 0}},
    {"stereographic", 2, {0, 1, 0, 0, 0, 1, 1, 0, 0}},
    {"mercator"},
    {"transverseMercator"},
};

ImageFeatures FindFeatures(const StitchSource& source, double zoom, int count)
{
    ShareThreadsWithOpenCv();
    if (source.gray.empty()) return {};
    cv::Mat small;
    cv::resize(source.gray, small, {}, zoom, zoom, cv::INTER_AREA);
    ImageFeatures features;
    computeImageFeatures(cv::SIFT::create(count, 3, 0.02), small, features);
    return features;
}

void ThinOutInliers(MatchesInfo& pair)
{
    const int every = (pair.num_inliers + kAdjustedMatches - 1) / kAdjustedMatches;
    int seen = 0;
    for (uchar& isInlier : pair.inliers_mask)
        isInlier = isInlier && seen++ % every == 0;
    pair.num_inliers = int(std::ranges::count(pair.inliers_mask, 1));
}

MatchesInfo MatchPair(const ImageFeatures& from, const ImageFeatures& to, const StitchOptions& options)
{
    ShareThreadsWithOpenCv();
    MatchesInfo pair;
    if (std::min(from.keypoints.size(), to.keypoints.size()) < 6) return pair;
    cv::theRNG() = cv::RNG();
    BestOf2NearestMatcher(false, 0.005f * float(options.matchConfidence))(from, to, pair);
    if (pair.H.empty()) return {};
    // The matcher itself gives no confidence to pictures that match very well.
    pair.confidence = pair.num_inliers / (8 + 0.3 * double(pair.matches.size()));
    ThinOutInliers(pair);
    return pair;
}

MatchesInfo Reversed(MatchesInfo pair)
{
    std::swap(pair.src_img_idx, pair.dst_img_idx);
    if (!pair.H.empty()) pair.H = pair.H.inv();
    for (cv::DMatch& match : pair.matches)
        std::swap(match.queryIdx, match.trainIdx);
    return pair;
}

// A square table, as the estimators want it.
std::vector<MatchesInfo> MatchAll(const std::vector<ImageFeatures>& features, const StitchOptions& options,
                                  Progress& progress)
{
    const int count = int(features.size());
    std::vector<MatchesInfo> pairs(size_t(count) * count);
    const auto match = [&](int index) {
        const int from = index / count, to = index % count;
        if (from >= to) return;
        MatchesInfo& pair = pairs[index] = MatchPair(features[from], features[to], options);
        pair.src_img_idx = from;
        pair.dst_img_idx = to;
        pairs[to * count + from] = Reversed(pair);
    };
    ForEachItem(count * count, progress, match, 0.45, 0.55);
    return pairs;
}

void Straighten(std::vector<CameraParams>& cameras, StitchDirection direction)
{
    if (direction == StitchDirection::None) return;
    std::vector<cv::Mat> rotations;
    for (const CameraParams& camera : cameras)
        rotations.push_back(camera.R.clone());
    waveCorrect(rotations, direction == StitchDirection::Horizontal ? WAVE_CORRECT_HORIZ : WAVE_CORRECT_VERT);
    for (size_t index = 0; index < cameras.size(); ++index)
        cameras[index].R = rotations[index];
}

// Empty when no cameras fit the matches.
std::vector<CameraParams> EstimateCameras(const std::vector<ImageFeatures>& features,
                                          const std::vector<MatchesInfo>& pairs, const StitchOptions& options)
{
    std::vector<CameraParams> cameras;
    if (!HomographyBasedEstimator()(features, pairs, cameras)) return {};
    for (CameraParams& camera : cameras)
        camera.R.convertTo(camera.R, CV_32F);
    std::unique_ptr<BundleAdjusterBase> adjuster = std::make_unique<BundleAdjusterRay>();
    if (options.bundleAdjust == StitchBundleAdjust::Reprojection) {
        adjuster = std::make_unique<BundleAdjusterReproj>();
        adjuster->setRefinementMask((cv::Mat_<uchar>(3, 3) << 1, 0, 0, 0, 0, 0, 0, 0, 0)); // only the focal length
    }
    adjuster->setConfThresh(options.panoramaConfidence / 100.0);
    adjuster->setTermCriteria({cv::TermCriteria::COUNT | cv::TermCriteria::EPS, 100, 1e-8});
    if (!(*adjuster)(features, pairs, cameras)) return {};
    if (!std::ranges::all_of(cameras, [](const CameraParams& camera) { return camera.focal > 1; })) return {};
    Straighten(cameras, options.direction);
    return cameras;
}

// Without pixels when the projection tears the image apart.
StitchPiece Project(const cv::Mat& pixels, const CameraParams& camera, double focal, const Projection& projection)
{
    ShareThreadsWithOpenCv();
    cv::PyRotationWarper warper(projection.name, float(focal) * projection.scale);
    const cv::Mat_<float> intrinsics = camera.K();
    const cv::Mat rotation = cv::Mat(projection.turn) * camera.R;
    const cv::Rect box = warper.warpRoi(pixels.size(), intrinsics, rotation);
    const bool fits = !box.empty() && std::max(box.width, box.height) < SHRT_MAX &&
                      double(box.width) * box.height <= kMaxGrowth * double(pixels.total());
    if (!fits) return {};
    cv::Mat x, y;
    StitchPiece piece;
    piece.corner = warper.buildMaps(pixels.size(), intrinsics, rotation, x, y).tl();
    cv::remap(pixels, piece.pixels, x, y, cv::INTER_CUBIC, cv::BORDER_REPLICATE);
    piece.mask = (x >= 0) & (x <= pixels.cols - 1) & (y >= 0) & (y <= pixels.rows - 1);
    return piece;
}
} // namespace

std::vector<StitchPiece> ProjectViews(const std::vector<StitchSource>& sources, const StitchOptions& options,
                                      size_t minCount, Progress& progress)
{
    std::vector<double> areas, focals;
    for (const StitchSource& source : sources)
        areas.push_back(double(source.gray.total()));
    const double zoom = std::sqrt(kFeaturePixels / std::max(Median(areas), kFeaturePixels));
    std::vector<ImageFeatures> features(sources.size());
    const auto find = [&](int index) {
        features[index] = FindFeatures(sources[index], zoom, 1000 + 60 * options.matchStrength);
        features[index].img_idx = index;
    };
    ForEachItem(int(sources.size()), progress, find, 0.35, 0.45);
    std::vector<MatchesInfo> pairs = MatchAll(features, options, progress);
    const std::vector<int> joined = leaveBiggestComponent(features, pairs, float(options.panoramaConfidence) / 100);
    if (joined.size() < minCount) return {};

    std::vector<CameraParams> cameras = EstimateCameras(features, pairs, options);
    const double enlargement = sources.front().step / zoom;
    for (CameraParams& camera : cameras) {
        for (double* length : {&camera.focal, &camera.ppx, &camera.ppy})
            *length *= enlargement;
        focals.push_back(camera.focal);
    }
    std::vector<StitchPiece> pieces(cameras.size());
    const auto project = [&](int index) {
        pieces[index] = Project(sources[joined[index]].pixels, cameras[index], Median(focals),
                                kProjections[int(options.projection)]);
        pieces[index].source = joined[index];
    };
    ForEachItem(int(pieces.size()), progress, project, 0.55, 0.65);
    if (std::ranges::any_of(pieces, [](const StitchPiece& piece) { return piece.pixels.empty(); })) return {};
    return pieces;
}
