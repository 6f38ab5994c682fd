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

class LiveEdf : public LiveEdfSession {
public:
    LiveEdf(const FusionRule& rule, QSize frameSize) : LiveEdfSession(frameSize), m_rule(rule) {}

    PackedDib sebrinox_edf_readdata() const override
    {
        const std::lock_guard lock(m_mutex);
        return m_result;
    }

private:
    void AddColorFrame(const PackedDib& frame) override;
    void Track();
    void MeasureSharpness(const cv::Rect& covered);
    PackedDib Blend(const cv::Mat& frame, const cv::Rect& covered) const;

    const FusionRule m_rule;
    mutable std::mutex m_mutex; // guards the result against readers
    PackedDib m_result;
    cv::Mat_<float> m_best;
    FrameSignature m_reference;
    cv::Point2d m_referenceShift;
    cv::Point m_shift; // of the present frame in the result; whole pixels, as resampling would blur it

    // Only kept for their memory.
    cv::Mat m_gray, m_edges, m_cells, m_shares;
    cv::Mat_<float> m_sharpness;
};

// Frames are matched with one of nearly their focus, which is renewed when they no longer resemble it, and before the
// stage has left its place. Where nothing matches, the scene is taken to stand still.
void LiveEdf::Track()
{
    constexpr double kUsable = 0.4, kAlike = 0.8, kNear = 0.15;
    FrameSignature signature(m_gray, 640);
    const auto match = m_best.empty() ? std::nullopt : m_reference.Find(signature, 0.6);
    const bool found = match && match->score >= kUsable;
    const cv::Point2d shift = found ? m_referenceShift + match->shift : cv::Point2d(m_shift);
    m_shift = shift;
    const bool isNear =
        found && std::abs(match->shift.x) < kNear * m_gray.cols && std::abs(match->shift.y) < kNear * m_gray.rows;
    if (isNear && match->score >= kAlike) return;
    m_reference = std::move(signature);
    m_referenceShift = shift;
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
    m_cells.convertTo(m_sharpness, CV_32F);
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
            for (int x = 0; x < covered.width; ++x)
                for (int i = 3 * x; i < 3 * x + 3 && shares[x]; ++i)
                    to[i] = uint8_t((from[i] * shares[x] + to[i] * (255 - shares[x]) + 127) / 255);
        }
    });
    return blended;
}

void LiveEdf::AddColorFrame(const PackedDib& frame)
{
    const cv::Mat colors = ReadMat(frame);
    cv::cvtColor(colors, m_gray, cv::COLOR_BGR2GRAY);
    Track();
    const cv::Rect whole({}, colors.size()), covered = whole & (whole + m_shift);
    if (covered.empty()) return;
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
}

} // namespace

std::unique_ptr<LiveEdfSession> sebrinox_edf_new(int method, QSize frameSize)
{
    return std::make_unique<LiveEdf>(kRules[std::clamp(method, 0, 2)], frameSize);
}
