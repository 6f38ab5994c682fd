/*
 * Drives simulated lenses, wheels and coolers through time without a running camera and checks
 * what they do to the settings and to the light. DeviceBench is the host of one device: an option
 * goes through Edit, which reports the change to the device, and Wait lets time pass through the
 * same Edit, so both end in OnChanged. Frame and Light then ask the device what a picture taken
 * now would get. Other tests call DrawSlide, FrameSeconds and ApplyEffects directly, with no
 * device between.
 */
#include "base/failure.h"
#include "image/pixels.h"
#include "platform/sarnix/filterwheel.h"
#include "platform/sarnix/lens.h"
#include "platform/sarnix/simulated/effects.h"
#include "platform/sarnix/simulated/framemaker.h"
#include "platform/sarnix/simulated/simulateddevice.h"

#include <gtest/gtest.h>

using enum CameraOptionCode;

namespace {

// The name is given without its "simulated-" prefix and must be in the list, since the result is a
// reference to the entry itself.
const SimulatedModel& ModelOf(const char* name)
{
    const QString id = QLatin1String("simulated-") + QLatin1String(name);
    return *std::ranges::find(SimulatedModels(), id, [](const SimulatedModel& model) { return model.device.id; });
}

// One device of a simulated camera, with a clock that the test turns.
class DeviceBench : public SimulatorHost {
public:
    // The device is made with a host that is still being built. That works because settings is
    // declared before m_device and so already exists when make runs.
    DeviceBench(const char* model, DeviceMaker* make) : settings(ModelOf(model)), m_device(make(*this, ModelOf(model)))
    {
        // Comes only when m_device is set, because Edit goes through that pointer and a device may
        // call its host while it opens.
        m_device->OnOpened();
    }
    void Edit(const std::function<void(CameraSettings&)>& change) override
    {
        // The copy must be made before the change runs, or OnChanged would get the same values
        // twice and see no difference.
        const CameraSettings before = settings;
        change(settings);
        m_device->OnChanged(settings, before);
    }
    void put_Option(CameraOptionCode option, OptionValue value) override
    {
        Edit([&](CameraSettings&) { settings.Put(option, value); });
    }
    void Wait(double seconds)
    {
        // Time passes in ticks of 0.1 s: Wait(0.3) gives three calls of Advance, each with its own
        // OnChanged. Rounding keeps a product such as 2.9999 from losing a tick, and waits under
        // 0.05 s do nothing.
        for (int tick = 0; tick < std::lround(seconds * 10); ++tick)
            Edit([this](CameraSettings&) { m_device->Advance(settings, 0.1); });
    }
    CameraSettings Frame()
    {
        // BeforeFrame works on a copy, so what it sets for one picture never gets back into the
        // settings that the next tick starts from.
        CameraSettings frame = settings;
        m_device->BeforeFrame(frame);
        return frame;
    }
    double Light() // that reaches the sensor
    {
        // A new Shot for each call, so that effects do not pile up over repeated measurements.
        Shot shot;
        ApplyEffects(shot, Frame());
        return shot.light;
    }
    const CameraModelInfo& Model() const override { return settings.Model().info; }
    std::vector<CameraPart*> Parts() override { return {m_device.get()}; }
    void Start(CameraSink) override {}
    void Stop() override {}

    CameraSettings settings;

private:
    std::unique_ptr<SimulatedDevice> m_device;
};

} // namespace

TEST(SimulatedDevices, TheMotorTakesItsTime)
{
    DeviceBench motor("microscope", MakeFocusDrive);
    motor.put_Option(Focus, 900);
    motor.Wait(0.2);
    // Two ticks bring the motor only to 700 of the 900 asked for. It is read from Frame because
    // the picture has to follow the motor and not the request.
    EXPECT_EQ(motor.Frame()[Focus], 700);
    motor.Wait(1);
    EXPECT_EQ(motor.Frame()[Focus], 900);
}

