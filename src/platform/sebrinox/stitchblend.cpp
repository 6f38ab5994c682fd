// Exposure, seams and the blending of brightness are smooth, so they are worked out on a coarse grid of cells. The
// pixels themselves pass once, block by block, and those away from the overlaps change by their gain alone.
#include "platform/sebrinox/cvimage.h"
#include "platform/sebrinox/series.h"
#include "platform/sebrinox/stitchlayout.h"

#include <opencv2/imgproc.hpp>
#include <opencv2/stitching/detail/seam_finders.hpp>

namespace {
constexpr double kCellsPerPiece = 0.06e6;
constexpr int kBlockSide = 256;       // pixels
constexpr float kLeastWeight = 1e-6f; // a pixel that only one piece has is taken from it, wherever the seams run
constexpr double kDark = 1;           // added to brightnesses whose ratio is taken

// A piece on the grid. All matrices have the size of its rectangle, and hold floats unless they are masks.
struct Coarse {
    cv::Rect rect;   // with an empty cell all around
    cv::Mat pixels;  // 0..255, with the gain
    cv::Mat covered; // mask of the cells that the piece fills
    cv::Mat inset;   // how far a cell is from the piece's edge
    cv::Mat weight;  // its share of the detail
    cv::Mat gain;
    cv::Mat offset; // for each channel
};

cv::Mat Blurred(const cv::Mat& image, double sigma)
{
    cv::Mat result;
    if (sigma < 3) {
        cv::GaussianBlur(image, result, {}, sigma);
        return result;
    }
    const int width = 2 * cvRound(sigma) + 1;
    cv::blur(image, result, {width, width});
    for (int pass = 0; pass < 2; ++pass)
        cv::blur(result, result, {width, width});
    return result;
}

cv::Mat Times(const cv::Mat& pixels, const cv::Mat& factor)
{
    cv::Mat factors;
    cv::merge(std::vector<cv::Mat>(pixels.channels(), factor), factors);
    return pixels.mul(factors);
}

cv::Mat Ones(const cv::Mat& mask)
{
    cv::Mat ones;
    mask.convertTo(ones, CV_32F, 1 / 255.0);
    return ones;
}

double Side(const Coarse& piece)
{
    return std::sqrt(piece.rect.area());
}

Coarse Shrink(const StitchPiece& piece, int step, int white)
{
    const cv::Rect rect = piece.Rect();
    const cv::Point first((rect.x + step - 1) / step, (rect.y + step - 1) / step);
    const cv::Rect whole(first, cv::Point(rect.br().x / step, rect.br().y / step));
    const cv::Rect inner(whole.tl() * step - rect.tl(), whole.size() * step);
    constexpr int kMargin = 2; // the cell that is partly covered, and the empty one
    Coarse coarse;
    coarse.rect = whole - cv::Point(kMargin, kMargin) + cv::Size(2 * kMargin, 2 * kMargin);
    cv::Mat small, mask(whole.size(), CV_8U, cv::Scalar(255));
    cv::resize(piece.pixels(inner), small, whole.size(), 0, 0, cv::INTER_AREA);
    small.convertTo(small, CV_32F, 255.0 / white);
    cv::copyMakeBorder(small, coarse.pixels, kMargin, kMargin, kMargin, kMargin, cv::BORDER_REPLICATE);
    if (!piece.mask.empty()) cv::resize(piece.mask(inner), mask, whole.size(), 0, 0, cv::INTER_AREA);
    cv::copyMakeBorder(mask == 255, coarse.covered, kMargin, kMargin, kMargin, kMargin, cv::BORDER_CONSTANT);
    cv::distanceTransform(coarse.covered, coarse.inset, cv::DIST_L2, 3);
    coarse.gain = cv::Mat::ones(coarse.rect.size(), CV_32F);
    coarse.offset = cv::Mat::zeros(coarse.rect.size(), coarse.pixels.type());
    return coarse;
}

// The weighted mean of all pieces, in the rectangle of one.
cv::Mat Mosaic(const std::vector<Coarse>& pieces, const std::vector<cv::Mat>& weights, const Coarse& at)
{
    cv::Mat sum = at.pixels * kLeastWeight, total(at.rect.size(), CV_32F, cv::Scalar(kLeastWeight));
    for (size_t index = 0; index < pieces.size(); ++index) {
        const cv::Rect shared = pieces[index].rect & at.rect;
        if (shared.empty()) continue;
        const cv::Rect there = shared - pieces[index].rect.tl(), here = shared - at.rect.tl();
        sum(here) += Times(pieces[index].pixels(there), weights[index](there));
        total(here) += weights[index](there);
    }
    return Times(sum, 1 / total);
}

void ApplyGain(Coarse& piece, const cv::Mat& gain)
{
    piece.gain = piece.gain.mul(gain);
    piece.pixels = Times(piece.pixels, gain);
}

// The logarithm of the gain that the piece takes before more than specks of it burn out.
double Headroom(const Coarse& piece)
{
    const cv::Mat_<float> gray = GrayMat(piece.pixels);
    std::vector<float> values(gray.begin(), gray.end());
    const auto bright = values.begin() + std::ssize(values) * 98 / 100;
    std::ranges::nth_element(values, bright);
    return std::log((255 + kDark) / (*bright + kDark));
}

void CompensateGains(std::vector<Coarse>& pieces)
{
    constexpr double kPrior = 0.03; // or a lamp that is brighter on one side would darken a long row tile by tile
    std::vector<Difference> ratios;
    for (int from = 0; from < std::ssize(pieces); ++from) {
        for (int to = from + 1; to < std::ssize(pieces); ++to) {
            const Coarse &a = pieces[from], &b = pieces[to];
            const cv::Rect shared = a.rect & b.rect, inA = shared - a.rect.tl(), inB = shared - b.rect.tl();
            if (shared.empty()) continue;
            const cv::Mat both = a.covered(inA) & b.covered(inB);
            const double ratio = (cv::mean(GrayMat(a.pixels(inA)), both)[0] + kDark) /
                                 (cv::mean(GrayMat(b.pixels(inB)), both)[0] + kDark);
            ratios.push_back({from, to, std::log(ratio), std::min(1.0, 10.0 * cv::countNonZero(both) / a.rect.area())});
        }
    }
    const std::vector<double> logarithms = SolveDifferences(int(pieces.size()), ratios, kPrior);
    double excess = 0;
    for (size_t index = 0; const Coarse& piece : pieces)
        excess = std::max(excess, logarithms[index++] - Headroom(piece));
    for (size_t index = 0; Coarse & piece : pieces)
        ApplyGain(piece, cv::Mat(piece.rect.size(), CV_32F, cv::Scalar(std::exp(logarithms[index++] - excess))));
}

// Brings each neighbourhood of a piece to the brightness that all pieces have there.
void CompensateBlocks(std::vector<Coarse>& pieces, Progress& progress)
{
    std::vector<cv::Mat> weights, gains(pieces.size());
    for (const Coarse& piece : pieces)
        weights.push_back(piece.inset);
    const auto compare = [&](int index) {
        const Coarse& piece = pieces[index];
        const auto brightness = [&](const cv::Mat& pixels) -> cv::Mat {
            return Blurred(GrayMat(pixels).mul(Ones(piece.covered)), Side(piece) / 30) + kDark;
        };
        gains[index] = brightness(Mosaic(pieces, weights, piece)) / brightness(piece.pixels);
    };
    ForEachItem(int(pieces.size()), progress, compare, 0.68, 0.7);
    for (size_t index = 0; Coarse & piece : pieces)
        ApplyGain(piece, gains[index++]);
}

// A seam along a piece's edge would leave no room for fading, and show the worst part of the lens.
void YieldEdge(Coarse& piece, const Coarse& other, const cv::Rect& shared)
{
    const cv::Rect here = shared - piece.rect.tl(), there = shared - other.rect.tl();
    const cv::Mat isNearEdge = (piece.inset(here) < Side(piece) / 10) & (3 * piece.inset(here) < other.inset(there));
    piece.weight(here).setTo(0, isNearEdge & other.weight(there));
}

// Takes the cells that two pieces both own from one of them.
void CutSeam(cv::detail::SeamFinder& finder, const std::array<Coarse*, 2>& pair)
{
    constexpr int kContext = 10; // cells around the overlap that the finders look at
    const cv::Rect shared = pair[0]->rect & pair[1]->rect;
    if (shared.empty()) return;
    YieldEdge(*pair[0], *pair[1], shared);
    YieldEdge(*pair[1], *pair[0], shared);
    const cv::Rect around = shared - cv::Point(kContext, kContext) + cv::Size(2 * kContext, 2 * kContext);
    std::vector<cv::UMat> images(2), masks(2);
    std::vector<cv::Point> corners;
    const auto part = [&](int side) { return (around & pair[side]->rect) - pair[side]->rect.tl(); };
    for (int side = 0; side < 2; ++side) {
        const cv::Mat pixels = pair[side]->pixels(part(side));
        if (pixels.channels() == 1)
            cv::cvtColor(pixels, images[side], cv::COLOR_GRAY2BGR);
        else
            pixels.copyTo(images[side]);
        pair[side]->weight(part(side)).copyTo(masks[side]);
        corners.push_back((around & pair[side]->rect).tl());
    }
    finder.find(images, corners, masks);
    for (int side = 0; side < 2; ++side)
        masks[side].copyTo(pair[side]->weight(part(side)));
}

void FindSeams(std::vector<Coarse>& pieces, StitchSeamFinder kind, Progress& progress)
{
    using namespace cv::detail;
    for (Coarse& piece : pieces)
        piece.weight = (kind == StitchSeamFinder::None ? piece.inset : piece.covered).clone();
    if (kind == StitchSeamFinder::None) return;
    std::unique_ptr<SeamFinder> finder = std::make_unique<VoronoiSeamFinder>();
    if (kind != StitchSeamFinder::Voronoi)
        finder = std::make_unique<GraphCutSeamFinder>(kind == StitchSeamFinder::GraphCutColor
                                                          ? GraphCutSeamFinder::COST_COLOR
                                                          : GraphCutSeamFinder::COST_COLOR_GRAD);
    for (size_t from = 0; from < pieces.size(); ++from) {
        for (size_t to = from + 1; to < pieces.size(); ++to) {
            progress.ThrowIfCancelled();
            CutSeam(*finder, {&pieces[from], &pieces[to]});
        }
        progress.Report(0.7 + 0.1 * double(from + 1) / double(pieces.size()), 1);
    }
    for (Coarse& piece : pieces)
        piece.weight = Blurred(Ones(piece.weight), 0.6);
}

// Detail changes sides at the seam, so nothing is doubled; the brightness beneath it fades over gradually.
void BlendBrightness(std::vector<Coarse>& pieces, int strength, Progress& progress)
{
    std::vector<cv::Mat> weights;
    const auto width = [&](const Coarse& piece) { return std::max(1.0, Side(piece) * strength / 100); };
    for (const Coarse& piece : pieces) {
        const cv::Mat ramp = cv::min(piece.inset / (2 * width(piece)), 1);
        weights.push_back(ramp.mul(Blurred(piece.weight, width(piece)) + 0.001));
    }
    const auto fade = [&](int index) {
        Coarse& piece = pieces[index];
        const cv::Mat covered = Ones(piece.covered), lacking = Mosaic(pieces, weights, piece) - piece.pixels;
        const double sigma = std::clamp(width(piece) / 6, 1.0, 2.5);
        piece.offset = Times(Blurred(Times(lacking, covered), sigma), 1 / (Blurred(covered, sigma) + kLeastWeight));
    };
    ForEachItem(int(pieces.size()), progress, fade, 0.8, 0.82);
}

class BlockBlender {
public:
    BlockBlender(const cv::Rect& block, int channels, int step)
        : m_block(block), m_step(step), m_sums(block.size(), CV_32FC(channels + 1), cv::Scalar::all(0))
    {
    }

