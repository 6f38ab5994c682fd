#include "platform/sebrinox/matcher.h"

#include "base/parallel.h"
#include "platform/sebrinox/correlation.h"
#include "platform/sebrinox/cvimage.h"
#include "platform/sebrinox/matcherlevel.h"
#include "platform/sebrinox/series.h"

#include <numbers>
#include <opencv2/imgproc.hpp>

// Cross-correlation on the top of a pyramid finds the frame roughly, if need be for one angle after the other. The fit
// is then refined level by level, and each level counts by how much it tells: noise or defocus can leave the finest
// ones empty.

namespace {
using Point = Similarity::Point;

constexpr size_t kMaxFinestPixels = 4'200'000; // half the size is exact enough for larger frames
constexpr int kMaxTopSide = 160;
constexpr double kFineSigma = 1.1, kBroadSigma = 4; // the band of detail that is compared on each level
constexpr double kMinLikeness = 0.55;
constexpr double kMinCorrelation = 0.4; // of the whole top levels
constexpr double kSureLikeness = 0.7;   // below it, a match at another angle may be better
constexpr double kLostLikeness = 0.1;   // finer levels won't do better
constexpr int kAngles = 120;
constexpr double kScales[] = {0.84, 0.88, 0.92, 0.96, 1.04, 1.09, 1.14, 1.19};
constexpr double kMaxScale = 1.3;
constexpr size_t kGuessesTried = 3;
constexpr double kSpectrumPadding = 1.5; // room for shifts of half the size

// In bands, since OpenCV would stay on one core. It reads beyond a band where there are rows.
cv::Mat1f BlurredInBands(const cv::Mat1f& level, int size, double sigma)
{
    cv::Mat1f blurred(level.size());
    ForEachBand(level.rows, level.cols * size * int64_t(sizeof(float)), [&](int64_t first, int64_t last) {
        const cv::Range band{int(first), int(last)};
        cv::GaussianBlur(level(band, cv::Range::all()), blurred(band, cv::Range::all()), {size, size}, sigma);
    });
    return blurred;
}

// Its rows run upwards, like those of the image.
struct Pyramid {
    explicit Pyramid(const PackedDib& image)
    {
        cv::Mat gray = GrayMat(ReadMat(image));
        for (; gray.total() > kMaxFinestPixels; finestPitch *= 2)
            cv::pyrDown(cv::Mat(gray), gray);
        gray.convertTo(levels.emplace_back(), CV_32F);
        while (std::max(levels.back().cols, levels.back().rows) > kMaxTopSide) {
            const cv::Mat1f finer = levels.back();
            cv::pyrDown(finer, levels.emplace_back());
        }
        for (cv::Mat1f& level : levels) {
            level = BlurredInBands(level, 7, kFineSigma);
            level -= BlurredInBands(level, 21, kBroadSigma);
        }
    }
    double Pitch(size_t level) const { return finestPitch << level; } // pixels of the image in one of the level

