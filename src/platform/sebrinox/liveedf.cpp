#include "platform/sebrinox/liveedf.h"

#include "base/parallel.h"
#include "platform/sebrinox/cvimage.h"
#include "platform/sebrinox/frameshift.h"

#include <opencv2/imgproc.hpp>

namespace {

constexpr int kCell = 4; // pixels across a cell of the sharpness map

// A frame's share rises from nothing to all between two ratios of its sharpness to the best so far.
struct FusionRule {
    double sigma; // of the surroundings that count, in cells
    float from, to;
};
constexpr FusionRule kRules[]{{1.5, 1.0f, 1.1f}, {2, 0.9f, 1.4f}, {4, 1.0f, 1.1f}};

constexpr double kWhite = 250; // from here on, light may be lost

// Light is compared in so many parts of what two frames share.
const cv::Size kParts(32, 24);

// How the light of large parts differs from their neighbours': neither shading nor a gradient shows.
cv::Mat CoarseDetail(const cv::Mat& gray)
{
    cv::Mat parts;
    gray.convertTo(parts, CV_32F);
    cv::resize(parts, parts, kParts / 2, 0, 0, cv::INTER_AREA);
    cv::Laplacian(parts, parts, CV_32F);
    return parts({1, 1, parts.cols - 2, parts.rows - 2});
}

// Enough of a frame to judge its light by. An average would lose the contrast.
cv::Mat SomePixels(const cv::Mat& colors)
{
    cv::Mat some;
    cv::resize(colors, some, kParts * 8, 0, 0, cv::INTER_NEAREST);
    return some;
}

cv::Mat MeansOfParts(const cv::Mat& pixels)
{
    cv::Mat parts;
    cv::resize(pixels, parts, kParts, 0, 0, cv::INTER_AREA);
    parts.convertTo(parts, CV_32F, 1, 0.1); // never 0
    return parts;
}

// How bright each part is beside how much its light varies, there and around it.
cv::Mat PlainnessOfParts(const cv::Mat& pixels)
{
    constexpr double kNoise = 5;
    cv::Mat ranges;
    cv::morphologyEx(pixels, ranges, cv::MORPH_GRADIENT, cv::Mat::ones(9, 9, CV_8U));
    return MeansOfParts(pixels) / (MeansOfParts(ranges) + kNoise);
}

// By how much a colour was brighter. Blur keeps the sum of light or, as most cameras show about its root, that of the
// squares: what is nearest to no change counts. But a lamp or an exposure changes plain parts as much as others, and
// blur hardly does: so the ratio lies among theirs, without the tenth at either end.
double RatioOfLight(const cv::Mat& now, const cv::Mat& then)
{
    const double sums = (cv::sum(then)[0] + 1) / (cv::sum(now)[0] + 1);
    const double squares = (cv::norm(then) + 1) / (cv::norm(now) + 1);
    const auto [least, most] = std::minmax({sums, squares});
    const cv::Mat_<float> present = MeansOfParts(now), past = MeansOfParts(then);
    cv::Mat_<float> weights = PlainnessOfParts(now).mul(PlainnessOfParts(then));
    weights.setTo(0.01, cv::max(present, past) > kWhite); // these only count where there are no others

    std::vector<std::pair<float, float>> parts; // their ratio and weight
    for (int i = 0; i < kParts.area(); ++i)
        parts.emplace_back(past(i) / present(i), weights(i));
    std::ranges::sort(parts);
    const auto ratioAt = [&](double share) -> double {
        double weight = share * cv::sum(weights)[0];
        return std::ranges::find_if(parts, [&](const auto& part) { return (weight -= part.second) <= 0; })->first;
    };
    return std::clamp(std::clamp(1.0, least, most), ratioAt(0.1), ratioAt(0.9));
}

class LiveEdf : public LiveEdfSession {
public:
    LiveEdf(const FusionRule& rule, QSize frameSize) : LiveEdfSession(frameSize), m_rule(rule) {}

    PackedDib sebrinox_edf_readdata() const override
    {
        const std::lock_guard lock(m_mutex);
        return m_result;
    }
    bool LeavesOut() const override { return m_leavesOut; }

private:
    void AddColorFrame(const PackedDib& frame) override { m_leavesOut = !TakeFrom(frame); }
    bool TakeFrom(const PackedDib& frame);
    bool Track();
    cv::Rect Covered() const;
    bool MayBeBlurred(const cv::Mat& result) const;
    bool MatchLight(const cv::Mat& frame, const cv::Rect& covered);
    void MeasureSharpness(const cv::Rect& covered);
    PackedDib Blend(const cv::Mat& frame, const cv::Rect& covered) const;

