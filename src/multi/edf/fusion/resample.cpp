/*
 * Halves and turns pictures in whole-number arithmetic, and resamples a slice by a given motion.
 * For each target pixel it works out the place in the source and reads there, so the target gets
 * no holes. Shift and scale treat columns and rows apart, through two tables of taps, while a
 * rotation needs the place of each pixel. Both refer to the centre of the padded frame, and the
 * frame's offset leads back to the slice.
 */
#include "multi/edf/fusion/resample.h"

#include "multi/edf/fusion/paddedframe.h"

#include <cmath>
#include <vector>

namespace {
constexpr int kOne = 2048; // of fractions, sines and cosines

// Blue and red are summed together, in the halves of one number.
WITH_AVX2_CLONE void HalveRows(const uint32_t* a, const uint32_t* b, uint32_t* __restrict half, int width)
{
    for (int x = 0; x < width; ++x) {
        // Four values of 255 and the rounding 2 make 1022, which fits in 16 bits, so the lower
        // colour can't carry into the upper one. 10, 10, 11 and 11 give 44 / 4 = 11.
        const auto mean = [&](uint32_t mask, uint32_t rounding) {
            return ((a[2 * x] & mask) + (a[2 * x + 1] & mask) + (b[2 * x] & mask) + (b[2 * x + 1] & mask) + rounding) >>
                       2 &
                   mask;
        };
        half[x] = mean(0xff00ff, 0x020002) | mean(0xff00, 0x0200);
    }
}

int Wrapped(int place, int size)
{
    // A negative place becomes a huge unsigned number, so one comparison tests both ends. The
    // remainder keeps its sign, hence the second one: -3 in a size of 10 gives -3, then 7.
    return unsigned(place) < unsigned(size) ? place : (place % size + size) % size;
}

// The two pixels that a place lies between, and the share of the second.
struct Tap {
    int first, second, share;
};

std::vector<Tap> TapsOf(int count, int paddedCount, int offset, int shift, float scale)
{
    std::vector<Tap> taps(count);
    const int centre = paddedCount / 2, last = std::max(0, count - 2);
    for (int i = 0; i < count; ++i) {
        // Counted in the padded frame: with offset 14, a place of 20.25 means pixel 6 and a share
        // of 512.
        const float place = float(i + offset + shift - centre) * scale + float(centre);
        const int whole = int(place) - offset, held = std::clamp(whole, 0, last);
        // int() cuts towards zero, so with offset 0 a place of -0.5 would pass for pixel 0 with a
        // share of -1024.
        const bool isHeld = held != whole || place < 0;
        taps[i] = {held, std::min(held + 1, count - 1), isHeld ? 0 : int((place - std::trunc(place)) * kOne)};
    }
    return taps;
}

WITH_AVX2_CLONE void BlendRows(const uint8_t* a, const uint8_t* b, int share, int* __restrict blend, int count)
{
    for (int i = 0; i < count; ++i)
        blend[i] = a[i] * (kOne - share) + b[i] * share;
}

void BlendColumns(const int* row, std::span<const Tap> taps, uint8_t* __restrict samples)
{
    for (const Tap& tap : taps)
        for (int channel = 0; channel < 3; ++channel) {
            // Both blends scale by 2048, and 255 * 2048 * 2048 is 1,069,547,520, which an int
            // still holds. Nothing is rounded before this division.
            const int sum =
                row[3 * tap.first + channel] * (kOne - tap.share) + row[3 * tap.second + channel] * tap.share;
            *samples++ = uint8_t(unsigned(sum) / (kOne * kOne));
        }
}
} // namespace

void edf_halve_image(const ColorPlane& source, ColorPlane& half)
{
    half.ForEachRow([&](int y) { HalveRows(source[2 * y], source[2 * y + 1], half[y], half.Width()); });
}

