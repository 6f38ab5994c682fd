/*
 * Reduces a 24-bit image to at most 256 colours. QuantizeColors first collects the distinct
 * colours, and up to 256 of them become the palette unchanged. Otherwise the pixels are counted in
 * coarse cells, one box around all cells is split repeatedly at its median, and the mean of each
 * box becomes a palette entry. Each occupied cell is then matched once to its nearest entry, so
 * mapping a pixel is only a table lookup.
 */
#include "platform/quandril/quantize.h"

#include "base/parallel.h"
#include "image/pixels.h"

#include <unordered_map>

namespace {

constexpr size_t kColors = 256;

// Colours that are nearly the same are counted together: 6 bits of each channel.
constexpr size_t kCells = size_t(1) << 18;
// The result is below kCells: blue 255, green 0 and red 4 give 63 << 12 | 0 << 6 | 1 = 258049.
size_t CellOf(const uint8_t* bgr)
{
    return size_t(bgr[0] >> 2) << 12 | size_t(bgr[1] >> 2) << 6 | size_t(bgr[2] >> 2);
}

struct Cell {
    // The index from CellOf, kept here because erasing the empty cells and sorting in Split move
    // the cells.
    size_t number = 0;
    int64_t count = 0;
    std::array<int64_t, 3> color{}; // the sum while counting, then the mean
};

// Cells that will share one colour.
struct Box {
    std::span<Cell> cells;
    int64_t count = 0;
    int channel = 0; // in which they differ most
    int64_t error = 0;

    // Needs at least one cell, with counts above zero. Two cells differ in the mean of some
    // channel, so the error is zero just for a single cell. 10 pixels that span 20 levels give 10
    // * 20 * 20 = 4000.
    explicit Box(std::span<Cell> newCells) : cells(newCells)
    {
        int64_t widest = -1;
        for (int i = 0; i < 3; ++i) {
            const auto by = [i](const Cell& cell) { return cell.color[size_t(i)]; };
            const auto [low, high] = std::ranges::minmax(cells, {}, by);
            if (by(high) - by(low) > widest) {
                widest = by(high) - by(low);
                channel = i;
            }
        }
        for (const Cell& cell : cells)
            count += cell.count;
        error = count * widest * widest;
    }

    RgbQuad Mean() const
    {
        std::array<int64_t, 3> sum{};
        for (const Cell& cell : cells)
            for (size_t i = 0; i < 3; ++i)
                sum[i] += cell.color[i] * cell.count;
        const auto mean = [&](size_t i) { return uint8_t((sum[i] + count / 2) / count); };
        return {mean(0), mean(1), mean(2)};
    }

