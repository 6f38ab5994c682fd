/*
 * Converts packed images between depths, to screen colours, and to and from QImage. Where the
 * depth varies, WithPixelType turns the bit count into a pixel type, ReadRows and EditRows give
 * typed access to the rows, and ColorOf yields the colour of a pixel. Towards 8 bits, deep samples
 * lose their surplus low bits; towards Qt they are stretched to the whole range of 16 bits. Source
 * images are left as they are, and results are separate images or plain copies.
 */
#include "image/convert.h"

#include "base/failure.h"
#include "base/memory.h"
#include "base/processor.h"
#include "image/dib.h"
#include "image/pixels.h"

#include <QPainter>
#include <atomic>
#include <bit>

namespace {

// Blue is the lowest byte of the number and red the third, so the cast already has the order of a
// screen colour. The fourth byte of the entry disappears under the 0xff.
uint32_t ScreenColor(RgbQuad color, int)
{
    return 0xff000000 | std::bit_cast<uint32_t>(color);
}

template <class Sample> uint32_t ScreenColor(Bgr<Sample> color, int surplus)
{
    // With 12-bit samples surplus is 4, and 4095 becomes 255. A sample beyond its bits would give
    // more than 255 and spill into the next colour, hence the cut.
    const auto high = [surplus](Sample sample) -> uint32_t {
        return sizeof(Sample) == 1 ? sample : std::min(sample >> surplus, 255);
    };
    return 0xff000000 | high(color.red) << 16 | high(color.green) << 8 | high(color.blue);
}

// Most pictures are of this kind, and this is the first step whenever one is painted.
WITH_AVX2_CLONE void ScreenColors24(const Bgr<uint8_t>* __restrict pixels, int count, uint32_t* __restrict colors)
{
    for (int i = 0; i < count; ++i)
        colors[i] = 0xff000000u | uint32_t(pixels[i].red) << 16 | uint32_t(pixels[i].green) << 8 | pixels[i].blue;
}

// Exchanging the outer two bytes is its own inverse, so one function serves both directions. The
// two buffers must not overlap, as __restrict promises the compiler.
WITH_AVX2_CLONE void Swap(const Bgr<uint8_t>* __restrict pixels, int64_t count, Bgr<uint8_t>* __restrict swapped)
{
    for (int64_t i = 0; i < count; ++i)
        swapped[i] = {pixels[i].red, pixels[i].green, pixels[i].blue};
}

// Works on single samples, so the caller counts three for each colour pixel.
WITH_AVX2_CLONE void HighBits(const uint16_t* __restrict samples, int64_t count, int surplus, uint8_t* __restrict bytes)
{
    for (int64_t i = 0; i < count; ++i)
        bytes[i] = uint8_t(std::min(samples[i] >> surplus, 255));
}

} // namespace

void SwapRedAndBlue(const uint8_t* pixels, int64_t count, uint8_t* swapped)
{
    Swap(reinterpret_cast<const Bgr<uint8_t>*>(pixels), count, reinterpret_cast<Bgr<uint8_t>*>(swapped));
}

// The run from x to x + count must lie within row y, since nothing is checked here.
void ScreenColors(const PackedDib& image, int x, int y, int count, uint32_t* colors)
{
    if (image.Kind() == PixelKind::Bgr24) return ScreenColors24(ReadRows<Bgr<uint8_t>>(image)[y] + x, count, colors);
    WithPixelType(image.BitCount(), [=, &image]<class Pixel>(Pixel) {
        const auto row = ReadRows<Pixel>(image)[y];
        // Built once for the whole run, not for each pixel.
        const ColorOf color(image);
        const int surplus = SurplusBits(image);
        for (int i = 0; i < count; ++i)
            colors[i] = ScreenColor(color(row[x + i]), surplus);
    });
}

PackedDib ExpandDibTo24(const PackedDib& image)
{
    if (!image || image.Kind() == PixelKind::Bgr24) return image;
    // WithEightBits returns 8 or 24 bits, so the second call can't come back to this line.
    if (IsDeep(image)) return ExpandDibTo24(WithEightBits(image));
    PackedDib result = image.NewLike(image.Width(), image.Height(), 24);
    WithPixelType(image.BitCount(), [&]<class Pixel>(Pixel) {
        ConvertPixels(image.Width(), image.Height(), ReadRows<Pixel>(image), EditRows<Bgr<uint8_t>>(result),
                      [colorOf = ColorOf(image)](auto pixel) {
                          const auto color = colorOf(pixel);
                          return Bgr<uint8_t>{uint8_t(color.blue), uint8_t(color.green), uint8_t(color.red)};
                      });
    });
    return result;
}

