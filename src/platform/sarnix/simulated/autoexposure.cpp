#include "platform/sarnix/simulated/camerasettings.h"

#include <algorithm>
#include <cmath>

using enum CameraOptionCode;

namespace {

// The wanted brightness as a part of white. Cameras have different scales for it, with the same middle and width.
double TargetLevel(const CameraSettings& settings)
{
    constexpr double kMiddle = 120, kWidth = 204, kWhite = 255;
    for (const CameraOptionCode option : {AutoExposureTarget, ExposureCompensation})
        if (const SimulatedOption* found = settings.Model().Find(option)) {
            const OptionRange& range = found->range;
            return (kMiddle + kWidth * (settings[option] - range.defaultValue) / (range.max - range.min)) / kWhite;
        }
    return kMiddle / kWhite;
}

double LongestTime(const CameraSettings& settings)
{
    const SimulatedModel& model = settings.Model();
    if (model.Find(AutoExposureMaxTime)) return settings[AutoExposureMaxTime];
    constexpr double kSlow = 200'000;
    return model.Find(LowLight) && !settings[LowLight] ? model.frameSeconds * 1e6 : kSlow;
}

// Part of the way that is left, done with one frame.
double StepFraction(const CameraSettings& settings, double frameSeconds)
{
    const bool isGain = settings[AutoExposurePolicy] >= 2; // which it changes first
    const int damping = settings[isGain ? AutoExposureGainDamping : AutoExposureTimeDamping];
    const double seconds = 0.12 * (1 + damping / 10.0); // in which it does most of the way
    return 1 - std::exp(-frameSeconds / seconds);
}

// How far a white picture is too bright can't be seen. light: what would come next otherwise, as time times gain.
double ExposureWhenSaturated(const CameraSettings& settings, double light, double minimum, double maximum)
{
    const int policy = settings[OverExposurePolicy];
    if (policy == 0) return minimum;
    return policy == 1 ? light : std::min(light, maximum * policy / 1000);
}

} // namespace

void AdjustExposure(CameraSettings& settings, double measured, double frameSeconds)
{
    enum { TimeOnly, TimeFirst, GainOnly, GainFirst };
    const double wanted = TargetLevel(settings) / std::max(measured, 1e-3);
    if (std::abs(wanted - 1) < settings[AutoExposureThreshold] / 255.0) return;

    const SimulatedModel& model = settings.Model();
    const SimulatedOption &times = *model.Find(ExposureTime), *gains = model.Find(Gain);
    const double shortest = times.range.min, longest = std::max(shortest, LongestTime(settings));
    const OptionValue timeNow = settings[ExposureTime];
    const double gainNow = settings.GainPercent(settings[Gain]);
    const double leastGain = gains ? settings.GainPercent(gains->range.min) : gainNow;
    const double maxGain = model.Find(AutoExposureMaxGain) ? settings.GainPercent(settings[AutoExposureMaxGain])
                           : gains                         ? settings.GainPercent(gains->range.max)
                                                           : gainNow;
    double light = std::pow(wanted, StepFraction(settings, frameSeconds)) * timeNow * gainNow;
    if (measured > 0.99) light = ExposureWhenSaturated(settings, light, shortest * leastGain, longest * maxGain);

    // Lamps on mains current flicker twice in each period: whole ones look steady.
    const double flicker = std::array{1e6 / 120, 1e6 / 100, 0.0}[size_t(settings[LightSource])];
    const int policy = settings[AutoExposurePolicy];
    double time = light / std::array{gainNow, leastGain, gainNow, maxGain}[size_t(policy)];
    time = std::clamp(time, shortest, longest);
    if (flicker > 0 && time > flicker) time = std::floor(time / flicker) * flicker;
    if (policy != GainOnly) settings.Put(ExposureTime, times.range.Highest(time));
    if (policy != TimeOnly)
        settings.Put(Gain, std::lround(settings.GainOfPercent(std::min(light / settings[ExposureTime], maxGain))));

    constexpr double kFullStep = 60; // seconds; where the steps are coarse, a part of the way may round to none
    const bool isStuck = settings[ExposureTime] == timeNow && settings.GainPercent(settings[Gain]) == gainNow;
    if (isStuck && frameSeconds < kFullStep) AdjustExposure(settings, measured, kFullStep);
}
