/*
 * Limits the exposure times to multiples of the flicker period of the chosen LightSource, and
 * restores the model's own range when that source has no period.
 */
#include "platform/sarnix/simulated/simulateddevice.h"

using enum CameraOptionCode;

namespace {

// With a lamp on mains current, exposures are whole periods of its flicker.
class AntiFlicker : public SimulatedDevice {
public:
    void OnChanged(CameraSettings& settings, const CameraSettings& before) override
    {
        if (settings[LightSource] == before[LightSource]) return;
        // Starting from the model's range keeps the limits of one source out of the next.
        OptionRange range = settings.Model().Find(ExposureTime)->range;
        if (const int period = std::array{1'000'000 / 120, 1'000'000 / 100, 0}[size_t(settings[LightSource])]) {
            // With a period of 8333, a maximum of 1,000,000 becomes 120 periods, 999,960.
            range = {period, range.max / period * period, range.defaultValue, period};
            range.defaultValue = range.Nearest(double(range.defaultValue));
        }
        settings.SetRange(ExposureTime, range);
    }
};

} // namespace

std::unique_ptr<SimulatedDevice> MakeAntiFlicker(SimulatorHost&, const SimulatedModel& model)
{
    const bool keepsToPeriods =
        KindOf(model.info.type) == CameraKind::Sdk || model.info.Has(CameraFlag::LightSetsExposure);
    return keepsToPeriods ? std::make_unique<AntiFlicker>() : nullptr;
}
