// What a move of a slider of the colour composite costs: six channels of 20 megapixels, composed and shown.
//   bench_composite
#include "image/composite.h"
#include "image/display.h"
#include "picture.h"

#include <benchmark/benchmark.h>

static void SixChannels(benchmark::State& state)
{
    const int bitCount = int(state.range(0));
    std::vector<TintedChannel> channels;
    for (int i = 0; i < 6; ++i)
        channels.push_back({Picture(bitCount), qRgb(40 * i, 255 - 40 * i, 60), {40 + i, 60, 55}, {i, -i}});
    const QSize size(channels[0].image.Width(), channels[0].image.Height());
    DisplayImage display;
    for (auto _ : state) {
        display.SetImage(ComposeChannels(size, std::max(bitCount, 24), channels, {55, 50, 50}));
        display.Render(QRectF({}, size), size / 5);
    }
}
BENCHMARK(SixChannels)->Arg(8)->Arg(24)->Arg(48)->Unit(benchmark::kMillisecond)->UseRealTime()->MeasureProcessCPUTime();

BENCHMARK_MAIN();
