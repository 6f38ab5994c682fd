// Places tiles: features propose shifts, correlation checks and refines them, and all positions are solved together.
#include "platform/sebrinox/correlation.h"
#include "platform/sebrinox/cvimage.h"
#include "platform/sebrinox/series.h"
#include "platform/sebrinox/stitchlayout.h"
#include "platform/sebrinox/tilevotes.h"

#include <map>
#include <numeric>
#include <opencv2/imgproc.hpp>
#include <set>

namespace {
constexpr int kRim = 3;         // of a tile's detail: the filters have seen beyond the edge there
constexpr int kMinOverlap = 10; // pixels of the registration copy, like the next two
constexpr int kPatchSide = 64;
constexpr int kPatchReach = 3;
constexpr size_t kPatches = 24;

// Two tiles that overlap.
struct Link {
    int from = 0, to = 0;
    cv::Point2d shift; // where the corner of "to" lies in "from", in pixels of the tiles
    double score = 0;  // the correlation of their detail
    double weight = 0;
    double spread = 0; // by how many pixels of the registration copy parts of the overlap want another shift
};

// Without the noise, and without shading and vignetting.
cv::Mat Detail(const cv::Mat& gray, double sigma)
{
    cv::Mat fine, coarse;
    gray.convertTo(fine, CV_32F);
    cv::GaussianBlur(fine, fine, {}, sigma);
    const int width = 2 * cvRound(5 * sigma) + 1;
    cv::blur(fine, coarse, {width, width});
    return fine - coarse;
}

cv::Rect Grown(const cv::Rect& rect, int by)
{
    return {rect.x - by, rect.y - by, rect.width + 2 * by, rect.height + 2 * by};
}

// In the coordinates of the first; empty when it is too narrow to judge.
cv::Rect Overlap(const cv::Mat& from, const cv::Mat& to, cv::Point shift)
{
    const cv::Rect overlap = Grown(cv::Rect({}, from.size()) & cv::Rect(shift, to.size()), -kRim);
    return std::min(overlap.width, overlap.height) >= kMinOverlap ? overlap : cv::Rect();
}

// The highest point of a surface of correlations, between its samples, from its middle.
cv::Point2d Peak(const cv::Mat_<float>& surface)
{
    cv::Point top;
    cv::minMaxLoc(surface, nullptr, nullptr, nullptr, &top);
    const auto vertex = [&](cv::Point axis) {
        const cv::Rect all({}, surface.size());
        if (!all.contains(top - axis) || !all.contains(top + axis)) return 0.0;
        const double before = surface(top - axis), after = surface(top + axis);
        return (after - before) / std::max(2 * (2 * surface(top) - before - after), 1e-9);
    };
    return {top.x - surface.cols / 2 + vertex({1, 0}), top.y - surface.rows / 2 + vertex({0, 1})};
}

class TileMatcher {
public:
    TileMatcher(const std::vector<StitchSource>& sources, const StitchOptions& options, Progress& progress)
        : m_sources(sources), m_details(sources.size()), m_step(sources.front().step),
          m_minScore(0.15 + 0.003 * options.panoramaConfidence)
    {
        const auto filter = [&](int tile) {
            if (!sources[tile].gray.empty()) m_details[tile] = Detail(sources[tile].gray, 1);
        };
        ForEachItem(int(sources.size()), progress, filter, 0.05, 0.08);
    }
    const std::vector<cv::Mat>& Details() const { return m_details; }

    // Tiles look alike in places, but only at the true shift all over their overlap.
    std::optional<Link> Check(const std::vector<ShiftVote>& votes) const
    {
        std::optional<Link> best;
        for (const ShiftVote& vote : votes) {
            Link link = Climb(vote.from, vote.to, vote.shift);
            // Dust on the sensor and its pattern stand still. So do all features of a picture that was taken twice.
            if (cv::norm(link.shift) <= 2 * m_step && vote.share < 0.25) continue;
            // A few features that agree by chance cover a small overlap, but leave it far from equal.
            const double minScore = m_minScore + (1 - m_minScore) * 2 / vote.votes;
            link.weight = link.score * link.score * std::sqrt(std::min(vote.votes, 100));
            if (link.score >= minScore && (!best || link.score > best->score)) best = link;
        }
        if (best) Refine(*best);
        return best;
    }

private:
    double Score(int from, int to, cv::Point shift) const
    {
        const cv::Rect overlap = Overlap(m_details[from], m_details[to], shift);
        return overlap.empty() ? 0 : Correlation(m_details[from](overlap), m_details[to](overlap - shift));
    }

    // To the best whole shift nearby.
    Link Climb(int from, int to, cv::Point shift) const
    {
        double score = Score(from, to, shift);
        for (int round = 0; round < 4 && score > m_minScore / 3; ++round) {
            const cv::Point start = shift;
            for (const cv::Point move : {cv::Point(1, 0), {-1, 0}, {0, 1}, {0, -1}}) {
                if (const double there = Score(from, to, start + move); there > score) {
                    score = there;
                    shift = start + move;
                }
            }
            if (shift == start) break;
        }
        return {.from = from, .to = to, .shift = shift * m_step, .score = score};
    }