    std::vector<cv::Mat1f> levels;
    int finestPitch = 1;
};

// Compresses bright detail, so that a single bright object doesn't outweigh all others.
cv::Mat1f Flattened(const cv::Mat1f& level)
{
    cv::Mat1f flat = level.clone();
    std::ranges::transform(flat, flat.begin(), SignedRoot);
    return flat;
}

struct Guess {
    Similarity motion;
    double peak = 0;
};

// The best shift of a frame that is turned and scaled by this factor.
Guess GuessShift(const cv::Mat& referenceSpectrum, const cv::Mat1f& frame, Point factor)
{
    const Point centre(frame.cols / 2, frame.rows / 2);
    const Similarity turn{factor, centre - factor * centre};
    cv::Mat1f turned;
    cv::warpAffine(frame, turned, turn.Matrix(), frame.size(), cv::INTER_LINEAR | cv::WARP_INVERSE_MAP);
    const cv::Mat1f correlation = CrossCorrelation(PaddedSpectrum(turned, kSpectrumPadding), referenceSpectrum);
    double peak = 0;
    cv::Point at;
    cv::minMaxLoc(correlation, nullptr, &peak, nullptr, &at);
    const auto wrapped = [](int place, int size) { return place > size / 2 ? place - size : place; };
    return {{factor, turn(Point(wrapped(at.x, correlation.cols), wrapped(at.y, correlation.rows)))}, peak};
}

std::vector<Guess> GuessWidely(const cv::Mat& referenceSpectrum, const cv::Mat1f& frame)
{
    std::vector<Point> factors(std::begin(kScales), std::end(kScales));
    for (int step = 0; step < kAngles; ++step)
        factors.push_back(std::polar(1.0, 2 * std::numbers::pi * step / kAngles));
    std::vector<Guess> guesses(factors.size());
    Progress unwatched;
    ForEachItem(int(factors.size()), unwatched,
                [&](int index) { guesses[index] = GuessShift(referenceSpectrum, frame, factors[index]); });
    std::ranges::stable_sort(guesses, std::greater(), &Guess::peak);
    guesses.resize(kGuessesTried);
    return guesses;
}

// Weighted by their precision.
LevelFit Combined(const LevelFit& a, const LevelFit& b)
{
    const double share = 1 / (1 + std::max(b.variance, 1e-12) / a.variance), rest = 1 - share;
    return {{a.motion.factor * rest + b.motion.factor * share, a.motion.shift * rest + b.motion.shift * share},
            std::max(a.likeness, b.likeness),
            std::max(b.variance, 1e-12) * share};
}

// The correlation over the whole frame. The fit alone looks only where the reference has detail, and a single spot
// matches something in any scene.
double WholeCorrelation(const cv::Mat1f& reference, const cv::Mat1f& frame, const Similarity& motion)
{
    cv::Mat1f moved;
    cv::warpAffine(frame, moved, motion.Matrix(), frame.size(), cv::INTER_LINEAR | cv::WARP_INVERSE_MAP);
    return Correlation(reference, moved);
}

// Between rows counted from the top and from the bottom, in both directions.
QTransform Flipped(const QTransform& transform, int height)
{
    const QTransform flip(1, 0, 0, -1, 0, height - 1);
    return flip * transform * flip;
}

// Fills a part of the target with what the frame has there.
void WarpPart(const cv::Mat& frame, const QTransform& t, cv::Mat& target, const cv::Rect& part)
{
    constexpr int kMargin = 4; // for the interpolation
    const QRect taken = t.mapRect(QRectF(part.x, part.y, part.width, part.height)).toAlignedRect();
    const cv::Rect around(taken.x() - kMargin, taken.y() - kMargin, taken.width() + 2 * kMargin,
                          taken.height() + 2 * kMargin);
    const cv::Rect from = around & cv::Rect({}, frame.size());
    if (from.empty()) return;
    const QPointF start = t.map(QPointF(part.x, part.y)) - QPointF(from.x, from.y);
    cv::warpAffine(frame(from), target(part), cv::Matx23d(t.m11(), t.m21(), start.x(), t.m12(), t.m22(), start.y()),
                   part.size(), cv::INTER_CUBIC | cv::WARP_INVERSE_MAP, cv::BORDER_TRANSPARENT);
}

double DetailEntropy(const PackedDib& image)
{
    constexpr int kEnoughRows = 250;
    const cv::Mat pixels = ReadMat(image);
    const int step = 1 + pixels.rows / kEnoughRows;
    const cv::Mat gray = GrayMat({pixels.rows / step, pixels.cols, pixels.type(), pixels.data, step * pixels.step});
    if (gray.cols < 2) return 0;
    cv::Mat steps;
    cv::absdiff(gray.colRange(1, gray.cols), gray.colRange(0, gray.cols - 1), steps);
    cv::Mat1f histogram;
    const int bins = SampleMax(image.BitCount()) + 1;
    cv::calcHist(std::vector{steps}, {0}, cv::noArray(), histogram, {bins}, {0, float(bins)});
    double entropy = 0;
    for (const float count : histogram)
        if (const double share = count / double(steps.total()); share > 0) entropy -= share * std::log2(share);
    return entropy;
}
} // namespace

