#include "image/pixels.h"

#include <bit>
#include <cstring>

namespace {

// Pixels of 3 and 6 bytes move as numbers of 4 and 8, which is several times faster. What is read too much stands
// before the pixel, where there is always at least the header; what is written too much is overwritten by the next.
template <size_t bytes> void CopyRun(uint8_t* to, const uint8_t* from, int64_t step, int count)
{
    static_assert(std::endian::native == std::endian::little);
    using Number = std::conditional_t<
        bytes == 1, uint8_t,
        std::conditional_t<bytes == 2, uint16_t, std::conditional_t<bytes <= 4, uint32_t, uint64_t>>>;
    constexpr size_t kSurplus = sizeof(Number) - bytes;
    for (int i = 1; i < count; ++i) {
        Number pixel;
        std::memcpy(&pixel, from - kSurplus, sizeof(pixel));
        pixel = Number(pixel >> 8 * kSurplus);
        std::memcpy(to, &pixel, sizeof(pixel));
        to += bytes;
        from += step;
    }
    std::memcpy(to, from, bytes);
}

// Four pixels of 24 bits at a time: fewer and wider accesses to memory make it twice as fast as byte by byte.
void LookUpRow(const uint8_t* from, uint8_t* to, int64_t bytes, const uint8_t* tables)
{
    int64_t i = 0;
    for (; i + 12 <= bytes; i += 12) {
#pragma GCC unroll 3
        for (int word = 0; word < 12; word += 4) {
            uint32_t mapped = 0;
#pragma GCC unroll 4
            for (int byte = 0; byte < 4; ++byte)
                mapped |= uint32_t(tables[(word + byte) % 3 * 256 + from[i + word + byte]]) << 8 * byte;
            std::memcpy(to + i + word, &mapped, sizeof(mapped));
        }
    }
    for (; i < bytes; ++i)
        to[i] = tables[i % 3 * 256 + from[i]];
}

void LookUp24(PackedDib& image, const std::vector<uint8_t>& tables)
{
    PackedDib result = image.NewLike();
    ForEachBand(image.Height(), image.Stride(),
                [&, from = ReadRows<uint8_t>(image), to = EditRows<uint8_t>(result)](int64_t first, int64_t last) {
                    for (int64_t y = last; y-- > first;) // as they lie in memory
                        LookUpRow(from[y], to[y], 3 * int64_t(image.Width()), tables.data());
                });
    image = std::move(result);
}

} // namespace

void MapByTables(PackedDib& image, const std::function<int(int sample, Channel channel)>& level)
{
    const int max = ColorMax(image), size = int(TableSize(image));
    const int channels = image.Kind() == PixelKind::Gray16 ? 1 : 3;
    std::vector<uint16_t> tables(size_t(channels * size), uint16_t(max));
    ForEachBand(max + 1, 64, [&](int64_t first, int64_t last) {
        for (int channel = 0; channel < channels; ++channel)
            for (auto sample = int(first); sample < last; ++sample)
                tables[size_t(channel * size + sample)] = uint16_t(std::clamp(level(sample, Channel(channel)), 0, max));
    });
    if (image.Kind() == PixelKind::Bgr24) return LookUp24(image, {tables.begin(), tables.end()});
    MapSamples(image,
               [values = tables.data(), size](int sample, int channel) { return values[channel * size + sample]; });
}

PackedDib MovePixels(const PackedDib& image, int width, int height, const PixelPath& path)
{
    PackedDib result = image.NewLike(width, height, image.BitCount());
    if (image.BitCount() < 8) std::memset(result.EditBits(), 0, size_t(result.Stride() * height)); // spare bits, too
    // Turning goes in small squares, so that it finds the lines of memory it has just touched still at hand.
    const int square = path.right.y == 0 ? width : 32;
    WithPixelType(image.BitCount(), [&]<class Pixel>(Pixel) {
        const auto from = ReadRows<Pixel>(image);
        const auto to = EditRows<Pixel>(result);
        const auto moveRun = [=, stride = image.Stride()](int left, int y, int count) {
            const int64_t fromX = path.origin.x + int64_t(left) * path.right.x + int64_t(y) * path.down.x;
            const int64_t fromY = path.origin.y + int64_t(left) * path.right.y + int64_t(y) * path.down.y;
            if constexpr (std::is_empty_v<Pixel>) {
                for (int i = 0; i < count; ++i)
                    to[y][left + i] = from[fromY + int64_t(i) * path.right.y][fromX + int64_t(i) * path.right.x];
            } else {
                auto* target = reinterpret_cast<uint8_t*>(to[y] + left);
                auto* source = reinterpret_cast<const uint8_t*>(from[fromY] + fromX);
                const int64_t step = path.right.x * int64_t(sizeof(Pixel)) - path.right.y * stride;
                if (step == sizeof(Pixel))
                    std::memcpy(target, source, size_t(count) * sizeof(Pixel));
                else
                    CopyRun<sizeof(Pixel)>(target, source, step, count);
            }
        };
        ForEachBand(height, result.Stride(), [=](int64_t first, int64_t last) {
            for (int64_t top = first; top < last; top += square)
                for (int left = 0; left < width; left += square)
                    for (int64_t y = top; y < std::min(top + square, last); ++y)
                        moveRun(left, int(y), std::min(square, width - left));
        });
    });
    return result;
}
