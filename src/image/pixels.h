#pragma once

#include "base/packeddib.h"
#include "base/parallel.h"

#include <bit>
#include <type_traits>

// How routines go over pixels. Each is written once, for every format, and runs on all cores. Most need only one of
// these walkers:
//
//     MapSamples(image, [](int sample, int channel) { return channel == kRed ? sample / 2 : sample; });
//     MapColors(image, [](auto color) { std::swap(color.red, color.blue); return color; });
//     MovePixels(image, height, width, {.origin = {0, 0}, .right = {0, 1}, .down = {1, 0}});
//
// What looks at neighbours or counts takes the rows themselves, typed, from WithPixelType, and calls ForEachBand.

// A pixel of 24 bits or of deep colour. One of 32 bits is a RgbQuad, like the entries of a palette; grey of 9 to 16
// bits is a uint16_t, an index of 8 bits a uint8_t.
template <class Sample> struct Bgr {
    Sample blue, green, red;
};

enum Channel { kBlue, kGreen, kRed };

// A row of indices of 1 or 4 bits, used like an array of numbers.
template <int bits, class Byte> class PackedRow {
public:
    explicit PackedRow(Byte* row) : m_row(row) {}

    class Index {
    public:
        Index(Byte* byte, int shift) : m_byte(byte), m_shift(shift) {}
        operator uint8_t() const { return uint8_t(*m_byte >> m_shift & kMask); }
        Index& operator=(uint8_t index)
        {
            *m_byte = uint8_t((*m_byte & ~(kMask << m_shift)) | index << m_shift);
            return *this;
        }
        Index& operator=(const Index& other) { return *this = uint8_t(other); }

    private:
        static constexpr int kMask = (1 << bits) - 1;
        Byte* m_byte;
        int m_shift;
    };
    Index operator[](int64_t x) const
    {
        constexpr int kInByte = 8 / bits;
        return {m_row + x / kInByte, int(kInByte - 1 - x % kInByte) * bits}; // the leftmost stands highest
    }

private:
    Byte* m_row;
};

// The pixel type of such rows, in name only.
template <int bits> struct PackedIndex {
};

// The pixels of an image: rows[y][x], counted from the top left.
template <class Pixel, class Byte> class PixelRows {
public:
    PixelRows(Byte* bits, int height, int64_t stride) : m_top(bits + (height - 1) * stride), m_stride(stride) {}
    auto operator[](int64_t y) const { return Typed(m_top - y * m_stride, Pixel()); }

private:
    template <class Whole> static auto Typed(Byte* row, Whole)
    {
        return reinterpret_cast<std::conditional_t<std::is_const_v<Byte>, const Whole, Whole>*>(row);
    }
    template <int bits> static auto Typed(Byte* row, PackedIndex<bits>) { return PackedRow<bits, Byte>(row); }

    Byte* m_top;
    int64_t m_stride;
};

// Calls routine(pixel) with an empty pixel of the type in which images of the bit count hold theirs.
template <class Routine> void WithPixelType(int bitCount, Routine routine)
{
    switch (PixelKindOf(bitCount)) {
    case PixelKind::Indexed1:
        return routine(PackedIndex<1>());
    case PixelKind::Indexed4:
        return routine(PackedIndex<4>());
    case PixelKind::Indexed8:
        return routine(uint8_t());
    case PixelKind::Gray16:
        return routine(uint16_t());
    case PixelKind::Bgr24:
        return routine(Bgr<uint8_t>());
    case PixelKind::Bgrx32:
        return routine(RgbQuad());
    case PixelKind::Bgr48:
        return routine(Bgr<uint16_t>());
    case PixelKind::Unsupported:
        return;
    }
}

// The rows of an image to read, and to write.
template <class Pixel> PixelRows<Pixel, const uint8_t> ReadRows(const PackedDib& image)
{
    return {image.Bits(), image.Height(), image.Stride()};
}
template <class Pixel> PixelRows<Pixel, uint8_t> EditRows(PackedDib& image)
{
    return {image.EditBits(), image.Height(), image.Stride()};
}

// The colour of a pixel of any type: something with blue, green and red.
struct ColorOf {
    explicit ColorOf(const PackedDib& image) : palette(image.Palette().data()) {}

    RgbQuad operator()(uint8_t index) const { return palette[index]; }
    Bgr<uint16_t> operator()(uint16_t gray) const { return {gray, gray, gray}; }
    RgbQuad operator()(RgbQuad color) const { return color; }
    template <class Sample> Bgr<Sample> operator()(Bgr<Sample> color) const { return color; }

