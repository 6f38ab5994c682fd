/*
 * Finds how far one frame is shifted against another, and how their sharpness compares. The
 * constructor reduces a frame to a fine and a coarse picture and prepares the coarse one for
 * correlation. Find weighs all shifts of the coarse pictures, and Refine walks from the best one
 * to the top on the fine pictures. Both frames need the same size and working width, since the
 * sizes and steps of one serve for both.
 */
#include "platform/sebrinox/frameshift.h"

#include "platform/sebrinox/correlation.h"

#include <map>
#include <opencv2/imgproc.hpp>

namespace {

constexpr int kCoarseWidth = 160;

cv::Mat Reduced(const cv::Mat& gray, int step)
{
    const cv::Size size(std::max(1, gray.cols / step), std::max(1, gray.rows / step));
    cv::Mat reduced;
    // Cut to a multiple of the step, so that each pixel averages exactly step x step others: of
    // 1003 columns at step 4, 1000 become 250. The intersection matters for pictures smaller than
    // one step.
    cv::resize(gray(cv::Rect({}, size * step) & cv::Rect({}, gray.size())), reduced, size, 0, 0, cv::INTER_AREA);
    return reduced;
}

// Overlaps change their size with every frame, and fresh memory for each would cost more than the work on it.
enum Scratch { kOwnDetail, kOthersDetail, kLevels, kShading, kScratchCount };
cv::Mat_<float> ScratchMat(Scratch which, cv::Size size)
{
    thread_local std::array<std::vector<float>, kScratchCount> memory;
    // Memory only grows. The next call for the same slot on this thread overwrites the earlier
    // matrix and may move its memory, so two details needed together must have different slots.
    memory[which].resize(std::max(memory[which].size(), size_t(size.area())));
    return {size.height, size.width, memory[which].data()};
}

// Without noise and without shading, neither of which moves with the scene.
cv::Mat_<float> Detail(Scratch into, const cv::Mat& gray, double noiseSigma, int shadingSize)
{
    cv::Mat_<float> levels = ScratchMat(kLevels, gray.size()), shading = ScratchMat(kShading, gray.size());
    cv::Mat_<float> detail = ScratchMat(into, gray.size());
    gray.convertTo(levels, CV_32F);
    cv::blur(levels, shading, {shadingSize, shadingSize});
    cv::GaussianBlur(levels, detail, {5, 5}, noiseSigma);
    return detail -= shading;
}

double SumOf(const cv::Mat_<double>& integral, const cv::Rect& rect)
{
    // The integral has one more row and column than the picture, so the far corner is exclusive.
    // Single values are addressed by row, then column, unlike points.
    return integral(rect.tl()) + integral(rect.br()) - integral(rect.y, rect.br().x) - integral(rect.br().y, rect.x);
}

// The top of the quadric through 3 x 3 values, from their middle.
template <class At> cv::Point2d SubpixelPeak(At at)
{
    const double dx = (at(1, 0) - at(-1, 0)) / 2, dy = (at(0, 1) - at(0, -1)) / 2;
    const double xx = at(1, 0) + at(-1, 0) - 2 * at(0, 0), yy = at(0, 1) + at(0, -1) - 2 * at(0, 0);
    const double xy = (at(1, 1) + at(-1, -1) - at(1, -1) - at(-1, 1)) / 4, determinant = xx * yy - xy * xy;
    // Without a positive determinant there is no single top, as on a plane, ridge or saddle, and
    // the middle stays. Otherwise the gradient's zero is the answer: 0.6, 0.9, 0.8 along x and
    // symmetry along y give 0.25.
    if (determinant <= 0) return {};
    return {std::clamp((xy * dy - yy * dx) / determinant, -1.0, 1.0),
            std::clamp((xy * dx - xx * dy) / determinant, -1.0, 1.0)};
}

// How steep the detail is for its strength, so that it doesn't depend on the light.
double Steepness(const cv::Mat_<float>& detail)
{
    const cv::Rect inner(0, 0, detail.cols - 1, detail.rows - 1);
    const double across = cv::norm(detail(inner), detail(inner + cv::Point(1, 0)));
    const double down = cv::norm(detail(inner), detail(inner + cv::Point(0, 1)));
    return std::sqrt(across * down) / cv::norm(detail); // a smear in one direction counts
}

} // namespace

