/*
 * Turns and resizes bitmaps by mixing two or four neighbouring pixels along each axis, with
 * bilinear or cubic weights. Both jobs compute float samples for one target row at a time and hand
 * them to a writer, which truncates them to the target's format or looks up the nearest palette
 * entry. Resizing uses tap tables made in advance for rows and columns, while turning maps target
 * pixels back into the source and leaves white where they miss it. Rows are filled in bands, each
 * with a writer of its own, so that the buffers need no locks. Colour palettes are expanded to 24
 * bits first, because indices can't be mixed.
 */
#include "image/resample.h"

#include "base/processor.h"
#include "base/text.h"
#include "image/convert.h"
#include "image/dib.h"
#include "image/pixels.h"
#include "image/rotate.h"

#include <cmath>
#include <cstring>
#include <numbers>

// Rows count as they are stored here, from the bottom.

namespace {

using Float4 = float __attribute__((vector_size(16))); // blue, green, red and a lane that means nothing
using Int4 = int32_t __attribute__((vector_size(16)));

// ---- What turning and resizing share

// Pixels whose samples can be mixed: colours, and the levels of grey.
template <class Pixel> struct Mixable {
    using Sample = decltype(Pixel::blue);
    static constexpr int kSamples = 3;
};
// An 8-bit index may be mixed this way only where the index is itself the level of grey.
template <std::unsigned_integral Pixel> struct Mixable<Pixel> {
    using Sample = Pixel;
    static constexpr int kSamples = 1;
};

// Falls from 1 at t = 0 to 0 at t = 1, where FarCubicWeight takes over, also from 0.
INLINED auto NearCubicWeight(auto t) // 0..1
{
    return 1 - 2 * t * t + t * t * t;
}

// Negative between its zeros at 1 and 2, for example -0.125 at 1.5. Mixed values can therefore
// leave the range of a sample, and StoreSamples has to clamp them.
INLINED auto FarCubicWeight(auto t) // 1..2
{
    return 4 - 8 * t + 5 * t * t - t * t * t;
}

// Of the taps of a position with that fraction, which begin kTaps / 2 - 1 before its pixel.
template <int kTaps> INLINED Float4 Weights(float fraction)
{
    // The two unused lanes become 0.
    if constexpr (kTaps == 2) return Float4{1 - fraction, fraction};
    // Truncation turns a position of -0.3 into pixel 0 with fraction -0.3. The taps at -1, 0, 1
    // and 2 are then 0.7, 0.3, 1.3 and 2.3 away, so the near and far lanes below wouldn't fit, and
    // the last tap has no weight.
    if (fraction < 0) // just outside the first row or column
        return Float4{CubicWeight(1 + fraction), CubicWeight(fraction), CubicWeight(1 - fraction), 0};
    // The distances of the four taps: the middle two lie within 1, the outer two in 1..2. A
    // fraction of 0.25 gives 1.25, 0.25, 0.75 and 1.75, with weights of about -0.141, 0.891, 0.297
    // and -0.047, which add up to 1.
    const Float4 t = Float4{1, 0, 1, 2} + Float4{1, 1, -1, -1} * fraction;
    return Int4{0, 1, 1, 0} ? NearCubicWeight(t) : FarCubicWeight(t);
}

// Truncates; the slack keeps a flat area from losing a level to the rounding of its weights.
template <class Sample> WITH_AVX2_CLONE void StoreSamples(const float* values, Sample* samples, int64_t count, int max)
{
    // With a maximum of 255 this is about 0.0005: a sum of 199.9999 is stored as 200 and not as
    // 199.
    const float slack = float(max) * 2e-6f;
    for (int64_t i = 0; i < count; ++i)
        samples[i] = Sample(std::min(std::max(int(values[i] + slack), 0), max));
}

// Puts interpolated pixels into the rows of an image. One for each band.
class RowWriter {
public:
    // Keeps a reference to the image and a pointer to its bits, so both must outlive the writer.
    // The one extra float is for the last pixel: with three samples it begins at 3 * width - 3,
    // and a Float4 there ends at 3 * width + 1.
    RowWriter(const PackedDib& image, uint8_t* bits, int samples)
        : m_image(image), m_bits(bits), m_samples(samples), m_values(3 * size_t(image.Width()) + 1)
    {
        // Single samples are stored as they are, even with a palette, so the colour buffer and the
        // cache are needed only for colours that go into a palette.
        if (image.Palette().empty() || samples == 1) return;
        m_colors.resize(size_t(image.Width()));
        // No colour of 24 bits equals UINT32_MAX, so an unused slot can't be taken for a hit.
        m_nearest.resize(1 << kCacheBits, {.color = UINT32_MAX});
    }

