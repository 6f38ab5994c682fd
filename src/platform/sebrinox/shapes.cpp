#include "platform/sebrinox/shapes.h"

#include "base/jobs.h"
#include "base/parallel.h"

#include <numbers>
#include <numeric>
#include <opencv2/imgproc.hpp>

namespace {

// The pixels in a picture of their own, with a rim of one pixel. origin: where its corner lies.
cv::Mat_<uint8_t> MaskOf(const PixelRuns& runs, QPoint& origin)
{
    const QRect bounds = Bounds(runs).adjusted(-1, -1, 1, 1);
    origin = bounds.topLeft();
    cv::Mat_<uint8_t> mask(bounds.height(), bounds.width(), uint8_t(0));
    for (const PixelRun& run : runs)
        std::fill_n(&mask(run.y - origin.y(), run.begin - origin.x()), run.end - run.begin, 1);
    return mask;
}

// From distances within the columns to those in all directions. The square of the distance from a column's nearest
// pixel outside is a parabola along the row, and the lowest one counts.
void SpreadAlong(std::span<float> row)
{
    struct Parabola {
        double x, height;
        double from; // it is the lowest from there on
    };
    std::vector<Parabola> lowest{{0, 0, -DBL_MAX}};
    for (size_t x = 1; x < row.size(); ++x) {
        Parabola next{double(x), double(row[x]) * row[x], 0};
        const auto crossing = [&](const Parabola& other) {
            return (next.x + other.x + (next.height - other.height) / (next.x - other.x)) / 2;
        };
        while ((next.from = crossing(lowest.back())) <= lowest.back().from)
            lowest.pop_back();
        lowest.push_back(next);
    }
    for (size_t x = row.size(); x-- > 0;) {
        while (lowest.back().from > double(x))
            lowest.pop_back();
        const double across = double(x) - lowest.back().x;
        row[x] = float(std::sqrt(across * across + lowest.back().height));
    }
}

// How far each pixel of a mask is from the nearest one outside. OpenCV's own distances are wrong in masks wider than
// 4096 pixels: it keeps their squares as floats.
cv::Mat_<float> DistancesInside(const cv::Mat_<uint8_t>& mask)
{
    cv::Mat_<float> distances(mask.size(), 0.0f);
    for (int y = 1; y < mask.rows; ++y)
        for (int x = 0; x < mask.cols; ++x)
            if (mask(y, x)) distances(y, x) = distances(y - 1, x) + 1;
    for (int y = mask.rows - 1; y-- > 0;)
        for (int x = 0; x < mask.cols; ++x)
            distances(y, x) = std::min(distances(y, x), distances(y + 1, x) + 1);
    ForEachBand(mask.rows, mask.cols * int64_t(sizeof(float)), [&](int64_t first, int64_t last) {
        for (int y = int(first); y < last; ++y)
            SpreadAlong({distances[y], size_t(mask.cols)});
    });
    return distances;
}

// The places of all pixels above 0, the highest first.
std::vector<int> HighestFirst(const cv::Mat_<float>& heights)
{
    constexpr float kLevels = 16; // for each pixel of distance
    double top = 0;
    cv::minMaxLoc(heights, nullptr, &top);
    const auto level = [top = float(top)](float height) { return size_t((top - height) * kLevels); };
    const std::span all(heights[0], heights.total());
    std::vector<int> starts(level(0) + 2);
    for (const float height : all)
        if (height > 0) ++starts[level(height) + 1];
    std::partial_sum(starts.begin(), starts.end(), starts.begin());
    std::vector<int> order(size_t(starts.back()));
    for (size_t at = 0; at < all.size(); ++at)
        if (all[at] > 0) order[size_t(starts[level(all[at])]++)] = int(at);
    return order;
}

// The watershed of a distance map, from its peaks down. Each pixel joins the neighbour to which it rises most steeply.
// Where two basins meet, the one with the lower peak stays a grain of its own only when it stands out enough.
class WatershedBasins {
public:
    WatershedBasins(const cv::Mat_<float>& heights, const Progress& progress) : m_basinOf(heights.total(), kNone)
    {
        const int row = heights.cols;
        const std::array around{-1, 1, -row, row, -row - 1, -row + 1, row - 1, row + 1};
        const float* height = heights[0];
        for (size_t done = 0; const int at : HighestFirst(heights)) {
            if (++done % 65536 == 0) progress.ThrowIfCancelled();
            int own = kNone;
            float steepest = -FLT_MAX;
            for (size_t i = 0; i < around.size(); ++i) {
                const float slope =
                    (height[at + around[i]] - height[at]) * (i < 4 ? 1 : float(std::numbers::sqrt2 / 2));
                if (const int basin = m_basinOf[size_t(at + around[i])]; basin != kNone && slope > steepest) {
                    own = basin;
                    steepest = slope;
                }
            }
            if (own == kNone) {
                own = m_sets.Add();
                m_peaks.push_back(height[at]);
            }
            m_basinOf[size_t(at)] = own;
            for (const int step : around)
                if (const int basin = m_basinOf[size_t(at + step)]; basin != kNone && basin != own)
                    Meet(own, basin, height[at]);
        }
    }

