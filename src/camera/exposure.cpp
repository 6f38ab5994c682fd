#include "camera/exposure.h"

#include "base/text.h"

#include <QRegularExpression>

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
    return {std::min(int(std::cbrt(double(min) * max * max) / step + 1), top), top};
}

int ExposureTimeToSliderPos(int64_t time, int64_t min, int64_t max)
{
    const auto [bottom, top] = ExposureSliderEnds(min, max);
    return std::clamp(int(std::cbrt(time / (top * TopStep(max))) * top + 1e-9), bottom, top);
}

int64_t SliderPosToExposureTime(int position, int64_t min, int64_t max)
{
    const auto [bottom, top] = ExposureSliderEnds(min, max);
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
    const int64_t shown = time / step * step;
    return FormatMilliseconds(shown, shown % 1000 == 0 ? 0 : step == 1 ? 3 : step == 10 ? 2 : 1);
}

QString FormatGain(int64_t gain, int64_t lowest, GainShow show)
{
    if (show == GainShow::Percent) return u"%1%"_s.arg(lowest > 0 ? gain * 100 / lowest : gain);
    if (lowest <= 0) return QString::number(gain);
    const double ratio = double(gain) / lowest;
    return show == GainShow::Multiple ? NumberToText(ratio, 2) : NumberToText(10 * std::log10(ratio), 2) + u"dB"_s;
}

std::optional<int64_t> ParseExposureTime(const QString& text)
{
    static const QRegularExpression part(u"\\G\\s*([0-9.,]+)\\s*(s|ms|[uµμ]s)?\\s*"_s);
    double time = 0;
    qsizetype end = 0;
    for (const QRegularExpressionMatch& match : part.globalMatch(text)) {
        double number = 0;
        if (!TextToNumber(match.captured(1), &number)) return std::nullopt;
        const QString unit = match.captured(2);
        const bool isAlone = match.capturedStart() == 0 && match.capturedEnd() == text.size();
        if (unit.isEmpty() && !isAlone) return std::nullopt;
        time += number * (unit == "s"_L1 ? 1'000'000 : unit.isEmpty() || unit == "ms"_L1 ? 1000 : 1);
        end = match.capturedEnd();
    }
    if (end == 0 || end < text.size() || time > UINT32_MAX) return std::nullopt;
    return std::llround(time);
}
