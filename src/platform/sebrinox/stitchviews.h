#pragma once

#include "platform/sebrinox/stitchlayout.h"

#include <complex>
#include <opencv2/stitching/detail/matchers.hpp>

// The two ways in which pictures can differ by more than shifts. Both go by the same matches.

struct MatchedViews {
    const std::vector<StitchSource>& sources;
    std::vector<int> joined;                         // of the sources, those that belong together
    std::vector<cv::detail::ImageFeatures> features; // of these, on small copies
    std::vector<cv::detail::MatchesInfo> pairs;      // a square table, as the estimators want it
    double enlargement = 1;                          // from the copies to the sources
};

// A point of the scene as both pictures of a pair see it.
using Complex = std::complex<double>;
struct PointPair {
    Complex inFrom, inTo;
};
std::vector<PointPair> PointsOf(const cv::detail::ImageFeatures& from, const cv::detail::ImageFeatures& to,
                                const cv::detail::MatchesInfo& pair);

// A slide that was moved by hand, under a camera that stands still. Empty unless that explains the matches.
std::vector<StitchPiece> PlaceSlideViews(const MatchedViews& views, const StitchOptions& options, Progress& progress);

// A camera that was turned. Empty unless one explains the matches.
std::vector<StitchPiece> PlaceCameraViews(const MatchedViews& views, const StitchOptions& options, Progress& progress);
