/*
 * Sets BitDepth to the sample bits of the pixel format whenever that format changes.
 */
#include "platform/sarnix/simulated/simulateddevice.h"

using enum CameraOptionCode;

namespace {

// The bit depth follows the pixel format.
class PixelFormats : public SimulatedDevice {
public:
    void OnChanged(CameraSettings& settings, const CameraSettings& before) override
    {
        // Other changes leave the depth alone, so one that is set later stands until the next
        // change of format.
        if (settings[PixelFormat] != before[PixelFormat])
            settings.Put(BitDepth, InfoOf(PixelFormatCode(settings[PixelFormat])).sampleBits);
    }
};

} // namespace

std::unique_ptr<SimulatedDevice> MakePixelFormats(SimulatorHost&, const SimulatedModel& model)
{
    return model.Find(PixelFormat) ? std::make_unique<PixelFormats>() : nullptr;
}
