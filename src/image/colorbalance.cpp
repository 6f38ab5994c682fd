/*
 * Changes the colours of palette and 24-bit images by hue, saturation and intensity or lightness,
 * or by offsets for bright, middle and dark colours. DibAdjustColor() and DibAdjustHms() check the
 * image and build a change, which is a function object from four colours to four colours.
 * ChangeColors() applies it to the palette or to bands of rows, and ChangeRun() cuts these into
 * fours. Plain channel offsets and deep grey need no such change, as a table per sample does for
 * them.
 */
#include "image/adjust.h"

#include "base/processor.h"
#include "base/text.h"
#include "image/dib.h"
#include "image/pixels.h"

#include <cmath>
#include <numbers>

// Four colours are changed at a time and without branches, so that a slider is followed on a large image too.

#pragma GCC diagnostic ignored "-Wpsabi" // whatever takes or gives a Double4 is inlined

namespace {

using Color = Bgr<uint8_t>;

using Double4 = double __attribute__((vector_size(32)));
using Int4 = int32_t __attribute__((vector_size(16)));

// One vector for each channel, with lane i of all three belonging to pixel i. The order matters,
// since the conversions return their results as {blue, green, red}.
struct Colors {
    Int4 blue, green, red;
};

constexpr double kDegree = std::numbers::pi / 180;

INLINED auto Min(const auto& a, const auto& b)
{
    // For vectors the comparison gives a mask, and the choice is made lane by lane. Both sides are
    // computed in any case.
    return a < b ? a : b;
}

INLINED auto Max(const auto& a, const auto& b)
{
    return a > b ? a : b;
}

template <class Vector> INLINED Vector Clamp(const Vector& value, int most)
{
    return Min(Max(value, Vector{}), Vector{} + most);
}

INLINED Double4 ToDouble(Int4 value)
{
    return __builtin_convertvector(value, Double4);
}

INLINED Int4 ToByte(const Double4& fraction)
{
    // The conversion truncates, so 0.5 is added to round: 0.5 * 255 + 0.5 gives 128.
    return Clamp(__builtin_convertvector(fraction * 255 + 0.5, Int4), 255);
}

// Grey has no hue, so it has none to saturate.
INLINED Double4 Saturated(const Double4& saturation, double change)
{
    // A reduction scales and an increase adds: 0.4 becomes 0.2 with a change of -0.5, and 0.9 with
    // +0.5.
    return saturation == 0 ? saturation : Clamp(change < 0 ? (change + 1) * saturation : saturation + change, 1);
}

INLINED auto WrapHue(const auto& degrees)
{
    // Takes off or adds one turn at most, so the angle must lie within -360..720. 360 itself stays
    // 360.
    return degrees > 360 ? degrees - 360 : degrees < 0 ? degrees + 360 : degrees;
}

template <class Pixel, class Change> INLINED void ChangeFour(const Pixel* from, Pixel* to, const Change& change)
{
    // The four pixels are read in full before one is written, so from and to may be the same.
    const Colors changed = change({Int4{from[0].blue, from[1].blue, from[2].blue, from[3].blue},
                                   Int4{from[0].green, from[1].green, from[2].green, from[3].green},
                                   Int4{from[0].red, from[1].red, from[2].red, from[3].red}});
#pragma GCC unroll 4
    for (int lane = 0; lane < 4; ++lane) {
        to[lane].blue = uint8_t(changed.blue[lane]);
        to[lane].green = uint8_t(changed.green[lane]);
        to[lane].red = uint8_t(changed.red[lane]);
    }
}

template <class Pixel, class Change>
WITH_AVX2_CLONE void ChangeRun(const Pixel* from, Pixel* to, int count, const Change change)
{
    for (; count >= 4; count -= 4, from += 4, to += 4)
        ChangeFour(from, to, change);
    // The last 0 to 3 pixels go through a padded buffer, because ChangeFour() always reads and
    // writes four. A row of 10 takes two fours and a rest of 2. Copying whole pixels also keeps
    // whatever they hold besides the three colours.
    Pixel rest[4] = {};
    std::copy_n(from, count, rest);
    ChangeFour(rest, rest, change);
    std::copy_n(rest, count, to);
}

template <class Change> void ChangeColors(PackedDib& image, const Change& change)
{
    // With a palette, changing its entries is enough, and the pixels keep their indices.
    if (!image.Palette().empty()) {
        const std::span<RgbQuad> palette = image.EditPalette();
        return ChangeRun(palette.data(), palette.data(), int(palette.size()), change);
    }
    // The rows are written to a new image, which replaces the old one when all bands are done.
    PackedDib result = image.NewLike();
    ForEachBand(image.Height(), image.Stride(),
                [&, from = ReadRows<Color>(image), to = EditRows<Color>(result)](int64_t first, int64_t last) {
                    for (int64_t y = first; y < last; ++y)
                        ChangeRun(from[y], to[y], image.Width(), change);
                });
    image = std::move(result);
}

// ---- Hue, saturation and intensity

// A hue in the form that the conversion to RGB needs: its third of the circle, and cos h / cos(60 - h) of the angle
// within that.
struct HsiHue {
    double ratio = 0;
    int sector = 0; // 0 from red to green, 1 on to blue, 2 back to red
};

struct Hsi {
    Double4 ratio; // of the hue
    Int4 sector;
    Double4 saturation, intensity;
};

// The shifted hue of every colour. It depends only on the differences of the channels, so the arc cosine and the
// cosines are computed a quarter of a million times and not for each pixel.
class HsiHues {
public:
    explicit HsiHues(double shift) : m_hues(kSide * kSide)
    {
        ForEachBand(kSide, kSide * 256, [&](int64_t first, int64_t last) {
            for (int64_t i = first * kSide; i < last * kSide; ++i)
                m_hues[size_t(i)] = Compute(int(i / kSide) - 255, int(i % kSide) - 255, shift);
        });
    }
    const HsiHue& Of(int redOverGreen, int greenOverBlue) const
    {
        // Both differences run from -255 to 255 and are moved up by 255 to index the table. Grey,
        // with 0 and 0, is at 255 * 511 + 255 = 130560.
        return m_hues[size_t((redOverGreen + 255) * kSide + greenOverBlue + 255)];
    }

private:
    static HsiHue Compute(int redOverGreen, int greenOverBlue, double shift)
    {
        // Grey has no angle, and this is the one case in which the length below would be 0.
        if (redOverGreen == 0 && greenOverBlue == 0) return {};
        const int redOverBlue = redOverGreen + greenOverBlue;
        const double length = std::sqrt(redOverGreen * redOverGreen + redOverBlue * greenOverBlue);
        // Rounding may take the quotient just past 1, where the arc cosine isn't a number.
        const double angle = std::acos(std::clamp((redOverGreen + redOverBlue) / 2.0 / length, -1.0, 1.0)) / kDegree;
        // The arc cosine covers half of the circle, and colours with more blue than green lie in
        // the other half. Pure green has the cosine -0.5 and so the hue 120.
        const double hue = WrapHue((greenOverBlue < 0 ? 360 - angle : angle) + shift);
        const int sector = hue <= 120 ? 0 : hue <= 240 ? 1 : 2;
        const double within = (hue - 120 * sector) * kDegree;
        // The angle within a sector runs from 0 to 120 degrees, so the divisor is 0.5 or more.
        return {std::cos(within) / std::cos(60 * kDegree - within), sector};
    }

