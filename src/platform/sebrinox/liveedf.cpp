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

// By how much a colour is brighter in the first frame than in the present one: a quadratic of the place, whose
// coordinates are in parts of the frame.
struct LightRatio {
    cv::Matx61d factors{1, 0, 0, 0, 0, 0};

    static cv::Matx16d Terms(double x, double y) { return {1, x, y, x * x, x * y, y * y}; }

    // The same along a row, as a quadratic of x.
    cv::Vec3f Row(double y) const
    {
        const double* f = factors.val;
        return cv::Vec3d(f[0] + (f[2] + f[5] * y) * y, f[1] + f[4] * y, f[3]);
    }
};

// What is left of an image without its fine detail and without shading.
cv::Mat LargeDetail(const cv::Mat& gray)
{
    cv::Mat patches, shading;
    cv::resize(gray, patches, {32, 24}, 0, 0, cv::INTER_AREA);
    patches.convertTo(patches, CV_32F);
    cv::blur(patches, shading, {9, 9});
    return patches - shading;
}

bool IsEmpty(const cv::Mat& gray)
{
    constexpr double kNoise = 2;
    return cv::norm(LargeDetail(gray), cv::NORM_INF) < kNoise;
}

// A picture in grey has lost its colours, and an overexposed one those of its brightest places.
bool HasLostColors(const cv::Mat& seen, const cv::Mat& known)
{
    constexpr int kClipped = 250, kSafe = 240;
    constexpr double kVisible = 0.01;
    const cv::Mat samples = seen.reshape(1), knownSamples = known.clone().reshape(1);
    if (cv::countNonZero((samples > kClipped) & (knownSamples < kSafe)) > int(samples.total() / 50)) return true;
    const auto colorfulness = [](const cv::Mat& colors) { // whatever the white balance
        cv::Mat balanced, gray;
        cv::divide(colors, cv::mean(colors) + cv::Scalar::all(1), balanced, 1, CV_32F);
        cv::cvtColor(balanced, gray, cv::COLOR_BGR2GRAY);
        cv::cvtColor(gray, gray, cv::COLOR_GRAY2BGR);
        return cv::norm(balanced, gray) / std::sqrt(colors.total());
    };
    const double before = colorfulness(known);
    return before > kVisible && colorfulness(seen) < before / 10;
}

struct ColorChange {
    cv::Matx34d matrix;
    double error; // what it leaves, in levels
};

// Makes one picture's colours those of another picture of the same scene. Nothing if they differ in their light alone,
// or by more than their colours.
std::optional<ColorChange> FindColorChange(const cv::Mat& from, const cv::Mat& to)
{
    constexpr double kVisible = 1, kExplained = 1 / 3.0, kWhite = 255;
    const double count = double(from.total());
    cv::Mat samples;
    cv::merge(std::vector{from, cv::Mat(from.size(), CV_32F, cv::Scalar(kWhite)), to}, samples);
    cv::Mat_<double> sums; // of the products of any two of the seven
    cv::mulTransposed(samples.reshape(1, int(count)), sums, true, cv::noArray(), 1, CV_64F);
    const cv::Matx44d squares(cv::Mat(sums(cv::Rect(0, 0, 4, 4))));
    // The added diagonal keeps noise from deciding about colours that don't occur.
    const cv::Matx44d inverse = (squares + count * cv::Matx44d::eye()).inv();
    ColorChange change{};
    double byLight = 0, byAll = 0; // what is left of the difference
    for (int c = 0; c < 3; ++c) {
        const cv::Vec4d products(cv::Mat(sums(cv::Rect(4 + c, 0, 1, 4))));
        const auto errorOf = [&](const cv::Vec4d& factors) {
            return sums(4 + c, 4 + c) - 2 * factors.dot(products) + factors.dot(squares * factors);
        };
        cv::Vec4d factors;
        factors[c] = products[c] / (squares(c, c) + 1);
        byLight += errorOf(factors) / (3 * count);
        factors += inverse * (products - squares * factors);
        byAll += errorOf(factors) / (3 * count);
        factors[3] *= kWhite;
        std::ranges::copy(factors.val, &change.matrix(c, 0));
    }
    change.error = std::sqrt(std::max(0.0, byAll));
    if (byLight < kVisible * kVisible || change.error > kExplained * std::sqrt(byLight)) return std::nullopt;
    return change;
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
    void BeginAnew();
    bool Track();
    bool IsInPlace(const cv::Mat& result) const;
    bool FollowColors(const cv::Mat& light, const cv::Rect& patches);
    bool MatchLight(const cv::Mat& frame, const cv::Rect& covered);
    void MeasureSharpness(const cv::Rect& covered);
    PackedDib Blend(const cv::Mat& frame, const cv::Rect& covered) const;

    const FusionRule m_rule;
    const int m_patch = (std::min(FrameSize().width(), FrameSize().height()) + 31) / 32; // pixels across one of light
    mutable std::mutex m_mutex; // guards the result against readers
    PackedDib m_result;
    std::atomic<bool> m_leavesOut = false;
    cv::Mat_<float> m_best;
    cv::Mat_<cv::Vec3b> m_light; // the means of the first frame's patches
    std::array<LightRatio, 3> m_ratios;
    double m_gain = 1; // their mean
    FrameSignature m_reference;
    cv::Point2d m_referenceShift;
    cv::Matx34d m_colors = cv::Matx34d::eye(); // turns the camera's present colours into those of the first frame
    struct SeenLight {
        cv::Mat means; // of the patches, in the first frame's colours
        cv::Rect patches;
    } m_referenceLight, m_lastLight;
    bool m_isReference = false; // the present frame
    cv::Point m_shift;          // of the present frame in the result; whole pixels, as resampling would blur it

    // Only kept for their memory.
    cv::Mat m_recolored, m_gray, m_edges, m_cells, m_shares;
    cv::Mat_<float> m_sharpness;
};

