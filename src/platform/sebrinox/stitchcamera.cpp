// Places the pictures of a camera that was turned between them.
#include "platform/sebrinox/cvimage.h"
#include "platform/sebrinox/series.h"
#include "platform/sebrinox/stitchviews.h"

#include <opencv2/imgproc.hpp>
#include <opencv2/stitching/detail/motion_estimators.hpp>
#include <opencv2/stitching/warpers.hpp>

using namespace cv::detail;

namespace {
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

void ThinOutInliers(MatchesInfo& pair)
{
    const int every = (pair.num_inliers + kAdjustedMatches - 1) / kAdjustedMatches;
    int seen = 0;
    for (uchar& isInlier : pair.inliers_mask)
        isInlier = isInlier && seen++ % every == 0;
    pair.num_inliers = int(std::ranges::count(pair.inliers_mask, 1));
}

// Empty when no cameras fit the matches.
std::vector<CameraParams> EstimateCameras(const MatchedViews& views, const StitchOptions& options)
{
    std::vector<MatchesInfo> pairs = views.pairs;
    std::ranges::for_each(pairs, ThinOutInliers);
    std::vector<CameraParams> cameras;
    if (!HomographyBasedEstimator()(views.features, pairs, cameras)) return {};
    for (CameraParams& camera : cameras)
        camera.R.convertTo(camera.R, CV_32F);
    std::unique_ptr<BundleAdjusterBase> adjuster = std::make_unique<BundleAdjusterRay>();
    if (options.bundleAdjust == StitchBundleAdjust::Reprojection) {
        adjuster = std::make_unique<BundleAdjusterReproj>();
        adjuster->setRefinementMask((cv::Mat_<uchar>(3, 3) << 1, 0, 0, 0, 0, 0, 0, 0, 0)); // only the focal length
    }
    adjuster->setConfThresh(options.panoramaConfidence / 100.0 - 1e-6); // it leaves out pairs that just reach it
    adjuster->setTermCriteria({cv::TermCriteria::COUNT | cv::TermCriteria::EPS, 100, 1e-8});
    if (!(*adjuster)(views.features, pairs, cameras)) return {};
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

std::vector<StitchPiece> PlaceCameraViews(const MatchedViews& views, const StitchOptions& options, Progress& progress)
{
    std::vector<double> focals;
    std::vector<CameraParams> cameras = EstimateCameras(views, options);
    for (CameraParams& camera : cameras) {
        for (double* length : {&camera.focal, &camera.ppx, &camera.ppy})
            *length *= views.enlargement;
        focals.push_back(camera.focal);
    }
    std::vector<StitchPiece> pieces(cameras.size());
    const auto project = [&](int index) {
        pieces[index] = Project(views.sources[views.joined[index]].pixels, cameras[index], Median(focals),
                                kProjections[int(options.projection)]);
        pieces[index].source = views.joined[index];
    };
    ForEachItem(int(pieces.size()), progress, project, 0.55, 0.65);
    return pieces;
}