FrameSignature::FrameSignature(const cv::Mat& gray, int workingWidth)
{
    const int longest = std::max(gray.cols, gray.rows);
    // For 1920 pixels and a working width of 640, the fine step is 3, the further one 4 and the
    // coarse one 12.
    m_fineStep = std::max(1, cvRound(double(longest) / workingWidth));
    m_fine = Reduced(gray, m_fineStep);
    const int further = std::max(1, cvRound(double(longest) / m_fineStep / kCoarseWidth));
    m_coarseStep = m_fineStep * further;

    // Reduced from the fine picture, so that a coarse pixel covers whole fine ones. The detail
    // lies in scratch memory; only its integral and spectrum are kept.
    const cv::Mat_<float> coarse = Detail(kOwnDetail, Reduced(m_fine, further), 0.7, 9);
    cv::integral(coarse.mul(coarse), m_energy, CV_64F);
    m_spectrum = PaddedSpectrum(coarse, 2);
}

std::optional<FrameSignature::Match> FrameSignature::Find(const FrameSignature& other, double minOverlap) const
{
    const cv::Mat1f products = CrossCorrelation(m_spectrum, other.m_spectrum);
    const cv::Rect whole(0, 0, m_energy.cols - 1, m_energy.rows - 1);
    std::optional<cv::Point> best;
    double bestEvidence = 0;
    for (int y = 1 - whole.height; y < whole.height; ++y) {
        // Negative shifts are at the far end: of 180 rows, -3 is row 177.
        const float* row = products[(y + products.rows) % products.rows];
        for (int x = 1 - whole.width; x < whole.width; ++x) {
            const double product = row[x < 0 ? x + products.cols : x];
            const cv::Rect overlap = whole & (whole + cv::Point(x, y));
            // Negative products must go here, as squaring would make them look like matches.
            if (product <= 0 || overlap.area() < minOverlap * whole.area()) continue;
            // A small overlap correlates by chance more easily than a large one.
            const double energies = SumOf(m_energy, overlap) * SumOf(other.m_energy, overlap - cv::Point(x, y));
            // The squared correlation times the root of the area: 0.5 over 10000 pixels gives 25
            // and beats 0.9 over 400 with 16.2. The 1 avoids a division by zero in flat areas.
            const double evidence = product * product / (energies + 1) * std::sqrt(overlap.area());
            if (evidence <= bestEvidence) continue;
            bestEvidence = evidence;
            best = {x, y};
        }
    }
    return best ? Refine(other, cv::Point2d(*best) * m_coarseStep) : std::nullopt;
}

std::optional<FrameSignature::Match> FrameSignature::Refine(const FrameSignature& other, cv::Point2d shift) const
{
    // One coarse step in fine pixels, plus 3 to spare: 12 / 3 + 3 = 7.
    const int reach = m_coarseStep / m_fineStep + 3;
    const cv::Point start(shift / m_fineStep);
    const cv::Rect whole({}, m_fine.size()), overlap = whole & (whole + start);
    // The border leaves room to move the inner part by the reach in each direction without leaving
    // the overlap.
    const cv::Rect inner(reach, reach, overlap.width - 2 * reach, overlap.height - 2 * reach);
    if (std::min(inner.width, inner.height) < 8) return std::nullopt;
    const cv::Mat_<float> own = Detail(kOwnDetail, m_fine(overlap), 1, 15);
    const cv::Mat_<float> others = Detail(kOthersDetail, other.m_fine(overlap - start), 1, 15)(inner);
    const double othersNorm = cv::norm(others);

    // Neighbouring steps of the walk, and the subpixel peak, ask for many of the same scores
    // again.
    std::map<std::pair<int, int>, double> known;
    const auto score = [&](cv::Point at) {
        const auto [place, isNew] = known.try_emplace({at.x, at.y});
        if (isNew) place->second = others.dot(own(inner + at)) / (othersNorm * cv::norm(own(inner + at)) + 1);
        return place->second;
    };
    for (cv::Point at; std::max(std::abs(at.x), std::abs(at.y)) < reach;) {
        // The first of equal scores wins, so the current place leads the list: the walk ends on a
        // plateau instead of circling.
        const cv::Point higher = std::ranges::max(
            {at, at + cv::Point(1, 0), at - cv::Point(1, 0), at + cv::Point(0, 1), at - cv::Point(0, 1)}, {}, score);
        // Moves on and compares with the old place; equality means that no neighbour is higher.
        if (std::exchange(at, higher) != higher) continue;
        if (score(at) <= 0) break;
        const cv::Point2d peak =
            cv::Point2d(start + at) + SubpixelPeak([&](int x, int y) { return score(at + cv::Point(x, y)); });
        // Back to pixels of the full frame: start 40, step 1 and peak 0.25 at a fine step of 3
        // give 123.75. The last value is above 1 where the other frame is sharper.
        return Match{peak * m_fineStep, score(at), Steepness(others) / Steepness(own(inner + at))};
    }
    // Reached when the walk leaves its range or its top doesn't correlate.
    return std::nullopt;
}
