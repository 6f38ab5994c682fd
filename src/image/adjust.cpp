/*
 * Changes brightness, contrast and gamma by giving MapByTable() a formula from a sample and the
 * image's maximum to the new sample. A neutral value returns false before the image is touched.
 */
#include "image/adjust.h"

#include "image/pixels.h"

#include <cmath>

namespace {

// Gives every sample the value that the formula has for it, brought into the image's range.
template <class Formula> bool MapByTable(PackedDib& image, Formula formula)
{
    if (!image) return false;
    const int max = ColorMax(image);
    MapByTables(image, [=](int sample, Channel) { return int(formula(sample, max)); });
    return true;
}

} // namespace

bool DibBrightness(PackedDib& image, int value)
{
    value = std::clamp(value, -150, 150);
    if (value == 0) return false;
    if (value < 0) return MapByTable(image, [value](int i, int) { return i + i * value / 255; });
    // Brightening scales too, so 0 stays 0: for 51 the slope is 255 / 204 - 1 = 0.25, and 100
    // becomes 125.
    const double slope = 255.0 / (255 - value) - 1;
    return MapByTable(image, [slope](int i, int) { return i + std::trunc(i * slope); });
}

bool DibContrast(PackedDib& image, int value)
{
    value = std::clamp(value, -200, 200);
    if (value == 0) return false;
    return MapByTable(image, [value](int i, int max) -> double {
        // Levels move away from the middle or towards it: with 51, 178 becomes 178 + 50 * 51 / 255
        // = 188.
        if (max == 255) return i + (i - 128) * value / 255;
        return (i - (max + 1) * 0.5) * value / 255 + i;
    });
}

bool DibGamma(PackedDib& image, double gamma)
{
    if (std::abs(gamma - 1) < std::numeric_limits<float>::epsilon()) return false;
    // The divisor keeps the maximum in place, and 0.5 rounds: with gamma 2, 128 of 255 becomes 64.
    return MapByTable(image,
                      [gamma](int i, int max) { return std::pow(i, gamma) / (std::pow(max, gamma) / max) + 0.5; });
}
