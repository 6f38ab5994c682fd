/*
 * Flips, cuts, patches and recolours images, palette ones mostly through their palette. Moves are
 * given to MovePixels as the source pixel of the result's top left corner and the source steps for
 * one pixel right and down. Colour commands map samples in place, or first turn 8-bit channels
 * into indices with ReduceTo8Bits. The bool commands test their input before the first change.
 */
#include "image/dib.h"

#include "base/processor.h"
#include "image/composite.h"
#include "image/convert.h"
#include "image/pixels.h"

bool DibFlipHorizontal(PackedDib& image)
{
    if (!image) return false;
    const int width = image.Width(), height = image.Height();
    // With a width of 4, result column 0 reads source column 3, and column 1 reads 3 - 1 = 2.
    image = MovePixels(image, width, height, {.origin = {width - 1, 0}, .right = {-1, 0}, .down = {0, 1}});
    return true;
}

bool DibFlipVertical(PackedDib& image)
{
    if (!image) return false;
    const int width = image.Width(), height = image.Height();
    image = MovePixels(image, width, height, {.origin = {0, height - 1}, .right = {1, 0}, .down = {0, -1}});
    return true;
}

PackedDib DibCopyRect(const PackedDib& image, const QRect& rect)
{
    // A rectangle that sticks out is refused here, not cut; DibCrop intersects it first.
    if (rect.isEmpty() || !QRect(0, 0, image.Width(), image.Height()).contains(rect)) return {};
    return MovePixels(image, rect.width(), rect.height(),
                      {.origin = {rect.left(), rect.top()}, .right = {1, 0}, .down = {0, 1}});
}

PackedDib DibWithPatch(const PackedDib& image, const PackedDib& patch, QPoint topLeft)
{
    // Raw pixels can be copied only when an index means the same colour in both images, hence the
    // palette comparison.
    if (image.BitCount() != patch.BitCount() || !std::ranges::equal(image.Palette(), patch.Palette()))
        return DibWithPatch(ExpandDibTo24(image), ExpandDibTo24(patch), topLeft);
    PackedDib result = image;
    WithPixelType(image.BitCount(), [&]<class Pixel>(Pixel) {
        const auto from = ReadRows<Pixel>(patch);
        const auto to = EditRows<Pixel>(result);
        for (int y = 0, width = patch.Width(); y < patch.Height(); ++y)
            for (int x = 0; x < width; ++x)
                to[topLeft.y() + y][topLeft.x() + x] = from[y][x];
    });
    return result;
}

bool DibCrop(PackedDib& image, const QRect& rect)
{
    const QRect whole(0, 0, image.Width(), image.Height());
    const QRect part = rect & whole;
    // In a 100 x 80 image, a 20 x 20 rectangle at (90, 70) is cut to 10 x 10. One that covers the
    // whole image changes nothing.
    if (part.isEmpty() || part == whole) return false;
    image = DibCopyRect(image, part);
    return true;
}

bool IsPaletteOr24(const PackedDib& image)
{
    return !image.Palette().empty() || image.Kind() == PixelKind::Bgr24;
}

WITH_AVX2_CLONE uint8_t NearestPaletteIndex(std::span<const RgbQuad> palette, RgbQuad color)
{
    int nearest = INT_MAX; // distance and index in one number, which is vectorised
    for (int i = 0; i < int(palette.size()); ++i) {
        const RgbQuad& entry = palette[size_t(i)];
        const int red = entry.red - color.red, green = entry.green - color.green, blue = entry.blue - color.blue;
        // The distance outweighs the index: distance 5 at entries 3 and 7 gives 1283 and 1287, so
        // entry 3 wins. The largest distance, 3 * 255 * 255, still fits an int after the shift.
        nearest = std::min(nearest, (red * red + green * green + blue * blue) << 8 | i);
    }
    // The low byte is the index; an empty palette gives 255.
    return uint8_t(nearest);
}

bool DibIsColor(const PackedDib& image)
{
    if (!image) return false;
    // Without a palette only the format decides, so a 24-bit picture of nothing but greys still
    // counts as colour.
    if (PaletteEntries(image.BitCount()) == 0) return image.Kind() != PixelKind::Gray16;
    return !std::ranges::all_of(image.Palette(), [](RgbQuad c) { return c.red == c.green && c.green == c.blue; });
}

bool DibInvert(PackedDib& image)
{
    if (!image) return false;
    MapSamples(image, [white = ColorMax(image)](int sample, int) { return white - sample; });
    return true;
}

namespace {

// Colour of 8 bits a channel as a palette image: value(colour) gives the index.
template <class Value> PackedDib ReduceTo8Bits(const PackedDib& image, Value value)
{
    PackedDib result = image.NewLike(image.Width(), image.Height(), 8);
    // The lambda is compiled for pixel types without channels too, where value would not fit;
    // callers test HasBytes first.
    WithPixelType(image.BitCount(), [&]<class Pixel>(Pixel) {
        if constexpr (requires(Pixel pixel) { pixel.blue; })
            ConvertPixels(image.Width(), image.Height(), ReadRows<Pixel>(image), EditRows<uint8_t>(result),
                          [value](Pixel pixel) { return uint8_t(value(pixel)); });
    });
    return result;
}

bool HasBytes(const PackedDib& image)
{
    return image.Kind() == PixelKind::Bgr24 || image.Kind() == PixelKind::Bgrx32;
}

} // namespace

bool DibToGray(PackedDib& image)
{
    // Covers the null image as well.
    if (!DibIsColor(image)) return false;
    const auto gray = [](auto color) { return Luminance(color); };
    if (HasBytes(image)) {
        image = ReduceTo8Bits(image, gray);
        return true;
    }
    MapColors(image, [gray](auto color) {
        color.blue = color.green = color.red = decltype(color.red)(gray(color));
        return color;
    });
    return true;
}

namespace {

bool IsChannel(ColorChannel channel)
{
    return channel >= ColorChannel::Red && channel <= ColorChannel::Blue;
}

Channel SampleOf(ColorChannel channel)
{
    // Red 1, green 2 and blue 3 become 2, 1 and 0, their places in a pixel.
    return Channel(int(ColorChannel::Blue) - int(channel));
}

} // namespace

bool DibFilterColor(PackedDib& image, ColorChannel channel)
{
    if (!image || !IsChannel(channel)) return false;
    // Deep grey has one sample for each pixel, so it needs separate channels before one can go.
    if (image.Kind() == PixelKind::Gray16) image = DeepGrayToColor(image);
    MapSamples(image, [gone = SampleOf(channel)](int sample, int c) { return c == gone ? 0 : sample; });
    return true;
}

bool DibExtractColor(PackedDib& image, ColorChannel channel)
{
    if (!image || !IsChannel(channel)) return false;
    if (image.Kind() == PixelKind::Gray16) image = DeepGrayToColor(image);
    const Channel kept = SampleOf(channel);
    // Must precede the mapping, which then tints the new image's ramp: for blue, index 200 shows
    // as blue 200 with no red or green.
    if (HasBytes(image))
        image = ReduceTo8Bits(image, [kept](auto color) {
            return kept == kRed ? color.red : kept == kGreen ? color.green : color.blue;
        });
    MapSamples(image, [kept](int sample, int c) { return c == kept ? sample : 0; }); // or their grey ramp
    return true;
}
