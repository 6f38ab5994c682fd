// Smoothing that stops at edges: along each row and column, pixels lie the further apart the more their colours differ,
// and an ordinary filter runs over these distances.
#include "image/pixels.h"
#include "platform/sebrinox/cvimage.h"
#include "platform/sebrinox/filters.h"

#include <opencv2/imgproc.hpp>

namespace {

constexpr int kIterations = 3; // of rows and columns in turn, with halving sigmas: they hide each other's stripes
constexpr int kStrip = 16;     // lines that are worked on together

struct Smoothing {
    SmoothFilter filter;
    float spatial;
    float stretch; // distance for each level by which two neighbours differ

    Smoothing(const PackedDib& image, SmoothFilter kind, int spatialSigma, int rangePercent)
        : filter(kind), spatial(float(spatialSigma)), stretch(spatial * 100 / float(rangePercent * ColorMax(image)))
    {
        if (ReadMat(image).channels() == 1) stretch *= 3; // grey differs in all colours alike
    }
};

// In both filters, steps[x] is the distance of x from the pixel before it.
template <class Value> void FilterRecursively(std::span<Value> line, std::vector<float>& steps, float sigma)
{
    for (float& step : steps)
        step = std::exp(std::max(-30.f, -std::sqrt(2.f) / sigma * step)); // what crosses it
    for (size_t x = 1; x < line.size(); ++x)
        line[x] += steps[x] * (line[x - 1] - line[x]);
    for (size_t x = line.size() - 1; x > 0; --x)
        line[x - 1] += steps[x] * (line[x] - line[x - 1]);
}

template <int channels>
void FilterByBox(std::span<cv::Vec<float, channels>> line, const std::vector<float>& steps, float sigma)
{
    using Sum = cv::Vec<double, channels>;
    std::vector<double> places(line.size());
    std::vector<Sum> sums(line.size() + 1);
    for (size_t x = 0; x < line.size(); ++x) {
        places[x] = x > 0 ? places[x - 1] + steps[x] : 0;
        sums[x + 1] = sums[x] + Sum(line[x]);
    }
    const double radius = std::sqrt(3.0) * sigma;
    for (size_t x = 0, first = 0, end = 0; x < line.size(); ++x) {
        while (places[first] < places[x] - radius)
            ++first;
        while (end < line.size() && places[end] <= places[x] + radius)
            ++end;
        line[x] = (sums[end] - sums[first]) / double(end - first);
    }
}

template <int channels, int guideChannels>
void FilterRows(cv::Mat values, const cv::Mat& guide, const Smoothing& smoothing, float sigma)
{
    using Color = cv::Vec<float, guideChannels>;
    cv::Mat_<Color> colors;
    guide.convertTo(colors, CV_32F);
    std::vector<float> steps(size_t(values.cols));
    for (int y = 0; y < values.rows; ++y) {
        for (int x = 1; x < values.cols; ++x) {
            const Color change = colors(y, x) - colors(y, x - 1);
            float sum = 0;
            for (int channel = 0; channel < guideChannels; ++channel)
                sum += std::abs(change[channel]);
            steps[size_t(x)] = 1 + smoothing.stretch * sum;
        }
        const std::span line(values.ptr<cv::Vec<float, channels>>(y), steps.size());
        if (smoothing.filter == SmoothFilter::Recursive)
            FilterRecursively(line, steps, sigma);
        else
            FilterByBox<channels>(line, steps, sigma);
    }
}

// Smooths floats in place, up to the edges of the guide, an image of their size.
template <int channels, int guideChannels>
void Smooth(cv::Mat& values, const cv::Mat& guide, const Smoothing& smoothing, Progress& progress)
{
    float sigma = smoothing.spatial * std::sqrt(3.f / ((1 << 2 * kIterations) - 1)) * (1 << kIterations);
    for (int pass = 0; pass < 2 * kIterations; ++pass) {
        const bool rows = pass % 2 == 0;
        if (rows) sigma /= 2;
        const int lines = rows ? values.rows : values.cols;
        const auto filterStrip = [&](int strip) {
            const cv::Range range(strip * kStrip, std::min(lines, (strip + 1) * kStrip));
            if (rows)
                return FilterRows<channels, guideChannels>(values.rowRange(range), guide.rowRange(range), smoothing,
                                                           sigma);
            const cv::Mat turned = values.colRange(range).t();
            FilterRows<channels, guideChannels>(turned, guide.colRange(range).t(), smoothing, sigma);
            cv::Mat(turned.t()).copyTo(values.colRange(range));
        };
        ForEachItem((lines + kStrip - 1) / kStrip, progress, filterStrip, pass / (2.0 * kIterations),
                    (pass + 1) / (2.0 * kIterations));
    }
}

// Floats of a row, as make(samples of the row as floats, y) gives them, for all rows.
template <class Make> void MapRows(const cv::Mat& source, const cv::Mat& target, Make make)
{
    ForEachBand(source.rows, int64_t(source.cols) * 12, [&](int64_t first, int64_t last) {
        cv::Mat floats;
        for (int y = int(first); y < last; ++y) {
            source.row(y).convertTo(floats, CV_32F);
            cv::Mat row = target.row(y);
            make(floats, y).convertTo(row, target.depth());
        }
    });
}

cv::Mat Same(const cv::Mat& floats, int)
{
    return floats;
}

cv::Mat Gray(const cv::Mat& floats, int)
{
    if (floats.channels() == 1) return floats;
    cv::Mat gray;
    cv::cvtColor(floats, gray, cv::COLOR_BGR2GRAY);
    return gray;
}

} // namespace

PackedDib dulex_edgepreservingsmooth(const PackedDib& image, SmoothFilter filter, int spatial, int range,
                                     Progress& progress)
{
    if (spatial <= 0 || range <= 0) return image;
    const cv::Mat source = ReadMat(image);
    const int channels = source.channels();
    cv::Mat colors(source.size(), CV_32FC(channels));
    MapRows(source, colors, Same);
    (channels == 1 ? Smooth<1, 1> : Smooth<3, 3>)(colors, source, {image, filter, spatial, range}, progress);
    PackedDib result = image.NewLike();
    MapRows(colors, EditMat(result), Same);
    return result;
}

PackedDib dulex_detailenhance(const PackedDib& image, int spatial, int range, Progress& progress)
{
    constexpr float kAdded = 2; // the detail, which smoothing takes from the brightness, ends up three times as strong
    if (spatial <= 0 || range <= 0) return image;
    const cv::Mat source = ReadMat(image);
    cv::Mat base(source.size(), CV_32FC1);
    MapRows(source, base, Gray);
    const int channels = source.channels();
    (channels == 1 ? Smooth<1, 1> : Smooth<1, 3>)(base, source, {image, SmoothFilter::Recursive, spatial, range},
                                                  progress);
    PackedDib result = image.NewLike();
    MapRows(source, EditMat(result), [&, maximum = float(ColorMax(image))](cv::Mat& floats, int y) {
        const cv::Mat detail = Gray(floats, y) - base.row(y);
        float* sample = floats.ptr<float>();
        for (int x = 0; x < floats.cols; ++x)
            for (const float* end = sample + channels; sample < end; ++sample)
                *sample = std::min(maximum, *sample + kAdded * detail.at<float>(x));
        return floats;
    });
    return result;
}
