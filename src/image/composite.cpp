/*
 * Adds up tinted exposures into one colour picture, and derives brightness and contrast from a
 * histogram. ComposeChannels folds the levels and the tint of each fitting channel into the tables
 * of a ChannelRows. Compose then lets the channels add their looked-up values to packed sums, and
 * WriteRow saturates these and applies the levels of the whole. LevelsTable serves both stages,
 * and ComputeAutoLevels inverts its formula, so the two must change together. TintImageBits and
 * DeepGrayToColor work on a single picture without the sums.
 */
#include "image/composite.h"

#include "image/convert.h"
#include "image/pixels.h"

#include <algorithm>
#include <cmath>
#include <mutex>

namespace {

using Table = std::vector<uint16_t>; // for each value of a sample

// A linear stretch comes first, then a power. With brightness at 50 and contrast at 100, squeeze
// is 96, so 96 goes to 0 and 159 to 255. For settings from 0 to 100 squeeze stays between -96 and
// 96, which keeps the divisor 255 - 2 * squeeze at 63 or more.
Table LevelsTable(CompositeLevels levels, int max)
{
    const double shift = (levels.brightness - 50) * 128.0 / 50, squeeze = (levels.contrast - 50) * 96.0 / 50;
    // The exponent is 1 at a gamma of 50 (1.55 - 5.55 + 5), 5 at 0 and 0.1 at 100, so a higher
    // gamma brightens the middle tones.
    const double exponent = levels.gamma * levels.gamma * 0.00062 - levels.gamma * 0.111 + 5;
    const auto cut = [max](double value) { return uint16_t(std::clamp(value, 0.0, double(max))); };
    // Neutral levels bypass the arithmetic: a power that comes out a hair below a whole number
    // would be cut to the value beneath, and an untouched picture would change.
    const bool neutral = levels == CompositeLevels();
    Table table(size_t(max) + 1);
    for (int i = 0; i <= max; ++i) {
        // Shift and squeeze are measured on a scale of 255. For other ranges they are scaled by
        // max / 255, so that the same settings have the same effect at each depth.
        const double stretched = max == 255 ? (i + shift - squeeze) * 255 / (255 - 2 * squeeze)
                                            : (i + (shift - squeeze) * max / 255) / (1 - 2 * squeeze / 255);
        table[size_t(i)] = neutral ? uint16_t(i) : cut(max * std::pow(double(cut(stretched)) / max, exponent));
    }
    return table;
}

// The blue, green and red sums of a pixel lie side by side in one number, so that one addition serves all three.
using Sum = uint64_t;
constexpr int kLaneBits = 21;
constexpr Sum kLane = (1 << kLaneBits) - 1;
// A lane holds up to 2097151. A sum cut to 65535 plus 30 additions of at most 65535 makes 2031585,
// which still fits; an overflow would carry into the neighbouring colour.
constexpr int kAddsWithoutOverflow = 30; // of 16 bits each, to a saturated sum

Sum Pack(Sum blue, Sum green, Sum red)
{
    return blue | green << kLaneBits | red << 2 * kLaneBits;
}

// The shift relies on the channels being numbered in the order of Pack, with blue as 0.
Sum Lane(Sum sum, Channel channel, Sum max)
{
    return std::min(sum >> channel * kLaneBits & kLane, max);
}

// A channel with its levels and its colour folded into tables.
class ChannelRows {
public:
    explicit ChannelRows(const TintedChannel& channel) : m_channel(channel)
    {
        const Table levels = LevelsTable(channel.levels, SampleMax(channel.image.BitCount()));
        const int blue = qBlue(channel.color), green = qGreen(channel.color), red = qRed(channel.color);
        const auto palette = channel.image.Palette();
        for (const uint16_t level : levels) {
            if (palette.empty()) {
                m_blue.push_back(uint16_t(level * blue / 255));
                m_green.push_back(uint16_t(level * green / 255));
                m_red.push_back(uint16_t(level * red / 255));
            } else {
                // The levels act on the pixel value, and the result then picks the palette entry.
                // The table is therefore indexed by the raw pixel.
                const RgbQuad entry = palette[level];
                m_gray.push_back(Pack(entry.blue * blue / 255, entry.green * green / 255, entry.red * red / 255));
            }
        }
    }