    float* Values() { return m_values.data(); } // the samples of each pixel; the last may be written as a Float4

    // Writes columns first to last - 1 of row y, from values that stand at their column's place in
    // Values(). An empty range writes nothing.
    void Store(int64_t y, int first, int last)
    {
        uint8_t* row = m_bits + y * m_image.Stride();
        const int64_t count = m_samples * (last - first);
        const float* values = Values() + m_samples * first;
        WithPixelType(m_image.BitCount(), [&]<class Pixel>(Pixel) {
            // With a height of 1 and a stride of 0, row 0 is the given address itself, now typed
            // for the pixel.
            const auto pixels = PixelRows<Pixel, uint8_t>(row, 1, 0)[0];
            if constexpr (requires { pixels->blue; }) {
                using Sample = decltype(Pixel::blue);
                StoreSamples(values, reinterpret_cast<Sample*>(pixels + first), count, ColorMax(m_image));
            } else if (m_samples == 1) {
                // Packed rows of 1 or 4 bits aren't pointers and can't be filled by StoreSamples;
                // this keeps them from being compiled here.
                if constexpr (std::is_pointer_v<decltype(pixels)>)
                    StoreSamples(values, pixels + first, count, ColorMax(m_image));
            } else {
                // The colours are packed from the start of m_colors, whatever first is, hence the
                // x - first below.
                StoreSamples(values, reinterpret_cast<uint8_t*>(m_colors.data()), count, 255);
                for (int x = first; x < last; ++x)
                    pixels[x] = IndexOf(m_colors[size_t(x - first)]);
            }
        });
    }

private:
    // Searching the palette for every pixel would be slow, so answers are kept in a table with one
    // slot for each hash. Colours that share a slot replace each other; as the whole key is
    // compared, that costs another search but never gives a wrong index.
    uint8_t IndexOf(Bgr<uint8_t> color)
    {
        const uint32_t key = uint32_t(color.red << 16 | color.green << 8 | color.blue);
        // The product wraps at 32 bits, and its top 16 bits select one of the 65536 slots.
        Cached& cached = m_nearest[key * 2654435761u >> (32 - kCacheBits)];
        if (cached.color != key)
            cached = {key, NearestPaletteIndex(m_image.Palette(), {color.blue, color.green, color.red})};
        return cached.index;
    }

