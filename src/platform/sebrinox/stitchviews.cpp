// Finds out which pictures belong together, and how they differ.
#include "platform/sebrinox/stitchviews.h"

#include "platform/sebrinox/cvimage.h"
#include "platform/sebrinox/series.h"

#include <opencv2/features2d.hpp>
#include <opencv2/imgproc.hpp>
#include <opencv2/stitching/detail/motion_estimators.hpp>

using namespace cv::detail;

namespace {
constexpr double kFeaturePixels = 0.6e6;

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

// Such matches may be dust on the sensor, or a scale bar in the pictures.
bool StandsStill(const std::vector<PointPair>& points)
{
    constexpr double kStill = 2;
    std::vector<double> moved;
    for (const auto& [inFrom, inTo] : points)
        moved.push_back(std::abs(inTo - inFrom));
    return Median(moved) <= kStill;
}

MatchesInfo MatchPair(const ImageFeatures& from, const ImageFeatures& to, const StitchOptions& options)
{
    ShareThreadsWithOpenCv();
    MatchesInfo pair;
    if (std::min(from.keypoints.size(), to.keypoints.size()) < 6) return pair;
    cv::theRNG() = cv::RNG();
    BestOf2NearestMatcher(false, 0.005f * float(options.matchConfidence))(from, to, pair);
    if (pair.H.empty() || pair.num_inliers == 0 || StandsStill(PointsOf(from, to, pair))) return {};
    // The matcher itself gives no confidence to pictures that match very well.
    pair.confidence = pair.num_inliers / (8 + 0.3 * double(pair.matches.size()));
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
} // namespace

std::vector<PointPair> PointsOf(const ImageFeatures& from, const ImageFeatures& to, const MatchesInfo& pair)
{
    std::vector<PointPair> points;
    for (size_t i = 0; i < pair.matches.size(); ++i) {
        if (!pair.inliers_mask[i]) continue;
        const cv::Point2f inFrom = from.keypoints[pair.matches[i].queryIdx].pt;
        const cv::Point2f inTo = to.keypoints[pair.matches[i].trainIdx].pt;
        points.push_back({{inFrom.x, inFrom.y}, {inTo.x, inTo.y}});
    }
    return points;
}

std::vector<StitchPiece> ProjectViews(const std::vector<StitchSource>& sources, const StitchOptions& options,
                                      size_t minCount, Progress& progress)
{
    std::vector<double> areas;
    for (const StitchSource& source : sources)
        areas.push_back(double(source.gray.total()));
    const double zoom = std::sqrt(kFeaturePixels / std::max(Median(areas), kFeaturePixels));
    MatchedViews views{sources, {}, std::vector<ImageFeatures>(sources.size()), {}, sources.front().step / zoom};
    const auto find = [&](int index) {
        views.features[index] = FindFeatures(sources[index], zoom, 1000 + 60 * options.matchStrength);
        views.features[index].img_idx = index;
    };
    ForEachItem(int(sources.size()), progress, find, 0.35, 0.45);
    views.pairs = MatchAll(views.features, options, progress);
    views.joined = leaveBiggestComponent(views.features, views.pairs, float(options.panoramaConfidence) / 100);
    if (views.joined.size() < minCount) return {};
    for (const auto place : {PlaceSlideViews, PlaceCameraViews}) {
        std::vector<StitchPiece> pieces = place(views, options, progress);
        const auto hasPixels = [](const StitchPiece& piece) { return !piece.pixels.empty(); };
        if (!pieces.empty() && std::ranges::all_of(pieces, hasPixels)) return pieces;
    }
    return {};
}
