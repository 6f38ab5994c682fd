#include "image/adjust.h"

#include "image/dib.h"
#include "image/pixels.h"

#include <cmath>
#include <numbers>

namespace {

using Color = Bgr<uint8_t>;

constexpr double kDegree = std::numbers::pi / 180;

uint8_t ToByte(double fraction)
{
    return uint8_t(std::clamp(int(fraction * 255 + 0.5), 0, 255));
}

Color Gray(double fraction)
{
    const uint8_t level = ToByte(fraction);
    return {level, level, level};
}

// Grey has no hue, so it has none to saturate.
double Saturated(double saturation, double change)
{
    if (saturation == 0) return 0;
    return std::clamp(change < 0 ? (change + 1) * saturation : saturation + change, 0.0, 1.0);
}

double WrapHue(double degrees)
{
    return degrees > 360 ? degrees - 360 : degrees < 0 ? degrees + 360 : degrees;
}

template <class Change> void MapByteColors(PackedDib& image, Change change)
{
    MapColors(image, [change](auto color) {
        const Color changed = change(Color{uint8_t(color.blue), uint8_t(color.green), uint8_t(color.red)});
        color.blue = changed.blue;
        color.green = changed.green;
        color.red = changed.red;
        return color;
    });
}

// ---- Hue, saturation and intensity

// A hue as the way back to RGB needs it: its third of the circle, and cos h / cos(60 - h) of the angle within that.
struct HsiHue {
    double ratio = 0;
    int sector = 0; // 0 from red to green, 1 on to blue, 2 back to red
};

struct Hsi {
    HsiHue hue;
    double saturation, intensity;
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
    HsiHue Of(Color c) const { return m_hues[size_t((c.red - c.green + 255) * kSide + c.green - c.blue + 255)]; }

private:
    static HsiHue Compute(int redOverGreen, int greenOverBlue, double shift)
    {
        if (redOverGreen == 0 && greenOverBlue == 0) return {};
        const int redOverBlue = redOverGreen + greenOverBlue;
        const double length = std::sqrt(redOverGreen * redOverGreen + redOverBlue * greenOverBlue);
        const double angle = std::acos(std::clamp((redOverGreen + redOverBlue) / 2.0 / length, -1.0, 1.0)) / kDegree;
        const double hue = WrapHue((greenOverBlue < 0 ? 360 - angle : angle) + shift);
        const int sector = hue <= 120 ? 0 : hue <= 240 ? 1 : 2;
        const double within = (hue - 120 * sector) * kDegree;
        return {std::cos(within) / std::cos(60 * kDegree - within), sector};
    }