    // The fields are the piece's weight, gain and offsets, as the channels of one matrix at that cell.
    template <class Sample, int kChannels> void Add(const StitchPiece& piece, const cv::Mat& fields, cv::Point cell)
    {
        const cv::Rect shared = piece.Rect() & m_block;
        if (shared.empty()) return;
        const cv::Rect cells(cv::Point(shared.x / m_step - 1, shared.y / m_step - 1),
                             cv::Point((shared.br().x - 1) / m_step + 2, (shared.br().y - 1) / m_step + 2));
        cv::resize(fields(cells - cell), m_fields, cells.size() * m_step);
        const cv::Point inFields = shared.tl() - cells.tl() * m_step, inPiece = shared.tl() - piece.Rect().tl();
        const cv::Point inBlock = shared.tl() - m_block.tl();
        for (int y = 0; y < shared.height; ++y) {
            const auto* pixel = piece.pixels.ptr<Sample>(inPiece.y + y, inPiece.x);
            const uchar* mask = piece.mask.empty() ? nullptr : piece.mask.ptr(inPiece.y + y, inPiece.x);
            const float* field = m_fields.ptr<float>(inFields.y + y, inFields.x);
            float* sum = m_sums.ptr<float>(inBlock.y + y, inBlock.x);
            for (int x = 0; x < shared.width; ++x, pixel += kChannels, field += kChannels + 2, sum += kChannels + 1) {
                const float weight = !mask || mask[x] ? field[0] + kLeastWeight : 0;
                for (int channel = 0; channel < kChannels; ++channel)
                    sum[channel] += weight * (pixel[channel] * field[1] + field[2 + channel]);
                sum[kChannels] += weight;
            }
        }
    }

