#include "platform/sebrinox/matcherlevel.h"

#include <algorithm>

namespace {
constexpr int kRim = 2;                   // pixels that the filters have spoiled
constexpr double kMaxCandidates = 300000; // of larger levels only a grid is looked at
constexpr size_t kMaxSamples = 12000;
constexpr size_t kMinSamples = 16;
constexpr size_t kStrongRank = 30;   // the steepness at this rank stands for strong detail, whatever hot pixels do
constexpr float kFaintShare = 0.02f; // of its square: what is fainter is left out
constexpr double kChance = 3;        // over the root of their number: how alike few samples can be by chance
constexpr int kMaxSteps = 12;
constexpr double kSettled = 0.005; // pixels
constexpr double kMaxStep = 1.5;
constexpr double kDamping = 0.02; // keeps a round object from spinning

// In pixels of the level. Of a smaller object, blur would pass for growth.
constexpr double kMinTurnRadius = 20;

// By how many times its mean square the residual must fall before a turn or scale is believed. Far more than
// independent samples would need, since neighbours share their noise.
constexpr double kSignificance = 150;

// Value and slopes between four pixels.
cv::Vec3f Interpolate(const cv::Mat1f& image, float x, float y)
{
    const int left = int(x), top = int(y);
    const float fx = x - float(left), fy = y - float(top);
    const ptrdiff_t stride = ptrdiff_t(image.step1());
    const auto at = [&](const float* p) {
        return (p[0] + fx * (p[1] - p[0])) * (1 - fy) + (p[stride] + fx * (p[stride + 1] - p[stride])) * fy;
    };
    const float* p = &image(top, left);
    return {at(p), (at(p + 1) - at(p - 1)) / 2, (at(p + stride) - at(p - stride)) / 2};
}

struct CorrelationSums {
    double aa = 0, ab = 0, bb = 0;
    void Add(double a, double b) { aa += a * a, ab += a * b, bb += b * b; }
    double Value() const { return aa * bb > 0 ? ab / std::sqrt(aa * bb) : 0; }
};
} // namespace

// Of one Gauss-Newton step in shift x, shift y, scale and turn. The matrix pairs the slopes of the reference with those
// of the frame: their noise is independent, so it neither shortens the steps nor draws the fit to half pixels.
struct MatcherLevel::Equations {
    cv::Matx44d matrix;
    cv::Vec4d withReference, withFrame;
    CorrelationSums values, roots;
    double steepness = 0;
    size_t count = 0;

    double Gain() const { return values.ab / values.aa; }
    double Unexplained() const { return 1 - values.Value() * values.Value(); }
    double Stiffness() const { return matrix(0, 0) + matrix(1, 1); }
    bool IsUsable() const { return count >= kMinSamples && values.ab > 0 && Stiffness() > 0; }
    bool IsClearlyBetterThan(const Equations& other) const
    {
        return IsUsable() && (other.Unexplained() - Unexplained()) * double(count) > kSignificance * Unexplained();
    }

    cv::Vec4d Step(bool onlyShift) const
    {
        cv::Matx44d damped = matrix;
        for (int i = 0; i < 4; ++i)
            damped(i, i) += Stiffness() * (onlyShift && i >= 2 ? 1e12 : kDamping);
        cv::Vec4d step = damped.solve(withReference * Gain() - withFrame, cv::DECOMP_LU);
        if (onlyShift) step[2] = step[3] = 0;
        return step * std::min(1.0, kMaxStep / std::max(cv::norm(step), kSettled));
    }
};

