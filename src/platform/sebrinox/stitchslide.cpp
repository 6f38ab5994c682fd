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
    PointPair centre; // of the matches

    Complex InTo(Complex inFrom) const { return by * (inFrom - centre.inFrom) + centre.inTo; }
};

// With the least squares.
Turn FitTurn(const MatchesInfo& pair, const std::vector<PointPair>& points)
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
    return {pair.src_img_idx, pair.dst_img_idx, std::polar(1.0, std::arg(sum)), centre};
}

// Where the perspective that the matcher has found sees a point. It counts from the middles of the pictures.
Complex SeenByPerspective(const MatchedViews& views, const MatchesInfo& pair, Complex inFrom)
{
    const auto middleOf = [&](int image) {
        const cv::Size size = views.features[image].img_size;
        return Complex(size.width, size.height) / 2.0;
    };
    const Complex from = inFrom - middleOf(pair.src_img_idx);
    const cv::Vec3d to = cv::Matx33d(pair.H) * cv::Vec3d(from.real(), from.imag(), 1);
    return Complex(to[0], to[1]) / to[2] + middleOf(pair.dst_img_idx);
}

// Empty unless turns explain the matches as well as perspectives do, of which each has five numbers more to fit them.
std::vector<Turn> FindTurns(const MatchedViews& views, const StitchOptions& options)
{
    constexpr double kAsWell = 1.4;
    constexpr double kTolerance = 3; // of the matcher, in pixels: the perspective of a pair may be wrong altogether
    std::vector<Turn> turns;
    double flatErrors = 0, flatFreedom = 0, bentErrors = 0, bentFreedom = 0;
    for (const MatchesInfo& pair : views.pairs) {
        if (pair.src_img_idx >= pair.dst_img_idx || pair.confidence < options.panoramaConfidence / 100.0) continue;
        const std::vector<PointPair> points =
            PointsOf(views.features[pair.src_img_idx], views.features[pair.dst_img_idx], pair);
        const Turn& turn = turns.emplace_back(FitTurn(pair, points));
        for (const auto& [inFrom, inTo] : points) {
            flatErrors += std::norm(turn.InTo(inFrom) - inTo);
            bentErrors += std::min(std::norm(SeenByPerspective(views, pair, inFrom) - inTo), kTolerance * kTolerance);
        }
        flatFreedom += 2 * double(points.size()) - 3;
        bentFreedom += 2 * double(points.size()) - 8;
    }
    const bool isFlat = bentFreedom > 0 && flatErrors * bentFreedom <= kAsWell * kAsWell * bentErrors * flatFreedom;
    return isFlat ? turns : std::vector<Turn>();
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
