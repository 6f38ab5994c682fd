#pragma once

#include "base/jobs.h"
#include "base/packeddib.h"

#include <opencv2/core.hpp>

// For the code behind this folder's headers only: OpenCV stays out of those.

// Lets OpenCV's loops run on the program's threads instead of a second pool, which would compete with them. Called
// before any work with it; ReadMat does so.
void ShareThreadsWithOpenCv();

// The pixels of an image of 8 bits or more as a matrix, without a copy. Its first row is the bottom one of the picture.
const cv::Mat ReadMat(const PackedDib& image);
cv::Mat EditMat(PackedDib& image);

// Calls work(index) for 0..count-1 on all cores, for items that each take a while. Cancelling acts between two of them.
// The progress goes from one fraction to the other.
void ForEachItem(int count, Progress& progress, const std::function<void(int)>& work, double from = 0, double to = 1);

// A new image, made of tiles. The filter gets each with the margin of neighbours that the image has around it, and
// gives a matrix of that size and type.
PackedDib FilterInTiles(const PackedDib& image, int margin, Progress& progress,
                        const std::function<cv::Mat(const cv::Mat&)>& filter);
