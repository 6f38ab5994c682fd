#pragma once

#include "base/packeddib.h"

#include <opencv2/core.hpp>

// Functions that stitching, matching and exposure fusion share. For the code behind this folder's headers only.

// Converts the images to the same format: grey when all are, else colour of the same depth. False for different depths.
bool MakeComparable(std::vector<PackedDib>& images);

// The value of white. A camera of 12 bits often fills 16-bit samples only up to 4095.
int WhiteLevel(const std::vector<PackedDib>& images);

cv::Mat GrayMat(const cv::Mat& pixels);    // at their depth; grey ones are not copied
double Median(std::vector<double> values); // of at least one
