#pragma once

#include "base/jobs.h"
#include "base/packeddib.h"

#include <QPointF>

// Joins overlapping images into one. Tiles, which differ by a shift, are put together pixel for pixel. Pictures of a
// slide that was also turned are turned back. Those of a camera that was turned are projected, at the pixel pitch that
// they have in their middles.

enum class StitchDirection { Horizontal, Vertical, None };
enum class StitchProjection { Plane, Cylindrical, Spherical, Fisheye, Stereographic, Mercator, TransverseMercator };
enum class StitchSeamFinder { None, Voronoi, GraphCutColor, GraphCutColorGradient };
enum class StitchExposure { None, Gain, BlocksGain };
enum class StitchBundleAdjust { Ray, Reprojection };

struct StitchOptions {
    // These three are for a camera that was turned.
    StitchDirection direction = StitchDirection::Horizontal; // in which the panorama is straightened
    StitchProjection projection = StitchProjection::Cylindrical;
    StitchBundleAdjust bundleAdjust = StitchBundleAdjust::Ray;

    StitchSeamFinder seamFinder = StitchSeamFinder::GraphCutColor; // None: overlaps are averaged
    StitchExposure exposureCompensation = StitchExposure::BlocksGain;
    int matchConfidence = 65;     // 1..100: how alike two features must be
    int panoramaConfidence = 100; // 1..100: how sure it must be that two images overlap
    int matchStrength = 25;       // 0..100: how many features are looked for
    int blendStrength = 5;        // 0..100: how far brightness is evened out at a seam, in percent of an image's size
};

struct Panorama {
    PackedDib image; // black where no source reaches
    // For each source its top left corner, or that of the box around its projection. None: it was left out.
    std::vector<std::optional<QPointF>> corners;
};

// The images have one depth of 8 bits a sample or more, which the result keeps, and any sizes and order. It is grey
// when all are. Of groups that don't touch, the largest is taken. Gives no image when not even two join.
Panorama dulex_stitch(const StitchOptions& options, std::vector<PackedDib> images, Progress& progress);
