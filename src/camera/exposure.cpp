/*
 * Converts exposure times to slider positions and back, and writes times and gains as text. Both
 * conversions rest on ExposureSliderEnds, so they agree only when given the same range.
 */
#include "camera/exposure.h"

#include "base/text.h"

#include <algorithm>
#include <cmath>

using namespace Qt::StringLiterals;

namespace {
// Microseconds that a position stands for at the top of the slider. Short ranges have finer positions, so that there
// are about a thousand at least.
double TopStep(int64_t max)
{
    return std::clamp<int64_t>(max / 1000, 1, 1000);
}
} // namespace

SliderEnds ExposureSliderEnds(int64_t min, int64_t max)
{
    const double step = TopStep(max);
    const int top = std::max(1, int(max / step));
    // Inverts the cubic scale for the minimum, then goes one position up: 500 to 1,000,000 has
    // steps of 1000, and 79.37 + 1 gives 80. The product is formed in double, as it could overflow
    // 64 bits.
    return {std::min(int(std::cbrt(double(min) * max * max) / step + 1), top), top};
}

int ExposureTimeToSliderPos(int64_t time, int64_t min, int64_t max)
{
    const auto [bottom, top] = ExposureSliderEnds(min, max);
    // The tiny addition keeps a result such as 499.9999999999 from being cut to 499.
    return std::clamp(int(std::cbrt(time / (top * TopStep(max))) * top + 1e-9), bottom, top);
}

int64_t SliderPosToExposureTime(int position, int64_t min, int64_t max)
{
    const auto [bottom, top] = ExposureSliderEnds(min, max);
    // The scale itself may fall short of the end: with a maximum of 1,500,500 it reaches 1500 *
    // 1000.
    if (position >= top) return max;
    if (position <= bottom) return min;
    const double part = double(position) / top;
    return std::clamp(int64_t(part * part * part * top * TopStep(max)), min, max);
}

QString FormatMilliseconds(int64_t time, int decimals)
{
    return NumberToText(time / 1000.0, decimals) + u"ms"_s;
}

QString FormatShortTime(int64_t time)
{
    const int step = time < 10 ? 1 : time < 100 ? 10 : 100;
    // Cuts, doesn't round: 1290 becomes 1200 and reads "1.2ms", 45 becomes 40 and reads "0.04ms".
    const int64_t shown = time / step * step;
    return FormatMilliseconds(shown, shown % 1000 == 0 ? 0 : step == 1 ? 3 : step == 10 ? 2 : 1);
}

QString FormatGain(int64_t gain, int64_t lowest, GainShow show)
{
    // Without a positive lowest gain there is no ratio to form, so the number is shown as it is.
    if (show == GainShow::Percent) return u"%1%"_s.arg(lowest > 0 ? gain * 100 / lowest : gain);
    if (lowest <= 0) return QString::number(gain);
    const double ratio = double(gain) / lowest;
    // Twice the lowest gain reads as 3.01dB.
    return show == GainShow::Multiple ? NumberToText(ratio, 2) : NumberToText(10 * std::log10(ratio), 2) + u"dB"_s;
}