PackedDib WithEightBits(const PackedDib& image)
{
    if (!IsDeep(image)) return image;
    // A row is handled as a plain run of samples, three for each pixel of colour or one of grey,
    // so that one loop serves both.
    const int channels = IsDeepColorDib(image) ? 3 : 1;
    PackedDib result = image.NewLike(image.Width(), image.Height(), 8 * channels);
    const auto to = EditRows<uint8_t>(result);
    ForEachBand(image.Height(), result.Stride(), [&](int64_t first, int64_t last) {
        for (int64_t y = first; y < last; ++y)
            HighBits(ReadRows<uint16_t>(image)[y], int64_t(image.Width()) * channels, SurplusBits(image), to[y]);
    });
    return result;
}

bool IsGrayscaleDib(const PackedDib& image)
{
    // The depth is tested first because the loop reads 256 palette entries.
    if (image.BitCount() != 8) return false;
    const auto palette = image.Palette();
    for (int i = 0; i < 256; ++i)
        if (palette[i].red != i || palette[i].green != i || palette[i].blue != i) return false;
    return true;
}

bool HasOnlyGray(const PackedDib& image)
{
    // A coloured entry counts even if no pixel uses it.
    if (!image.Palette().empty()) return !DibIsColor(image);
    // Atomic because bands may run at the same time. Once one of them finds a colour, the others
    // stop before their next row. Pixel types without a blue member are grey by nature and leave
    // this true.
    std::atomic<bool> isGray = true;
    WithPixelType(image.BitCount(), [&]<class Pixel>(Pixel) {
        if constexpr (requires(Pixel pixel) { pixel.blue; })
            ForEachBand(image.Height(), image.Stride(),
                        [&, rows = ReadRows<Pixel>(image), width = size_t(image.Width())](int64_t first, int64_t last) {
                            for (int64_t y = first; y < last && isGray; ++y)
                                if (!std::ranges::all_of(std::span(rows[y], width), [](Pixel pixel) {
                                        return pixel.blue == pixel.green && pixel.green == pixel.red;
                                    }))
                                    isGray = false;
                        });
    });
    return isGray;
}

PackedDib WithGrayRamp(const PackedDib& image)
{
    // These are the colours of the source, not of the copy, so they stay readable while the copy's
    // pixels and palette are rewritten.
    const auto palette = image.Palette();
    PackedDib gray = image;
    if (DibIsColor(image)) return gray;
    // Here 0 is white and 1 is black. Palette and bits are both turned round, so the picture looks
    // the same with 1 as white.
    if (image.BitCount() == 1 && palette[0].green == 255 && palette[1].green == 0) {
        DibInvert(gray);
        for (uint8_t& eightPixels : std::span(gray.EditBits(), size_t(gray.Stride() * gray.Height())))
            eightPixels = uint8_t(~eightPixels);
    } else if (image.BitCount() == 8 && !IsGrayscaleDib(image)) {
        // The three parts of a grey are equal, so green stands for all. If entry 3 is a grey of
        // 200, pixels of 3 become 200, and entry 200 of the new ramp shows the same grey. Pixels
        // and ramp have to change together.
        MapPixels<uint8_t>(gray, [palette](uint8_t index) { return palette[index].green; });
        for (uint8_t level = 0; RgbQuad & color : gray.EditPalette()) {
            color = {level, level, level};
            ++level;
        }
    }
    return gray;
}

bool IsDeepColorDib(const PackedDib& image)
{
    return IsDeepColor(image.BitCount());
}

bool IsDeep(const PackedDib& image)
{
    return SampleMax(image.BitCount()) > 255;
}

PixelValue PixelAt(const PackedDib& image, int x, int y)
{
    PixelValue value;
    WithPixelType(image.BitCount(), [&]<class Pixel>(Pixel) {
        const auto pixel = ReadRows<Pixel>(image)[y][x];
        const auto color = ColorOf(image)(pixel);
        value = {color.red, color.green, color.blue};
        // Colour structures don't convert to a number and would not compile below. Deep grey does
        // convert, so the palette is tested as well, and its index stays -1.
        if constexpr (std::is_convertible_v<decltype(pixel), uint8_t>)
            if (!image.Palette().empty()) value.index = pixel;
    });
    return value;
}

namespace {

// The pixel type of a QImage, with its format. Samples of 16 bits use their whole range there.
struct QtPixel {
    uint32_t max;

    uint8_t operator()(uint8_t index) const { return index; }
    // With a max of 4095, 2048 becomes 32775. The cut keeps the result within 16 bits, and even
    // 65535 * 65535 fits the unsigned 32-bit product.
    uint16_t operator()(uint16_t gray) const { return uint16_t(std::min<uint32_t>(gray, max) * 65535 / max); }
    Bgr<uint8_t> operator()(Bgr<uint8_t> color) const { return color; }
    QRgb operator()(RgbQuad color) const { return qRgb(color.red, color.green, color.blue); }
    QRgba64 operator()(Bgr<uint16_t> color) const
    {
        return qRgba64((*this)(color.red), (*this)(color.green), (*this)(color.blue), 65535);
    }

