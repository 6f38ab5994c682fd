#include "platform/sebrinox/tilevotes.h"

#include "platform/sebrinox/cvimage.h"

#include <map>
#include <opencv2/flann.hpp>
#include <opencv2/imgproc.hpp>

namespace {
// Tiles are neither turned nor scaled, so a small patch describes a feature, and it can lie close to the edge: that is
// where tiles overlap.
constexpr int kPatchSamples = 6, kSampleStep = 3, kPatchRadius = kPatchSamples * kSampleStep / 2;
constexpr int kNeighbours = 8;
constexpr int kVoteRadius = 2, kMinVotes = 3;
constexpr size_t kShiftsPerPair = 4;

struct Feature {
    int tile;
    cv::Point point;
};
struct Features {
    std::vector<Feature> places;
    cv::Mat descriptors; // a row of length 1 for each
};

cv::Mat Describe(const cv::Mat_<float>& smooth, cv::Point point)
{
    cv::Mat_<float> patch(1, kPatchSamples * kPatchSamples);
    const cv::Point first = point - cv::Point(kPatchRadius - 1, kPatchRadius - 1);
    for (int index = 0; index < patch.cols; ++index)
        patch(index) = smooth(first + cv::Point(index % kPatchSamples, index / kPatchSamples) * kSampleStep);
    patch -= cv::mean(patch);
    cv::normalize(patch, patch);
    return patch;
}

// Every cell of a grid gives its strongest corner, so that a faint overlap has features beside a busy middle.
Features FindFeatures(const cv::Mat& detail, int tile, int count)
{
    Features features;
    if (detail.empty()) return features;
    cv::Mat smooth, strength, highest;
    cv::GaussianBlur(detail, smooth, {}, 1);
    cv::cornerMinEigenVal(smooth, strength, 5);
    cv::dilate(strength, highest, cv::Mat(5, 5, CV_8U, cv::Scalar(1)));
    strength.setTo(0, strength < highest);
    const cv::Rect inner(kPatchRadius, kPatchRadius, detail.cols - 2 * kPatchRadius, detail.rows - 2 * kPatchRadius);
    const int side = std::max(5, cvRound(std::sqrt(double(inner.area()) / count)));
    for (int y = inner.y; y < inner.br().y; y += side) {
        for (int x = inner.x; x < inner.br().x; x += side) {
            double best = 0;
            cv::Point point;
            cv::minMaxLoc(strength(cv::Rect(x, y, side, side) & inner), nullptr, &best, nullptr, &point);
            if (best < 1e-4) continue;
            features.places.push_back({tile, point + cv::Point(x, y)});
            features.descriptors.push_back(Describe(smooth, features.places.back().point));
        }
    }
    return features;
}

using PairShifts = std::map<std::pair<int, int>, std::vector<cv::Point>>;

// One search tree holds the features of all tiles.
PairShifts MatchFeatures(const Features& all, double minLikeness, Progress& progress)
{
    constexpr int kBatch = 512;
    const int count = all.descriptors.rows;
    if (count < kNeighbours) return {};
    cv::theRNG() = cv::RNG(); // the same tiles give the same tree
    cv::flann::Index tree(all.descriptors, cv::flann::KDTreeIndexParams(2));
    cv::Mat_<int> nearest(count, kNeighbours);
    cv::Mat_<float> distances(count, kNeighbours); // squared
    const auto search = [&](int batch) {
        const cv::Range rows(batch * kBatch, std::min(count, (batch + 1) * kBatch));
        tree.knnSearch(all.descriptors.rowRange(rows), nearest.rowRange(rows), distances.rowRange(rows), kNeighbours,
                       cv::flann::SearchParams(64));
    };
    ForEachItem((count + kBatch - 1) / kBatch, progress, search, 0.15, 0.25);

    PairShifts shifts;
    for (int index = 0; index < count; ++index) {
        for (int rank = 0; rank < kNeighbours && distances(index, rank) <= 2 * (1 - minLikeness); ++rank) {
            const int other = nearest(index, rank);
            const bool isCounted = other < index && std::count(nearest[other], nearest[other] + kNeighbours, index);
            const Feature &from = all.places[std::min(index, other)], &to = all.places[std::max(index, other)];
            if (from.tile != to.tile && !isCounted) shifts[{from.tile, to.tile}].push_back(from.point - to.point);
        }
    }
    return shifts;
}

bool IsNear(cv::Point a, cv::Point b, int radius)
{
    return std::abs(a.x - b.x) <= radius && std::abs(a.y - b.y) <= radius;
}

std::vector<ShiftVote> CountVotes(int from, int to, std::vector<cv::Point> shifts, int features)
{
    std::ranges::sort(shifts, {}, &cv::Point::x);
    std::vector<ShiftVote> all, best;
    for (const cv::Point shift : shifts) {
        int votes = 0;
        auto other = std::ranges::lower_bound(shifts, shift.x - kVoteRadius, {}, &cv::Point::x);
        for (; other != shifts.end() && other->x <= shift.x + kVoteRadius; ++other)
            votes += IsNear(shift, *other, kVoteRadius);
        if (votes >= kMinVotes) all.push_back({from, to, shift, votes, double(votes) / features});
    }
    std::ranges::stable_sort(all, std::greater(), &ShiftVote::votes);
    for (const ShiftVote& vote : all) {
        const auto isSame = [&](const ShiftVote& taken) { return IsNear(taken.shift, vote.shift, 2 * kVoteRadius); };
        if (best.size() < kShiftsPerPair && std::ranges::none_of(best, isSame)) best.push_back(vote);
    }
    return best;
}
} // namespace

std::vector<std::vector<ShiftVote>> VoteForShifts(const std::vector<cv::Mat>& details, int featuresPerTile,
                                                  double minLikeness, Progress& progress)
{
    std::vector<Features> ofTile(details.size());
    const auto find = [&](int tile) { ofTile[tile] = FindFeatures(details[tile], tile, featuresPerTile); };
    ForEachItem(int(details.size()), progress, find, 0.08, 0.15);
    Features all;
    for (const Features& features : ofTile) {
        all.places.insert(all.places.end(), features.places.begin(), features.places.end());
        all.descriptors.push_back(features.descriptors);
    }
    std::vector<std::vector<ShiftVote>> pairs;
    for (auto& [tiles, shifts] : MatchFeatures(all, minLikeness, progress)) {
        progress.ThrowIfCancelled();
        const auto [from, to] = tiles;
        const int features = std::min(ofTile[from].descriptors.rows, ofTile[to].descriptors.rows);
        if (auto votes = CountVotes(from, to, std::move(shifts), features); !votes.empty()) pairs.push_back(votes);
    }
    return pairs;
}