TEST(SimulatedDevices, AutofocusFindsTheFocusOfItsCell)
{
    DeviceBench lens("his", MakeFocusDrive);
    lens.put_Option(Focus, 100);
    lens.Wait(1);
    EXPECT_EQ(lens.settings[FocusValue], 3) << "out of focus";
    lens.put_Option(FocusMode, 2);
    lens.Wait(0.3);
    EXPECT_EQ(lens.settings[FocusValue], 2) << "focusing";
    lens.Wait(2);
    EXPECT_EQ(lens.settings[Focus], 500);
    EXPECT_EQ(lens.settings[FocusValue], 1);
    EXPECT_EQ(lens.settings[FocusMode], 0) << "once is over";

    // The mode that stays on comes first, so a new cell alone must start the search again: it ends
    // at 440 instead of 500, and the mode is still 1.
    lens.put_Option(FocusMode, 1);
    lens.put_Option(FocusCell, 0);
    lens.Wait(1);
    EXPECT_EQ(lens.settings[Focus], 440);
    EXPECT_EQ(lens.settings[FocusMode], 1);
}

TEST(SimulatedDevices, TheZoomLensRefocusesAndResets)
{
    DeviceBench lens("network-gains", MakeFocusDrive);
    lens.put_Option(ZoomFactor, 30);
    lens.Wait(0.5);
    EXPECT_DOUBLE_EQ(lens.Frame().optics.zoom, 2);
    lens.Wait(2);
    EXPECT_EQ(lens.settings[FocusMode], 1);
    EXPECT_GT(lens.settings[Focus], 600);
    // Zooming shifts the motor position that is sharp. The setting is therefore above 600, while
    // the frame gets 500, the value at which the slide is drawn sharp.
    EXPECT_EQ(lens.Frame()[Focus], 500) << "the picture is sharp again";

    lens.put_Option(FocusMode, 3);
    lens.Wait(3);
    EXPECT_DOUBLE_EQ(lens.Frame().optics.zoom, 1);
    EXPECT_EQ(lens.settings[Focus], 500);
    EXPECT_EQ(lens.settings[FocusMode], 0);
}

TEST(SimulatedDevices, ZoomMagnifiesAboutTheMiddle)
{
    const LightField wide = DrawSlide({.sensor = {400, 200}, .focus = 500});
    const LightField near = DrawSlide({.sensor = {400, 200}, .focus = 500, .zoom = 2});
    double magnified = 0, unmoved = 0;
    // Doubled offsets stay inside the picture: x runs from 20 to 378 of 400 and y from 20 to 178
    // of 200. For x = 10, the near picture at 220 must look like the wide one at 210, not at 220.
    for (int y = -40; y < 40; ++y)
        for (int x = -90; x < 90; ++x) {
            const int seen = near.At(200 + 2 * x, 100 + 2 * y)[1];
            magnified += std::abs(seen - wide.At(200 + x, 100 + y)[1]);
            unmoved += std::abs(seen - wide.At(200 + 2 * x, 100 + 2 * y)[1]);
        }
    EXPECT_LT(magnified, unmoved / 5);
}

TEST(SimulatedDevices, TheLensStopsDownAndKeepsToItsWorkingDistance)
{
    DeviceBench bench("trigger-stills", MakeFocusDrive);
    ILens& lens = *bench.Query<ILens>();
    const double before = bench.Light();
    // The number counts steps of a third of a stop, as in the list below, where 4 becomes 5.6
    // after three. Three steps are one stop, which halves the light.
    lens.put_LensFNumber(lens.get_LensStatus().fNumber + 3);
    bench.Wait(1);
    EXPECT_DOUBLE_EQ(bench.Light(), before / 2);

    // The working distance stops the search at 250, short of the sharp 500. It still counts as
    // finished, so Once falls back to Manual.
    lens.put_LensAfMode(LensAfMode::Once, {true, 10, 30});
    bench.Wait(2);
    EXPECT_EQ(lens.get_LensStatus().focus, 250);
    EXPECT_EQ(bench.settings[FocusValue], 4) << "too far";
    EXPECT_EQ(lens.get_LensAfMode(), LensAfMode::Manual);

    // Eight names for 10 to 18 mean that one end is left out. A range that reaches too far gives
    // an empty list, not a shortened one.
    EXPECT_EQ(FNumbersBetween(10, 18).join(u' '), QLatin1String("4 4.5 5 5.6 6.3 7.1 8 9"));
    EXPECT_TRUE(FNumbersBetween(10, 30).isEmpty());
}