void edf_rotate_nearest(const ColorPlane& source, double angle, ColorPlane& turned)
{
    const int cosine = int(std::cos(angle) * kOne), sine = int(std::sin(angle) * kOne);
    turned.ForEachRow([&, width = source.Width(), height = source.Height()](int y) {
        // In half pixels from the centre.
        const int64_t left = 1 - width, up = 2 * y - height + 1;
        // A pixel is two half pixels and a cosine of 1 is 2048, so 4096 is one pixel, which the
        // shift by 12 takes out.
        int64_t column = up * sine + left * cosine + kOne / 2, row = up * cosine - left * sine + kOne / 2;
        const uint32_t* pixels = source[0];
        const int columnStep = 2 * cosine, rowStep = -2 * sine;
        for (uint32_t *pixel = turned[y], *end = pixel + width; pixel < end; column += columnStep, row += rowStep)
            *pixel++ = pixels[int64_t(Wrapped(height / 2 + int(row >> 12), height)) * width +
                              Wrapped(width / 2 + int(column >> 12), width)];
    });
}

PackedDib edf_resample_shift_scale(const PackedDib& slice, const SliceMotion& motion)
{
    const PaddedFrame frame({slice.Width(), slice.Height()});
    const auto columns = TapsOf(slice.Width(), frame.size.width(), frame.offset, motion.dx, motion.scale);
    const auto rows = TapsOf(slice.Height(), frame.size.height(), frame.offset, motion.dy, motion.scale);
    PackedDib result = slice.NewLike();
    const int64_t stride = slice.Stride();
    ForEachBand(slice.Height(), stride, [&, from = slice.Bits(), to = result.EditBits()](int64_t first, int64_t last) {
        std::vector<int> blend(3 * columns.size());
        for (int64_t y = first; y < last; ++y) {
            const Tap row = rows[y];
            BlendRows(from + row.first * stride, from + row.second * stride, row.share, blend.data(),
                      int(blend.size()));
            BlendColumns(blend.data(), columns, to + y * stride);
        }
    });
    return result;
}

PackedDib edf_resample_rotation(const PackedDib& slice, const SliceMotion& motion)
{
    const int width = slice.Width(), height = slice.Height();
    const PaddedFrame frame({width, height});
    const int centreX = frame.size.width() / 2 - frame.offset, centreY = frame.size.height() / 2 - frame.offset;
    // An angle of 0.01 gives -57.3 hundredths of a degree, cut to -57.
    const double angle = std::trunc(-motion.angle * 36'000 / kFullTurn) * kFullTurn / 36'000; // whole hundredths
    const double scale = 10'000 / std::max(1.0, std::trunc(10'000.0 / motion.scale));
    const double cosine = std::cos(angle) * scale, sine = std::sin(angle) * scale;

    PackedDib result = slice.NewLike();
    const int64_t stride = slice.Stride();
    ForEachBand(height, stride, [=, from = slice.Bits(), to = result.EditBits()](int64_t first, int64_t last) {
        for (int y = int(first); y < last; ++y)
            for (int x = 0; x < width; ++x) {
                // The shift is added after turning and scaling, so it counts in pixels of the
                // slice. In TapsOf it is scaled as well.
                const double u = Mirrored((y - centreY) * sine + (x - centreX) * cosine + centreX + motion.dx, width);
                const double v = Mirrored((y - centreY) * cosine - (x - centreX) * sine + centreY + motion.dy, height);
                const int column = int(u), row = int(v);
                // In the last column or row the neighbour is the pixel itself, so nothing is read
                // beyond the slice.
                const int64_t right = column + 1 < width ? 3 : 0, above = row + 1 < height ? stride : 0;
                const auto along = [&](const uint8_t* p) { return p[0] + (u - column) * (p[right] - p[0]); };
                for (int channel = 0; channel < 3; ++channel) {
                    const uint8_t* p = from + row * stride + 3 * column + channel;
                    to[y * stride + 3 * x + channel] = uint8_t(along(p) + (v - row) * (along(p + above) - along(p)));
                }
            }
    });
    return result;
}