    // Adds what the shifted picture contributes to row y of the result. In a width of 100, an
    // offset of 3 to the right puts source columns 0 to 96 on 3 to 99, and -3 puts columns 3 to 99
    // on 0 to 96. Rows and columns shifted in from outside add nothing.
    void AddTintedChannel(int64_t y, Sum* sums) const
    {
        const PackedDib& image = m_channel.image;
        const int64_t dx = m_channel.offset.x(), from = y + m_channel.offset.y();
        const int64_t count = image.Width() - std::abs(dx), left = std::max<int64_t>(-dx, 0);
        if (from < 0 || from >= image.Height() || count <= 0) return;
        sums += std::max<int64_t>(dx, 0);
        if (!m_gray.empty())
            AddGray(ReadRows<uint8_t>(image)[from] + left, count, sums);
        else if (image.BitCount() == 24)
            AddColor(ReadRows<Bgr<uint8_t>>(image)[from] + left, count, sums);
        else
            AddColor(ReadRows<Bgr<uint16_t>>(image)[from] + left, count, sums);
    }

private:
    void AddGray(const uint8_t* pixels, int64_t count, Sum* __restrict sums) const
    {
        const Sum* gray = m_gray.data();
#pragma GCC unroll 4
        for (int64_t x = 0; x < count; ++x)
            sums[x] += gray[pixels[x]];
    }

    template <class Sample> void AddColor(const Bgr<Sample>* pixels, int64_t count, Sum* __restrict sums) const
    {
        const uint16_t *blue = m_blue.data(), *green = m_green.data(), *red = m_red.data();
        // A deep sample may exceed its bits.
        const auto index = [max = Sample(m_blue.size() - 1)](Sample sample) {
            return sizeof(Sample) == 1 ? sample : std::min(sample, max);
        };
        for (int64_t x = 0; x < count; ++x)
            sums[x] += Pack(blue[index(pixels[x].blue)], green[index(pixels[x].green)], red[index(pixels[x].red)]);
    }

    // Only a reference: the channel must stay in place for as long as this object is used.
    const TintedChannel& m_channel;
    // Filled for palette images, where one lookup yields all three lanes. Empty otherwise, which
    // tells AddTintedChannel to read colour pixels.
    std::vector<Sum> m_gray;
    Table m_blue, m_green, m_red;
};

template <class Sample> void WriteRow(std::span<const Sum> sums, const Table& levels, Bgr<Sample>* __restrict out)
{
    const uint16_t* table = levels.data();
    const Sum max = levels.size() - 1;
    for (const Sum sum : sums)
        *out++ = {Sample(table[Lane(sum, kBlue, max)]), Sample(table[Lane(sum, kGreen, max)]),
                  Sample(table[Lane(sum, kRed, max)])};
}

// Row by row, so that the sums stay in the processor's cache and every picture is read once.
template <class Sample> void Compose(PackedDib& result, const std::vector<ChannelRows>& channels, const Table& levels)
{
    const auto rows = EditRows<Bgr<Sample>>(result);
    const Sum max = levels.size() - 1;
    ForEachBand(result.Height(), result.Stride() * (1 + std::ssize(channels)), [&](int64_t first, int64_t last) {
        // Bands may run at the same time, so each has sums of its own.
        std::vector<Sum> sums(size_t(result.Width()));
        for (int64_t y = first; y < last; ++y) {
            std::ranges::fill(sums, 0);
            for (int added = 0; const ChannelRows& channel : channels) {
                channel.AddTintedChannel(y, sums.data());
                if (++added % kAddsWithoutOverflow != 0) continue;
                // Cutting midway doesn't alter the outcome: nothing negative is added, so a sum
                // that has passed max would end at max anyway.
                for (Sum& sum : sums)
                    sum = Pack(Lane(sum, kBlue, max), Lane(sum, kGreen, max), Lane(sum, kRed, max));
            }
            WriteRow(sums, levels, rows[y]);
        }
    });
}

// The bin must lie between 0 and 255, as it is used unchecked. A band counts into its own array
// and takes the lock once at its end, not for each pixel.
template <class Pixel, class BinOf> std::array<int64_t, 256> CountBins(const PackedDib& image, BinOf binOf)
{
    std::array<int64_t, 256> total{};
    std::mutex mutex;
    const auto rows = ReadRows<Pixel>(image);
    ForEachBand(image.Height(), image.Stride(), [&](int64_t first, int64_t last) {
        std::array<int64_t, 256> counts{};
        for (int64_t y = first; y < last; ++y)
            for (const Pixel pixel : std::span(rows[y], size_t(image.Width())))
                ++counts[size_t(binOf(pixel))];
        std::lock_guard lock(mutex);
        std::ranges::transform(total, counts, total.begin(), std::plus());
    });
    return total;
}

} // namespace

bool IsCompositeSourceImage(const PackedDib& image)
{
    return IsGrayscaleDib(image) || image.BitCount() == 24 || IsDeepColor(image.BitCount());
}

PackedDib ComposeChannels(QSize size, int bitCount, const std::vector<TintedChannel>& channels, CompositeLevels levels)
{
    std::vector<ChannelRows> added;
    for (const TintedChannel& channel : channels) {
        const PackedDib& image = channel.image;
        // An 8-bit picture goes with 24 bits, as its table already gives three colours and both
        // have samples up to 255. AddTintedChannel relies on the equal width to stay inside the
        // row of sums.
        if (QSize(image.Width(), image.Height()) == size && (image.BitCount() == 8 ? 24 : image.BitCount()) == bitCount)
            added.emplace_back(channel);
    }
    PackedDib result(size.width(), size.height(), bitCount);
    const auto compose = IsDeepColor(bitCount) ? Compose<uint16_t> : Compose<uint8_t>;
    compose(result, added, LevelsTable(levels, SampleMax(bitCount)));
    return result;
}

