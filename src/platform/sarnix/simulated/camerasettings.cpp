/*
 * Holds the option values of a simulated camera, fits them to their ranges and keeps two
 * descriptions of the white balance in step. Temperature with tint, and the gains of the channels,
 * both describe m_gray, the light that is to look grey; BalanceGains turns it into factors for the
 * picture. Put sets one value and works out the other description, BalanceTo sets both from a
 * measured light, and Store writes a single value with no further effect. A range given to
 * SetRange goes before the model's.
 */
#include "platform/sarnix/simulated/camerasettings.h"

#include <algorithm>
#include <cmath>

using enum CameraOptionCode;

namespace {

constexpr double kDaylight = 6503; // kelvin; what is grey in it needs no balance
constexpr std::array kChannelGains{BlueGain, GreenGain, RedGain};
constexpr int kByAll = 1, kByArea = 2; // of AutoWhiteBalance

bool HasBalanceModes(const SimulatedModel& model)
{
    const SimulatedOption* balance = model.Find(AutoWhiteBalance);
    return balance && balance->range.max == kByArea;
}

bool CountsGainFromZero(const SimulatedModel& model)
{
    const SimulatedOption* gain = model.Find(Gain);
    return gain && gain->range.min == 0;
}

} // namespace

// These values also serve options that the model lacks, so that formulas find a gain of 100 or 8
// bits and not 0. The model's own defaults then replace them.
CameraSettings::CameraSettings(const SimulatedModel& model)
    : m_model(&model), m_values{{Gain, 100},
                                {Focus, 500},
                                {Saturation, 128},
                                {Gamma, 100},
                                {BitDepth, 8},
                                {LightSource, 2},
                                {HardwareBin, 1},
                                {DigitalBin, 1},
                                {SensorTemperature, 250},
                                {WhiteBalanceTemperature, int(kDaylight)},
                                {WhiteBalanceTint, 1000},
                                {WhiteBalancePeriod, 500},
                                {AutoExposurePolicy, 1},
                                {AutoExposureThreshold, 5},
                                {OverExposurePolicy, 1}}
{
    for (const SimulatedOption& each : model.options)
        m_values[each.option] = each.range.defaultValue;
    if (model.Find(WhiteBalanceTemperature)) m_gray = LightOfTemperature();
}

OptionValue CameraSettings::operator[](CameraOptionCode option) const
{
    const auto value = m_values.find(option);
    return value == m_values.end() ? 0 : value->second;
}

void CameraSettings::Store(CameraOptionCode option, double value)
{
    if (const auto range = Range(option)) m_values[option] = range->Nearest(value);
}

std::optional<OptionRange> CameraSettings::Range(CameraOptionCode option) const
{
    if (const auto set = m_ranges.find(option); set != m_ranges.end()) return set->second;
    const SimulatedOption* found = m_model->Find(option);
    return found ? std::optional(found->range) : std::nullopt;
}

void CameraSettings::SetRange(CameraOptionCode option, const OptionRange& range)
{
    if (!Range(option) || Range(option) == range) return;
    m_ranges[option] = range;
    // Not Put, which would treat the fitted value as a balance set by hand.
    Store(option, double((*this)[option]));
}

void CameraSettings::Put(CameraOptionCode option, OptionValue value)
{
    Store(option, value);
    const bool isGain = std::ranges::find(kChannelGains, option) != kChannelGains.end();
    if (!isGain && option != WhiteBalanceTemperature && option != WhiteBalanceTint) return;
    if (!HasBalanceModes(*m_model)) Store(AutoWhiteBalance, 0);
    m_gray = isGain ? LightOfGains() : LightOfTemperature();
    // m_gray comes from the side that was set, so rounding on the other side doesn't affect it.
    // Both functions use Store, since Put would call itself again.
    isGain ? StoreTemperature(m_gray) : StoreGains(m_gray);
}

void CameraSettings::Reset()
{
    CameraSettings factory(*m_model);
    // The focus position and read-only values describe the camera's state, so they outlast a
    // reset. Ranges from SetRange don't.
    for (const SimulatedOption& each : m_model->options)
        if (each.range.readOnly || each.option == Focus) factory.m_values[each.option] = m_values[each.option];
    *this = std::move(factory);
}

