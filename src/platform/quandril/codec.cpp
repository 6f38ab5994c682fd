/*
 * Helpers shared by the picture formats: errors, limits on size, a buffer for output, and
 * conversions into the layouts of PackedDib. Samples, palettes and images from Qt end up with blue
 * first and without alpha, which is blended on white along the way. Indexed pictures can be
 * widened to 8 bits or packed into 1 or 4.
 */
#include "platform/quandril/codec.h"

#include "base/memory.h"

#include <cstring>
#include <sys/mman.h>

void ThrowDamaged(const QString& detail)
{
    throw Failure("ids_errordata", {}, detail);
}

void ThrowUnsupported(const QString& kind)
{
    throw Failure("ids_unsupportformat", {}, kind);
}

// Keeps a tiny file from claiming a huge picture. Up to 2^28 pixels pass regardless; above that, a
// byte may stand for about 4096 pixels, so 32768 x 32768 needs a file of at least 262144 bytes.
void CheckPixelsPerByte(int64_t width, int64_t height, size_t fileSize)
{
    constexpr int64_t kSmallEnough = 1 << 28, kPerByte = 4096;
    if (width * height > kSmallEnough && width * height / kPerByte > int64_t(fileSize)) ThrowDamaged();
}

// The first touch of fresh memory is expensive. In huge pages it takes a tenth of the time.
QByteArray ReserveBuffer(int64_t bytes)
{
    constexpr auto kHugePage = uintptr_t(2) << 20;
    CheckMemory(bytes);
    QByteArray file;
    file.reserve(bytes);
    const auto address = reinterpret_cast<uintptr_t>(file.data());
    // Only huge pages that lie wholly inside the buffer count, so the start is rounded up and the
    // end down. A buffer of 5 MiB that begins 1 MiB after a boundary has two of them.
    const uintptr_t first = (address + kHugePage - 1) / kHugePage, last = (address + uintptr_t(bytes)) / kHugePage;
    // Merely a hint: if it fails, the buffer works all the same, so the result isn't looked at.
    if (last > first) madvise(reinterpret_cast<void*>(first * kHugePage), (last - first) * kHugePage, MADV_HUGEPAGE);
    return file;
}

// A named depth from 9 to 16 is taken as it is. Otherwise the largest value may tell: 4095 means
// 12 bits. 0 means that neither does.
int UsedBitsOf(int named, double maximum)
{
    if (named > 8 && named <= 16) return named;
    for (const int bits : {10, 12, 14})
        if (maximum == (1 << bits) - 1) return bits;
    return 0;
}

// Grey keeps its depth between 8 and 16 bits. Colour goes up to the next depth in the list, times
// three: 9 bits per sample give 30, 13 give 42, and 15 give 48.
int BitCountFor(int channels, int bitsPerSample)
{
    if (channels < 3) return std::clamp(bitsPerSample, 8, 16);
    for (const int bits : {8, 10, 11, 12, 14})
        if (bitsPerSample <= bits) return 3 * bits;
    return 48;
}

namespace {

// Blends on white and scales to the new range in one division, so that rounding happens once. With
// both maxima at 255, a black sample of alpha 128 becomes 127. The products reach the third power
// of 65535 and need 64 bits.
template <class Sample>
void Store(const uint16_t* in, int channels, uint64_t maxValue, int width, uint64_t newMax, Sample* out)
{
    const int colors = channels < 3 ? 1 : 3;
    // Two channels are grey and alpha, four are colour and alpha; the alpha comes last.
    const bool hasAlpha = channels % 2 == 0;
    const bool same = !hasAlpha && maxValue == newMax;
    for (int x = 0; x < width; ++x, in += channels, out += colors) {
        // Limited to the maximum, or the subtraction below would wrap around.
        const uint64_t alpha = hasAlpha ? std::min<uint64_t>(in[colors], maxValue) : maxValue;
        for (int i = 0; i < colors; ++i) {
            const uint64_t value = std::min<uint64_t>(in[colors - 1 - i], maxValue); // stored blue first
            const uint64_t square = maxValue * maxValue;
            out[i] = same ? Sample(value)
                          : Sample(((value * alpha + maxValue * (maxValue - alpha)) * newMax + square / 2) / square);
        }
    }
}

} // namespace

void StoreSamples(const uint16_t* samples, int channels, int maxValue, int width, int bitCount, uint8_t* row)
{
    const int newMax = SampleMax(bitCount);
    // A sample above 8 bits takes two bytes in the row.
    if (newMax > 255)
        Store(samples, channels, uint64_t(maxValue), width, uint64_t(newMax), reinterpret_cast<uint16_t*>(row));
    else
        Store(samples, channels, uint64_t(maxValue), width, uint64_t(newMax), row);
}

void CheckSides(const PackedDib& image, int maxSide)
{
    if (std::max(image.Width(), image.Height()) > maxSide) throw Failure("ids_toobigforformat");
}

// True for an even ramp from black to white: with 16 entries the step is 17, so entry 3 must be 51
// in all three colours. Without a palette the loop is skipped and the result is false.
bool HasGrayPalette(const PackedDib& image)
{
    const auto palette = image.Palette();
    const int last = int(palette.size()) - 1;
    for (int i = 0; i <= last; ++i) {
        const auto level = uint8_t(i * 255 / last);
        if (palette[size_t(i)].blue != level || palette[size_t(i)].green != level || palette[size_t(i)].red != level)
            return false;
    }
    return last > 0;
}

