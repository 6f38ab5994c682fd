/*
 * Changes the finished picture in place, in two stages: a matrix mixes the colours, then a curve
 * replaces each sample. Apply brings the settings to one common scale and returns early if they
 * are all neutral. Otherwise Prepare rebuilds matrix and curve when the values or the sample depth
 * have changed, and ApplyTo runs the stages over bands of rows. As Apply changes these members,
 * one Tone can't serve two threads at once.
 */
#include "platform/sarnix/simulated/tone.h"

#include "base/parallel.h"
#include "base/processor.h"

#include <algorithm>
#include <cmath>

using enum CameraOptionCode;

namespace {

// What it works with, and the values that leave the picture as it is.
constexpr std::array kOptions{Hue, Saturation, Gray, Brightness, Contrast, Gamma, Negative};
// In the order of kOptions, as are Values and kWidths; a new option has to go into all of them at
// the same place.
constexpr std::array kUntouched{0, 128, 0, 0, 0, 100, 0};
constexpr size_t kOfColors = 3; // the first ones

// Cameras with ranges of their own have the same middle and the same ends.
int OnUsualScale(const CameraSettings& settings, size_t index)
{
    constexpr std::array kWidths{360, 255, 1, 510, 510, 160, 1};
    const auto range = settings.Range(kOptions[index]);
    const OptionValue value = settings[kOptions[index]];
    // A default equal to the neutral value shows that the camera uses the usual scale already, so
    // its number is taken as it is.
    if (!range || range->defaultValue == kUntouched[index]) return int(value);
    return kUntouched[index] + int((value - range->defaultValue) * kWidths[index] / (range->max - range->min + 1));
}

// Turns colours around the line of greys and takes them nearer to it or away. Brightness stays.
void MakeColorMatrix(double hue, double saturation, float (&matrix)[3][3])
{
    constexpr double kLuma[3] = {0.072, 0.715, 0.213};
    // For blue, green and red: what a turn by a quarter brings in of each.
    constexpr double kQuarter[3][3] = {{0.072, 0.715, -0.787}, {-0.283, 0.140, 0.143}, {0.928, -0.715, -0.213}};
    // The luma weights add up to 1 and each row of kQuarter to 0, so every row of the matrix adds
    // up to 1 and greys keep their value. With hue 0 and saturation 1 it is the identity; with
    // saturation 0 all rows are the luma weights, which gives grey.
    for (size_t to = 0; to < 3; ++to)
        for (size_t from = 0; from < 3; ++from) {
            const double colorful = std::cos(hue) * ((to == from) - kLuma[from]) + std::sin(hue) * kQuarter[to][from];
            matrix[to][from] = float(kLuma[from] + saturation * colorful);
        }
}

template <class Sample>
WITH_AVX2_CLONE void MixColors(const float (&colors)[3][3], Sample* __restrict row, int width, float white)
{
    for (int x = 0; x < width; ++x) {
        // All three are read first because the loop below overwrites them.
        const float blue = row[3 * x], green = row[3 * x + 1], red = row[3 * x + 2];
        for (int c = 0; c < 3; ++c) {
            const float value = colors[c][0] * blue + colors[c][1] * green + colors[c][2] * red + 0.5f;
            row[3 * x + c] = Sample(int(std::min(std::max(value, 0.0f), white)));
        }
    }
}

} // namespace

void Tone::Prepare(const Values& values, int white)
{
    const auto [hue, saturation, gray, brightness, contrast, gamma, negative] = values;
    m_values = values;
    m_mixes = !std::equal(values.begin(), values.begin() + kOfColors, kUntouched.begin());
    m_bends = !std::equal(values.begin() + kOfColors, values.end(), kUntouched.begin() + kOfColors);
    MakeColorMatrix(hue * M_PI / 180, gray ? 0 : saturation / 128.0, m_colors);
    m_curve.resize(size_t(white) + 1);
    // A contrast of 128 doubles the distance from the middle: 0.7 becomes 0.9. Gamma comes before
    // this and the negative after it; another order would give another curve.
    const double slope = std::exp2(contrast / 128.0);
    for (size_t i = 0; i < m_curve.size(); ++i) {
        double value = std::pow(double(i) / white, 100.0 / gamma);
        value = std::clamp((value - 0.5) * slope + 0.5 + brightness / 510.0, 0.0, 1.0);
        m_curve[i] = uint16_t(std::lround((negative ? 1 - value : value) * white));
    }
}

template <class Sample> void Tone::ApplyTo(PackedDib& image) const
{
    uint8_t* bits = image.EditBits();
    const int width = image.Width(), channels = image.BitCount() > 16 ? 3 : 1;
    ForEachBand(image.Height(), image.Stride(), [&](int64_t first, int64_t last) {
        for (int64_t y = first; y < last; ++y) {
            auto* row = reinterpret_cast<Sample*>(bits + y * image.Stride());
            // The mixing has to come first. It also limits samples to white, which is the last
            // index of the curve.
            if (m_mixes && channels == 3) MixColors(m_colors, row, width, float(m_curve.size() - 1));
            if (!m_bends) continue;
            for (int i = 0; i < channels * width; ++i)
                row[i] = Sample(m_curve[row[i]]);
        }
    });
}

void Tone::Apply(PackedDib& image, const CameraSettings& settings)
{
    Values values;
    for (size_t i = 0; i < values.size(); ++i)
        values[i] = OnUsualScale(settings, i);
    if (values == kUntouched) return;
    const int white = SampleMax(image.BitCount());
    // The curve is empty at first, so the first picture that needs a change always gets here.
    // Later a new length tells that the sample depth has changed.
    if (values != m_values || m_curve.size() != size_t(white) + 1) Prepare(values, white);
    if (white == 255)
        ApplyTo<uint8_t>(image);
    else
        ApplyTo<uint16_t>(image);
}