    static constexpr int kCacheBits = 16;
    struct Cached {
        uint32_t color;
        uint8_t index;
    };
    const PackedDib& m_image;
    uint8_t* m_bits;
    const int64_t m_samples; // of a pixel
    std::vector<float> m_values;
    std::vector<Bgr<uint8_t>> m_colors;
    std::vector<Cached> m_nearest;
};

// Calls fill(y, writer) for every row, on all cores. samples: that fill gives for each pixel.
void FillRows(PackedDib& image, int samples, Progress& progress, const std::function<void(int, RowWriter&)>& fill)
{
    // Fetched once before the bands start, so that all writers use the same block.
    uint8_t* bits = image.EditBits();
    std::atomic<int64_t> done = 0;
    ForEachBand(image.Height(), 12 * int64_t(image.Width()), [&](int64_t first, int64_t last) {
        RowWriter writer(image, bits, samples);
        for (int64_t y = first; y < last; ++y) {
            // Cancelling can leave the image with only some of its rows filled.
            progress.ThrowIfCancelled();
            fill(int(y), writer);
        }
        // Bands may finish in any order, so what is reported is the number of rows done, not a
        // position in the image.
        progress.Report(double(done += last - first), image.Height());
    });
}

// ---- Resizing: first down the columns, then along the row

struct AxisTaps {
    // The source pixel at or before the position. With four taps the first one is the pixel before
    // it, with two taps it is this one.
    int pixel;
    Float4 weights;
};

// The same table serves both axes, as it depends only on the two lengths. From 4 pixels to 8,
// target 3 lies at 1.5, which gives pixel 1 and a fraction of 0.5.
template <int kTaps> std::vector<AxisTaps> ResizeTaps(int from, int to)
{
    std::vector<AxisTaps> taps;
    for (int i = 0; i < to; ++i) {
        const float position = float(from) / float(to) * float(i);
        // Rounding in float could carry the position to from itself, and the taps would then reach
        // beyond the padded row.
        const int pixel = std::min(int(position), from - 1);
        taps.push_back({pixel, Weights<kTaps>(position - float(int(position)))});
    }
    return taps;
}

template <int kTaps, class Sample>
WITH_AVX2_CLONE void MixRows(const Sample* const* rows, Float4 weights, float* __restrict mixed, int64_t count)
{
    // With two taps, c and d only repeat a and b, which keeps the subscripts inside the array; the
    // branch for two taps doesn't use them.
    const Sample *a = rows[0], *b = rows[1], *c = rows[kTaps - 2], *d = rows[kTaps - 1];
    const float wa = weights[0], wb = weights[1], wc = weights[2], wd = weights[3];
    for (int64_t i = 0; i < count; ++i) {
        if constexpr (kTaps == 2)
            mixed[i] = wa * a[i] + wb * b[i];
        else
            mixed[i] = (wa * a[i] + wb * b[i]) + (wc * c[i] + wd * d[i]);
    }
}

template <int kTaps, int kSamples> INLINED Float4 SampleResizedPixel(const float* row, const AxisTaps& taps)
{
    Float4 colors[kTaps];
    // Always loads four floats. With three samples the fourth lane belongs to the next pixel, with
    // one sample the last three do; callers ignore them, but the memory must exist.
    for (int tap = 0; tap < kTaps; ++tap)
        std::memcpy(&colors[tap], row + kSamples * (int64_t(taps.pixel) + tap - (kTaps / 2 - 1)), sizeof(Float4));
    const Float4 sum = taps.weights[0] * colors[0] + taps.weights[1] * colors[1];
    return kTaps == 2 ? sum : sum + (taps.weights[2] * colors[kTaps - 2] + taps.weights[3] * colors[kTaps - 1]);
}

template <int kTaps, int kSamples>
WITH_AVX2_CLONE void MixColumns(const float* row, std::span<const AxisTaps> columns, float* values)
{
    for (const AxisTaps& taps : columns) {
        const Float4 color = SampleResizedPixel<kTaps, kSamples>(row, taps);
        // Writes four floats but advances by kSamples, so the next pixel overwrites the surplus.
        // This relies on going from left to right, and on the spare room at the end of the
        // writer's buffer.
        std::memcpy(values, &color, sizeof(color));
        values += kSamples;
    }
}

template <int kTaps, class Pixel> void Resize(const PackedDib& source, PackedDib& target, Progress& progress)
{
    using Sample = Mixable<Pixel>::Sample;
    constexpr int kSamples = Mixable<Pixel>::kSamples;
    const auto columns = ResizeTaps<kTaps>(source.Width(), target.Width());
    const auto rows = ResizeTaps<kTaps>(source.Height(), target.Height());
    const int64_t count = kSamples * int64_t(source.Width());
    FillRows(target, kSamples, progress, [&](int y, RowWriter& writer) {
        const Sample* from[kTaps];
        for (int tap = 0; tap < kTaps; ++tap) {
            // Rows beyond the edge repeat the outermost one: with a height of 10 and four taps,
            // pixel 9 uses rows 8, 9, 9 and 9.
            const int row = std::clamp(rows[y].pixel + tap - (kTaps / 2 - 1), 0, source.Height() - 1);
            from[tap] = reinterpret_cast<const Sample*>(source.Bits() + row * source.Stride());
        }
        // Kept for each thread, so that rows after the first seldom allocate. It may still have
        // the size of an earlier image, hence the resize for every row.
        thread_local std::vector<float> buffer; // the row, with its first pixel once more and its last twice
        // In the worst case, three samples and four taps, the last load begins two pixels after
        // the last one's start, plus one pixel of lead: 3 + count + 3 floats in. Its four floats
        // end exactly at count + 10.
        buffer.resize(size_t(count) + 10);
        float* mixed = buffer.data() + kSamples;
        MixRows<kTaps>(from, rows[y].weights, mixed, count);
        for (int i = 0; i < kSamples; ++i) {
            mixed[i - kSamples] = mixed[i];
            mixed[count + i] = mixed[count + kSamples + i] = mixed[count - kSamples + i];
        }
        MixColumns<kTaps, kSamples>(mixed, columns, writer.Values());
        writer.Store(y, 0, target.Width());
    });
}

// ---- Turning

// In 0..360 when it is a right one.
float ReducedAngle(float angle)
{
    // fmod keeps the sign, so -90 stays -90 here and only the next line turns it into 270.
    const float reduced = std::fmod(angle, 360.0f), right = 90 * std::round(reduced / 90);
    // Snaps to an exact multiple of 90, so that callers may compare with ==: 359.995 becomes 0.
    // Other angles keep their sign, -45 for example, and NaN fails the comparison and is returned.
    return std::abs(reduced - right) < 0.01f ? std::fmod(right + 360, 360.0f) : reduced;
}

struct Rotation {
    Rotation(QSize source, float angle)
        : from(source), cos(float(std::cos(angle / 180.0 * std::numbers::pi))),
          sin(float(std::sin(angle / 180.0 * std::numbers::pi)))
    {
        const float width = float(from.width()), height = float(from.height()), c = std::abs(cos), s = std::abs(sin);
        // The box around the turned image, rounded. 100 x 50 at 30 degrees gives 25 + 86.6 by 50 +
        // 43.3, thus 112 x 93.
        to = {int(height * s + width * c + 0.5f), int(width * s + height * c + 0.5f)};
    }

