#pragma once

#include <opencv2/core.hpp>

// Common functions of the searches for a shift. They compare the detail of pictures: floats around 0. For the code
// behind this folder's headers only.

// From -1 to 1; 0 where one of them is flat.
double Correlation(const cv::Mat& a, const cv::Mat& b);

// Padded with zeros to so many times its size at least, so that shifts of up to half of that don't wrap.
cv::Mat PaddedSpectrum(const cv::Mat1f& detail, double padding);

// The dot product of two details for each shift of the second; negative shifts count back from the far edges.
cv::Mat1f CrossCorrelation(const cv::Mat& firstSpectrum, const cv::Mat& secondSpectrum);
