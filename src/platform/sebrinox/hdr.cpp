// Exposure fusion: every pixel is weighted by how well it is exposed, and the weights act on Laplacian pyramids, so
// that they leave no edges of their own.
#include "platform/sebrinox/hdr.h"

#include "platform/sebrinox/cvimage.h"
#include "platform/sebrinox/matcher.h"
#include "platform/sebrinox/series.h"

#include <QLineF>
#include <QPolygonF>
#include <numeric>
#include <opencv2/imgproc.hpp>

namespace {
constexpr int kSmallestAligned = 64; // pixels a side
constexpr double kLeastMove = 0.3;   // less isn't worth the blur of resampling

struct Exposure {
    PackedDib image;
    PackedDib gray;                // 8 bits
    std::array<double, 257> below; // the share of the pixels that are darker than each value
    double brightness = 0;
    PackedDib seen; // mask of what it shows of the result; null: all
};

Exposure Measure(const PackedDib& image, int white)
{
    Exposure exposure{image, PackedDib(image.Width(), image.Height(), 8), {}, 0, {}};
    cv::Mat gray = EditMat(exposure.gray);
    GrayMat(ReadMat(image)).convertTo(gray, CV_8U, 255.0 / white);
    exposure.brightness = cv::mean(gray)[0];
    cv::Mat_<float> counts;
    cv::calcHist(std::vector{gray}, {0}, {}, counts, {256}, {0, 256});
    for (int value = 0; value < 256; ++value)
        exposure.below[value + 1] = exposure.below[value] + counts(value) / double(gray.total());
    return exposure;
}

// Where the points of the darker one lie in the brighter; in the same place when that can't be told. The darker is
// first given the histogram of the other, which also clips it where that is clipped.
QTransform Match(const Exposure& darker, const Exposure& brighter)
{
    cv::Mat_<uchar> tones(1, 256);
    for (int value = 0; value < 256; ++value) {
        const double rank = (darker.below[value] + darker.below[value + 1]) / 2;
        const auto above = std::lower_bound(brighter.below.begin() + 1, brighter.below.end() - 1, rank);
        tones(value) = uchar(above - brighter.below.begin() - 1);
    }
    PackedDib raised = darker.gray.NewLike();
    cv::LUT(ReadMat(darker.gray), tones, EditMat(raised));
    return FrameMatcher(std::move(raised)).Find(brighter.gray).value_or(QTransform());
}

void Move(Exposure& exposure, const QTransform& found, int white)
{
    const QPolygonF corners(QRectF(0, 0, exposure.image.Width(), exposure.image.Height()));
    const auto stays = [&](QPointF corner) { return QLineF(corner, found.map(corner)).length() < kLeastMove; };
    if (std::ranges::all_of(corners, stays)) return;
    exposure.image = WarpOntoReference(exposure.image, found, exposure.image);
    PackedDib all = exposure.gray.NewLike(), none = exposure.gray.NewLike();
    EditMat(all).setTo(255);
    EditMat(none).setTo(0);
    exposure.seen = WarpOntoReference(all, found, std::move(none));
    exposure.gray = Measure(exposure.image, white).gray;
}

// Each is matched with the next in brightness, with which it has the most in common.
void Align(std::vector<Exposure>& series, int white, Progress& progress)
{
    if (std::min(series[0].gray.Width(), series[0].gray.Height()) < kSmallestAligned) return;
    std::vector<QTransform> found(series.size()); // from the darkest
    const auto match = [&](int index) { found[index + 1] = Match(series[index], series[index + 1]); };
    ForEachItem(int(series.size()) - 1, progress, match, 0.05, 0.15);
    std::partial_sum(found.begin(), found.end(), found.begin(), std::multiplies());
    const QTransform fromMiddle = found[series.size() / 2].inverted();
    const auto move = [&](int index) { Move(series[index], fromMiddle * found[index], white); };
    ForEachItem(int(series.size()), progress, move, 0.15, 0.2);
}

// Middle tones count most, and of those the ones with contrast. Never 0: some exposure has to give each pixel.
cv::Mat WeightOf(const Exposure& exposure)
{
    constexpr double kToneWidth = 0.2, kFlat = 1;
    cv::Mat_<float> ofTone(1, 256);
    for (int value = 0; value < 256; ++value)
        ofTone(value) = float(std::exp(-0.5 * std::pow((value / 255.0 - 0.5) / kToneWidth, 2)));
    const cv::Mat gray = ReadMat(exposure.gray);
    cv::Mat contrast, weight;
    cv::Laplacian(gray, contrast, CV_16S);
    cv::convertScaleAbs(contrast, contrast);
    cv::boxFilter(contrast, contrast, CV_32F, {5, 5});
    cv::LUT(gray, ofTone, weight);
    contrast += kFlat;
    cv::multiply(weight, contrast, weight);
    if (exposure.seen) weight.setTo(1e-9, ReadMat(exposure.seen) == 0);
    return weight;
}

using Pyramid = std::vector<cv::Mat>;

// Adds one channel of an exposure, band by band. The plane is used up.
void AddBands(cv::Mat plane, const Pyramid& weights, Pyramid& sums, Progress& progress)
{
    sums.resize(weights.size());
    for (size_t level = 0; level < weights.size(); ++level) {
        progress.ThrowIfCancelled();
        cv::Mat smaller, smooth;
        if (level + 1 < weights.size()) {
            cv::pyrDown(plane, smaller);
            cv::pyrUp(smaller, smooth, plane.size());
            plane -= smooth;
        }
        if (sums[level].empty()) sums[level] = cv::Mat::zeros(plane.size(), CV_32F);
        cv::accumulateProduct(plane, weights[level], sums[level]);
        plane = smaller;
    }
}

cv::Mat Collapse(Pyramid bands)
{
    for (cv::Mat smooth; bands.size() > 1; bands.pop_back()) {
        cv::Mat& finer = bands[bands.size() - 2];
        cv::pyrUp(bands.back(), smooth, finer.size());
        finer += smooth;
    }
    return bands.front();
}

// Only one exposure's pyramids exist at a time, however long the series is.
std::vector<Pyramid> Fuse(const std::vector<Exposure>& series, Progress& progress)
{
    const cv::Mat first = ReadMat(series.front().image);
    cv::Mat total = cv::Mat::zeros(first.size(), CV_32F);
    for (const Exposure& exposure : series) {
        progress.ThrowIfCancelled();
        total += WeightOf(exposure);
    }
    const int levels = std::max(0, int(std::log2(std::min(first.cols, first.rows))) - 1);
    std::vector<Pyramid> channels(first.channels());
    const double share = 0.65 / double(series.size());
    for (double done = 0.3; const Exposure& exposure : series) {
        Pyramid weights;
        cv::buildPyramid(WeightOf(exposure) / total, weights, levels);
        const auto add = [&](int channel) {
            cv::Mat plane;
            cv::extractChannel(ReadMat(exposure.image), plane, channel);
            plane.convertTo(plane, CV_32F);
            AddBands(std::move(plane), weights, channels[channel], progress);
        };
        ForEachItem(first.channels(), progress, add, done, done + share);
        done += share;
    }
    return channels;
}
} // namespace

PackedDib dulex_hdr(std::vector<PackedDib> images, Progress& progress)
{
    const auto differs = [&](const PackedDib& image) {
        return image.Width() != images[0].Width() || image.Height() != images[0].Height();
    };
    if (images.size() < 2 || std::ranges::any_of(images, differs) || !MakeComparable(images)) return {};
    const int white = WhiteLevel(images);
    std::vector<Exposure> series(images.size());
    ForEachItem(
        int(images.size()), progress, [&](int at) { series[at] = Measure(images[at], white); }, 0, 0.05);
    std::ranges::stable_sort(series, {}, &Exposure::brightness);
    Align(series, white, progress);

    std::vector<Pyramid> channels = Fuse(series, progress);
    std::vector<cv::Mat> planes(channels.size());
    const auto collapse = [&](int channel) {
        cv::Mat plane = Collapse(std::move(channels[channel]));
        cv::min(plane, white, plane);
        plane.convertTo(planes[channel], ReadMat(images[0]).depth());
    };
    ForEachItem(int(channels.size()), progress, collapse, 0.95, 1);
    PackedDib result = images[0].NewLike();
    cv::merge(planes, EditMat(result));
    return result;
}