    QSize from, to;
    float cos, sin;
};

struct SourcePixels {
    const uint8_t* bits;
    int64_t stride;
    int width, height;
};

// Of colour with 24 bits, the lanes hold the bytes where they stand in the number; SampleRotatedPixel scales them down
// at its end. Grey has its level in the first lane.
template <class Pixel, bool kAtEdge> INLINED Float4 LoadPixel(const SourcePixels& source, int x, int y)
{
    // Taps outside the image repeat its border pixels. The variant without this clamp is for
    // positions whose taps all lie inside.
    if constexpr (kAtEdge) {
        x = std::min(std::max(x, 0), source.width - 1);
        y = std::min(std::max(y, 0), source.height - 1);
    }
    const uint8_t* pixel = source.bits + y * source.stride + int64_t(sizeof(Pixel)) * x;
    if constexpr (std::unsigned_integral<Pixel>) return Float4{float(*reinterpret_cast<const Pixel*>(pixel))};
    int32_t bytes = 0;
    // Four bytes are read at once where another pixel follows in the row; the mask below drops the
    // fourth. At the edge only three are read, as the last pixel may end the block.
    std::memcpy(&bytes, pixel, kAtEdge ? 3 : 4);
    // The largest lane value, 0xff0000, is below 2^24, so the conversion to float is exact.
    return __builtin_convertvector(bytes & Int4{0xff, 0xff00, 0xff0000, 0}, Float4);
}

template <class Pixel, int kTaps, bool kAtEdge>
INLINED Float4 SampleRotatedPixel(const SourcePixels& source, float x, float y)
{
    const int left = int(x) - (kTaps / 2 - 1), bottom = int(y) - (kTaps / 2 - 1);
    const Float4 across = Weights<kTaps>(x - float(int(x))), up = Weights<kTaps>(y - float(int(y)));
    Float4 sum{};
#pragma GCC unroll 4
    for (int row = 0; row < kTaps; ++row) {
        Float4 line = across[0] * LoadPixel<Pixel, kAtEdge>(source, left, bottom + row);
#pragma GCC unroll 4
        for (int column = 1; column < kTaps; ++column)
            line += across[column] * LoadPixel<Pixel, kAtEdge>(source, left + column, bottom + row);
        sum += up[row] * line;
    }
    // A green of 200 was loaded as 51200 and comes back as 200. Scaling once here spares it for
    // each tap.
    return sum * Float4{1, 1.0f / 0x100, 1.0f / 0x10000, 0};
}

// Gives the first column that the source covers, and the one behind the last.
template <class Pixel, int kTaps>
WITH_AVX2_CLONE std::pair<int, int> RotateRow(SourcePixels source, Rotation rotation, int y, float* values)
{
    const int width = rotation.to.width();
    // Rows count from the bottom, so v grows downwards on the screen and a positive angle turns
    // clockwise. Target pixel (width / 2, height / 2) lands exactly on the source's pixel of that
    // kind, which RotationTransform relies on.
    const float v = float(rotation.to.height() / 2 - y);
    int first = 0, last = 0;
    for (int x = 0; x < width; ++x) {
        const float u = float(x - width / 2);
        const float fromX = v * rotation.sin + u * rotation.cos + float(source.width / 2);
        const float fromY = float(source.height / 2) - (v * rotation.cos - u * rotation.sin);
        // Truncation towards zero makes positions between -1 and 0 count as pixel 0, which the
        // edge variant handles with negative fractions.
        const int i = int(fromX), j = int(fromY);
        Float4 color;
        // Four taps reach from i - 1 to i + 2. With a width of 100, i is at most 96 and the last
        // tap 98, so even a read of four bytes stays within the row; vertically no such margin is
        // needed.
        if (i >= 1 && i < source.width - 3 && j >= 1 && j < source.height - 2)
            color = SampleRotatedPixel<Pixel, kTaps, false>(source, fromX, fromY);
        else if (i >= 0 && i < source.width && j >= 0 && j < source.height)
            color = SampleRotatedPixel<Pixel, kTaps, true>(source, fromX, fromY);
        else
            continue;
        std::memcpy(values + Mixable<Pixel>::kSamples * int64_t(x), &color, sizeof(color));
        // last is at least 1 after the first hit, so 0 means that none came before. A row that
        // misses the source returns {0, 0}, and nothing is stored over its white.
        if (last == 0) first = x;
        last = x + 1;
    }
    return {first, last};
}

// The index of white; none in a palette without it.
std::optional<int> WhiteIn(std::span<const RgbQuad> palette)
{
    const auto isWhite = [](RgbQuad color) { return std::min({color.blue, color.green, color.red}) == 255; };
    const auto white = std::ranges::find_if(palette, isWhite);
    return white == palette.end() ? std::nullopt : std::optional(int(white - palette.begin()));
}

void FillWithWhite(const PackedDib& image, uint8_t* row)
{
    // The palette must contain white, as the result of WhiteIn is used unchecked. The factor
    // repeats the index through the byte: 5 of 16 entries gives 5 * 255 / 15 = 0x55, and with 256
    // entries the index stays as it is.
    const int entries = PaletteEntries(image.BitCount());
    if (image.Kind() == PixelKind::Gray16)
        std::fill_n(reinterpret_cast<uint16_t*>(row), image.Width(), uint16_t(ColorMax(image)));
    else // several small indexes fill a byte
        std::memset(row, entries ? *WhiteIn(image.Palette()) * 255 / (entries - 1) : 255, size_t(image.Stride()));
}

// colors: the image in pixels that can be mixed.
template <class Pixel>
PackedDib Rotated(const PackedDib& image, const PackedDib& colors, float angle, Interpolation quality,
                  Progress& progress)
{
    const SourcePixels source{colors.Bits(), colors.Stride(), colors.Width(), colors.Height()};
    const Rotation rotation({image.Width(), image.Height()}, angle);
    // The format and palette come from image, the samples from colors; the two differ when a
    // palette is kept.
    PackedDib result = image.NewLike(rotation.to.width(), rotation.to.height(), image.BitCount());
    const auto rotateRow = quality == Interpolation::Bilinear ? RotateRow<Pixel, 2> : RotateRow<Pixel, 4>;
    uint8_t* bits = result.EditBits();
    FillRows(result, Mixable<Pixel>::kSamples, progress, [&](int y, RowWriter& writer) {
        // Must come before Store, which writes only the columns that the source covers.
        FillWithWhite(result, bits + y * result.Stride());
        const auto [first, last] = rotateRow(source, rotation, y, writer.Values());
        writer.Store(y, first, last);
    });
    return result;
}

} // namespace

