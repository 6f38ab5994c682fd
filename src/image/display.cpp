#include "image/display.h"

#include "base/failure.h"
#include "base/processor.h"
#include "image/convert.h"
#include "image/pixels.h"

#include <cmath>
#include <cstring>
#include <numbers>
#include <numeric>
#include <optional>

namespace {

// One direction of what is to be shown: screen pixel i covers the image from start + i * step to the next one's start.
struct Axis {
    double start, step;
    int screen; // pixels on the screen
    int image;  // pixels of the image
};

// A run of pixels as the screen shows them, but for their fourth byte: where they lie, or in the buffer.
const uint32_t* ReadColors(const PackedDib& image, int x, int y, int count, std::vector<uint32_t>& buffer)
{
    if (image.Kind() == PixelKind::Bgrx32) return ReadRows<uint32_t>(image)[y] + x;
    buffer.resize(size_t(count));
    ScreenColors(image, x, y, count, buffer.data());
    return buffer.data();
}

// The mean of four colours, whose samples have some bits more than the screen's.
template <class Color> uint32_t Mean(Color a, Color b, Color c, Color d, int surplus)
{
    const auto mean = [surplus](uint32_t sum) { return std::min((sum + (2u << surplus)) >> (2 + surplus), 255u); };
    return mean(a.red + b.red + c.red + d.red) << 16 | mean(a.green + b.green + c.green + d.green) << 8 |
           mean(a.blue + b.blue + c.blue + d.blue);
}

template <class Row> void HalveRow(Row upper, Row lower, int width, ColorOf color, int surplus, uint32_t* out)
{
    for (int x = 0; x + 1 < width; x += 2)
        *out++ = Mean(color(upper[x]), color(upper[x + 1]), color(lower[x]), color(lower[x + 1]), surplus);
    const int last = width - 1;
    if (width % 2) *out = Mean(color(upper[last]), color(upper[last]), color(lower[last]), color(lower[last]), surplus);
}

int HalvedSide(int side, int halvings)
{
    return int((int64_t(side) + (int64_t(1) << halvings) - 1) >> halvings);
}

// Rows of an image that is halved several times. The sizes between exist only as the few rows that are needed.
template <class Pixel> class HalvedRows {
public:
    HalvedRows(const PackedDib& image, int halvings)
        : m_image(image), m_rows(ReadRows<Pixel>(image)), m_color(image), m_between(size_t(halvings))
    {
    }

    void Make(int halvings, int64_t y, uint32_t* out)
    {
        const int width = HalvedSide(m_image.Width(), halvings - 1);
        const int height = HalvedSide(m_image.Height(), halvings - 1);
        const int64_t upper = 2 * y, lower = std::min<int64_t>(upper + 1, height - 1);
        if (halvings == 1) return HalveRow(m_rows[upper], m_rows[lower], width, m_color, SurplusBits(m_image), out);
        std::vector<RgbQuad>& rows = m_between[size_t(halvings) - 1];
        rows.resize(2 * size_t(width));
        Make(halvings - 1, upper, reinterpret_cast<uint32_t*>(rows.data()));
        Make(halvings - 1, lower, reinterpret_cast<uint32_t*>(rows.data() + width));
        HalveRow(rows.data(), rows.data() + width, width, m_color, 0, out);
    }

private:
    const PackedDib& m_image;
    const PixelRows<Pixel, const uint8_t> m_rows;
    const ColorOf m_color;
    std::vector<std::vector<RgbQuad>> m_between; // two rows of each size
};

void Halve(const PackedDib& image, int halvings, PackedDib& result)
{
    WithPixelType(image.BitCount(), [&]<class Pixel>(Pixel) {
        const auto to = EditRows<uint32_t>(result);
        ForEachBand(result.Height(), image.Stride() << halvings, [&](int64_t first, int64_t last) {
            HalvedRows<Pixel> rows(image, halvings);
            for (int64_t y = first; y < last; ++y)
                rows.Make(halvings, y, to[y]);
        });
    });
}

// The image pixel that lies under the middle of each screen pixel.
std::vector<int> PixelsUnder(const Axis& axis)
{
    std::vector<int> pixels(axis.screen);
    for (int i = 0; i < axis.screen; ++i)
        pixels[i] = int(std::clamp(PixelBelow(axis.start + (i + 0.5) * axis.step), 0.0, axis.image - 1.0));
    return pixels;
}

// Each screen pixel is the image pixel under its middle.
void PickNearest(const PackedDib& image, const Axis& across, const Axis& down, PixelRows<uint32_t, uint8_t> output)
{
    const std::vector<int> columns = PixelsUnder(across), rows = PixelsUnder(down);
    const int left = columns.front(), count = columns.back() - left + 1, width = across.screen;
    ForEachBand(down.screen, int64_t(width) * 4, [&](int64_t first, int64_t last) {
        std::vector<uint32_t> colors(count);
        for (int64_t y = first; y < last; ++y) {
            uint32_t* out = output[y];
            if (y > first && rows[y] == rows[y - 1]) {
                std::copy_n(output[y - 1], width, out);
            } else if (count == width && across.step <= 1 + 1e-6) {
                ScreenColors(image, left, rows[y], count, out);
            } else {
                ScreenColors(image, left, rows[y], count, colors.data());
                for (int x = 0; x < width; ++x)
                    out[x] = colors[columns[x] - left];
            }
        }
    });
}

// The weights of the image pixels in a screen pixel that covers several.
struct Shares {
    static constexpr int kWhole = 256;
    int count;                     // image pixels for each screen pixel
    std::vector<int> first;        // the first of them
    std::vector<uint16_t> weights; // count for each, kWhole together