    const RgbQuad* palette;
};

// The grey of a colour, truncated.
inline int Luminance(auto color)
{
    return (30 * color.red + 59 * color.green + 11 * color.blue) / 100;
}

// The largest value of a colour's sample: palettes have 8 bits, whatever the bits of an index.
inline int ColorMax(const PackedDib& image)
{
    return PaletteEntries(image.BitCount()) > 0 ? 255 : SampleMax(image.BitCount());
}

// How many bits a sample has more than the 8 that a screen shows.
inline int SurplusBits(const PackedDib& image)
{
    return int(std::bit_width(unsigned(ColorMax(image)))) - 8;
}

// As many entries as a table needs that any sample can index. Those of 16 bits may hold more than their image claims.
inline size_t TableSize(const PackedDib& image)
{
    return ColorMax(image) == 255 ? 256 : 65536;
}

// Fills rows from others of the same size: to[y][x] = convert(from[y][x]).
template <class From, class To, class Convert>
void ConvertPixels(int width, int height, From from, To to, Convert convert)
{
    ForEachBand(height, int64_t(width) * 4, [=](int64_t first, int64_t last) {
        const Convert local = convert; // out of reach of the pointers below, so that it stays in registers
        for (int64_t y = first; y < last; ++y) {
            const auto source = from[y];
            const auto target = to[y];
            for (int x = 0; x < width; ++x)
                target[x] = local(source[x]);
        }
    });
}

// Changes every pixel of a type. A block that others hold too isn't copied first: the changed pixels go straight into a
// new one.
template <class Pixel, class Change> void MapPixels(PackedDib& image, Change change)
{
    if (image.IsShared()) {
        PackedDib changed = image.NewLike();
        ConvertPixels(image.Width(), image.Height(), ReadRows<Pixel>(image), EditRows<Pixel>(changed), change);
        image = std::move(changed);
        return;
    }
    ForEachBand(image.Height(), image.Stride(),
                [=, rows = EditRows<Pixel>(image), width = image.Width()](int64_t first, int64_t last) {
                    const Change local = change;
                    for (int64_t y = first; y < last; ++y)
                        for (Pixel *pixel = rows[y], *end = pixel + width; pixel < end; ++pixel)
                            *pixel = local(*pixel);
                });
}

// Changes every colour, in the palette of images that have one: change(colour) gives the new one. Grey of 9 to 16 bits
// has no colour and stays as it is.
template <class Change> void MapColors(PackedDib& image, Change change)
{
    if (PaletteEntries(image.BitCount()) > 0) {
        for (RgbQuad& color : image.EditPalette())
            color = change(color);
        return;
    }
    WithPixelType(image.BitCount(), [&]<class Pixel>(Pixel) {
        if constexpr (requires(Pixel pixel) { pixel.blue; }) MapPixels<Pixel>(image, change);
    });
}

// Changes every sample: change(sample, channel) gives the new one. Grey of 9 to 16 bits counts as blue.
template <class Change> void MapSamples(PackedDib& image, Change change)
{
    if (image.Kind() == PixelKind::Gray16)
        return MapPixels<uint16_t>(image, [change](uint16_t gray) { return uint16_t(change(gray, kBlue)); });
    if (image.Kind() == PixelKind::Bgrx32) // as one number, several times faster than byte by byte
        return MapPixels<uint32_t>(image, [change](uint32_t pixel) {
            const auto changed = [=](Channel channel) {
                return uint32_t(uint8_t(change(int(pixel >> 8 * channel & 255), channel))) << 8 * channel;
            };
            return (pixel & 0xff000000) | changed(kRed) | changed(kGreen) | changed(kBlue);
        });
    MapColors(image, [change](auto color) {
        using Sample = decltype(color.blue);
        color.blue = Sample(change(color.blue, kBlue));
        color.green = Sample(change(color.green, kGreen));
        color.red = Sample(change(color.red, kRed));
        return color;
    });
}

// The same through lookup tables, for what is too costly to compute for each sample: level(sample, channel) is asked
// once for each, and brought into the image's range.
void MapByTables(PackedDib& image, const std::function<int(int sample, Channel channel)>& level);

// An image of the size made of pixels of this one: (x, y) there is what stands at origin + x * right + y * down here,
// which must lie inside for all of them.
struct PixelPath {
    struct Step {
        int x, y;
    } origin, right, down;
};
PackedDib MovePixels(const PackedDib& image, int width, int height, const PixelPath& path);
