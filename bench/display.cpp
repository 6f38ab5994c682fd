// What a window does at each zoom and scroll step on a picture of 20 megapixels: it should stay below 16 ms.
//     ninja bench_display && bin/bench_display
#include "image/display.h"
#include "image/adjust.h"
#include "picture.h"

#include <benchmark/benchmark.h>

namespace {

constexpr QSize kWindows[] = {{1920, 1080}, {3840, 2160}};

// The part that a window shows at a zoom in percent, beginning a little further right each time.
void Show(DisplayImage& display, QSize window, double percent, int64_t step)
{
    const double zoom = percent / 100;
    const QSize shown = window.boundedTo((QSizeF(5472, 3648) * zoom).toSize());
    display.Render({QPointF(double(step % 50), 30) / zoom, QSizeF(shown) / zoom}, shown);
}

void Scroll(benchmark::State& state)
{
    DisplayImage display;
    display.SetImage(Picture(24));
    int64_t step = 0;
    for (auto _ : state)
        Show(display, kWindows[state.range(0)], double(state.range(1)), ++step);
}

// The wheel turned from the whole picture to single pixels and back.
void ZoomSteps(benchmark::State& state)
{
    DisplayImage display;
    display.SetImage(Picture(24));
    int64_t step = 0;
    for (auto _ : state) {
        constexpr int kPercents[] = {5, 8, 12, 17, 25, 33, 50, 67, 100, 200, 400, 800};
        Show(display, kWindows[state.range(0)], kPercents[++step % std::size(kPercents)], 0);
    }
}

// A new picture each time, as while a slider moves: the half-size copies are made anew, in the same memory.
void NewPicture(benchmark::State& state)
{
    DisplayImage display;
    const PackedDib pictures[] = {Picture(int(state.range(0))), Picture(int(state.range(0)))};
    int64_t step = 0;
    for (auto _ : state) {
        display.SetImage(pictures[++step % 2]);
        Show(display, kWindows[0], 29, 0);
    }
}

// The same with the adjustment itself.
void Preview(benchmark::State& state)
{
    DisplayImage display;
    const PackedDib start = Picture(24);
    int value = 0;
    for (auto _ : state) {
        PackedDib image = start;
        DibBrightness(image, ++value % 100 + 1);
        display.SetImage(image);
        Show(display, kWindows[0], 29, 0);
    }
}

BENCHMARK(Scroll)
    ->ArgNames({"4K", "percent"})
    ->ArgsProduct({{0, 1}, {10, 29, 50, 90, 100, 150, 400}})
    ->Unit(benchmark::kMillisecond)
    ->UseRealTime();
BENCHMARK(ZoomSteps)->ArgName("4K")->Arg(0)->Arg(1)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK(NewPicture)->ArgName("bits")->Arg(24)->Arg(48)->Arg(16)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK(Preview)->Unit(benchmark::kMillisecond)->UseRealTime();

} // namespace

BENCHMARK_MAIN();
