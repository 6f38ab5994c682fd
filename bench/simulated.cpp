// What the simulated cameras cost for each frame, on one core: with 30 frames a second, 33 ms are the whole core.
//     ninja bench_simulated && bin/bench_simulated
#include "platform/sarnix/simulated/simulated.h"
#include "platform/sarnix/simulated/framemaker.h"

#include <benchmark/benchmark.h>

using enum CameraOptionCode;

namespace {

// Measures what a simulated camera spends on a frame. Frame sets one option, has the maker draw
// its scene before the clock starts and then takes frames at rising times. Refocus changes the
// focus before each frame, so its time includes the drawing. The kind serves as an index into
// SimulatedModels, so the two have to keep the same order.
void Frame(benchmark::State& state, SimulatedKind kind, int resolution, CameraOptionCode option, int value)
{
    const SimulatedModel& model = SimulatedModels()[size_t(kind)];
    CameraSettings settings(model);
    settings.resolution = resolution;
    settings.Put(option, value);
    FrameMaker maker(model);
    double seconds = 0;
    maker.Take(settings, seconds); // draws the scene
    // The time passed in rises by 33 ms per frame, as at 30 frames a second.
    for (auto _ : state)
        benchmark::DoNotOptimize(maker.Take(settings, seconds += 0.033));
}

// Turning the focus draws the scene anew each time.
void Refocus(benchmark::State& state, SimulatedKind kind)
{
    const SimulatedModel& model = SimulatedModels()[size_t(kind)];
    CameraSettings settings(model);
    FrameMaker maker(model);
    for (auto _ : state) {
        // Moves on by 7 and wraps within 400 to 599, so the new value differs from the last one:
        // 400 gives 407, and 599 gives 406.
        settings.Put(Focus, 400 + (settings[Focus] + 7) % 200);
        benchmark::DoNotOptimize(maker.Take(settings, 0));
    }
}

void Measure(auto* benchmark)
{
    benchmark->Unit(benchmark::kMillisecond)->MeasureProcessCPUTime()->UseRealTime();
}

BENCHMARK_CAPTURE(Frame, microscope_2160, SimulatedKind::Microscope, 0, BitDepth, 8)->Apply(Measure);
BENCHMARK_CAPTURE(Frame, microscope_1080, SimulatedKind::Microscope, 1, BitDepth, 8)->Apply(Measure);
BENCHMARK_CAPTURE(Frame, microscope_2160_48_bits, SimulatedKind::Microscope, 0, BitDepth, 12)->Apply(Measure);
// The option under test takes the place of BitDepth here, which keeps the value that the settings
// start with.
BENCHMARK_CAPTURE(Frame, microscope_2160_gamma, SimulatedKind::Microscope, 0, Gamma, 150)->Apply(Measure);
BENCHMARK_CAPTURE(Frame, microscope_2160_hue, SimulatedKind::Microscope, 0, Hue, 50)->Apply(Measure);
BENCHMARK_CAPTURE(Frame, telescope, SimulatedKind::Telescope, 0, BitDepth, 8)->Apply(Measure);
BENCHMARK_CAPTURE(Frame, telescope_16_bits, SimulatedKind::Telescope, 0, BitDepth, 16)->Apply(Measure);
BENCHMARK_CAPTURE(Refocus, microscope, SimulatedKind::Microscope)->Apply(Measure);
BENCHMARK_CAPTURE(Refocus, telescope, SimulatedKind::Telescope)->Apply(Measure);

} // namespace

BENCHMARK_MAIN();
