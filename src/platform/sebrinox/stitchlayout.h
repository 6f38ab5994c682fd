#pragma once

#include "platform/sebrinox/stitch.h"

#include <opencv2/core.hpp>

// The steps of dulex_stitch. Points count in the order of the matrices' rows. Each step has its stretch of the
// progress.

// An image with the small copy on which it is registered.
struct StitchSource {
    cv::Mat pixels;
    cv::Mat gray; // 8 bits, stretched to their range
    int step = 1; // pixels for one of gray; the same in all sources
};

// An image as it lies in the panorama.
struct StitchPiece {
    int source = 0;
    cv::Point2d corner;
    cv::Mat pixels;
    cv::Mat mask; // where it has pixels; empty: everywhere

    cv::Rect Rect() const { return {cv::Point(cvRound(corner.x), cvRound(corner.y)), pixels.size()}; }
};

struct TileLayout {
    std::vector<StitchPiece> pieces;
    bool isRigid = false; // one shift fits all along the overlaps
};
TileLayout PlaceTiles(const std::vector<StitchSource>& sources, const StitchOptions& options, Progress& progress);

// Empty unless a slide that was turned, or a camera, explains that many of the images.
std::vector<StitchPiece> ProjectViews(const std::vector<StitchSource>& sources, const StitchOptions& options,
                                      size_t minCount, Progress& progress);

// Fills the canvas, inside which the pieces lie, with samples up to white.
void BlendPieces(const std::vector<StitchPiece>& pieces, const StitchOptions& options, int white, cv::Mat canvas,
                 Progress& progress);

// Solves for values by the measured differences between them, with least squares. The prior is the weight that draws
// each value to 0.
struct Difference {
    int from, to;
    double value, weight;
};
std::vector<double> SolveDifferences(int count, const std::vector<Difference>& differences, double prior);