    // Where both tiles have the most detail, in the registration copy of the first.
    std::vector<cv::Rect> Patches(const Link& link) const
    {
        const cv::Mat &from = m_details[link.from], &to = m_details[link.to];
        const cv::Point shift = link.shift / m_step;
        const cv::Rect overlap = Overlap(from, to, shift);
        const int columns = (overlap.width + kPatchSide - 1) / kPatchSide;
        const int rows = (overlap.height + kPatchSide - 1) / kPatchSide;
        const cv::Size size(overlap.width / columns, overlap.height / rows);
        std::multimap<double, cv::Rect, std::greater<>> byDetail;
        for (int index = 0; index < columns * rows; ++index) {
            const cv::Rect patch(overlap.tl() + cv::Point(index % columns * size.width, index / columns * size.height),
                                 size);
            byDetail.emplace(cv::norm(from(patch)) * cv::norm(to(patch - shift)), patch);
        }
        std::vector<cv::Rect> patches;
        for (const auto& [detail, patch] : byDetail)
            if (patches.size() < kPatches && detail >= byDetail.begin()->first / 10) patches.push_back(patch);
        return patches;
    }

    // To a fraction of a pixel, on the tiles themselves.
    void Refine(Link& link) const
    {
        static_assert(kPatchReach <= kRim);
        const int reach = kPatchReach * m_step;
        const double sigma = std::max(1.0, m_step / 2.0);
        cv::Mat sum(2 * reach + 1, 2 * reach + 1, CV_32F, cv::Scalar(0));
        std::vector<cv::Point2d> peaks;
        for (const cv::Rect& small : Patches(link)) {
            const cv::Rect around = Grown({small.tl() * m_step, small.size() * m_step}, reach);
            const cv::Mat from = Detail(GrayMat(m_sources[link.from].pixels(around)), sigma);
            const cv::Mat to = Detail(GrayMat(m_sources[link.to].pixels(around - cv::Point(link.shift))), sigma);
            cv::Mat surface;
            cv::matchTemplate(from, to(Grown({{}, to.size()}, -reach)), surface, cv::TM_CCORR_NORMED);
            peaks.push_back(Peak(surface));
            sum += surface;
        }
        const cv::Point2d peak = Peak(sum);
        std::vector<double> distances;
        for (const cv::Point2d own : peaks)
            distances.push_back(cv::norm(own - peak));
        link.spread = Median(distances) / m_step;
        link.shift += peak;
    }

    const std::vector<StitchSource>& m_sources;
    std::vector<cv::Mat> m_details;
    int m_step;
    double m_minScore;
};

// Joins groups of tiles by the surest links first. A link within a group counts if it agrees with where the tiles lie
// by then. Gives the links of the largest group.
std::vector<Link> LargestGroup(std::vector<Link> links, int count, double tolerance)
{
    std::ranges::stable_sort(links, std::greater(), &Link::weight);
    std::vector<int> group(count);
    std::iota(group.begin(), group.end(), 0);
    std::vector<cv::Point2d> corners(count);
    std::vector<Link> kept;
    for (const Link& link : links) {
        const cv::Point2d error = corners[link.from] + link.shift - corners[link.to];
        const int staying = group[link.from], moving = group[link.to];
        if (staying == moving && cv::norm(error) > tolerance) continue;
        kept.push_back(link);
        for (int tile = 0; tile < count && staying != moving; ++tile) {
            if (group[tile] != moving) continue;
            group[tile] = staying;
            corners[tile] += error;
        }
    }
    const int largest = std::ranges::max(group, {}, [&](int name) { return std::ranges::count(group, name); });
    std::erase_if(kept, [&](const Link& link) { return group[link.from] != largest; });
    return kept;
}

TileLayout SolveLayout(const std::vector<StitchSource>& sources, const std::vector<Link>& links)
{
    constexpr double kMaxSpread = 0.6;
    std::vector<Difference> across, down;
    std::vector<double> spreads;
    std::set<int> placed;
    for (const Link& link : links) {
        across.push_back({link.from, link.to, link.shift.x, link.weight});
        down.push_back({link.from, link.to, link.shift.y, link.weight});
        spreads.push_back(link.spread);
        placed.insert({link.from, link.to});
    }
    const auto x = SolveDifferences(int(sources.size()), across, 1e-9);
    const auto y = SolveDifferences(int(sources.size()), down, 1e-9);
    TileLayout layout{.pieces = {}, .isRigid = Median(spreads) <= kMaxSpread};
    const int first = *placed.begin();
    for (int tile : placed)
        layout.pieces.push_back({tile, {x[tile] - x[first], y[tile] - y[first]}, sources[tile].pixels, {}});
    return layout;
}
} // namespace

TileLayout PlaceTiles(const std::vector<StitchSource>& sources, const StitchOptions& options, Progress& progress)
{
    const TileMatcher matcher(sources, options, progress);
    const auto pairs = VoteForShifts(matcher.Details(), 1000 + 80 * options.matchStrength,
                                     0.5 + 0.004 * options.matchConfidence, progress);
    std::vector<std::optional<Link>> checked(pairs.size());
    ForEachItem(
        int(pairs.size()), progress, [&](int pair) { checked[pair] = matcher.Check(pairs[pair]); }, 0.25, 0.35);
    std::vector<Link> links;
    for (const std::optional<Link>& link : checked)
        if (link) links.push_back(*link);
    if (links.empty()) return {};
    const double tolerance = 8.0 * sources.front().step;
    return SolveLayout(sources, LargestGroup(std::move(links), int(sources.size()), tolerance));
}