    explicit Shares(const Axis& axis) : count(int(std::min(std::ceil(axis.step) + 1, double(axis.image))))
    {
        constexpr double kLeast = 1e-3; // of a screen pixel at the edge some image always remains
        for (int i = 0; i < axis.screen; ++i) {
            const double begin = std::clamp(axis.start + i * axis.step, 0.0, axis.image - kLeast);
            const double end = std::min(std::max(axis.start + (i + 1) * axis.step, begin + kLeast), double(axis.image));
            first.push_back(std::min(int(begin), axis.image - count));
            int given = 0;
            for (int n = 1; n <= count; ++n) { // as a running total, so that rounding loses nothing
                const double covered = std::clamp((first.back() + n - begin) / (end - begin), 0.0, 1.0);
                const int total = n == count ? kWhole : int(covered * kWhole + 0.5);
                weights.push_back(uint16_t(total - given));
                given = total;
            }
        }
    }
};

// The four samples of a pixel as one number, 16 bits each, so that one multiplication serves all of them.
uint64_t ReadPixel(const uint16_t* samples)
{
    uint64_t pixel;
    std::memcpy(&pixel, samples, sizeof(pixel));
    return pixel;
}

// Blends the pixels of an image row into those of the screen, whose samples are then kWhole times as large. The usual
// numbers of pixels are known beforehand, which is twice as fast.
template <int known = 0> void BlendColumns(const uint16_t* row, const Shares& columns, uint16_t* mixed)
{
    constexpr uint64_t kColors = 0xffffffffffff, kOpaque = uint64_t(255 * Shares::kWhole) << 48;
    const int left = columns.first.front(), count = known ? known : columns.count;
    const uint16_t* weights = columns.weights.data();
    for (const int first : columns.first) {
        const uint16_t* pixel = row + 4 * int64_t(first - left);
        uint64_t sum = 0;
#pragma GCC unroll 4
        for (int n = 0; n < count; ++n)
            sum += weights[n] * ReadPixel(pixel + 4 * n);
        sum = (sum & kColors) | kOpaque;
        std::memcpy(mixed, &sum, sizeof(sum));
        weights += count;
        mixed += 4;
    }
}

// Blends such rows into one of the screen.
WITH_AVX2_CLONE void BlendRows(const uint16_t* const* rows, const uint16_t* weights, int count, int64_t samples,
                               uint8_t* __restrict out)
{
    constexpr int64_t kRun = 512; // stays in the fastest cache
    for (int64_t start = 0; start < samples; start += kRun) {
        const int64_t run = std::min(kRun, samples - start);
        uint32_t sums[kRun];
        for (int64_t i = 0; i < run; ++i)
            sums[i] = 1 << 15; // halves are rounded up
        for (int n = 0; n < count; ++n) {
            const uint16_t* row = rows[n] + start;
            const uint32_t weight = weights[n];
            for (int64_t i = 0; i < run && weight > 0; ++i)
                sums[i] += weight * row[i];
        }
        for (int64_t i = 0; i < run; ++i)
            out[start + i] = uint8_t(sums[i] >> 16);
    }
}

// Screen pixels that cover more than one of the image's: each is the mean of what it covers.
void Reduce(const PackedDib& image, const Axis& across, const Axis& down, PixelRows<uint32_t, uint8_t> output)
{
    const Shares columns(across), rows(down);
    const int left = columns.first.front(), width = columns.first.back() + columns.count - left;
    const auto mix = columns.count == 2 ? BlendColumns<2> : columns.count == 3 ? BlendColumns<3> : BlendColumns<>;
    ForEachBand(down.screen, int64_t(width) * 8, [&](int64_t first, int64_t last) {
        std::vector<uint32_t> buffer;
        std::vector<uint16_t> samples(4 * size_t(width));
        // An image row lies under several of the screen's: it is mixed once.
        std::vector<std::vector<uint16_t>> mixed(rows.count, std::vector<uint16_t>(4 * size_t(across.screen)));
        std::vector<int> present(rows.count, -1);
        std::vector<const uint16_t*> covered(rows.count);
        for (int64_t y = first; y < last; ++y) {
            for (int n = 0; n < rows.count; ++n) {
                const int row = rows.first[y] + n, place = row % rows.count;
                covered[n] = mixed[place].data();
                if (std::exchange(present[place], row) == row) continue;
                const uint32_t* colors = ReadColors(image, left, row, width, buffer);
                std::copy_n(reinterpret_cast<const uint8_t*>(colors), samples.size(), samples.begin());
                mix(samples.data(), columns, mixed[place].data());
            }
            BlendRows(covered.data(), &rows.weights[y * rows.count], rows.count, 4 * int64_t(across.screen),
                      reinterpret_cast<uint8_t*>(output[y]));
        }
    });
}

// A separable filter: its radius in pixels, and its weight at a distance within that.
struct Kernel {
    int radius;
    double (*weight)(double distance);
};

double Sinc(double x)
{
    return x == 0 ? 1 : std::sin(std::numbers::pi * x) / (std::numbers::pi * x);
}

std::optional<Kernel> KernelOf(DisplayInterpolation interpolation)
{
    switch (interpolation) {
    case DisplayInterpolation::Bilinear:
        return Kernel{1, [](double x) { return 1 - x; }};
    case DisplayInterpolation::Bicubic: // Catmull-Rom
        return Kernel{2,
                      [](double x) { return x < 1 ? (1.5 * x - 2.5) * x * x + 1 : ((2.5 - 0.5 * x) * x - 4) * x + 2; }};
    case DisplayInterpolation::Lanczos:
        return Kernel{3, [](double x) { return Sinc(x) * Sinc(x / 3); }};
    default:
        return std::nullopt;
    }
}

// The image pixels that a kernel mixes into each screen pixel. Those beyond the edge count as the outermost.
struct Taps {
    int count;                  // for each screen pixel
    std::vector<int> first;     // the first of them
    std::vector<float> weights; // count for each, 1 together

