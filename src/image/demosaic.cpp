#include "image/demosaic.h"

#include "base/failure.h"
#include "image/pixels.h"

namespace {
// Half of the filters are of one kind, which stands in every row and column: green, or yellow. The two others take
// turns from row to row.
struct FilterRow {
    int commonAt;      // 0 or 1: whether the common filter stands at even or at odd places
    Channel other;     // what the other filter of this row gives
    Channel elsewhere; // and that of the rows above and below
};

FilterRow FiltersOfRow(MosaicPattern pattern, int64_t y)
{
    const int kind = int(pattern) % 4;
    const bool even = y % 2 == 0;
    const bool redRow = (kind < 2) == even;
    return {(kind == 1 || kind == 2) == even ? 0 : 1, redRow ? kRed : kBlue, redRow ? kBlue : kRed};
}

// Cyan lets green and blue through, yellow red and green, magenta red and blue. They stand in the places of red, green
// and blue.
template <class Sample> void FromComplementary(Bgr<Sample>* row, int width, int largest)
{
    const auto sample = [largest](int value) { return Sample(std::clamp(value, 0, largest)); };
    for (int x = 0; x < width; ++x) {
        const int cyan = row[x].red, yellow = row[x].green, magenta = row[x].blue;
        row[x] = {sample(cyan + magenta - yellow), sample(cyan + yellow - magenta), sample(yellow + magenta - cyan)};
    }
}

template <class Sample> struct Neighbours {
    const Sample *above, *row, *below;
};

template <class Sample>
void FillRow(const Neighbours<Sample>& from, const FilterRow& filters, int width, Bgr<Sample>* out)
{
    auto* samples = reinterpret_cast<Sample*>(out);
    const auto common = [&](int x, int left, int right) {
        samples[3 * x + filters.other] = Sample((from.row[left] + from.row[right] + 1) / 2);
        samples[3 * x + kGreen] = from.row[x];
        samples[3 * x + filters.elsewhere] = Sample((from.above[x] + from.below[x] + 1) / 2);
    };
    const auto other = [&](int x, int left, int right) {
        const int cross = from.row[left] + from.row[right] + from.above[x] + from.below[x];
        const int corners = from.above[left] + from.above[right] + from.below[left] + from.below[right];
        samples[3 * x + filters.other] = from.row[x];
        samples[3 * x + kGreen] = Sample((cross + 2) / 4);
        samples[3 * x + filters.elsewhere] = Sample((corners + 2) / 4);
    };
    const auto fill = [&](int x, int left, int right) {
        x % 2 == filters.commonAt ? common(x, left, right) : other(x, left, right);
    };
    // Behind an edge the picture is mirrored, so that every filter meets its own kind there.
    fill(0, 1, 1);
    for (int x = 2 - filters.commonAt; x < width - 1; x += 2)
        common(x, x - 1, x + 1);
    for (int x = 1 + filters.commonAt; x < width - 1; x += 2)
        other(x, x - 1, x + 1);
    fill(width - 1, width - 2, width - 2);
}

template <class Sample> PackedDib DemosaicTyped(const PackedDib& mosaic, MosaicPattern pattern)
{
    const int width = mosaic.Width(), height = mosaic.Height(), largest = SampleMax(mosaic.BitCount());
    PackedDib result = mosaic.NewLike(width, height, 3 * mosaic.BitCount());
    const auto from = ReadRows<Sample>(mosaic);
    const auto to = EditRows<Bgr<Sample>>(result);
    ForEachBand(height, result.Stride(), [=](int64_t first, int64_t last) {
        for (int64_t y = first; y < last; ++y) {
            const Sample* above = from[y > 0 ? y - 1 : 1];
            const Sample* below = from[y < height - 1 ? y + 1 : height - 2];
            FillRow<Sample>({above, from[y], below}, FiltersOfRow(pattern, y), width, to[y]);
            if (pattern >= MosaicPattern::Cyym) FromComplementary(to[y], width, largest);
        }
    });
    return result;
}
} // namespace

PackedDib Demosaic(const PackedDib& mosaic, MosaicPattern pattern)
{
    if (mosaic.Width() < 2 || mosaic.Height() < 2) throw Failure("ids_unsupportformat");
    return mosaic.BitCount() == 8 ? DemosaicTyped<uint8_t>(mosaic, pattern) : DemosaicTyped<uint16_t>(mosaic, pattern);
}