    // Keeps the lower half and gives the other.
    Box Split()
    {
        // Reorders only this box's own stretch of the vector that all boxes share, so the others
        // stay intact.
        std::ranges::sort(cells, {}, [this](const Cell& cell) { return cell.color[size_t(channel)]; });
        size_t half = 0;
        // Stops once half of the pixels are below, but leaves at least one cell for the upper box.
        // Counts of 1, 1, 1 and 5 are cut after the third cell, 5, 1, 1 and 1 after the first.
        for (int64_t below = 0; half < cells.size() - 1 && below < (count + 1) / 2; ++half)
            below += cells[half].count;
        const auto upper = cells.subspan(half);
        *this = Box(cells.first(half));
        return Box(upper);
    }
};

std::vector<Cell> CountColors(const PackedDib& image)
{
    std::vector<Cell> cells(kCells);
    for (int y = 0; y < image.Height(); ++y) {
        const uint8_t* pixel = image.Row(y);
        for (int x = 0; x < image.Width(); ++x, pixel += 3) {
            Cell& cell = cells[CellOf(pixel)];
            ++cell.count;
            for (size_t i = 0; i < 3; ++i)
                cell.color[i] += pixel[i];
        }
    }
    for (size_t i = 0; i < cells.size(); ++i)
        cells[i].number = i;
    // Must follow the numbering, and must precede the means, which divide by the count.
    std::erase_if(cells, [](const Cell& cell) { return cell.count == 0; });
    for (Cell& cell : cells)
        for (int64_t& sum : cell.color)
            sum = (sum + cell.count / 2) / cell.count;
    return cells;
}

std::vector<RgbQuad> FindPalette(std::span<Cell> cells)
{
    std::vector<Box> boxes{Box(cells)};
    while (boxes.size() < kColors) {
        const auto worst = std::ranges::max_element(boxes, {}, &Box::error);
        // All boxes are down to one cell: 300 colours that fall into 100 cells end with 100
        // entries.
        if (worst->error == 0) break;
        // Split has finished before push_back can move the boxes, so the iterator is still valid
        // here.
        boxes.push_back(worst->Split());
    }
    std::vector<RgbQuad> palette;
    std::ranges::transform(boxes, std::back_inserter(palette), &Box::Mean);
    return palette;
}

uint8_t NearestColor(const std::vector<RgbQuad>& palette, const Cell& cell)
{
    const auto distance = [&cell](const RgbQuad& color) {
        const int64_t blue = color.blue - cell.color[0], green = color.green - cell.color[1],
                      red = color.red - cell.color[2];
        return blue * blue + green * green + red * red;
    };
    return uint8_t(std::ranges::min_element(palette, {}, distance) - palette.begin());
}

uint32_t ColorNumber(const uint8_t* bgr)
{
    return uint32_t(bgr[0] | bgr[1] << 8 | bgr[2] << 16);
}

// The indices of all colours in a palette, or nothing when there are too many.
std::unordered_map<uint32_t, uint8_t> FindFewColors(const PackedDib& image)
{
    std::unordered_map<uint32_t, uint8_t> places;
    for (int y = 0; y < image.Height(); ++y) {
        const uint8_t* pixel = image.Row(y);
        for (int x = 0; x < image.Width(); ++x, pixel += 3) {
            if (x > 0 && ColorNumber(pixel) == ColorNumber(pixel - 3)) continue;
            // The 257th colour would wrap to index 0, but then the next line discards the whole
            // map. The empty map tells QuantizeColors to count cells instead.
            places.try_emplace(ColorNumber(pixel), uint8_t(places.size()));
            if (places.size() > kColors) return {};
        }
    }
    return places;
}

// The image with each pixel's index in the palette.
template <class Find> PackedDib MapPixels(const PackedDib& image, const std::vector<RgbQuad>& palette, Find find)
{
    PackedDib result = image.NewLike(image.Width(), image.Height(), 8);
    std::ranges::fill(result.EditPalette(), RgbQuad());
    std::ranges::copy(palette, result.EditPalette().begin());
    const auto rows = EditRows<uint8_t>(result);
    // Bands may run at the same time: each writes only its own rows, and find must do no more than
    // read.
    ForEachBand(image.Height(), image.Stride(), [&](int64_t first, int64_t last) {
        for (int64_t y = first; y < last; ++y)
            for (int x = 0; x < image.Width(); ++x)
                rows[y][x] = find(image.Row(int(y)) + 3 * x);
    });
    return result;
}

} // namespace

PackedDib QuantizeColors(const PackedDib& image)
{
    std::vector<RgbQuad> palette(kColors);
    if (const auto places = FindFewColors(image); !places.empty()) {
        for (const auto& [color, place] : places)
            palette[place] = {uint8_t(color), uint8_t(color >> 8), uint8_t(color >> 16)};
        return MapPixels(image, palette, [&](const uint8_t* pixel) { return places.at(ColorNumber(pixel)); });
    }
    std::vector<Cell> cells = CountColors(image);
    palette = FindPalette(cells);
    std::vector<uint8_t> nearest(kCells);
    // Cells without pixels keep 0, which is never looked up.
    for (const Cell& cell : cells)
        nearest[cell.number] = NearestColor(palette, cell);
    return MapPixels(image, palette, [&](const uint8_t* pixel) { return nearest[CellOf(pixel)]; });
}