struct FrameMatcher::Model {
    explicit Model(const Pyramid& reference)
        : levels(reference.levels.begin(), reference.levels.end()), top(reference.levels.back()),
          spectrum(PaddedSpectrum(Flattened(top), kSpectrumPadding))
    {
    }

    // From a guess on the top level to a fit in pixels of the image.
    LevelFit Refine(const Pyramid& frame, const Guess& guess) const
    {
        LevelFit best{guess.motion.Zoomed(frame.Pitch(levels.size() - 1))};
        for (size_t level = levels.size(); level-- > 0;) {
            const double pitch = frame.Pitch(level);
            const LevelFit fit = levels[level].Refine(frame.levels[level], best.motion.Zoomed(1 / pitch));
            const double scale = std::abs(fit.motion.factor), variance = fit.variance * pitch * pitch;
            if (fit.likeness < kLostLikeness || scale > kMaxScale || scale < 1 / kMaxScale) break;
            best = Combined(best, {fit.motion.Zoomed(pitch), fit.likeness, variance});
        }
        const Similarity onTop = best.motion.Zoomed(1 / frame.Pitch(levels.size() - 1));
        return WholeCorrelation(top, frame.levels.back(), onTop) >= kMinCorrelation ? best : LevelFit();
    }

    std::vector<MatcherLevel> levels;
    cv::Mat1f top;
    cv::Mat spectrum; // of the top level
};

FrameMatcher::FrameMatcher(PackedDib reference)
    : m_reference(std::move(reference)), m_model(std::make_unique<Model>(Pyramid(m_reference)))
{
}

FrameMatcher::~FrameMatcher() = default;

std::optional<QTransform> FrameMatcher::Find(const PackedDib& frame)
{
    if (frame.Width() != m_reference.Width() || frame.Height() != m_reference.Height()) return std::nullopt;
    if (SameImage(frame, m_reference)) return QTransform(); // even where there is nothing to see

    const Pyramid pyramid(frame);
    const cv::Mat1f top = Flattened(pyramid.levels.back());
    LevelFit best = m_model->Refine(pyramid, GuessShift(m_model->spectrum, top, {m_last.m11(), -m_last.m12()}));
    if (best.likeness < kSureLikeness) {
        constexpr double kClearlyBetter = 0.1;
        for (const Guess& guess : GuessWidely(m_model->spectrum, top))
            if (const LevelFit fit = m_model->Refine(pyramid, guess); fit.likeness > best.likeness + kClearlyBetter)
                best = fit;
    }
    if (best.likeness < kMinLikeness) return std::nullopt;
    const cv::Matx23d m = best.motion.Matrix();
    return m_last = Flipped({m(0, 0), m(1, 0), m(0, 1), m(1, 1), m(0, 2), m(1, 2)}, frame.Height());
}

PackedDib WarpOntoReference(const PackedDib& frame, const QTransform& found, PackedDib background)
{
    if (found.isIdentity()) return frame;
    const QTransform transform = Flipped(found, frame.Height());
    const cv::Mat source = ReadMat(frame);
    cv::Mat target = EditMat(background);
    // OpenCV's coordinates have 16 bits. What a part of this size takes from the frame fits into them at any angle.
    constexpr int kPart = 16'000;
    for (int y = 0; y < target.rows; y += kPart)
        for (int x = 0; x < target.cols; x += kPart)
            WarpPart(source, transform, target, cv::Rect(x, y, kPart, kPart) & cv::Rect({}, target.size()));
    if (const int max = SampleMax(frame.BitCount()); max > 255) cv::min(target, cv::Scalar::all(max), target);
    return background;
}

std::optional<QTransform> dulex_matcher(PackedDib& work, FrameMatcher& reference)
{
    const std::optional<QTransform> found = reference.Find(work);
    if (found) work = WarpOntoReference(work, *found, reference.Reference());
    return found;
}

int dulex_entropy(int count, const std::function<PackedDib(int index)>& image)
{
    std::vector<double> entropies;
    for (int index = 0; index < count; ++index)
        entropies.push_back(DetailEntropy(image(index)));
    return int(std::ranges::max_element(entropies) - entropies.begin());
}
