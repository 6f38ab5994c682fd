/*
 * Overwrites an image with ramps computed from pixel coordinates, unless the TestPattern setting
 * is zero, which leaves the image as it was.
 */
#include "platform/sarnix/simulated/effects.h"

namespace {

enum Pattern { None = 0, Vertical = 5, Horizontal = 7, Chromatic = 9 };

// Each stripe is a ramp from black to white; in colours, each channel's begins a third later.
template <class Sample> void DrawStripes(PackedDib& image, int channels, Pattern pattern)
{
    constexpr int kWidth = 256;
    const int white = SampleMax(image.BitCount());
    // Chromatic counts columns and rows together, so its stripes are diagonal. With a shift of 85
    // and a white of 255, its first pixel gets 0, 85 and 170.
    const int across = pattern != Horizontal, down = pattern != Vertical, shift = pattern == Chromatic ? kWidth / 3 : 0;
    uint8_t* bits = image.EditBits();
    for (int y = 0; y < image.Height(); ++y) {
        // Rows lie bottom up in memory: y = 0, the top, is the last one.
        auto* row = reinterpret_cast<Sample*>(bits + (image.Height() - 1 - y) * image.Stride());
        for (int x = 0; x < image.Width(); ++x)
            for (int c = 0; c < channels; ++c)
                row[x * channels + c] = Sample((x * across + y * down + c * shift) % kWidth * white / (kWidth - 1));
    }
}

} // namespace

void DrawTestPattern(PackedDib& image, const CameraSettings& settings)
{
    const OptionValue pattern = settings[CameraOptionCode::TestPattern];
    if (pattern == None) return;
    const int channels = settings.Model().info.monochrome ? 1 : 3;
    // One byte per channel makes 8 bits for grey and 24 for colour; other depths are written as
    // 16-bit samples.
    const auto draw = image.BitCount() == 8 * channels ? DrawStripes<uint8_t> : DrawStripes<uint16_t>;
    draw(image, channels, Pattern(pattern));
}
