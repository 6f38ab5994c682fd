#include "platform/sebrinox/series.h"

#include "image/convert.h"
#include "platform/sebrinox/cvimage.h"

#include <bit>
#include <opencv2/imgproc.hpp>

bool MakeComparable(std::vector<PackedDib>& images)
{
    const int bitCount = images.front().BitCount();
    if (bitCount < 8 || std::ranges::count(images, bitCount, &PackedDib::BitCount) != std::ssize(images)) return false;
    if (bitCount == 32 || (bitCount == 8 && !std::ranges::all_of(images, IsGrayscaleDib)))
        std::ranges::transform(images, images.begin(), ExpandDibTo24);
    return true;
}

int WhiteLevel(const std::vector<PackedDib>& images)
{
    const int limit = SampleMax(images.front().BitCount());
    if (limit != UINT16_MAX) return limit;
    double highest = 0;
    for (const PackedDib& image : images)
        highest = std::max(highest, cv::norm(ReadMat(image), cv::NORM_INF));
    const int bits = std::max(10, (int(std::bit_width(unsigned(highest))) + 1) / 2 * 2);
    return (1 << bits) - 1;
}

cv::Mat GrayMat(const cv::Mat& pixels)
{
    if (pixels.channels() == 1) return pixels;
    cv::Mat gray;
    cv::cvtColor(pixels, gray, cv::COLOR_BGR2GRAY);
    return gray;
}

double Median(std::vector<double> values)
{
    std::ranges::sort(values);
    return (values[values.size() / 2] + values[(values.size() - 1) / 2]) / 2;
}