    static QImage::Format Format(uint8_t) { return QImage::Format_Indexed8; }
    static QImage::Format Format(uint16_t) { return QImage::Format_Grayscale16; }
    static QImage::Format Format(Bgr<uint8_t>) { return QImage::Format_BGR888; }
    static QImage::Format Format(QRgb) { return QImage::Format_RGB32; }
    static QImage::Format Format(QRgba64) { return QImage::Format_RGBX64; }
};

template <class Pixel> PixelRows<Pixel, uint8_t> EditRows(QImage& image)
{
    return {image.bits(), 1, -image.bytesPerLine()}; // the top row is the first
}
template <class Pixel> PixelRows<Pixel, const uint8_t> ReadRows(const QImage& image)
{
    // Unlike bits(), constBits() doesn't make a QImage copy pixels that it shares with another.
    return {image.constBits(), 1, -image.bytesPerLine()};
}

// The picture in another format. What shines through is white, like paper.
QImage Opaque(const QImage& image, QImage::Format format)
{
    if (!image.hasAlphaChannel()) return image.convertToFormat(format);
    // QPainter can't draw on an indexed image, so the format asked for here must not be
    // Format_Indexed8. DibFromImage asks for that one only without an alpha channel.
    QImage result(image.size(), format);
    result.fill(Qt::white);
    QPainter(&result).drawImage(result.rect(), image);
    return result;
}

template <class From, class To, class Convert>
PackedDib FromQt(const QImage& image, QImage::Format format, int bitCount, Convert convert)
{
    const QImage source = Opaque(image, format);
    // Qt reports a lack of memory by a null image, which must not reach the row access.
    if (source.isNull()) throw Failure("ids_memory");
    PackedDib result(source.width(), source.height(), bitCount);
    ConvertPixels(source.width(), source.height(), ReadRows<From>(source), EditRows<To>(result), convert);
    if (bitCount == 8)
        for (int i = 0; i < source.colorCount(); ++i) {
            const QRgb color = source.color(i);
            result.EditPalette()[i] = {uint8_t(qBlue(color)), uint8_t(qGreen(color)), uint8_t(qRed(color))};
        }
    // Taken from the image passed in, as the white canvas of Opaque doesn't carry its resolution.
    result.SetResolution(image.dotsPerMeterX(), image.dotsPerMeterY());
    return result;
}

} // namespace

QImage ImageFromDib(const PackedDib& image)
{
    QImage result;
    WithPixelType(image.BitCount(), [&]<class Pixel>(Pixel) {
        const QtPixel convert{uint32_t(SampleMax(image.BitCount()))};
        const auto from = ReadRows<Pixel>(image);
        using Target = decltype(convert(from[0][0]));
        // Multiplied in 64 bits, since width times height alone can exceed an int: 50000 by 50000
        // is 2500000000.
        CheckMemory(int64_t(image.Width()) * image.Height() * int64_t(sizeof(Target)));
        result = QImage(image.Width(), image.Height(), QtPixel::Format(Target()));
        if (result.isNull()) throw Failure("ids_memory");
        ConvertPixels(image.Width(), image.Height(), from, EditRows<Target>(result), convert);
    });
    // Stays empty for images without a palette.
    QList<QRgb> colors;
    for (const RgbQuad& color : image.Palette())
        colors << qRgb(color.red, color.green, color.blue);
    result.setColorTable(colors);
    result.setDotsPerMeterX(image.Header().biXPelsPerMeter);
    result.setDotsPerMeterY(image.Header().biYPelsPerMeter);
    return result;
}

PackedDib DibFromImage(const QImage& image)
{
    if (image.isNull()) return {};
    const auto same = [](auto pixel) { return pixel; };
    // The order of the tests matters: this depth would otherwise end up in the 24 bits of the last
    // line.
    if (image.format() == QImage::Format_Grayscale16)
        return FromQt<uint16_t, uint16_t>(image, image.format(), 16, same);
    // Images of 1 bit have a colour table too and become 8-bit palette images. A palette with a
    // transparent colour goes on to the last line and is laid on white in 24 bits.
    if (!image.hasAlphaChannel() && (image.colorCount() > 0 || image.format() == QImage::Format_Grayscale8))
        return FromQt<uint8_t, uint8_t>(image, QImage::Format_Indexed8, 8, same);
    // Formats with 10 bits for red also come here, and Qt widens them to 16.
    if (image.pixelFormat().redSize() > 8)
        return FromQt<QRgba64, Bgr<uint16_t>>(image, QImage::Format_RGBX64, 48, [](QRgba64 color) {
            return Bgr<uint16_t>{color.blue(), color.green(), color.red()};
        });
    return FromQt<Bgr<uint8_t>, Bgr<uint8_t>>(image, QImage::Format_BGR888, 24, same);
}