    Taps(const Axis& axis, const Kernel& kernel)
        : count(std::min(2 * kernel.radius, axis.image)), weights(size_t(count) * size_t(axis.screen))
    {
        for (int i = 0; i < axis.screen; ++i) {
            const double centre = axis.start + (i + 0.5) * axis.step - 0.5;
            const int begin = int(std::floor(centre)) - kernel.radius + 1;
            first.push_back(std::clamp(begin, 0, axis.image - count));
            const std::span mine(&weights[size_t(i) * size_t(count)], size_t(count));
            for (int pixel = begin; pixel < begin + 2 * kernel.radius; ++pixel)
                mine[std::clamp(pixel, 0, axis.image - 1) - first.back()] +=
                    float(kernel.weight(std::abs(pixel - centre)));
            const float total = std::accumulate(mine.begin(), mine.end(), 0.f);
            for (float& weight : mine)
                weight /= total;
        }
    }
};

void FilterRow(uint32_t* out, const float* sums, const Taps& columns, int left)
{
    const float* weights = columns.weights.data();
    for (const int first : columns.first) {
        const float* sum = sums + 4 * int64_t(first - left);
        float color[4] = {0.5f, 0.5f, 0.5f, 0.5f};
        for (int n = 0; n < columns.count; ++n, sum += 4, ++weights)
            for (int c = 0; c < 4; ++c)
                color[c] += *weights * sum[c];
        const auto sample = [&](int c) { return uint32_t(std::clamp(int(color[c]), 0, 255)); };
        *out++ = 0xff000000 | sample(2) << 16 | sample(1) << 8 | sample(0);
    }
}

void Filter(const PackedDib& image, const Taps& columns, const Taps& rows, PixelRows<uint32_t, uint8_t> output)
{
    const int left = columns.first.front(), width = columns.first.back() + columns.count - left;
    ForEachBand(
        int64_t(rows.first.size()), int64_t(width + columns.first.size()) * 16, [&](int64_t first, int64_t last) {
            std::vector<uint32_t> buffer;
            std::vector<float> sums(4 * size_t(width));
            for (int64_t y = first; y < last; ++y) {
                std::ranges::fill(sums, 0.f);
                for (int n = 0; n < rows.count; ++n) {
                    const uint32_t* colors = ReadColors(image, left, rows.first[y] + n, width, buffer);
                    std::transform(sums.begin(), sums.end(), reinterpret_cast<const uint8_t*>(colors), sums.begin(),
                                   [weight = rows.weights[y * rows.count + n]](float sum, uint8_t sample) {
                                       return sum + weight * sample;
                                   });
                }
                FilterRow(output[y], sums.data(), columns, left);
            }
        });
}

} // namespace