PackedDib ToIndexed8(const PackedDib& image)
{
    if (image.BitCount() == 8) return image;
    PackedDib result = image.NewLike(image.Width(), image.Height(), 8);
    // The source has at most 16 colours; the other entries are set to the default.
    std::ranges::fill(result.EditPalette(), RgbQuad());
    std::ranges::copy(image.Palette(), result.EditPalette().begin());
    const auto unpack = [&]<class Pixel>(Pixel) {
        ConvertPixels(image.Width(), image.Height(), ReadRows<Pixel>(image), EditRows<uint8_t>(result),
                      [](uint8_t index) { return index; });
    };
    // Anything but 1 bit is taken for 4 here, so callers must pass indexed pictures only.
    image.BitCount() == 1 ? unpack(PackedIndex<1>()) : unpack(PackedIndex<4>());
    return result;
}

// Packs 8-bit indices into 1 bit for up to two entries, 4 bits for up to 16. The indices are
// checked on the way: if one doesn't fit, the picture is returned unchanged.
PackedDib ToSmallestIndexed(const PackedDib& image, int usedEntries)
{
    const int bitCount = usedEntries <= 2 ? 1 : 4;
    if (usedEntries > 16) return image;
    PackedDib result = image.NewLike(image.Width(), image.Height(), bitCount);
    std::ranges::copy(image.Palette().first(size_t(1) << bitCount), result.EditPalette().begin());
    const auto rows = EditRows<uint8_t>(result);
    const int perByte = 8 / bitCount;
    int maxValue = 0;
    for (int y = 0; y < image.Height(); ++y) {
        const uint8_t* in = image.Row(y);
        uint8_t* out = rows[y];
        // The indices are added with OR, so the row must start out as zero.
        std::memset(out, 0, size_t(result.Stride()));
        for (int x = 0; x < image.Width(); ++x) {
            maxValue = std::max<int>(maxValue, in[x]);
            // The leftmost pixel has the highest bits: with 4 bits, pixel 0 is shifted by 4 and
            // pixel 1 by 0.
            out[x / perByte] |= uint8_t(in[x] << (perByte - 1 - x % perByte) * bitCount);
        }
    }
    return maxValue < 1 << bitCount ? result : image;
}

RgbQuad OnWhite(const RgbQuad& color, int alpha)
{
    // The 127 rounds to the nearest value: 100 with alpha 128 gives 45312 / 255, so 177.
    const auto blend = [alpha](int value) { return uint8_t((value * alpha + 255 * (255 - alpha) + 127) / 255); };
    return {blend(color.blue), blend(color.green), blend(color.red)};
}

PackedDib BlendOnWhite(const PackedDib& bgra, EmptyAlpha empty)
{
    const int width = bgra.Width(), height = bgra.Height();
    // The search ends at the first alpha that isn't zero. If the caller takes empty alpha as
    // transparent there is no search, and a picture with no alpha set turns out white.
    bool isEmpty = empty == EmptyAlpha::IsOpaque;
    for (int y = 0; y < height && isEmpty; ++y)
        for (int x = 0; x < width && isEmpty; ++x)
            isEmpty = bgra.Row(y)[4 * x + 3] == 0;
    if (isEmpty) return ExpandDibTo24(bgra);

    PackedDib result = bgra.NewLike(width, height, 24);
    const auto rows = EditRows<uint8_t>(result);
    for (int y = 0; y < height; ++y) {
        const uint8_t* in = bgra.Row(y);
        uint8_t* out = rows[y];
        for (int x = 0; x < width; ++x, in += 4, out += 3) {
            const RgbQuad color = OnWhite({in[0], in[1], in[2]}, in[3]);
            std::memcpy(out, &color, 3);
        }
    }
    return result;
}

PackedDib PictureFromQt(const QImage& image)
{
    if (image.isNull()) ThrowDamaged();
    const int width = image.width(), height = image.height();
    CheckPictureSize(width, height, image.depth());
    // Copies row by row, because Qt and PackedDib may differ in the order and padding of rows.
    const auto copyRows = [&](const QImage& source, int bitCount, int64_t bytes) {
        PackedDib result(width, height, bitCount);
        const auto rows = EditRows<uint8_t>(result);
        for (int y = 0; y < height; ++y)
            std::memcpy(rows[y], source.constScanLine(y), size_t(bytes));
        return result;
    };

    if (image.format() == QImage::Format_Grayscale8) return copyRows(image, 8, width);
    if (image.format() == QImage::Format_Grayscale16) return copyRows(image, 16, int64_t(width) * 2);
    // Deep formats go through 16 bits per channel, where StoreSamples blends the alpha and puts
    // blue first.
    if (image.depth() > 32) {
        const QImage deep = image.convertToFormat(QImage::Format_RGBA64);
        PackedDib result(width, height, 48);
        const auto rows = EditRows<uint8_t>(result);
        for (int y = 0; y < height; ++y)
            StoreSamples(reinterpret_cast<const uint16_t*>(deep.constScanLine(y)), 4, 65535, width, 48, rows[y]);
        return result;
    }
    if (image.colorCount() > 0 && image.colorCount() <= 256) {
        const QImage indexed = image.convertToFormat(QImage::Format_Indexed8);
        PackedDib result = copyRows(indexed, 8, width);
        auto entry = result.EditPalette().begin();
        // Blending the colours of the palette is enough; the indices stay as they are.
        for (const QRgb color : indexed.colorTable())
            *entry++ = OnWhite({uint8_t(qBlue(color)), uint8_t(qGreen(color)), uint8_t(qRed(color))}, qAlpha(color));
        return ToSmallestIndexed(result, int(indexed.colorCount()));
    }
    // Qt fills in an alpha of 255 where the source has none, so zero throughout really means
    // transparent here.
    return BlendOnWhite(copyRows(image.convertToFormat(QImage::Format_ARGB32), 32, int64_t(width) * 4),
                        EmptyAlpha::IsTransparent);
}
