/*
 * Brings a series of images to one pixel format and supplies the white level, grey pixels and
 * median for work on them.
 */
#include "platform/sebrinox/series.h"

#include "image/composite.h"
#include "image/convert.h"
#include "platform/sebrinox/cvimage.h"

#include <bit>
#include <opencv2/imgproc.hpp>

bool MakeComparable(std::vector<PackedDib>& images)
{
    const int max = SampleMax(images.front().BitCount());
    const auto differs = [max](const PackedDib& image) { return SampleMax(image.BitCount()) != max; };
    // Depths are compared before anything is converted, so the images are untouched when this
    // returns false.
    if (max < 255 || std::ranges::any_of(images, differs)) return false;
    const auto isGray = [](const PackedDib& image) {
        return image.Kind() == PixelKind::Gray16 || IsGrayscaleDib(image);
    };
    if (!std::ranges::all_of(images, isGray))
        for (PackedDib& image : images)
            image = max == 255 ? ExpandDibTo24(image) : isGray(image) ? DeepGrayToColor(image) : image;
    return true;
}

int WhiteLevel(const std::vector<PackedDib>& images)
{
    const int limit = SampleMax(images.front().BitCount());
    if (limit != UINT16_MAX) return limit;
    double highest = 0;
    for (const PackedDib& image : images)
        highest = std::max(highest, cv::norm(ReadMat(image), cv::NORM_INF));
    // Rounds up to an even number of bits, at least 10: a highest sample of 5000 needs 13 bits,
    // which gives 14 and a white of 16383.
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
    // Both indices meet for an odd count; for four values they are 2 and 1.
    return (values[values.size() / 2] + values[(values.size() - 1) / 2]) / 2;
}
