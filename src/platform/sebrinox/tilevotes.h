#pragma once

#include "base/jobs.h"

#include <opencv2/core.hpp>

// A shift between two tiles on which several of their features agree.
struct ShiftVote {
    int from, to;
    cv::Point shift; // where the corner of "to" lies in "from"
    int votes;
    double share; // of the features of the poorer tile
};

// The likeliest few shifts of each pair, found without comparing each tile with each. The tiles are given as their
// detail, in floats around 0; empty ones get no votes. Two features match when they correlate by minLikeness.
std::vector<std::vector<ShiftVote>> VoteForShifts(const std::vector<cv::Mat>& details, int featuresPerTile,
                                                  double minLikeness, Progress& progress);