    static constexpr int kSide = 511;
    std::vector<HsiHue> m_hues;
};

Hsi RgbToHsi(Color color, const HsiHues& hues)
{
    const int sum = color.red + color.green + color.blue, least = std::min({color.red, color.green, color.blue});
    return {hues.Of(color), sum == 3 * least ? 0 : 1 - 3.0 * least / sum, sum / (3 * 255.0)};
}

Color HsiToRgb(const Hsi& hsi)
{
    if (hsi.saturation == 0) return Gray(hsi.intensity);
    const double leading = (1 + hsi.saturation * hsi.hue.ratio) / 3, least = (1 - hsi.saturation) / 3;
    const double following = 1 - leading - least;
    const double factor = std::min(3 * hsi.intensity, 1 / std::max(leading, following));
    const uint8_t a = ToByte(leading * factor), b = ToByte(following * factor), c = ToByte(least * factor);
    const Color bySector[] = {{c, b, a}, {b, a, c}, {a, c, b}};
    return bySector[hsi.hue.sector];
}

void AdjustHsi(PackedDib& image, double hue, double saturation, double intensity)
{
    const HsiHues hues(hue);
    MapByteColors(image, [&hues, saturation, intensity](Color color) {
        const Hsi hsi = RgbToHsi(color, hues);
        return HsiToRgb(
            {hsi.hue, Saturated(hsi.saturation, saturation), std::clamp(hsi.intensity + intensity, 0.0, 1.0)});
    });
}

// ---- Hue, lightness and saturation

struct Hls {
    double hue, lightness, saturation;
};

constexpr auto kFractions = [] {
    std::array<double, 256> fractions{};
    for (size_t level = 0; level < 256; ++level)
        fractions[level] = double(level) / 255;
    return fractions;
}();

Hls RgbToHls(Color color)
{
    const double r = kFractions[color.red], g = kFractions[color.green], b = kFractions[color.blue];
    const double max = std::max({r, g, b}), min = std::min({r, g, b}), lightness = (max + min) / 2, d = max - min;
    if (max == min) return {-1, lightness, 0};
    const double sixths = r == max ? (g - b) / d : g == max ? 2 + (b - r) / d : 4 + (r - g) / d;
    return {WrapHue(sixths * 60), lightness, d / (lightness < 0.5 ? max + min : 2 - max - min)};
}

uint8_t HlsChannelValue(double m1, double m2, double hue)
{
    hue = WrapHue(hue);
    const double rise = std::clamp(std::min(hue, 240 - hue), 0.0, 60.0); // a trapezoid: up to 60, down from 180 to 240
    return ToByte(m1 + (m2 - m1) * rise / 60);
}

Color HlsToRgb(const Hls& hls)
{
    const auto [hue, lightness, saturation] = hls;
    if (saturation == 0) return Gray(lightness);
    const double m2 = lightness <= 0.5 ? lightness * (1 + saturation) : lightness + saturation - lightness * saturation;
    const double m1 = 2 * lightness - m2;
    return {HlsChannelValue(m1, m2, hue - 120), HlsChannelValue(m1, m2, hue), HlsChannelValue(m1, m2, hue + 120)};
}

void AdjustHls(PackedDib& image, double hue, double lightness, double saturation)
{
    MapByteColors(image, [=](Color color) {
        const Hls hls = RgbToHls(color);
        return HlsToRgb({WrapHue(hls.hue + hue), std::clamp(hls.lightness * (1 + lightness), 0.0, 1.0),
                         Saturated(hls.saturation, saturation)});
    });
}

// ---- Highlights, midtones and shadows

// Adds the offset to a colour whose channels sum up to something from least to most.
Color Shifted(Color color, int offset, int least, int most)
{
    const int sum = color.red + color.green + color.blue, added = sum >= least && sum <= most ? offset : 0;
    const auto shifted = [added](int sample) { return uint8_t(std::clamp(sample + added, 0, 255)); };
    return {shifted(color.blue), shifted(color.green), shifted(color.red)};
}

} // namespace

bool DibAdjustColor(PackedDib& image, ColorModel model, int value1, int value2, int value3)
{
    if (!IsPaletteOr24(image) || (value1 == 0 && value2 == 0 && value3 == 0)) return false;
    const int hue = value1 < 0 ? value1 + 360 : value1;
    if (model == ColorModel::Hsi) {
        AdjustHsi(image, hue, value2 / 100.0, value3 / 100.0);
    } else if (model == ColorModel::Hls) {
        AdjustHls(image, hue, value2 / 100.0, value3 / 100.0);
    } else {
        const int offsets[] = {value3, value2, value1}, sign = model == ColorModel::Rgb ? 1 : -1;
        MapByTables(image, [&](int level, Channel channel) { return level + sign * offsets[channel]; });
    }
    return true;
}

bool DibAdjustHms(PackedDib& image, int highlight, int midtone, int shadow)
{
    if (!IsPaletteOr24(image) || (highlight == 0 && midtone == 0 && shadow == 0)) return false;
    MapByteColors(image, [=](Color color) {
        return Shifted(Shifted(Shifted(color, highlight, 511, 765), midtone, 255, 510), shadow, 0, 254);
    });
    return true;
}