TEST(SimulatedDevices, TheWheelTurnsItsFiltersIntoTheLight)
{
    for (const bool unidirectional : {false, true}) {
        DeviceBench bench("telescope", MakeFilterWheel);
        IFilterWheel& wheel = *bench.Query<IFilterWheel>();
        const double clear = bench.Light();
        wheel.MoveTo(6, unidirectional);
        EXPECT_EQ(wheel.Slot(), std::nullopt);
        bench.Wait(0.5);
        // From slot 0, slot 6 is one step backwards but six steps forwards, so after half a second
        // only the wheel that may turn both ways has arrived.
        EXPECT_EQ(wheel.Slot().has_value(), !unidirectional) << "the last slot is one step back";
        bench.Wait(2);
        EXPECT_EQ(wheel.Slot(), 6);
        EXPECT_LT(bench.Light(), clear / 10);
        EXPECT_THROW(wheel.MoveTo(7, false), Failure);
        wheel.Calibrate();
        bench.Wait(3);
        EXPECT_EQ(wheel.Slot(), 0);
    }
}

TEST(SimulatedDevices, TheFanHelpsTheCoolerAndTheHeaterDriesTheWindow)
{
    DeviceBench cooler("telescope", MakeCooler);
    const double dry = cooler.Light();
    // The fan is stopped before cooling starts, so that finding it at 1 later shows that the
    // cooler switched it on. In the other order, stopping it would end the cooling, as the last
    // check shows.
    cooler.put_Option(Fan, 0);
    cooler.put_Option(CoolingTarget, -400);
    cooler.put_Option(Cooling, 1);
    cooler.Wait(120);
    EXPECT_EQ(cooler.settings[Fan], 1);
    // At full power the sensor stops at -150, far from the target of -400. The faster fan below
    // moves that limit to -250.
    EXPECT_EQ(cooler.settings[SensorTemperature], -150);
    EXPECT_EQ(cooler.settings[CoolingPower], 100);
    EXPECT_LT(cooler.Light(), 0.9 * dry);

    cooler.put_Option(Fan, 3);
    cooler.put_Option(Heat, 4);
    cooler.Wait(120);
    EXPECT_EQ(cooler.settings[SensorTemperature], -250);
    EXPECT_NEAR(cooler.Light(), dry, 0.001);
    cooler.put_Option(Fan, 0);
    EXPECT_EQ(cooler.settings[Cooling], 0);
}

TEST(SimulatedDevices, TheReadoutSetsThePace)
{
    const struct {
        const char* model;
        CameraOptionCode option;
        int value;
        double rate;
    } rows[] = {{"trigger", Bandwidth, 50, 15},       {"trigger", Lanes, 0, 7.5},
                {"trigger", Readout, 1, 23.08},       {"trigger", FrameRateLimit, 125, 12.5},
                {"trigger-plain", SpeedLevel, 2, 15}, {"trigger-plain", Overclock, 300, 60},
                {"sam", VideoCodec, 1, 8.44},         {"network", VideoCodec, 2, 30}};
    for (const auto& row : rows) {
        CameraSettings settings(ModelOf(row.model));
        settings.Put(row.option, row.value);
        EXPECT_NEAR(1 / FrameSeconds(settings), row.rate, 0.01) << CameraOptionName(row.option);
    }

    DeviceBench camera("microscope", MakeFrameRateRange);
    // Written past Edit, so the device hears nothing of it until the next option is put.
    camera.settings.resolution = 1;
    camera.put_Option(Skip, 1);
    EXPECT_EQ(camera.settings[FrameRateLimit], 600) << "the highest rate follows its range";
    // A rate below the maximum is a choice and survives when the range shrinks from 600 to 300.
    camera.put_Option(FrameRateLimit, 100);
    camera.put_Option(Skip, 0);
    EXPECT_EQ(camera.settings.Range(FrameRateLimit)->max, 300);
    EXPECT_EQ(camera.settings[FrameRateLimit], 100);
}