void DisplayImage::SetImage(const PackedDib& image)
{
    if (m_image.SharesWith(image)) return;
    m_image = image;
    for (HalvedImage& level : m_levels)
        level.isCurrent = false;
}

void DisplayImage::Clear()
{
    *this = {};
}

void DisplayImage::ReleaseMemory()
{
    m_levels = {};
    m_output = {};
    m_memory = {};
}

const PackedDib& DisplayImage::Level(int halvings) const
{
    return halvings == 0 ? m_image : m_levels[size_t(halvings) - 1].image;
}

int DisplayImage::PrepareLevel(int halvings)
{
    constexpr int64_t kSmall = 256 << 20; // beyond that, a copy is no larger than the picture
    m_levels.resize(std::max(m_levels.size(), size_t(halvings)));
    int finer = halvings;
    while (finer > 0 && !m_levels[size_t(finer) - 1].isCurrent)
        --finer;
    if (finer == halvings) return halvings;
    const int width = HalvedSide(m_image.Width(), halvings), height = HalvedSide(m_image.Height(), halvings);
    if (RowBytes(width, 32) * height > std::max(kSmall, int64_t(m_image.Bytes().size()))) return finer;
    auto& [level, isCurrent] = m_levels[size_t(halvings) - 1];
    try {
        if (level.Width() != width || level.Height() != height) {
            level = {};
            level = PackedDib(width, height, 32);
        }
    } catch (const Failure&) { // there isn't enough memory
        return finer;
    }
    Halve(Level(finer), halvings - finer, level);
    isCurrent = true;
    return halvings;
}

const QImage& DisplayImage::Render(const QRectF& part, const QSize& size)
{
    if (!m_image || size.isEmpty() || !(part.width() > 0) || !(part.height() > 0)) return m_output = {};
    if (int64_t(size.width()) * size.height() > int64_t(m_memory.Width()) * m_memory.Height())
        m_memory = PackedDib(size.width(), size.height(), 32);
    const int stride = 4 * size.width();
    m_output = QImage(m_memory.EditBits(), size.width(), size.height(), stride, QImage::Format_RGB32);
    const PixelRows<uint32_t, uint8_t> output(m_memory.EditBits(), 1, -stride); // the top row is the first

    const double stepX = part.width() / size.width(), stepY = part.height() / size.height();
    constexpr double kOne = 1 + 1e-6;
    const bool keepsSquares = m_interpolation == DisplayInterpolation::Automatic && stepX < kOne && stepY < kOne;
    if (keepsSquares || m_interpolation == DisplayInterpolation::Nearest) {
        PickNearest(m_image, {part.x(), stepX, size.width(), m_image.Width()},
                    {part.y(), stepY, size.height(), m_image.Height()}, output);
        return m_output;
    }
    int halvings = 0;
    while (std::min(stepX, stepY) >= std::ldexp(2, halvings) &&
           std::max(m_image.Width(), m_image.Height()) >> halvings > 1)
        ++halvings;
    halvings = PrepareLevel(halvings);
    const PackedDib& level = Level(halvings);
    const double scale = std::ldexp(1, -halvings);
    const Axis across{part.x() * scale, stepX * scale, size.width(), level.Width()};
    const Axis down{part.y() * scale, stepY * scale, size.height(), level.Height()};
    if (const auto kernel = KernelOf(m_interpolation))
        Filter(level, Taps(across, *kernel), Taps(down, *kernel), output);
    else
        Reduce(level, across, down, output);
    return m_output;
}
