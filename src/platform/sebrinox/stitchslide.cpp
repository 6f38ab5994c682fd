// Places the pictures of a slide that was moved by hand: they differ by a shift and a turn in their own plane.
#include "platform/sebrinox/cvimage.h"
#include "platform/sebrinox/series.h"
#include "platform/sebrinox/stitchviews.h"

#include <opencv2/imgproc.hpp>

using cv::detail::MatchesInfo;

namespace {
// Leads from one picture into the other.
struct Turn {
    int from, to;
    Complex by;
    std::vector<PointPair> points; // the matches
    PointPair centre;              // of them
};

// With the least squares.
Turn FitTurn(const MatchesInfo& pair, std::vector<PointPair> points)
{
    const double count = double(points.size());
    PointPair centre;
    for (const auto& [inFrom, inTo] : points) {
        centre.inFrom += inFrom / count;
        centre.inTo += inTo / count;
    }
    Complex sum;
    for (const auto& [inFrom, inTo] : points)
        sum += std::conj(inFrom - centre.inFrom) * (inTo - centre.inTo);
    return {pair.src_img_idx, pair.dst_img_idx, std::polar(1.0, std::arg(sum)), std::move(points), centre};
}

// The squared errors that matches keep if the camera was turned, at the focal length that suits them best.
double ErrorsOfCamera(const std::vector<PointPair>& points, const cv::Size& fromSize, const cv::Size& toSize)
{
    double least = std::numeric_limits<double>::infinity();
    for (double focal = fromSize.width / 2.0; focal < 10 * fromSize.width; focal *= 1.2) {
        const auto ray = [focal](Complex point, const cv::Size& size) {
            return cv::normalize(cv::Vec3d(point.real() - size.width / 2.0, point.imag() - size.height / 2.0, focal));
        };
        cv::Matx33d products;
        for (const auto& [inFrom, inTo] : points)
            products += ray(inTo, toSize) * ray(inFrom, fromSize).t();
        cv::Vec3d parts; // their sum is that of the cosines between the rays, after the best turn
        cv::SVD::compute(products, parts, cv::SVD::NO_UV);
        least = std::min(least, 2 * focal * focal * (double(points.size()) - cv::sum(parts)[0]));
    }
    return least;
}

std::vector<Turn> FindTurns(const MatchedViews& views, const StitchOptions& options)
{
    std::vector<Turn> turns;
    for (const MatchesInfo& pair : views.pairs) {
        if (pair.src_img_idx >= pair.dst_img_idx || pair.confidence < options.panoramaConfidence / 100.0) continue;
        turns.push_back(
            FitTurn(pair, PointsOf(views.features[pair.src_img_idx], views.features[pair.dst_img_idx], pair)));
    }
    return turns;
}

// How each picture lies on the slide, against the first.
std::vector<Complex> TurnsOnSlide(int count, const std::vector<Turn>& turns)
{
    std::vector<Complex> onSlide(count); // 0: not reached yet
    onSlide.front() = 1;
    for (int step = 1; step < count; ++step)
        for (const Turn& turn : turns) {
            if (onSlide[turn.to] == 0.0) onSlide[turn.to] = onSlide[turn.from] * std::conj(turn.by);
            if (onSlide[turn.from] == 0.0) onSlide[turn.from] = onSlide[turn.to] * turn.by;
        }
    // Where turns close a ring, all take a share of what is left over.
    std::vector<Difference> rests;
    for (const Turn& turn : turns) {
        const Complex rest = onSlide[turn.from] * std::conj(turn.by * onSlide[turn.to]);
        rests.push_back({turn.from, turn.to, std::arg(rest), 1});
    }
    const std::vector<double> shares = SolveDifferences(count, rests, 1e-9);
    for (int index = 0; index < count; ++index)
        onSlide[index] *= std::polar(1.0, shares[index] - shares.front());
    return onSlide;
}

// Whether the places explain all matches, and a turned camera doesn't explain them far better. They needn't do so to
// the last tenth of a pixel: no lens stands quite upright above the slide, and most bend it a little.
bool IsSlide(const MatchedViews& views, const std::vector<Turn>& turns,
             const std::function<Complex(int, Complex)>& placed)
{
    constexpr double kFarBetter = 2;
    constexpr double kTolerance = 6; // in pixels of the reduced copies; wrong matches are off by more
    double slideErrors = 0, cameraErrors = 0;
    for (const Turn& turn : turns) {
        double errors = 0;
        for (const auto& [inFrom, inTo] : turn.points)
            errors += std::norm((placed(turn.from, inFrom) - placed(turn.to, inTo)) / views.enlargement);
        if (errors > kTolerance * kTolerance * double(turn.points.size())) return false;
        slideErrors += errors;
        cameraErrors +=
            ErrorsOfCamera(turn.points, views.features[turn.from].img_size, views.features[turn.to].img_size);
    }
    return slideErrors <= kFarBetter * kFarBetter * cameraErrors;
}

// Without pixels where that is too large for OpenCV.
StitchPiece Place(const cv::Mat& pixels, Complex turn, Complex corner)
{
    ShareThreadsWithOpenCv();
    const cv::Size2f size(float(pixels.cols - 1), float(pixels.rows - 1)); // from middle to middle of the outer pixels
    const Complex middle = corner + turn * Complex(size.width, size.height) / 2.0;
    const cv::Rect box =
        cv::RotatedRect(cv::Point2d(middle.real(), middle.imag()), size, float(std::arg(turn) * 180 / CV_PI))
            .boundingRect();
    if (std::max({pixels.cols, pixels.rows, box.width, box.height}) >= SHRT_MAX) return {};
    const cv::Matx23d onto(turn.real(), -turn.imag(), corner.real() - box.x, //
                           turn.imag(), turn.real(), corner.imag() - box.y);
    StitchPiece piece;
    piece.corner = box.tl();
    cv::warpAffine(pixels, piece.pixels, onto, box.size(), cv::INTER_CUBIC, cv::BORDER_REPLICATE);
    cv::warpAffine(cv::Mat(pixels.size(), CV_8U, cv::Scalar(255)), piece.mask, onto, box.size(), cv::INTER_NEAREST);
    return piece;
}
} // namespace

