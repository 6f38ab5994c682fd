#pragma once

#include "base/packeddib.h"

#include <opencv2/core.hpp>

// What stitching, matching and exposure fusion need of their images. For the code behind this folder's headers only.

// Leaves the images as grey or colour samples of one kind: palettes other than the grey ramp, and 32 bits, become 24
// bits. False when their bit counts differ.
bool MakeComparable(std::vector<PackedDib>& images);

// The value of white. A camera of 12 bits often fills 16-bit samples only up to 4095.
int WhiteLevel(const std::vector<PackedDib>& images);

cv::Mat GrayMat(const cv::Mat& pixels);    // at their depth; grey ones are not copied
double Median(std::vector<double> values); // of at least one
