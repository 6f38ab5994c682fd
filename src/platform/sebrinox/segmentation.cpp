/*
 * Finds and measures the objects of an image by categories, and keeps the state that is edited
 * step by step. dulex_segm_init makes the session; the methods that change categories, settings,
 * region or split lines store their part and compute the whole result anew in Segment. Segment
 * takes the categories in order, and FindObjects gives each one only the pixels that no earlier
 * object or split line holds. A result is swapped in when it is complete, so a cancelled run keeps
 * the previous one.
 */
#include "platform/sebrinox/segmentation.h"

#include "image/convert.h"
#include "image/dib.h"
#include "platform/sebrinox/cvimage.h"
#include "platform/sebrinox/segmentmasks.h"
#include "platform/sebrinox/shapes.h"

#include <QImage>

namespace {

struct Object {
    PixelRuns runs;
    CountResultRecord record;
};

// All but the perimeter, which takes longest.
CountResultRecord Measure(const PackedDib& image, const PixelRuns& runs)
{
    // The runs need at least one pixel, since the sums are divided by the area, and row order, on
    // which Bounds relies.
    CountResultRecord record{.bounds = Bounds(runs)};
    WithColors(image, [&](auto rows, ColorOf colorOf) {
        for (const PixelRun& run : runs) {
            int64_t brightness = 0;
            for (int x = run.begin; x < run.end; ++x)
                brightness += Brightness(colorOf(rows[run.y][x]));
            record.intensity += double(brightness);
            record.area += run.end - run.begin;
            // Weighted by length, with the centres of pixels at halves: the single pixel 3-4 of
            // row 5 lies at (3.5, 5.5).
            record.centre += QPointF((run.begin + run.end) / 2.0, run.y + 0.5) * (run.end - run.begin);
        }
    });
    record.intensity /= record.area;
    record.centre /= record.area;
    return record;
}

std::optional<Object> Filtered(const PackedDib& image, PixelRuns runs, const CountFilterParam& filter)
{
    CountResultRecord record = Measure(image, runs);
    // The limits themselves pass. The area is tested first, so that no perimeter is measured for
    // what it rules out.
    if (record.area < filter.minArea || record.area > filter.maxArea) return std::nullopt;
    record.perimeter = Perimeter(runs);
    if (record.perimeter < filter.minPerimeter || record.perimeter > filter.maxPerimeter) return std::nullopt;
    return Object{std::move(runs), record};
}

// One object of all.
std::vector<Object> AsPhase(const PackedDib& image, const std::vector<Object>& objects)
{
    if (objects.empty()) return {};
    PixelRuns runs;
    double perimeter = 0;
    for (const Object& object : objects) {
        runs.insert(runs.end(), object.runs.begin(), object.runs.end());
        perimeter += object.record.perimeter;
    }
    // Objects side by side share rows, so joining them one after the other has broken the order.
    std::sort(runs.begin(), runs.end());
    CountResultRecord record = Measure(image, runs);
    // The sum over the objects, so the joined runs needn't be traced again.
    record.perimeter = perimeter;
    return {{std::move(runs), record}};
}

// The objects of a category, among the pixels that aren't taken.
std::vector<Object> FindObjects(const PackedDib& image, const QRect& region, const SegmentationSettings& settings,
                                const SegmentationCategory& category, const PixelRuns& taken, Progress& progress)
{
    PixelRuns pixels = FindPixels(image, region, category.method);
    progress.ThrowIfCancelled();
    // Filled before the taken pixels are removed: the other way round, the hole left by an
    // enclosed object of an earlier category would be filled, and its pixels counted twice.
    if (settings.fillHoles) pixels = FillHoles(pixels, region);
    std::vector<PixelRuns> components = Components(Subtract(pixels, taken), Connectivity::Eight);

    const bool phases = settings.scene == CountScene::Phases;
    const bool separate =
        settings.scene == CountScene::Grains || (category.method.method == CountMethod::Watershed && !phases);
    // One place for each component, so the items don't share a vector and the objects keep the
    // order of the components.
    std::vector<std::vector<Object>> found(components.size());
    ForEachItem(int(components.size()), progress, [&](int index) {
        PixelRuns& component = components[size_t(index)];
        for (PixelRuns& part :
             separate ? SeparateGrains(std::move(component), progress) : std::vector<PixelRuns>{component}) {
            // Tested after the separation, so only the grain at the edge goes and not the whole
            // clump. A phase keeps such parts.
            if (settings.cleanBorders && !phases && PixelsAtEdge(part, region) > 0) continue;
            if (auto object = Filtered(image, std::move(part), category.filter))
                found[size_t(index)].push_back(std::move(*object));
        }
    });
    std::vector<Object> objects;
    for (std::vector<Object>& parts : found)
        std::ranges::move(parts, std::back_inserter(objects));
    return phases ? AsPhase(image, objects) : objects;
}

QRect WholeOf(const PackedDib& image)
{
    return {0, 0, image.Width(), image.Height()};
}

} // namespace

