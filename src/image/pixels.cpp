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

} // namespace

PackedDib MovePixels(const PackedDib& image, int width, int height, const PixelPath& path)
{
    PackedDib result = image.NewLike(width, height, image.BitCount());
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
