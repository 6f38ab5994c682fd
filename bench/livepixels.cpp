// A live frame of 3840 x 2160 with dark and flat field, histogram, levels and pseudo colour: 30 frames a second leave
// 33 ms for each. "work" is without the simulated sensor, whose part a real camera does itself.
//     ninja bench_livepixels && bin/bench_livepixels
#include "platform/sarnix/corrector.h"
#include "platform/sarnix/levels.h"
#include "platform/sarnix/simulated/effects.h"
#include "platform/sarnix/simulated/framemaker.h"

#include <benchmark/benchmark.h>

namespace {

// A frame goes through the correction of the sensor's faults, the effects of development, the
// levels with their histogram, and last the effects that follow them. Sensor times the frame maker
// alone, Work begins with a frame taken beforehand, and Both takes a new frame and goes on with
// the levels. Dark and flat field are captured once before the timed loop, so only their use is
// measured.
enum class Measured { Sensor, Work, Both };

void Frame(benchmark::State& state, Measured measured)
{
    const SimulatedModel& model = SimulatedModels().front();
    CameraSettings settings(model);
    FrameMaker maker(model);
    const PackedDib plain = maker.Take(settings, 0);
    const QSize size(plain.Width(), plain.Height());
    const SensorReadout readout{PictureToSensor(size, size, {}, 1, {})};

    Corrector corrector(model.info);
    // Each field needs its own scene: covered for dark, blank for flat. Capture has to come before
    // Collect, which is given what Capturing() returns. The dark field is already enabled when the
    // flat field is collected.
    for (const Correction correction : {Correction::DarkField, Correction::FlatField}) {
        settings.scene =
            correction == Correction::DarkField ? CameraSettings::Scene::Covered : CameraSettings::Scene::Blank;
        corrector.Capture(correction, 1);
        corrector.Collect(corrector.Capturing(), maker.Take(settings, 0), readout);
        corrector.Enable(correction, true);
    }
    // Otherwise the timed frames would still show the blank scene of the flat field.
    settings.scene = CameraSettings::Scene::Specimen;
    Leveller leveller;
    leveller.put_Levels({{10, 10, 10, 10}, {240, 240, 240, 240}});
    leveller.put_HistogramCallback([](const CameraHistogram& counts) { benchmark::DoNotOptimize(counts.data()); });
    // Sensor leaves out the correction and the pseudo colour, so that its frames cost only the
    // making.
    if (measured != Measured::Sensor) {
        settings.correct = [&](PackedDib& picture, const SensorReadout& read, bool) {
            corrector.Correct(picture, read);
        };
        settings.Put(CameraOptionCode::PseudoColorMap, 7);
    }

    for (auto _ : state) {
        // The steps below write into the frame's image, so Work begins again with the untouched
        // picture each time.
        CameraFrame frame{.image = measured == Measured::Work ? plain : maker.Take(settings, 0)};
        if (measured == Measured::Sensor) continue;
        // Only Work calls these itself; Both leaves the correction to the callback in the settings
        // given to the frame maker.
        if (measured == Measured::Work) {
            corrector.Correct(frame.image, readout);
            ApplyEffects(frame.image, settings, EffectStage::Developed);
        }
        leveller.Process(frame, leveller.get_Levels(), false);
        ApplyEffects(frame.image, settings, EffectStage::Levelled);
    }
}

void Measure(auto* benchmark)
{
    // Real time is what compares with the 33 ms of a frame; the processor time covers the whole
    // process, so it shows what worker threads add.
    benchmark->Unit(benchmark::kMillisecond)->MeasureProcessCPUTime()->UseRealTime();
}

BENCHMARK_CAPTURE(Frame, sensor, Measured::Sensor)->Apply(Measure);
BENCHMARK_CAPTURE(Frame, work, Measured::Work)->Apply(Measure);
BENCHMARK_CAPTURE(Frame, both, Measured::Both)->Apply(Measure);

} // namespace

BENCHMARK_MAIN();