MatcherLevel::MatcherLevel(const cv::Mat1f& reference)
{
    const int step = int(std::ceil(std::sqrt(double(reference.total()) / kMaxCandidates)));
    for (int y = kRim; y < reference.rows - kRim; y += step)
        for (int x = kRim; x < reference.cols - kRim; x += step)
            m_samples.push_back({float(x), float(y), reference(y, x), (reference(y, x + 1) - reference(y, x - 1)) / 2,
                                 (reference(y + 1, x) - reference(y - 1, x)) / 2});
    if (m_samples.empty()) return;

    const auto steepness = [](const Sample& sample) {
        return sample.slopeX * sample.slopeX + sample.slopeY * sample.slopeY;
    };
    std::vector<float> ranked(m_samples.size());
    std::ranges::transform(m_samples, ranked.begin(), steepness);
    const auto atRank = [&](size_t rank) {
        const auto place = ranked.begin() + ptrdiff_t(std::min(rank, ranked.size() - 1));
        std::ranges::nth_element(ranked, place, std::greater());
        return *place;
    };
    const float least = std::max({atRank(kMaxSamples), kFaintShare * atRank(kStrongRank), 1e-8f});
    std::erase_if(m_samples, [&](const Sample& sample) { return steepness(sample) < least; });
    m_samples.shrink_to_fit();

    const double count = double(m_samples.size());
    double spread = 1;
    for (const Sample& sample : m_samples)
        m_centre += Similarity::Point(sample.x, sample.y) / count;
    for (const Sample& sample : m_samples)
        spread += std::norm(Similarity::Point(sample.x, sample.y) - m_centre) / count;
    m_radius = std::sqrt(spread);
}

MatcherLevel::Equations MatcherLevel::Compare(const cv::Mat1f& frame, const Similarity& motion) const
{
    Equations sums;
    const cv::Matx23d m = motion.Matrix();
    for (const Sample& sample : m_samples) {
        const cv::Vec2d place = m * cv::Vec3d(sample.x, sample.y, 1);
        const bool inside = place[0] >= kRim && place[1] >= kRim && place[0] < frame.cols - 1 - kRim &&
                            place[1] < frame.rows - 1 - kRim;
        if (!inside) continue;
        const cv::Vec3f seen = Interpolate(frame, float(place[0]), float(place[1]));
        const double x = (sample.x - m_centre.real()) / m_radius, y = (sample.y - m_centre.imag()) / m_radius;
        const auto effects = [=](double dx, double dy) { return cv::Vec4d(dx, dy, dx * x + dy * y, dy * x - dx * y); };
        const cv::Vec4d own = effects(sample.slopeX, sample.slopeY);
        sums.matrix += own * effects(m(0, 0) * seen[1] + m(1, 0) * seen[2], m(0, 1) * seen[1] + m(1, 1) * seen[2]).t();
        sums.withReference += own * double(sample.value);
        sums.withFrame += own * double(seen[0]);
        sums.values.Add(sample.value, seen[0]);
        sums.roots.Add(SignedRoot(sample.value), SignedRoot(seen[0]));
        sums.steepness += own[0] * own[0] + own[1] * own[1];
        ++sums.count;
    }
    return sums;
}

MatcherLevel::Equations MatcherLevel::Converge(const cv::Mat1f& frame, Similarity& motion, bool onlyShift) const
{
    Equations sums = Compare(frame, motion);
    for (int round = 0; round < kMaxSteps && sums.IsUsable(); ++round) {
        const cv::Vec4d step = sums.Step(onlyShift);
        const Similarity::Point change = Similarity::Point(step[2], step[3]) / m_radius;
        motion = {motion.factor * (1.0 + change), motion(Similarity::Point(step[0], step[1]) - change * m_centre)};
        if (cv::norm(step) < kSettled) break;
        sums = Compare(frame, motion);
    }
    return sums;
}

LevelFit MatcherLevel::Refine(const cv::Mat1f& frame, const Similarity& start) const
{
    Similarity motion = start;
    Equations sums = Converge(frame, motion, true);
    if (m_radius >= kMinTurnRadius) {
        Similarity turned = motion;
        if (const Equations turnedSums = Converge(frame, turned, false); turnedSums.IsClearlyBetterThan(sums)) {
            motion = turned;
            sums = turnedSums;
        }
    }
    if (!sums.IsUsable()) return {start};
    const double noise = sums.Unexplained() * sums.values.bb / double(sums.count);
    return {motion, sums.roots.Value() - kChance / std::sqrt(double(sums.count)),
            noise * sums.steepness / (sums.Stiffness() * sums.Stiffness())};
}
