/*
 * Tests the simulated trigger lines, lamp output and guide port without a running camera. A Bench
 * stands in as host, creates one device and holds the settings it works on. The tests set up the
 * device through its interface, advance its time by hand and then read triggers or the optics that
 * the device changed, so nothing depends on the real clock.
 */
#include "platform/sarnix/iolines.h"
#include "platform/sarnix/simulated/simulateddevice.h"

#include <gtest/gtest.h>

using enum IoSetting;

namespace {

// Plays the camera for one device, with a time of its own.
class Bench : public SimulatorHost {
public:
    Bench(const char* id, DeviceMaker* make)
        : model(*std::ranges::find(SimulatedModels(), QString::fromLatin1(id),
                                   [](const SimulatedModel& each) { return each.device.id; })),
          settings(model), device(make(*this, model))
    {
    }
    const CameraModelInfo& Model() const override { return model.info; }
    void Edit(const std::function<void(CameraSettings&)>& change) override { change(settings); }
    void Start(CameraSink) override {}
    void Stop() override {}

    // The order matters: settings and device are built from model, and device, declared last, is
    // destroyed while the other two still exist.
    const SimulatedModel& model;
    CameraSettings settings;
    std::unique_ptr<SimulatedDevice> device;
};

} // namespace

TEST(SimulatedLines, PulsesTriggerFramesAsTheLinesAreSet)
{
    const struct {
        const char* what;
        int source, line;
        IoSetting setting;
        int value, frames;
    } rows[] = {{"a burst for each pulse", 0, 0, FramesPerTrigger, 2, 16},
                {"software alone", 5, 0, FramesPerTrigger, 1, 0},
                {"an output hears nothing", 1, 2, Direction, 1, 0},
                {"debounced away", 0, 0, DebouncerTime, 20'000, 0},
                {"two seconds late", 2, 3, TriggerDelay, 2'000'000, 4},
                {"every third", 3, 0, CounterValue, 3, 2},
                {"a low level holds", 0, 0, Activation, 3, 33},
                {"the counter counts edges", 3, 0, Activation, 3, 8}};
    for (const auto& row : rows) {
        Bench bench("simulated-trigger", MakeIoLines);
        // The range comes before the value, so that mode 2 is allowed when it is put.
        bench.settings.SetRange(CameraOptionCode::TriggerMode, {0, 2, 0});
        bench.settings.Put(CameraOptionCode::TriggerMode, 2);
        auto& lines = dynamic_cast<IIoLines&>(*bench.device);
        lines.put_Io(0, TriggerSource, row.source);
        lines.put_Io(row.line, row.setting, row.value);
        int frames = 0;
        for (int tick = 0; tick < 33; ++tick) {
            // An eighth of a second is exact in binary, so the ticks add up without rounding.
            bench.device->Advance(bench.settings, 0.125);
            frames += bench.device->TakeTriggers();
        }
        EXPECT_EQ(frames, row.frames) << row.what;
    }
}

TEST(SimulatedLines, TheLampBurnsWhileItsOutputIsHigh)
{
    const struct {
        const char* what;
        int mode;
        IoSetting setting;
        int value;
        // Transmission is 1 in the dark and 2 with the lamp on for the whole exposure; between
        // them it grows with the lit share. Of 10,000 a flash of 2500 gives 1.25, and so does a
        // delay of 7500, which leaves 2500. For this output only the lowest bit of UserValue
        // counts: 6 is binary 110 and leaves it dark.
        double light;
    } rows[] = {{"waiting for a trigger", 0, Inverter, 0, 1},         {"not waiting", 0, Inverter, 1, 2},
                {"half of the lines", 1, ExposureEndLine, 1080, 1.5}, {"a short flash", 2, StrobeDuration, 2500, 1.25},
                {"a late flash", 5, StrobeDelay, 7500, 1.25},         {"its own bit", 3, UserValue, 1, 2},
                {"the bits of the others", 3, UserValue, 6, 1}};
    for (const auto& row : rows) {
        Bench bench("simulated-trigger", MakeIoLines);
        bench.settings.Put(CameraOptionCode::ExposureTime, 10'000);
        auto& lines = dynamic_cast<IIoLines&>(*bench.device);
        lines.put_Io(1, OutputMode, row.mode);
        lines.put_Io(1, row.setting, row.value);
        bench.device->BeforeFrame(bench.settings);
        EXPECT_DOUBLE_EQ(bench.settings.optics.transmission, row.light) << row.what;
    }
}

TEST(SimulatedLines, TheMountTurnsAsLongAsThePulseLasts)
{
    Bench bench("simulated-telescope", MakeGuidePort);
    auto& port = dynamic_cast<IGuidePort&>(*bench.device);
    port.Pulse(GuideDirection::Right, 1500);
    bench.device->Advance(bench.settings, 1);
    EXPECT_FALSE(port.IsIdle());
    bench.device->Advance(bench.settings, 1);
    EXPECT_TRUE(port.IsIdle());
    // BeforeFrame() brings the movement into the optics. The aim is 15 for a pulse of 1.5 seconds,
    // though 2 seconds passed: the mount stopped when the pulse ended.
    bench.device->BeforeFrame(bench.settings);
    EXPECT_EQ(bench.settings.optics.aim, QPointF(15, 0));
}