float CubicWeight(float distance)
{
    // The curve is symmetrical, so the sign of the distance doesn't matter; from 2 on the weight
    // is 0.
    const float t = std::abs(distance);
    return t < 1 ? NearCubicWeight(t) : t < 2 ? FarCubicWeight(t) : 0;
}

bool DibRotate(PackedDib& image, float angle, Interpolation quality, Progress& progress)
{
    angle = ReducedAngle(angle);
    if (angle == 90) return DibRotate90(image);
    if (angle == 180) return DibRotate180(image);
    if (angle == 270) return DibRotate270(image);
    // An infinite angle ends here too, since fmod makes it NaN.
    if (angle == 0 || std::isnan(angle)) return false;
    if (image.Kind() == PixelKind::Gray16)
        image = Rotated<uint16_t>(image, image, angle, quality, progress);
    else if (IsGrayscaleDib(image))
        image = Rotated<uint8_t>(image, image, angle, quality, progress);
    else if (IsPaletteOr24(image)) { // one that has no white for the corners becomes a colour image
        const PackedDib colors = ExpandDibTo24(image);
        // An image of 24 bits has no palette entries, so it takes the colour path, too. With a
        // kept palette, RowWriter finds the nearest entry for each mixed colour.
        const bool keepsPalette = WhiteIn(image.Palette()).has_value();
        // The image is replaced only when the new one is complete, so an exception from a
        // cancelled run leaves it unchanged.
        image = Rotated<Bgr<uint8_t>>(keepsPalette ? image : colors, colors, angle, quality, progress);
    } else
        return false;
    return true;
}

