/*
 * Subtracts black levels from a simulated camera's pictures and finds the levels that suit a dark
 * one. MeanColor measures part of a picture in parts of white, BalanceBlackTo turns such a colour
 * into levels, and SubtractBlack takes the levels from an image. BlackRange moves ranges and
 * levels along when BitDepth changes.
 */
#include "platform/sarnix/simulated/blackbalance.h"

#include "base/parallel.h"
#include "platform/sarnix/simulated/simulateddevice.h"

#include <algorithm>
#include <cmath>

using enum CameraOptionCode;

namespace {

constexpr std::array kLevels{BlackBalanceBlue, BlackBalanceGreen, BlackBalanceRed};

// In the order of a pixel's samples. A monochrome camera has the red level alone.
std::span<const CameraOptionCode> LevelsOf(const CameraSettings& settings)
{
    return std::span(kLevels).last(settings.Model().info.monochrome ? 1 : 3);
}

template <class Sample> void Subtract(PackedDib& image, const std::vector<int>& levels)
{
    // One row of levels in the order of the samples; there must be as many levels as a pixel has
    // samples.
    std::vector<Sample> black(size_t(image.Width()) * levels.size());
    for (size_t i = 0; i < black.size(); ++i)
        black[i] = Sample(levels[i % levels.size()]);
    uint8_t* bits = image.EditBits();
    ForEachBand(image.Height(), image.Stride(), [&](int64_t first, int64_t last) {
        for (int64_t y = first; y < last; ++y) {
            auto* row = reinterpret_cast<Sample*>(bits + y * image.Stride());
            // Raising the value to the level first keeps unsigned samples from wrapping: 5 less 8
            // gives 0, not 253.
            std::transform(black.begin(), black.end(), row, row,
                           [](Sample level, Sample value) { return Sample(std::max(value, level) - level); });
        }
    });
}

// The levels count in the bit depth, and stay the same part of white when that changes.
class BlackRange : public SimulatedDevice {
public:
    void OnChanged(CameraSettings& settings, const CameraSettings&) override
    {
        const OptionValue white = (1 << settings[BitDepth]) - 1;
        for (const CameraOptionCode option : LevelsOf(settings)) {
            // Read before SetRange, which fits the level to the new range. From 8 to 12 bits, 16
            // becomes (16 * 4095 + 127) / 255 = 257.
            const OptionValue before = settings.Range(option)->max, level = settings[option];
            if (before == white) continue;
            settings.SetRange(option, {0, white, 0});
            settings.Put(option, (level * white + before / 2) / before);
        }
    }
};

} // namespace

void SubtractBlack(PackedDib& image, const CameraSettings& settings)
{
    if (!settings.Range(BlackBalanceRed)) return;
    const int white = SampleMax(image.BitCount());
    std::vector<int> levels;
    // The image may have another depth than the settings: 257 of 4095 becomes 16 of 255.
    for (const CameraOptionCode option : LevelsOf(settings))
        levels.push_back(int(settings[option] * white / settings.Range(option)->max));
    if (std::ranges::max(levels) > 0) (white > 255 ? Subtract<uint16_t> : Subtract<uint8_t>)(image, levels);
}

ColorOfLight MeanColor(const PackedDib& image, const QRect& part)
{
    constexpr int kPlaces = 32; // in each direction
    const int white = SampleMax(image.BitCount());
    const bool isColor = image.BitCount() > 16;
    ColorOfLight mean{};
    for (int i = 0; i < kPlaces * kPlaces; ++i) {
        // Place 33 is column 1 of row 1: in a part of 640 by 480, 20 pixels right and 15 down. A
        // part smaller than the grid has pixels that count repeatedly. The part must lie within
        // the image.
        const uint8_t* row = image.Row(part.y() + part.height() * (i / kPlaces) / kPlaces);
        const int x = part.x() + part.width() * (i % kPlaces) / kPlaces;
        for (int c = 0; c < 3; ++c) {
            // A monochrome sample counts for all three colours, so the red level, the only one
            // there, gets it too.
            const int index = isColor ? 3 * x + c : x;
            const double sample = white > 255 ? reinterpret_cast<const uint16_t*>(row)[index] : row[index];
            mean[size_t(c)] += sample / white / (kPlaces * kPlaces);
        }
    }
    return mean;
}

void BalanceBlackTo(CameraSettings& settings, const ColorOfLight& dark)
{
    for (size_t c = 0; c < kLevels.size(); ++c)
        if (const auto range = settings.Range(kLevels[c]))
            settings.Put(kLevels[c], std::lround(dark[c] * double(range->max)));
}

std::unique_ptr<SimulatedDevice> MakeBlackRange(SimulatorHost&, const SimulatedModel& model)
{
    return model.Find(BlackBalanceRed) ? std::make_unique<BlackRange>() : nullptr;
}
