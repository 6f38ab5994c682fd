/*
 * Works out how long a simulated camera takes for a frame, and from that the highest frame rate it
 * offers. ReadoutSeconds turns the settings into the time of the readout; FrameRateRange makes it
 * the upper end of the FrameRateLimit option after a change, and FrameSeconds joins it with
 * exposure and limit. The limit counts tenths of a frame a second: a readout of 1/30 s allows 300.
 */
#include "platform/sarnix/engineering.h"
#include "platform/sarnix/pixelformat.h"
#include "platform/sarnix/simulated/readouteffects.h"
#include "platform/sarnix/simulated/simulateddevice.h"

#include <algorithm>
#include <cmath>

using enum CameraOptionCode;

namespace {

// To bring one frame from the sensor to the computer.
double ReadoutSeconds(const CameraSettings& settings)
{
    const SimulatedModel& model = settings.Model();
    const QSize resolution = model.info.resolutions[size_t(settings.resolution)];
    const int rows = settings.region.isEmpty() ? resolution.height() : settings.region.height();
    double seconds = std::max(model.frameSeconds, rows * model.rowSeconds);
    if (settings[Skip]) seconds *= double(resolution.height()) / model.info.resolutions.front().height();
    // The highest value is the fastest. Two steps below it the readout takes 2^2 = 4 times as
    // long.
    for (const CameraOptionCode doubles : {Lanes, SpeedLevel}) // with each step
        if (const auto range = settings.Range(doubles)) seconds *= std::exp2(range->max - settings[doubles]);
    if (settings[LowNoise]) seconds *= 2;
    if (settings.Range(Bandwidth)) seconds *= 100 / double(settings[Bandwidth]);
    if (const auto range = settings.Range(Overclock)) seconds /= 1 + double(settings[Overclock]) / double(range->max);
    if (!IsUncompressed(settings)) return seconds;
    constexpr double kBusBytesPerSecond = 35e6; // of USB 2
    // At two bytes a pixel, 1920 x 1080 needs 4147200 / 35e6 = 0.118 s, so the limit can't go
    // above 84.
    return std::max(seconds, 2.0 * resolution.width() * rows / kBusBytesPerSecond);
}

// The frame rate can be set as high as the readout allows. One that was the highest stays the highest.
class FrameRateRange : public SimulatedDevice {
public:
    explicit FrameRateRange(SimulatorHost& camera) : m_camera(camera) {}
    void OnOpened() override
    {
        // Changes nothing itself; it is made for the OnChanged that follows, which fits the range
        // to the settings at the start.
        m_camera.Edit([](CameraSettings&) {});
    }
    void OnChanged(CameraSettings& settings, const CameraSettings&) override
    {
        // Never null here, as MakeFrameRateRange asks the model for this option first.
        OptionRange range = *settings.Range(FrameRateLimit);
        // Has to be asked before the maximum is replaced below.
        const bool wasHighest = settings[FrameRateLimit] == range.max;
        range.max = range.defaultValue = std::max<OptionValue>(range.min, std::lround(10 / ReadoutSeconds(settings)));
        settings.SetRange(FrameRateLimit, range);
        if (wasHighest) settings.Put(FrameRateLimit, range.max);
    }

private:
    SimulatorHost& m_camera;
};

} // namespace

// HDR exposes twice, with high and with low gain.
int ExposureFactor(const CameraSettings& settings)
{
    return settings[PixelFormat] == OptionValue(PixelFormatCode::Hdr12) ? 2 : 1;
}

// With Readout set, exposure and readout follow each other: 20 ms and 33 ms make 53 ms. Otherwise
// they overlap and the longer one counts. A limit of 0 means none. The last step keeps a frame
// from being shorter than its exposure, whatever the percentage.
double FrameSeconds(const CameraSettings& settings)
{
    const double exposure = double(settings[ExposureTime] * ExposureFactor(settings)) * 1e-6;
    const double readout = ReadoutSeconds(settings) + (settings[Readout] ? exposure : 0);
    const OptionValue limit = settings[FrameRateLimit];
    const double paced = std::max(readout, limit ? 10.0 / double(limit) : 0) * 100 / FrameRatePercent();
    return std::max(paced, exposure);
}

std::unique_ptr<SimulatedDevice> MakeFrameRateRange(SimulatorHost& camera, const SimulatedModel& model)
{
    return model.Find(FrameRateLimit) ? std::make_unique<FrameRateRange>(camera) : nullptr;
}