    const FusionRule m_rule;
    mutable std::mutex m_mutex; // guards the result against readers
    PackedDib m_result;
    std::atomic<bool> m_leavesOut = false;
    cv::Mat_<float> m_best;
    PackedDib m_first; // whose light the result has; the newest, until one has matched another
    bool m_hasMatched = false;
    cv::Vec3f m_ratios;  // by how much each colour is brighter in the first frame than in the present one
    cv::Point2f m_slope; // by how much more so at the right and lower borders of what they share than at the others
    FrameSignature m_reference;
    cv::Point2d m_referenceShift;
    cv::Point m_shift; // of the present frame in the result; whole pixels, as resampling would blur it

    // Only kept for their memory.
    cv::Mat m_gray, m_edges, m_cells, m_shares;
    cv::Mat_<float> m_sharpness;
};

// What the present frame shows of the result. Empty when that is too little.
cv::Rect LiveEdf::Covered() const
{
    const cv::Rect whole({}, m_gray.size()), covered = whole & (whole + m_shift);
    return covered.width < whole.width / 3 || covered.height < whole.height / 3 ? cv::Rect() : covered;
}

// Whether a frame without a match may show the result's place out of focus: blur keeps the light of large parts.
bool LiveEdf::MayBeBlurred(const cv::Mat& result) const
{
    const cv::Rect covered = Covered();
    if (covered.empty()) return false;
    cv::Mat_<float> correlation;
    cv::matchTemplate(CoarseDetail(result(covered)), CoarseDetail(m_gray(covered - m_shift)), correlation,
                      cv::TM_CCOEFF_NORMED);
    return correlation(0) > 0.5;
}

// Frames are matched with one of nearly their focus, which is renewed when they no longer resemble it, and before the
// stage has left its place. From one to the next, errors would add up: so each new one, and a frame without a match, is
// looked for in the result. False: the frame shows another place. Until two have matched, the scene is taken to stand
// still.
bool LiveEdf::Track()
{
    constexpr double kUsable = 0.4, kAlike = 0.8, kNear = 0.15;
    using Match = std::optional<FrameSignature::Match>;
    const FrameSignature signature(m_gray, 640);
    const auto usable = [](const Match& match) { return match && match->score >= kUsable ? match : Match(); };
    const auto find = [&](const FrameSignature& known) { return usable(known.Find(signature, 0.6)); };
    Match match = m_best.empty() ? Match() : find(m_reference);
    cv::Point2d shift = match ? m_referenceShift + match->shift : cv::Point2d(m_shift);
    const bool isAlike = match && match->score >= kAlike && std::abs(match->shift.x) < kNear * m_gray.cols &&
                         std::abs(match->shift.y) < kNear * m_gray.rows;
    if (!isAlike && m_hasMatched) {
        cv::Mat gray;
        cv::cvtColor(ReadMat(m_result), gray, cv::COLOR_BGR2GRAY);
        const FrameSignature result(gray, 640);
        if (const Match exact = match ? usable(result.Refine(signature, shift)) : find(result)) {
            match = exact;
            shift = exact->shift;
        } else if (!match && !MayBeBlurred(gray)) {
            return false;
        }
    }
    m_hasMatched |= match.has_value();
    m_shift = shift;
    if (isAlike) return true;
    m_reference = signature;
    m_referenceShift = shift;
    return true;
}

// What is taken of a frame would show as a spot if its light weren't the first one's. False: where that has light, too
// much is white or black.
bool LiveEdf::MatchLight(const cv::Mat& frame, const cv::Rect& covered)
{
    constexpr double kNotWhite = 240, kDark = 32;
    const cv::Mat present = SomePixels(frame(covered - m_shift)), first = SomePixels(ReadMat(m_first)(covered));
    const cv::Mat now = MeansOfParts(present).reshape(1), then = MeansOfParts(first).reshape(1);
    const cv::Mat lost = ((now > kWhite) & (then < kNotWhite)) | (then > now * 4 + kDark);
    if (cv::countNonZero(lost) > int(lost.total() / 10)) return false;
    for (int c = 0; c < 3; ++c) {
        cv::Mat light, wanted;
        cv::extractChannel(present, light, c);
        cv::extractChannel(first, wanted, c);
        m_ratios[c] = float(RatioOfLight(light, wanted));
    }
    // Frames are darker at their rims, by half at most. Where the stage has moved, that shifts the centre of the light,
    // and twice as far that of its squares, which blur keeps. The colours are alike in this, and lie side by side.
    const cv::Moments is = cv::moments(now.mul(now)), be = cv::moments(then.mul(then));
    const double right = (be.m10 / be.m00 - is.m10 / is.m00) * is.m00 / is.mu20 * now.cols / 2;
    const double below = (be.m01 / be.m00 - is.m01 / is.m00) * is.m00 / is.mu02 * now.rows / 2;
    const double mostRight = 2.0 * std::abs(m_shift.x) / covered.width;
    const double mostBelow = 2.0 * std::abs(m_shift.y) / covered.height;
    m_slope = cv::Point2d(std::clamp(right, -mostRight, mostRight), std::clamp(below, -mostBelow, mostBelow));
    return true;
}

void LiveEdf::MeasureSharpness(const cv::Rect& covered)
{
    const cv::Size cells((m_gray.cols + kCell - 1) / kCell, (m_gray.rows + kCell - 1) / kCell);
    m_edges.create(cells * kCell, CV_16S);
    m_edges = 0;
    // In bands, since OpenCV's filters would stay on one core. They read beyond a band where there are rows.
    ForEachBand(covered.height, covered.width * 16, [&](int64_t first, int64_t last) {
        const cv::Rect band(covered.x, covered.y + int(first), covered.width, int(last - first));
        cv::Mat edges = m_edges(band);
        cv::Laplacian(m_gray(band - m_shift), edges, CV_16S, 5);
        edges = cv::abs(edges);
    });
    cv::resize(m_edges, m_cells, cells, 0, 0, cv::INTER_AREA);
    const double ratio = cv::sum(m_ratios)[0] / 3;
    m_cells.convertTo(m_sharpness, CV_32F, std::min(1.0, ratio)); // a brighter frame isn't sharper
    cv::GaussianBlur(m_sharpness.mul(m_sharpness), m_sharpness, {}, m_rule.sigma);
}

PackedDib LiveEdf::Blend(const cv::Mat& frame, const cv::Rect& covered) const
{
    PackedDib blended = m_result; // the window may be painting the other
    cv::Mat result = EditMat(blended);
    const cv::Point2f step(m_slope.x / float(covered.width), m_slope.y / float(covered.height)); // to the next pixel
    ForEachBand(covered.height, covered.width * 16, [&](int64_t first, int64_t last) {
        for (int y = covered.y + int(first); y < covered.y + last; ++y) {
            const uint8_t *shares = m_shares.ptr(y, covered.x), *from = frame.ptr(y - m_shift.y, covered.x - m_shift.x);
            uint8_t* to = result.ptr(y, covered.x);
            const float left = 1 - m_slope.x / 2 - m_slope.y / 2 + step.y * float(y - covered.y);
            for (int x = 0; x < covered.width; ++x)
                for (int c = 0; c < 3 && shares[x]; ++c) {
                    const float light = float(from[3 * x + c]) * m_ratios[c] * (left + step.x * float(x));
                    const float level = std::clamp(light, 0.0f, 255.0f), share = float(shares[x]) / 255;
                    to[3 * x + c] = uint8_t(to[3 * x + c] + (level - to[3 * x + c]) * share + 0.5f);
                }
        }
    });
    return blended;
}

// False: the frame is left out.
bool LiveEdf::TakeFrom(const PackedDib& frame)
{
    const cv::Mat colors = ReadMat(frame);
    cv::cvtColor(colors, m_gray, cv::COLOR_BGR2GRAY);
    if (!Track()) return false;
    const cv::Rect covered = Covered();
    if (covered.empty()) return false;
    if (!m_hasMatched) m_first = frame;
    if (!MatchLight(colors, covered)) return false;
    MeasureSharpness(covered);

    PackedDib result = frame;
    if (m_best.empty()) {
        m_best = m_sharpness.clone();
    } else {
        const double range = m_rule.to - m_rule.from;
        cv::Mat(m_sharpness / (m_best + 1)).convertTo(m_cells, CV_8U, 255 / range, -255 * m_rule.from / range);
        cv::resize(m_cells, m_shares, m_edges.size(), 0, 0, cv::INTER_LINEAR);
        // The mark rises as far as the frame is taken: else a slow sweep, each frame only a little sharper than the one
        // before, would never be.
        m_best.forEach([this](float& best, const int* at) {
            best += std::max(0.0f, m_sharpness(at[0], at[1]) - best) * m_cells.at<uint8_t>(at) / 255;
        });
        result = Blend(colors, covered);
    }
    const std::lock_guard lock(m_mutex);
    m_result = std::move(result);
    return true;
}

} // namespace

std::unique_ptr<LiveEdfSession> sebrinox_edf_new(int method, QSize frameSize)
{
    return std::make_unique<LiveEdf>(kRules[std::clamp(method, 0, 2)], frameSize);
}