// On a grey picture with a hot pixel at (2, 2), a dead one at (5, 2) and a bright one at (8, 2).
TEST(SimulatedDevices, SensorOptionsChangeThePicture)
{
    const struct {
        const char* model;
        std::vector<std::pair<CameraOptionCode, int>> options;
        QPoint place;
        int before, after;
    } rows[] = {
        {"microscope", {{HotPixelThreshold, 90}}, {2, 2}, 255, 100},
        {"microscope", {{HotPixelThreshold, 30}}, {2, 2}, 255, 255},
        {"microscope", {{HotPixelThreshold, 90}}, {5, 2}, 0, 0},
        {"microscope", {{DeadPixelThreshold, 90}}, {5, 2}, 0, 100},
        {"microscope", {{AdOffset, -200}}, {0, 0}, 100, 50},
        {"trigger-stills", {{AntiBlooming, 13}}, {2, 5}, 255, 100},
        {"trigger-stills", {{HdrK, 800}}, {8, 2}, 240, 120},
        {"trigger-stills", {{HdrK, 800}, {HdrThreshold, 4000}}, {8, 2}, 240, 240},
        {"trigger-stills", {{HdrB, 2570}}, {8, 2}, 240, 250},
        {"trigger-stills", {{ShutterMode, 1}}, {0, 5}, 100, 110},
        {"telescope", {{ExposureTime, 2000}}, {0, 0}, 100, 50},
        {"telescope", {{ExposureTime, 2000}, {AntiShutterEffect, 1}}, {0, 0}, 100, 100},
        {"his", {{BitRate, 10}}, {3, 3}, 100, 255},
        {"his", {{BitRate, 10}, {VideoCodec, 1}}, {3, 3}, 100, 100},
        {"network", {{VideoCodec, 2}}, {3, 3}, 100, 255},
        {"network", {{BitRate, 15 * 1024}}, {3, 3}, 100, 255},
        {"network", {{BitRate, 15 * 1024}, {VideoCodec, 1}}, {3, 3}, 100, 100},
    };
    for (const auto& row : rows) {
        SCOPED_TRACE(CameraOptionName(row.options.back().first));
        CameraSettings settings(ModelOf(row.model));
        // Paints the picture anew on each call and reads the settings by reference, so the second
        // call differs from the first only by the options of its row. At (2, 5) the default
        // already gives 255 where 100 was painted: the white pixel at (2, 2) streaks down its
        // column.
        const auto take = [&] {
            PackedDib image(12, 10, 24);
            const auto pixels = EditRows<Bgr<uint8_t>>(image);
            for (int y = 0; y < 10; ++y)
                std::fill_n(pixels[y], 12, Bgr<uint8_t>{100, 100, 100});
            pixels[2][2] = {255, 255, 255};
            pixels[2][5] = {0, 0, 0};
            pixels[2][8] = {240, 240, 240};
            ApplyEffects(image, settings, EffectStage::Sensor);
            if (settings.Range(BitRate)) ApplyEffects(image, settings, EffectStage::Levelled);
            return ReadRows<Bgr<uint8_t>>(image)[row.place.y()][row.place.x()].green;
        };
        EXPECT_EQ(take(), row.before);
        for (const auto& [option, value] : row.options)
            settings.Put(option, value);
        EXPECT_EQ(take(), row.after);
    }
}
