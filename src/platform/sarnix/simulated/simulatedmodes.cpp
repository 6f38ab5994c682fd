#include "platform/sarnix/simulated/effects.h"
#include "platform/sarnix/simulated/simulateddevice.h"

using enum CameraOptionCode;

namespace {

// The black level counts in steps of the bit depth, and stays the same part of white when that changes.
class SensorModes : public SimulatedDevice {
public:
    void OnChanged(CameraSettings& settings, const CameraSettings&) override
    {
        const OptionValue highest = settings.Model().Find(BlackLevel)->range.max << (settings[BitDepth] - 8);
        const OptionValue before = settings.Range(BlackLevel)->max, level = settings[BlackLevel];
        if (before == highest) return;
        settings.SetRange(BlackLevel, {0, highest, 0});
        settings.Put(BlackLevel, (level * highest + before / 2) / before);
    }
};

} // namespace

void ApplySensorModes(Shot& shot, const CameraSettings& settings)
{
    shot.black = double(settings[BlackLevel]) / double(1 << settings[BitDepth]);

    // A higher conversion gain lifts the signal further above the noise of the readout. HDR reads with both.
    const bool hasMiddle = settings.Model().info.Has(CameraFlag::MiddleGain);
    const double gains[] = {1, 3, hasMiddle ? 1.7 : 1}, noises[] = {1, 0.5, hasMiddle ? 0.7 : 0.5};
    shot.gain *= gains[settings[ConversionGain]];
    shot.noisiness *= noises[settings[ConversionGain]];
    if (settings[LowNoise]) shot.noisiness *= 0.6;
    if (settings[HighFullWell]) shot.gain *= 0.5;
    if (settings[LowPower]) shot.temperature -= 3;

    constexpr int kAveraging = 1;
    shot.summed = int((settings[HardwareBinMethod] == kAveraging ? 1 : settings[HardwareBin]) *
                      (settings[DigitalBinAverage] ? 1 : settings[DigitalBin]));
}

std::unique_ptr<SimulatedDevice> MakeSensorModes(SimulatorHost&, const SimulatedModel& model)
{
    return model.Find(BlackLevel) ? std::make_unique<SensorModes>() : nullptr;
}