// The depth of a colour image that holds the samples, or 0 for an image that can't be counted. For
// Gray16 the search starts at three times the depth, 36 for 12 bits, and goes up in threes to the
// first deep colour depth. Other grey images count as 24 bits.
int CountedBitCount(const PackedDib& image)
{
    int bits = image.BitCount();
    if (bits == 24 || IsDeepColor(bits)) return bits;
    if (image.Kind() != PixelKind::Gray16) return image && !DibIsColor(image) ? 24 : 0;
    while (!IsDeepColor(3 * bits))
        ++bits;
    return 3 * bits;
}

SegmentationSession SegmentationSession::dulex_segm_init(const PackedDib& image, const SegmentationSettings& settings)
{
    if (CountedBitCount(image) == 0) throw Failure("ids_unsupportformat");
    ShareThreadsWithOpenCv();
    SegmentationSession session;
    session.m_image = image;
    session.m_settings = settings;
    session.m_region = WholeOf(image);
    Progress progress;
    // Without categories this makes a result that has no objects, so the session has one from the
    // start.
    session.dulex_segm_pro({}, progress);
    return session;
}

void SegmentationSession::dulex_segm_pro(std::vector<SegmentationCategory> categories, Progress& progress)
{
    m_categories = std::move(categories);
    m_result = Segment(m_categories, progress);
}

void SegmentationSession::dulex_segm_del(int category, Progress& progress)
{
    // A negative index turns into a huge one here and is ignored too.
    if (size_t(category) >= m_categories.size()) return;
    m_categories.erase(m_categories.begin() + category);
    // The later categories move down by one number and may now get the pixels that the removed one
    // held.
    m_result = Segment(m_categories, progress);
}

void SegmentationSession::dulex_segm_global(const SegmentationSettings& settings, Progress& progress)
{
    m_settings = settings;
    m_result = Segment(m_categories, progress);
}

bool SegmentationSession::dulex_segm_roi(const QRect& region, Progress& progress)
{
    // A region beside the image stands for all of it, and one that sticks out is clipped: 20 x 20
    // at (90, 70) in an image of 100 x 80 becomes 10 x 10.
    const QRect inside = region.intersects(WholeOf(m_image)) ? region & WholeOf(m_image) : WholeOf(m_image);
    // Stores the new region and compares the old one, so choosing the same again costs no new run.
    if (std::exchange(m_region, inside) == inside) return false;
    m_result = Segment(m_categories, progress);
    return true;
}

void SegmentationSession::dulex_segm_split_add(const QLine& line, Progress& progress)
{
    m_splits.push_back(line);
    m_result = Segment(m_categories, progress);
}

void SegmentationSession::dulex_segm_split_undo(Progress& progress)
{
    if (m_splits.empty()) return;
    m_splits.pop_back();
    m_result = Segment(m_categories, progress);
}

SharedSegmentation SegmentationSession::dulex_segm_render(const SegmentationCategory& category,
                                                          Progress& progress) const
{
    // Alone, the category also gets pixels that others hold in the session's result. Region,
    // settings and split lines still apply, and the session stays as it is.
    return Segment({category}, progress);
}

SharedSegmentation SegmentationSession::Segment(const std::vector<SegmentationCategory>& categories,
                                                Progress& progress) const
{
    auto result = std::make_shared<SegmentationResult>();
    result->totalArea = double(m_region.width()) * m_region.height();
    // One list for each row of the whole image, even if the region is smaller, as the y of a run
    // is the index.
    result->rows.resize(size_t(m_image.Height()));
    result->outline = m_settings.outline;
    result->scene = m_settings.scene;
    PixelRuns splits;
    for (const QLine& split : m_splits)
        std::ranges::copy(LineRuns(split.p1(), split.p2()), std::back_inserter(splits));
    std::sort(splits.begin(), splits.end());
    // The pixels of split lines count as taken from the start, so they part objects and belong to
    // none.
    PixelRuns taken = splits;
    for (const SegmentationCategory& category : categories) {
        // Taken before disabled categories are skipped, so it stays the index in the list of
        // categories.
        const int number = int(result->colors.size());
        result->colors.push_back(category.filter.color);
        if (!category.method.enable) continue;
        // The objects of the category before were appended at the end, whereas Subtract needs row
        // order.
        std::sort(taken.begin(), taken.end());
        const auto findBeside = [&](const PixelRuns& others) {
            return FindObjects(m_image, m_region, m_settings, category, others, progress);
        };
        std::vector<Object> objects = findBeside(taken);
        // A category that finds nothing beside the earlier objects, but something without them, is
        // covered by them. The second search costs as much as the first, so it comes last in the
        // condition.
        if (objects.empty() && !result->objects.empty() && !findBeside(splits).empty())
            result->covered.push_back(number);
        for (Object& object : objects) {
            // The ids run on across the categories, and the object with id n is at index n - 1.
            object.record.id = int(result->objects.size()) + 1;
            object.record.category = number;
            result->objects.push_back(object.record);
            taken.insert(taken.end(), object.runs.begin(), object.runs.end());
            for (const PixelRun& run : object.runs)
                result->rows[size_t(run.y)].push_back({run.begin, run.end, object.record.id});
        }
    }
    // Objects were added one after the other, so the spans of a row aren't yet in order from the
    // left.
    for (auto& row : result->rows)
        std::ranges::sort(row, {}, &SegmentationResult::Span::begin);
    return result;
}