std::vector<CameraOptionCode> CameraSettings::ChangedSince(const CameraSettings& before) const
{
    std::vector<CameraOptionCode> changed;
    for (const auto& [option, value] : m_values)
        if (before[option] != value) changed.push_back(option);
    return changed;
}

double CameraSettings::GainPercent(OptionValue gain) const
{
    // Where gain counts from zero, 5 means 100 + 50 = 150 percent. GainOfPercent turns that back
    // into 5, but leaves rounding to its caller.
    return double(CountsGainFromZero(*m_model) ? 100 + 10 * gain : gain);
}

double CameraSettings::GainOfPercent(double percent) const
{
    return CountsGainFromZero(*m_model) ? (percent - 100) / 10 : percent;
}

ColorOfLight CameraSettings::LightOfTemperature() const
{
    // Blue times red is 1, and blue divided by red is the temperature divided by 6503: 3250 kelvin
    // gives about 0.71 blue and 1.41 red. StoreTemperature reverses this from ratios alone, so the
    // light's brightness doesn't matter.
    const double cold = std::sqrt((*this)[WhiteBalanceTemperature] / kDaylight);
    return {cold, std::sqrt(1000.0 / (*this)[WhiteBalanceTint]), 1 / cold};
}

void CameraSettings::StoreTemperature(const ColorOfLight& light)
{
    const auto [blue, green, red] = light;
    Store(WhiteBalanceTemperature, kDaylight * blue / red);
    Store(WhiteBalanceTint, 1000 * blue * red / (green * green));
}

// From one end of its range to the other, a gain becomes four times as high.

ColorOfLight CameraSettings::LightOfGains() const
{
    ColorOfLight light{1, 1, 1};
    for (size_t c = 0; c < light.size(); ++c)
        if (const SimulatedOption* gain = m_model->Find(kChannelGains[c]))
            light[c] = std::exp2(2.0 * (gain->range.defaultValue - (*this)[kChannelGains[c]]) /
                                 (gain->range.max - gain->range.min));
    return light;
}

void CameraSettings::StoreGains(const ColorOfLight& light)
{
    // Green is the reference and gets its default. With half as much blue as green and a range 254
    // wide, blue goes log2(2) * 254 / 2 = 127 above its default.
    for (size_t c = 0; c < light.size(); ++c)
        if (const SimulatedOption* gain = m_model->Find(kChannelGains[c]))
            Store(kChannelGains[c],
                  gain->range.defaultValue + std::log2(light[1] / light[c]) * (gain->range.max - gain->range.min) / 2);
}

void CameraSettings::BalanceTo(const ColorOfLight& light)
{
    if (std::ranges::min(light) <= 0) return; // nothing to be seen
    StoreTemperature(light);
    StoreGains(light);
    // Read back from the stored values, so that it agrees with the options even where a range cut
    // them short.
    m_gray = m_model->Find(WhiteBalanceTemperature) ? LightOfTemperature() : LightOfGains();
}

ColorOfLight CameraSettings::BalanceGains() const
{
    // The strongest colour gets 1 and no other gets less, so white pixels aren't darkened: 0.71, 1
    // and 1.41 give about 2, 1.41 and 1.
    const double maximum = std::ranges::max(m_gray);
    return {maximum / m_gray[0], maximum / m_gray[1], maximum / m_gray[2]};
}

QRect CameraSettings::MeasuredArea(CameraArea area) const
{
    const bool hasChoice = area == CameraArea::WhiteBalance && HasBalanceModes(*m_model);
    const auto found = areas.find(area);
    return found == areas.end() || (hasChoice && (*this)[AutoWhiteBalance] == kByAll) ? QRect() : found->second;
}

QRect FittingRegion(const QRect& wanted, QSize whole, int minSize)
{
    const QRect inside = wanted & QRect(QPoint(), whole);
    if (inside.isEmpty() || inside.size() == whole) return {};
    const auto pairs = [](int pixels) { return pixels / 2 * 2; };
    // Raising a small region to minSize can push it over the edge, so its corner moves back: of
    // 640 pixels with a minimum of 16, 4 pixels at 636 become 16 at 624. This needs a whole that
    // is no smaller than minSize.
    const QSize size(std::max(minSize, pairs(inside.width())), std::max(minSize, pairs(inside.height())));
    return {QPoint(std::min(pairs(inside.x()), whole.width() - size.width()),
                   std::min(pairs(inside.y()), whole.height() - size.height())),
            size};
}