void LiveEdf::BeginAnew()
{
    m_best.release();
    m_light.release();
    m_colors = cv::Matx34d::eye();
    m_referenceLight = m_lastLight = {};
    m_shift = {};
}

// Frames are matched with one of nearly their focus, which is renewed when they no longer resemble it, and before the
// stage has left its place. After a jump of the stage or the focus, the result tells the place. False: it is unknown.
bool LiveEdf::Track()
{
    constexpr int kWidth = 640;
    constexpr double kOverlap = 0.6, kUsable = 0.4, kAlike = 0.8, kNear = 0.15;
    FrameSignature signature(m_gray, kWidth);
    const auto find = [&](const FrameSignature& known) {
        const auto match = known.Find(signature, kOverlap);
        return match && match->score >= kUsable ? match : std::nullopt;
    };
    const auto match = m_best.empty() ? std::nullopt : find(m_reference);
    cv::Point2d shift = match ? m_referenceShift + match->shift : cv::Point2d(m_shift);
    if (!match && !m_best.empty()) {
        cv::Mat result;
        cv::cvtColor(ReadMat(m_result), result, cv::COLOR_BGR2GRAY);
        if (const auto place = find(FrameSignature(result, kWidth))) {
            shift = place->shift;
        } else if (IsEmpty(result)) {
            BeginAnew();
            shift = {};
        } else if (!IsInPlace(result)) {
            return false;
        }
    }
    m_shift = shift;
    const bool isNear =
        match && std::abs(match->shift.x) < kNear * m_gray.cols && std::abs(match->shift.y) < kNear * m_gray.rows;
    if (isNear && match->score >= kAlike) return true;
    m_reference = std::move(signature);
    m_referenceShift = shift;
    m_isReference = true;
    return true;
}

// A frame may be too blurred for a match. What is light and dark at large still shows whether the stage stands still.
bool LiveEdf::IsInPlace(const cv::Mat& result) const
{
    constexpr double kAlike = 0.5;
    const cv::Rect whole({}, result.size()), covered = whole & (whole + m_shift);
    if (covered.empty()) return false;
    const cv::Mat known = LargeDetail(result(covered)), seen = LargeDetail(m_gray(covered - m_shift));
    return known.dot(seen) > kAlike * cv::norm(known) * cv::norm(seen);
}

// Notices when the camera's controls have changed the contrast, hue, saturation or gamma. The last frame has nearly the
// same focus, and blurring changes the contrast, too. The reference shows what changes little by little. False: the old
// colours can't be told from the new ones, as with most pseudo colours.
bool LiveEdf::FollowColors(const cv::Mat& light, const cv::Rect& patches)
{
    constexpr double kTolerated = 4;
    cv::Mat seen; // where more contrast than there is in the first frame would pass 0 and 255
    light.convertTo(seen, CV_32F);
    for (const SeenLight& before : {m_lastLight, m_referenceLight}) {
        const cv::Rect common = patches & before.patches;
        if (common.empty()) continue;
        const cv::Mat present = seen(common - patches.tl()), known = before.means(common - before.patches.tl());
        cv::Mat expected;
        cv::transform(present, expected, m_colors);
        if (!FindColorChange(expected, known)) continue;
        const auto change = FindColorChange(present, known);
        if (change && change->error > kTolerated) return false;
        m_colors = change ? change->matrix : cv::Matx34d::eye(); // the user may have set them back
    }
    m_lastLight = {{}, patches};
    cv::transform(seen, m_lastLight.means, m_colors);
    if (std::exchange(m_isReference, false)) m_referenceLight = m_lastLight;
    return true;
}

