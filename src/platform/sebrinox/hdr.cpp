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

// The two classes keep their matrices from one exposure to the next: fresh memory costs more than the arithmetic.
using Pyramid = std::vector<cv::Mat>;

class Weigher {
public:
    // Middle tones count most, and of those the ones with contrast. Never 0: some exposure has to give each pixel.
    cv::Mat& WeightOf(const Exposure& exposure)
    {
        constexpr double kToneWidth = 0.2, kFlat = 1;
        cv::Mat_<float> ofTone(1, 256);
        for (int value = 0; value < 256; ++value)
            ofTone(value) = float(std::exp(-0.5 * std::pow((value / 255.0 - 0.5) / kToneWidth, 2)));
        const cv::Mat gray = ReadMat(exposure.gray);
        cv::Laplacian(gray, m_laplacian, CV_16S);
        cv::convertScaleAbs(m_laplacian, m_edges);
        cv::boxFilter(m_edges, m_contrast, CV_32F, {5, 5});
        m_contrast += kFlat;
        cv::LUT(gray, ofTone, m_weight);
        cv::multiply(m_weight, m_contrast, m_weight);
        if (exposure.seen) m_weight.setTo(1e-9, ReadMat(exposure.seen) == 0);
        return m_weight;
    }

private:
    cv::Mat m_laplacian, m_edges, m_contrast, m_weight;
};

// The weighted sum of one channel, band by band.
class ChannelSum {
public:
    void Add(const PackedDib& image, int channel, const Pyramid& weights, Progress& progress)
    {
        for (Pyramid* pyramid : {&m_sums, &m_bands, &m_smooth})
            pyramid->resize(weights.size());
        cv::extractChannel(ReadMat(image), m_samples, channel);
        m_samples.convertTo(m_bands[0], CV_32F);
        for (size_t level = 0; level < weights.size(); ++level) {
            progress.ThrowIfCancelled();
            cv::Mat& band = m_bands[level];
            if (level + 1 < weights.size()) {
                cv::pyrDown(band, m_bands[level + 1]);
                cv::pyrUp(m_bands[level + 1], m_smooth[level], band.size());
                band -= m_smooth[level];
            }
            if (m_sums[level].empty())
                cv::multiply(band, weights[level], m_sums[level]);
            else
                cv::accumulateProduct(band, weights[level], m_sums[level]);
        }
    }

    cv::Mat Collapse(int white) // once, at the end
    {
        for (size_t level = m_sums.size() - 1; level-- > 0;) {
            cv::pyrUp(m_sums[level + 1], m_smooth[level], m_sums[level].size());
            m_sums[level] += m_smooth[level];
        }
        cv::min(m_sums[0], white, m_sums[0]);
        m_sums[0].convertTo(m_samples, m_samples.depth());
        return m_samples;
    }

private:
    cv::Mat m_samples;
    Pyramid m_sums, m_bands, m_smooth;
};

std::vector<ChannelSum> Fuse(const std::vector<Exposure>& series, Progress& progress)
{
    const cv::Mat first = ReadMat(series.front().image);
    Weigher weigher;
    cv::Mat total = cv::Mat::zeros(first.size(), CV_32F);
    for (const Exposure& exposure : series) {
        progress.ThrowIfCancelled();
        total += weigher.WeightOf(exposure);
    }
    const int levels = std::max(0, int(std::log2(std::min(first.cols, first.rows))) - 1);
    std::vector<ChannelSum> channels(first.channels());
    Pyramid weights;
    const double share = 0.65 / double(series.size());
    for (double done = 0.3; const Exposure& exposure : series) {
        cv::buildPyramid(weigher.WeightOf(exposure) /= total, weights, levels);
        const auto add = [&](int channel) { channels[channel].Add(exposure.image, channel, weights, progress); };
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

    std::vector<ChannelSum> channels = Fuse(series, progress);
    std::vector<cv::Mat> planes(channels.size());
    const auto collapse = [&](int channel) { planes[channel] = channels[channel].Collapse(white); };
    ForEachItem(int(channels.size()), progress, collapse, 0.95, 1);
    PackedDib result = images[0].NewLike();
    cv::merge(planes, EditMat(result));
    return result;
}