    static constexpr int kSide = 511;
    std::vector<HsiHue> m_hues;
};

INLINED Hsi RgbToHsi(const Colors& colors, const HsiHues& hues)
{
    const auto [blue, green, red] = colors;
    const Int4 first = red - green, second = green - blue;
    const HsiHue &a = hues.Of(first[0], second[0]), &b = hues.Of(first[1], second[1]),
                 &c = hues.Of(first[2], second[2]), &d = hues.Of(first[3], second[3]);
    // Black has the sum 0. Its lane is divided as well, but the choice below drops that result and
    // takes 0 as the saturation.
    const Double4 sum = ToDouble(red + green + blue), least = ToDouble(Min(red, Min(green, blue)));
    return {Double4{a.ratio, b.ratio, c.ratio, d.ratio}, Int4{a.sector, b.sector, c.sector, d.sector},
            sum == 0 ? sum : 1 - 3 * least / sum, sum / (3 * 255)};
}

INLINED Colors HsiToRgb(const Hsi& hsi)
{
    // The shares of the three channels in their sum, which add up to 1. Pure red has the ratio 2
    // and saturation 1, which gives 1, 0 and 0.
    const Double4 leading = (1 + hsi.saturation * hsi.ratio) / 3, least = (1 - hsi.saturation) / 3;
    const Double4 following = 1 - leading - least;
    // Three times the intensity is the sum to share out. The limit keeps the largest channel at 1
    // and so preserves the hue: pure red raised to intensity 0.5 gets the factor 1, not 1.5. The
    // least share is at most a third, so it needn't be compared.
    const Double4 factor = Min(3 * hsi.intensity, 1 / Max(leading, following));
    const auto isGray = hsi.saturation == 0;
    const Int4 a = ToByte(isGray ? hsi.intensity : leading * factor);
    const Int4 b = ToByte(isGray ? hsi.intensity : following * factor);
    const Int4 c = ToByte(isGray ? hsi.intensity : least * factor);
    const Int4 first = hsi.sector == 0, second = hsi.sector == 1;
    // The sector turns the roles round: the leading channel is red in sector 0, green in 1 and
    // blue in 2.
    return {first ? c : second ? b : a, first ? b : second ? a : c, first ? a : second ? c : b};
}

// Copies of the change share the hue table through the reference, so the table must outlive them.
struct HsiChange {
    const HsiHues& hues;
    double saturation, intensity;