PackedDib SegmentationSession::dulex_segm_outimg() const
{
    PackedDib image = ExpandDibTo24(m_image);
    const QImage overlay = m_result->Overlay({image.Width(), image.Height()}, {}, 1);
    const auto rows = EditRows<Bgr<uint8_t>>(image);
    ForEachBand(image.Height(), image.Stride(), [&](int64_t first, int64_t last) {
        for (int y = int(first); y < last; ++y) {
            const auto* colors = reinterpret_cast<const QRgb*>(overlay.constScanLine(y));
            for (int x = 0; x < overlay.width(); ++x) {
                const auto over = [&](int color, int below) {
                    // The overlay's colours count as already multiplied by their alpha, so only
                    // the pixel below is scaled: 100 with alpha 128 over 200 gives 100 + 200 * 127
                    // / 255 = 199.
                    return uint8_t(color + below * (255 - qAlpha(colors[x])) / 255);
                };
                Bgr<uint8_t>& pixel = rows[y][x];
                pixel = {over(qBlue(colors[x]), pixel.blue), over(qGreen(colors[x]), pixel.green),
                         over(qRed(colors[x]), pixel.red)};
            }
        }
    });
    return image;
}

SegmentationHistogram SegmentationSession::Histogram(bool rgb) const
{
    const int maximum = SampleMax(CountedBitCount(m_image));
    // One bin for each value from 0 to the maximum, so 256 bins for a maximum of 255.
    const std::vector<int> zeros(size_t(maximum) + 1);
    SegmentationHistogram histogram{{zeros, zeros, zeros}, {maximum, maximum, maximum}};
    std::mutex mutex;
    WithColors(m_image, [&](auto rows, ColorOf colorOf) {
        ForEachBand(m_image.Height(), m_image.Stride(), [&, width = m_image.Width()](int64_t first, int64_t last) {
            // Each band counts for itself and takes the lock once, to add its counts to the total.
            // Counting into the shared bins would need a lock for each pixel.
            std::array counts{zeros, zeros, zeros};
            for (int64_t y = first; y < last; ++y)
                for (int x = 0; x < width; ++x) {
                    const auto pixel = colorOf(rows[y][x]);
                    const Channels color{pixel.red, pixel.green, pixel.blue};
                    // A value above the maximum goes into the last bin instead of past the end.
                    for (size_t channel = 0; const int value : rgb ? color : ToHsv(color, maximum))
                        ++counts[channel++][size_t(std::min(value, maximum))];
                }
            const std::lock_guard lock(mutex);
            for (size_t channel = 0; auto& total : histogram.counts)
                std::ranges::transform(total, counts[channel++], total.begin(), std::plus());
        });
    });
    return histogram;
}

std::optional<std::array<int, 3>> SegmentationSession::dulex_segm_pos(bool rgb, QPoint pixel, int reach) const
{
    if (!WholeOf(m_image).contains(pixel)) return std::nullopt;
    // Clipped, so a reach of 1 averages 4 pixels in a corner instead of 9. From a reach of 0 up,
    // the pixel itself is inside and the count can't be 0.
    const QRect window = QRect(pixel, pixel).adjusted(-reach, -reach, reach, reach) & WholeOf(m_image);
    Channels sum{};
    for (int y = window.top(); y <= window.bottom(); ++y)
        for (int x = window.left(); x <= window.right(); ++x) {
            const PixelValue value = PixelAt(m_image, x, y);
            sum = {sum[0] + value.red, sum[1] + value.green, sum[2] + value.blue};
        }
    const int count = window.width() * window.height();
    // Half the count makes the division round to the nearest: a sum of 10 over 4 pixels gives 12 /
    // 4 = 3.
    for (int& value : sum)
        value = (value + count / 2) / count;
    // Converted after averaging, since hue is an angle, and the plain mean of two hues can be
    // quite another colour.
    return rgb ? sum : ToHsv(sum, ColorMax(m_image));
}
