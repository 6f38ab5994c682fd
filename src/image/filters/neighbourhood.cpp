/*
 * Runs a filter over the rows of an image, in one or more passes. FilterRows converts the image to
 * level samples and gives each pass a fresh result, which is the source of the next; the caller's
 * image is replaced after the last pass. FilterInterior wraps the given filter in one for
 * FilterRows that copies the border and cuts the rest into runs.
 */
#include "image/filters/neighbourhood.h"

#include "image/convert.h"
#include "image/dib.h"
#include "image/pixels.h"

#include <cstring>

bool CanFilter(const PackedDib& image)
{
    return image.BitCount() == 8 || image.BitCount() == 24;
}

PackedDib WithLevels(const PackedDib& image)
{
    if (!CanFilter(image)) return {};
    return DibIsColor(image) ? ExpandDibTo24(image) : WithGrayRamp(image);
}

bool FilterRows(PackedDib& image, int passes, Progress& progress, const std::function<void(const SampleRun&)>& filter)
{
    PackedDib source = WithLevels(image);
    if (!source) return false;
    const int64_t channels = source.BitCount() / 8, height = source.Height();
    for (int pass = 0; pass < passes; ++pass) {
        PackedDib result = source.NewLike();
        const auto rows = EditRows<uint8_t>(result);
        // Counts on from the earlier passes: of 3 passes over 100 rows, the second starts at 100
        // of 300. It is atomic because bands report from several threads.
        std::atomic<int64_t> done = pass * height;
        ForEachBand(height, 4 * source.Stride(), [&](int64_t first, int64_t last) {
            for (int y = int(last) - 1; y >= first; --y) { // as they lie in memory
                progress.ThrowIfCancelled();
                filter({source.Row(y), rows[y], source.Width() * channels, channels, source.Stride(), y});
            }
            progress.Report(double(done += last - first), double(passes * height));
        });
        source = std::move(result);
    }
    image = std::move(source);
    return true;
}

bool FilterInterior(PackedDib& image, const QMargins& border, int passes, Progress& progress,
                    const std::function<void(const SampleRun&)>& filter)
{
    const QRect interior = QRect(0, 0, image.Width(), image.Height()) - border;
    if (interior.isEmpty()) return false;
    return FilterRows(image, passes, progress, [&](const SampleRun& row) {
        const bool inside = row.y >= interior.top() && row.y <= interior.bottom();
        const int64_t begin = border.left() * row.right;
        // In the rows of the border, end equals begin, so no run is computed and the last copy
        // takes the rest of the row.
        const int64_t end = inside ? row.count - border.right() * row.right : begin;
        std::memcpy(row.target, row.source, size_t(begin));
        // A 24-bit row of 1000 pixels with a border of 1 runs from 3 to 2997, in pieces of 2048
        // and 946. A piece can therefore begin at any channel.
        for (int64_t at = begin; at < end; at += kMaxRun)
            filter({row.source + at, row.target + at, std::min(kMaxRun, end - at), row.right, row.up, row.y});
        std::memcpy(row.target + end, row.source + end, size_t(row.count - end));
    });
}