    INLINED Colors operator()(const Colors& colors) const
    {
        const Hsi hsi = RgbToHsi(colors, hues);
        return HsiToRgb(
            {hsi.ratio, hsi.sector, Saturated(hsi.saturation, saturation), Clamp(hsi.intensity + intensity, 1)});
    }
};

// ---- Hue, lightness and saturation

struct Hls {
    // The hue is in degrees, the other two are in 0..1.
    Double4 hue, lightness, saturation;
};

constexpr auto kFractions = [] {
    std::array<double, 256> fractions{};
    for (size_t level = 0; level < 256; ++level)
        fractions[level] = double(level) / 255;
    return fractions;
}();

INLINED Double4 ToFraction(Int4 levels)
{
    const double* of = kFractions.data();
    return Double4{of[levels[0]], of[levels[1]], of[levels[2]], of[levels[3]]};
}

// Grey gets the hue 0.
INLINED Hls RgbToHls(const Colors& colors)
{
    const Double4 r = ToFraction(colors.red), g = ToFraction(colors.green), b = ToFraction(colors.blue), zero{};
    const Double4 max = Max(r, Max(g, b)), min = Min(r, Min(g, b)), lightness = (max + min) / 2, d = max - min;
    // The hue in sixths of the circle starts at 0 for red, 2 for green and 4 for blue, whichever
    // is the largest. The difference of the other two moves it by up to 1 either way, so it may be
    // negative until WrapHue().
    const Double4 primary = r == max ? zero : g == max ? zero + 2 : zero + 4;
    const Double4 sixths = primary + (r == max ? g - b : g == max ? b - r : r - g) / d;
    // For grey, d is 0 and these divisions may give no number. The choices in the result replace
    // them with 0.
    const Double4 saturation = d / (lightness < 0.5 ? max + min : 2 - max - min);
    return {d == 0 ? zero : WrapHue(sixths * 60), lightness, d == 0 ? zero : saturation};
}

INLINED Int4 HlsChannelValue(const Double4& m1, const Double4& m2, const Double4& degrees)
{
    const Double4 hue = WrapHue(degrees);
    // At hue 0, red is asked for at 120 and gets the full 60, while green at 0 and blue at 240 get
    // 0. Beyond 240 the difference is negative and is clamped to 0.
    const Double4 rise = Clamp(Min(hue, 240 - hue), 60); // a trapezoid: up to 60, down from 180 to 240
    return ToByte(m1 + (m2 - m1) * rise / 60);
}

// Without saturation, m1 and m2 are the lightness itself.
INLINED Colors HlsToRgb(const Hls& hls)
{
    const auto& [hue, lightness, saturation] = hls;
    // m2 is the value of the strongest channel and m1 that of the weakest, with the lightness
    // halfway between. Lightness 0.5 with saturation 1 gives 1 and 0.
    const Double4 m2 =
        lightness <= 0.5 ? lightness * (1 + saturation) : lightness + saturation - lightness * saturation;
    const Double4 m1 = 2 * lightness - m2;
    return {HlsChannelValue(m1, m2, hue - 120), HlsChannelValue(m1, m2, hue), HlsChannelValue(m1, m2, hue + 120)};
}

struct HlsChange {
    double hue, lightness, saturation;