    int At(int place) { return m_sets.Find(m_basinOf[size_t(place)]); }

private:
    static constexpr int kNone = -1;

    void Meet(int a, int b, float saddle)
    {
        constexpr float kRoughness = 0.5f; // in pixels: of any outline on a grid
        constexpr float kShallow = 0.1f;   // of a grain's radius: dents that are no neck
        const float peak = m_peaks[size_t(std::max(m_sets.Find(a), m_sets.Find(b)))]; // the later is the lower
        if (peak - saddle < std::max(kRoughness, kShallow * peak)) m_sets.Join(a, b);
    }

    std::vector<int> m_basinOf;
    std::vector<float> m_peaks;
    UnionFind m_sets;
};

} // namespace

std::vector<PixelRuns> SeparateGrains(PixelRuns component, const Progress& progress)
{
    constexpr int kSmallest = 7; // pixels along the longer side: what is smaller has no neck to speak of
    const QRect bounds = Bounds(component);
    if (std::max(bounds.width(), bounds.height()) < kSmallest) return {std::move(component)};
    if (bounds.width() + 2 > INT_MAX / (bounds.height() + 2)) throw Failure("ids_memory"); // places are 32-bit numbers
    QPoint origin;
    const cv::Mat_<float> distances = DistancesInside(MaskOf(component, origin));
    WatershedBasins basins(distances, progress);

    std::vector<PixelRuns> grains;
    std::map<int, size_t> grainOf;
    for (const PixelRun& run : component) {
        const int row = (run.y - origin.y()) * distances.cols - origin.x();
        for (int begin = run.begin, end = begin; begin < run.end; begin = end) {
            const int basin = basins.At(row + begin);
            while (end < run.end && basins.At(row + end) == basin)
                ++end;
            const auto [grain, isNew] = grainOf.try_emplace(basin, grains.size());
            if (isNew) grains.emplace_back();
            grains[grain->second].push_back({run.y, begin, end});
        }
    }
    return grains;
}

double Perimeter(const PixelRuns& object)
{
    constexpr double kTolerance = 0.9; // straightens the steps of the grid
    QPoint origin;
    std::vector<std::vector<cv::Point>> contours;
    cv::findContours(MaskOf(object, origin), contours, cv::RETR_LIST, cv::CHAIN_APPROX_SIMPLE);
    double length = 0;
    std::vector<cv::Point> corners;
    for (const auto& contour : contours) {
        cv::approxPolyDP(contour, corners, kTolerance, true);
        // Contours pass through the centres of the object's pixels, half a pixel from its outline.
        const bool hole = cv::contourArea(contour, true) > 0;
        length += cv::arcLength(corners, true) + (hole ? -std::numbers::pi : std::numbers::pi);
    }
    return length;
}