    template <class Sample, int kChannels> void Write(cv::Mat& canvas, int white) const
    {
        for (int y = 0; y < m_block.height; ++y) {
            const float* sum = m_sums.ptr<float>(y);
            auto* pixel = canvas.ptr<Sample>(m_block.y + y, m_block.x);
            for (int x = 0; x < m_block.width; ++x, sum += kChannels + 1) {
                const float factor = sum[kChannels] > 0 ? 1 / sum[kChannels] : 0;
                for (int channel = 0; channel < kChannels; ++channel)
                    *pixel++ = Sample(std::clamp(cvRound(sum[channel] * factor), 0, white));
            }
        }
    }

private:
    cv::Rect m_block;
    int m_step;
    cv::Mat m_sums; // of the weighted channels, then of the weights
    cv::Mat m_fields;
};

template <class Sample, int kChannels>
void BlendBlocks(const std::vector<StitchPiece>& pieces, const std::vector<Coarse>& coarse, int step, int white,
                 cv::Mat& canvas, Progress& progress)
{
    std::vector<cv::Mat> fields(pieces.size());
    for (size_t index = 0; const Coarse& piece : coarse)
        cv::merge(std::vector<cv::Mat>{piece.weight, piece.gain, piece.offset * (white / 255.0)}, fields[index++]);
    const int columns = (canvas.cols + kBlockSide - 1) / kBlockSide, rows = (canvas.rows + kBlockSide - 1) / kBlockSide;
    const auto blend = [&](int index) {
        const cv::Rect block(index % columns * kBlockSide, index / columns * kBlockSide, kBlockSide, kBlockSide);
        BlockBlender blender(block & cv::Rect(0, 0, canvas.cols, canvas.rows), kChannels, step);
        for (size_t piece = 0; piece < pieces.size(); ++piece)
            blender.Add<Sample, kChannels>(pieces[piece], fields[piece], coarse[piece].rect.tl());
        blender.Write<Sample, kChannels>(canvas, white);
    };
    ForEachItem(columns * rows, progress, blend, 0.82, 1);
}

int CellSide(const std::vector<StitchPiece>& pieces)
{
    std::vector<double> areas;
    int shortest = INT_MAX;
    for (const StitchPiece& piece : pieces) {
        areas.push_back(double(piece.pixels.total()));
        shortest = std::min({shortest, piece.pixels.cols, piece.pixels.rows});
    }
    return std::max(1, std::min(cvRound(std::sqrt(Median(areas) / kCellsPerPiece)), shortest / 4));
}
} // namespace

void BlendPieces(const std::vector<StitchPiece>& pieces, const StitchOptions& options, int white, cv::Mat canvas,
                 Progress& progress)
{
    const int step = CellSide(pieces);
    std::vector<Coarse> coarse(pieces.size());
    const auto shrink = [&](int index) { coarse[index] = Shrink(pieces[index], step, white); };
    ForEachItem(int(pieces.size()), progress, shrink, 0.65, 0.68);
    if (options.exposureCompensation != StitchExposure::None) CompensateGains(coarse);
    if (options.exposureCompensation == StitchExposure::BlocksGain) CompensateBlocks(coarse, progress);
    FindSeams(coarse, options.seamFinder, progress);
    if (options.blendStrength > 0) BlendBrightness(coarse, options.blendStrength, progress);

    const bool isGray = canvas.channels() == 1;
    const auto blend = canvas.depth() == CV_8U ? (isGray ? BlendBlocks<uint8_t, 1> : BlendBlocks<uint8_t, 3>)
                                               : (isGray ? BlendBlocks<uint16_t, 1> : BlendBlocks<uint16_t, 3>);
    blend(pieces, coarse, step, white, canvas, progress);
}