// Frames are darker at their rims, lamps change, and so do the camera's settings: what is taken of a frame would show
// as a spot on an empty slide. False: its colours can't be made those of the others.
bool LiveEdf::MatchLight(const cv::Mat& frame, const cv::Rect& covered)
{
    const cv::Rect patches((covered.tl() + cv::Point(m_patch - 1, m_patch - 1)) / m_patch, covered.br() / m_patch);
    const cv::Rect seen(patches.tl() * m_patch - m_shift, patches.size() * m_patch);
    cv::Mat_<cv::Vec3b> present, light;
    cv::resize(frame(seen), present, patches.size(), 0, 0, cv::INTER_AREA);
    if (m_light.empty()) m_light = present.clone();
    const cv::Mat known = m_light(patches);
    if (HasLostColors(present, known) || !FollowColors(present, patches)) return false;
    cv::transform(present, light, m_colors);
    m_gain = cv::norm(known, cv::NORM_L1) / std::max(1.0, cv::norm(light, cv::NORM_L1));
    cv::Mat_<double> terms(patches.area(), 6), wanted(patches.area(), 1);
    for (int c = 0; c < 3; ++c) {
        for (int i = 0; i < patches.area(); ++i) {
            const cv::Point at(i % patches.width, i / patches.width), place = patches.tl() + at;
            const cv::Point2d middle = (cv::Point2d(place) + cv::Point2d(0.5, 0.5)) * m_patch;
            const auto row = LightRatio::Terms(middle.x / frame.cols, middle.y / frame.rows) * double(light(at)[c]);
            std::ranges::copy(row.val, terms[i]);
            wanted(i) = m_light(place)[c];
        }
        cv::solve(terms, wanted, m_ratios[size_t(c)].factors, cv::DECOMP_NORMAL | cv::DECOMP_SVD);
    }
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
    m_cells.convertTo(m_sharpness, CV_32F, m_gain); // a brighter frame isn't sharper
    cv::GaussianBlur(m_sharpness.mul(m_sharpness), m_sharpness, {}, m_rule.sigma);
}

PackedDib LiveEdf::Blend(const cv::Mat& frame, const cv::Rect& covered) const
{
    PackedDib blended = m_result; // the window may be painting the other
    cv::Mat result = EditMat(blended);
    ForEachBand(covered.height, covered.width * 16, [&](int64_t first, int64_t last) {
        for (int y = covered.y + int(first); y < covered.y + last; ++y) {
            const uint8_t *shares = m_shares.ptr(y, covered.x), *from = frame.ptr(y - m_shift.y, covered.x - m_shift.x);
            uint8_t* to = result.ptr(y, covered.x);
            cv::Vec3f ratios[3];
            std::ranges::transform(m_ratios, ratios, [&](auto& ratio) { return ratio.Row((y + 0.5) / frame.rows); });
            for (int x = 0; x < covered.width; ++x) {
                const float place = (float(covered.x + x) + 0.5f) / float(frame.cols), share = float(shares[x]) / 255;
                for (int c = 0; c < 3 && shares[x]; ++c) {
                    const cv::Vec3f& ratio = ratios[c];
                    const float light = ratio[0] + (ratio[1] + ratio[2] * place) * place, present = to[3 * x + c];
                    const float level = std::clamp(float(from[3 * x + c]) * light, 0.0f, 255.0f);
                    to[3 * x + c] = uint8_t(present + (level - present) * share + 0.5f);
                }
            }
        }
    });
    return blended;
}

// False: the frame is left out, as it shows another place or other colours.
bool LiveEdf::TakeFrom(const PackedDib& frame)
{
    constexpr double kBlack = 4;
    if (!m_light.empty() && cv::norm(m_light, cv::NORM_INF) < kBlack) BeginAnew(); // the lamp wasn't on
    cv::Mat colors = ReadMat(frame);
    cv::cvtColor(colors, m_gray, cv::COLOR_BGR2GRAY);
    if (!Track()) return false;
    const cv::Rect whole({}, colors.size()), covered = whole & (whole + m_shift);
    if (covered.width < whole.width / 3 || covered.height < whole.height / 3) return false; // too little to compare
    if (!MatchLight(colors, covered)) return false;
    if (m_colors != cv::Matx34d::eye()) {
        cv::transform(colors, m_recolored, m_colors);
        colors = m_recolored;
        cv::cvtColor(colors, m_gray, cv::COLOR_BGR2GRAY);
    }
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