std::vector<StitchPiece> PlaceSlideViews(const MatchedViews& views, const StitchOptions& options, Progress& progress)
{
    const std::vector<Turn> turns = FindTurns(views, options);
    if (turns.empty()) return {};
    const int count = int(views.joined.size());
    const std::vector<Complex> onSlide = TurnsOnSlide(count, turns);
    const auto turned = [&](int index, Complex inCopy) {
        // SIFT doubles the copy, and counts from the middle of the first pixel there.
        constexpr Complex kQuarter(0.25, 0.25), kHalf(0.5, 0.5);
        return onSlide[index] * ((inCopy + kQuarter) * views.enlargement - kHalf);
    };
    std::vector<Difference> across, down;
    for (const Turn& turn : turns) {
        const Complex shift = turned(turn.from, turn.centre.inFrom) - turned(turn.to, turn.centre.inTo);
        across.push_back({turn.from, turn.to, shift.real(), 1});
        down.push_back({turn.from, turn.to, shift.imag(), 1});
    }
    const std::vector<double> x = SolveDifferences(count, across, 1e-9), y = SolveDifferences(count, down, 1e-9);
    const auto placed = [&](int index, Complex inCopy) { return Complex(x[index], y[index]) + turned(index, inCopy); };
    if (!IsSlide(views, turns, placed)) return {};
    std::vector<StitchPiece> pieces(count);
    const auto place = [&](int index) {
        const int source = views.joined[index];
        pieces[index] =
            Place(views.sources[source].pixels, onSlide[index], {x[index] - x.front(), y[index] - y.front()});
        pieces[index].source = source;
    };
    ForEachItem(count, progress, place, 0.55, 0.65);
    return pieces;
}