    INLINED Colors operator()(const Colors& colors) const
    {
        // Lightness is scaled, so black stays black, whereas the intensity of the other model is
        // offset.
        const Hls hls = RgbToHls(colors);
        return HlsToRgb(
            {WrapHue(hls.hue + hue), Clamp(hls.lightness * (1 + lightness), 1), Saturated(hls.saturation, saturation)});
    }
};

// ---- Highlights, midtones and shadows

// Adds the offset to the colours whose channels sum up to something from least to most.
INLINED Colors Shifted(const Colors& colors, int offset, int least, int most)
{
    // A true comparison has all bits set, so the result is the offset in lanes within the range
    // and 0 in the others. All three channels move together.
    const Int4 sum = colors.red + colors.green + colors.blue, added = (sum >= least) & (sum <= most) & offset;
    return {Clamp(colors.blue + added, 255), Clamp(colors.green + added, 255), Clamp(colors.red + added, 255)};
}

struct HmsChange {
    int highlight, midtone, shadow;

    INLINED Colors operator()(const Colors& colors) const
    {
        // The sums 0..765 are split at 255 and 510. A step sees the result of the one before: grey
        // 180 with a highlight of -20 becomes 160, whose sum of 480 then gets the midtone offset
        // too.
        return Shifted(Shifted(Shifted(colors, highlight, 511, 765), midtone, 255, 510), shadow, 0, 254);
    }

    // The same for a level of grey in its own range.
    int OfGray(int level, int max) const
    {
        const auto shift = [&](int offset, int third) {
            // The two comparisons count up to the third, 0 for the darkest, with the same limits
            // as the sums above when max is 255. The offset is scaled to the range: 51 becomes 819
            // for a max of 4095.
            if (third == (3 * level >= max) + (3 * level > 2 * max))
                level = std::clamp(level + MulDiv(offset, max, 255), 0, max);
        };
        shift(highlight, 2);
        shift(midtone, 1);
        shift(shadow, 0);
        return level;
    }
};

} // namespace

bool DibAdjustColor(PackedDib& image, ColorModel model, int value1, int value2, int value3)
{
    if (!IsPaletteOr24(image) || (value1 == 0 && value2 == 0 && value3 == 0)) return false;
    // Keeps the shifted hue from going below 0, so a shift of -30 is applied as 330.
    const double hue = value1 < 0 ? value1 + 360 : value1;
    if (model == ColorModel::Hsi) {
        ChangeColors(image, HsiChange{HsiHues(hue), value2 / 100.0, value3 / 100.0});
    } else if (model == ColorModel::Hls) {
        ChangeColors(image, HlsChange{hue, value2 / 100.0, value3 / 100.0});
    } else {
        // Indexed by channel with blue first, hence the reversed order. More cyan means less red,
        // so the sign turns for that model.
        const int offsets[] = {value3, value2, value1}, sign = model == ColorModel::Rgb ? 1 : -1;
        MapByTables(image, [&](int level, Channel channel) { return level + sign * offsets[channel]; });
    }
    return true;
}

bool DibAdjustHms(PackedDib& image, int highlight, int midtone, int shadow)
{
    if (highlight == 0 && midtone == 0 && shadow == 0) return false;
    // Comes before the check for palette and 24-bit images, as deep grey has its own way through a
    // table.
    if (image.Kind() == PixelKind::Gray16) {
        MapByTables(image, [change = HmsChange{highlight, midtone, shadow}, max = ColorMax(image)](int level, Channel) {
            return change.OfGray(level, max);
        });
        return true;
    }
    if (!IsPaletteOr24(image)) return false;
    ChangeColors(image, HmsChange{highlight, midtone, shadow});
    return true;
}
