#include "platform/sebrinox/stitch.h"

#include "platform/sebrinox/cvimage.h"
#include "platform/sebrinox/series.h"
#include "platform/sebrinox/stitchlayout.h"

#include <opencv2/imgproc.hpp>

namespace {
constexpr double kRegistrationPixels = 1e6;
constexpr int kSmallestSide = 32;      // of a registration copy
constexpr size_t kQuicklyMatched = 16; // so many images can be matched each with each in a moment

// A few hot pixels or a bright speck don't decide on the range.
cv::Mat RegistrationCopy(const cv::Mat& pixels, int step)
{
    const cv::Size size = pixels.size() / step;
    if (std::min(size.width, size.height) < kSmallestSide) return {};
    cv::Mat small, calm;
    cv::resize(pixels(cv::Rect({}, size * step)), small, size, 0, 0, cv::INTER_AREA);
    const cv::Mat gray = GrayMat(small);
    cv::medianBlur(gray, calm, 3);
    double low = 0, high = 0;
    cv::minMaxLoc(calm, &low, &high);
    const double gain = 255 / std::max(high - low, 1.0);
    gray.convertTo(small, CV_8U, gain, -low * gain);
    return small;
}

std::vector<StitchSource> Sources(const std::vector<PackedDib>& images, Progress& progress)
{
    std::vector<double> areas;
    for (const PackedDib& image : images)
        areas.push_back(double(image.Width()) * image.Height());
    const int step = std::max(1, cvRound(std::sqrt(Median(areas) / kRegistrationPixels) + 0.25));
    std::vector<StitchSource> sources(images.size());
    const auto prepare = [&](int index) {
        const cv::Mat pixels = ReadMat(images[index]);
        sources[index] = {pixels, RegistrationCopy(pixels, step), step};
    };
    ForEachItem(int(images.size()), progress, prepare, 0, 0.05);
    return sources;
}

// Shifts are preferred, since they keep the pixels and lengths. A stray tile in a large scan doesn't put them in doubt.
std::vector<StitchPiece> Arrange(const std::vector<StitchSource>& sources, const StitchOptions& options,
                                 Progress& progress)
{
    TileLayout tiles = PlaceTiles(sources, options, progress);
    const size_t placed = tiles.pieces.size(), count = sources.size();
    if (tiles.isRigid && (placed == count || (count > kQuicklyMatched && 2 * placed > count))) return tiles.pieces;
    std::vector<StitchPiece> views =
        ProjectViews(sources, options, std::max<size_t>(2, tiles.isRigid ? placed + 1 : placed), progress);
    return views.empty() ? tiles.pieces : views;
}
} // namespace

std::vector<double> SolveDifferences(int count, const std::vector<Difference>& differences, double prior)
{
    cv::Mat_<double> normal = cv::Mat_<double>::eye(count, count) * prior, sums(count, 1, 0.0);
    for (const auto& [from, to, value, weight] : differences) {
        normal(from, from) += weight;
        normal(to, to) += weight;
        normal(from, to) -= weight;
        normal(to, from) -= weight;
        sums(from) -= weight * value;
        sums(to) += weight * value;
    }
    cv::Mat_<double> values;
    cv::solve(normal, sums, values, cv::DECOMP_CHOLESKY);
    return {values.begin(), values.end()};
}

Panorama dulex_stitch(const StitchOptions& options, std::vector<PackedDib> images, Progress& progress)
{
    Panorama panorama{.image = {}, .corners = std::vector<std::optional<QPointF>>(images.size())};
    if (images.size() < 2 || !MakeComparable(images)) return panorama;
    std::vector<StitchPiece> pieces = Arrange(Sources(images, progress), options, progress);
    if (pieces.size() < 2) return panorama;

    cv::Rect bounds;
    for (const StitchPiece& piece : pieces)
        bounds |= piece.Rect();
    for (StitchPiece& piece : pieces) {
        const cv::Rect rect = piece.Rect() - bounds.tl();
        const cv::Point2d exact = piece.corner - cv::Point2d(bounds.tl());
        panorama.corners[piece.source] = QPointF(exact.x, bounds.height - rect.height - exact.y);
        piece.corner = rect.tl();
    }
    const PackedDib& first = images[pieces.front().source];
    panorama.image = first.NewLike(bounds.width, bounds.height, first.BitCount());
    BlendPieces(pieces, options, WhiteLevel(images), EditMat(panorama.image), progress);
    return panorama;
}