bool IsRightAngle(float angle)
{
    return std::fmod(ReducedAngle(angle), 90.0f) == 0;
}

QTransform RotationTransform(QSize size, float angle)
{
    // The pixel w / 2, h / 2 counts from the bottom in RotateRow but from the top here: with a
    // height of 4, row 2 from below has its middle at 4 - 2 - 0.5 = 1.5.
    const bool isRight = IsRightAngle(angle); // others turn around the middle of a pixel
    const auto center = [isRight](QSize of) {
        return isRight ? QPointF(of.width(), of.height()) / 2
                       : QPointF(of.width() / 2 + 0.5, of.height() - of.height() / 2 - 0.5);
    };
    angle = ReducedAngle(angle);
    const QPointF from = center(size), to = center(Rotation(size, angle).to);
    // Qt applies the last call first: the source's centre moves to the origin, the turn follows,
    // then the shift to the target's centre.
    return QTransform().translate(to.x(), to.y()).rotate(angle).translate(-from.x(), -from.y());
}

PackedDib NewResized(const PackedDib& image, QSize size)
{
    PackedDib result = image.NewLike(size.width(), size.height(), image.BitCount());
    // The resolution grows with the pixels, so the physical size stays the same: doubling the
    // width turns 2835 pixels per metre into 5670. Negative results become 0.
    result.SetResolution(std::max(0, MulDiv(image.Header().biXPelsPerMeter, size.width(), image.Width())),
                         std::max(0, MulDiv(image.Header().biYPelsPerMeter, size.height(), image.Height())));
    return result;
}

// The sizes of the two images set the scale. Samples are clamped to the target's range but not
// converted to another depth, so a source of deep colour or 16-bit grey needs a target of its own
// kind.
void DibResample(const PackedDib& source, PackedDib& target, Interpolation method, Progress& progress)
{
    const auto resize = [&]<class Pixel>(const PackedDib& colors, Pixel) {
        (method == Interpolation::Bilinear ? Resize<2, Pixel> : Resize<4, Pixel>)(colors, target, progress);
    };
    if (source.Kind() == PixelKind::Gray16)
        resize(source, uint16_t());
    else if (IsDeepColorDib(source))
        resize(source, Bgr<uint16_t>());
    else if (IsGrayscaleDib(source) && IsGrayscaleDib(target))
        resize(source, uint8_t());
    else
        resize(ExpandDibTo24(source), Bgr<uint8_t>());
}