std::optional<std::array<int64_t, 256>> ComputeLuminanceHistogram(const PackedDib& image)
{
    // Surplus brings a luminance down to 8 bits: with samples up to 1023 it is 2, and 1000 falls
    // into bin 250.
    const int max = SampleMax(image.BitCount()), surplus = int(std::bit_width(unsigned(max))) - 8;
    const auto binOf = [=](auto color) {
        return std::min(int(0.587 * color.green + 0.299 * color.red + 0.114 * color.blue), max) >> surplus;
    };
    switch (image.Kind()) {
    case PixelKind::Indexed8: {
        // The luminance is computed once for each palette entry, and the pixels just look up their
        // bin.
        std::array<int, 256> bins{};
        std::ranges::transform(image.Palette(), bins.begin(), binOf);
        return CountBins<uint8_t>(image, [&](uint8_t index) { return bins[index]; });
    }
    case PixelKind::Bgr24:
        return CountBins<Bgr<uint8_t>>(image, binOf);
    case PixelKind::Bgr48:
        return CountBins<Bgr<uint16_t>>(image, binOf);
    default:
        return std::nullopt;
    }
}

CompositeLevels ComputeAutoLevels(const PackedDib& image)
{
    constexpr int kLeastSpan = 10; // less is noise
    // Without a histogram all counts are 0, so low becomes 256 and high -1, and the neutral levels
    // are returned below.
    const auto counts = ComputeLuminanceHistogram(image).value_or(std::array<int64_t, 256>{});
    const auto clipped = int64_t(image.Width() * 0.01 * image.Height());
    // Counts the bins from one end that together hold no more than the clipped number of pixels.
    const auto binsClipped = [clipped](auto first, auto last) {
        int64_t sum = 0;
        return int(std::find_if(first, last, [&](int64_t count) { return (sum += count) > clipped; }) - first);
    };
    const int low = binsClipped(counts.begin(), counts.end()), high = 255 - binsClipped(counts.rbegin(), counts.rend());
    if (high - low < kLeastSpan) return {};
    // Solves the stretch of LevelsTable for low going to 0 and high to 255. For 40 and 200, shift
    // is 7 and squeeze 47, which gives a brightness of 52 and a contrast of 74.
    const int shift = (255 - low - high) / 2, squeeze = (255 + low - high) / 2;
    const int brightness = int(shift * 50.0 / 128 + 50), contrast = int(squeeze * 50.0 / 96 + 50);
    // For 20 and 50 the contrast comes out as 108 and is cut to 100. The brightness of 85 would
    // then lift 20 to about 55, so it is lowered to 79, where 20 goes to 0.
    CompositeLevels levels{std::clamp(brightness, 0, 100), std::clamp(contrast, 0, 100)};
    // That brightness needs the whole contrast. Where it is cut, a black background would become grey.
    if (contrast > 100)
        while (levels.brightness > 0 && LevelsTable(levels, 255)[size_t(low)] > 0)
            --levels.brightness;
    return levels;
}

PackedDib DeepGrayToColor(const PackedDib& gray)
{
    // If three samples of this depth make no colour format, one bit is added and the samples are
    // doubled by the shift, which keeps their share of the full range.
    const int bits = IsDeepColor(3 * gray.BitCount()) ? gray.BitCount() : gray.BitCount() + 1;
    PackedDib color = gray.NewLike(gray.Width(), gray.Height(), 3 * bits);
    const auto from = ReadRows<uint16_t>(gray);
    const auto to = EditRows<Bgr<uint16_t>>(color);
    ForEachBand(gray.Height(), color.Stride(), [&, shift = bits - gray.BitCount()](int64_t first, int64_t last) {
        for (int64_t y = first; y < last; ++y)
            std::transform(from[y], from[y] + gray.Width(), to[y], [shift](uint16_t sample) {
                const auto level = uint16_t(sample << shift);
                return Bgr<uint16_t>{level, level, level};
            });
    });
    return color;
}

void TintImageBits(PackedDib& image, QRgb color)
{
    if (!image || color == kUntinted) return;
    // Grey has one sample for each pixel and can't hold a tint, so it needs three before the
    // multiplication.
    if (image.Kind() == PixelKind::Gray16) image = DeepGrayToColor(image);
    const std::array<int, 3> factors{qBlue(color), qGreen(color), qRed(color)};
    // Palette entries have 8 bits whatever the depth of the pixels. A sample of 200 with a factor
    // of 128 becomes 100.
    const int max = image.Palette().empty() ? SampleMax(image.BitCount()) : 255;
    MapSamples(image, [=](int sample, int channel) { return std::min(sample * factors[size_t(channel)] / 255, max); });
}
