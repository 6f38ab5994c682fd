#pragma once

#include "base/packeddib.h"

#include <opencv2/core.hpp>

// For the code behind this folder's headers only: OpenCV stays out of those.

// The pixels of an image of 8 bits or more as a matrix, without a copy. Its first row is the bottom one of the picture.
const cv::Mat ReadMat(const PackedDib& image);
cv::Mat EditMat(PackedDib& image);
