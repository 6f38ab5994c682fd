// The pixel routines on a picture of 20 megapixels, beside copying its memory.
//     ninja bench_pixels && bin/bench_pixels
#include "base/parallel.h"
#include "image/adjust.h"
#include "image/dib.h"
#include "image/rotate.h"
#include "picture.h"

#include <benchmark/benchmark.h>
#include <cstring>
#include <functional>

namespace {

// Times pixel routines beside two plain copies of the same memory, one on a single core and one on
// all. main registers each row of its table for three bit depths, and Measure hands the routine a
// fresh copy of one picture per iteration. Both memory copies return true just to fit the common
// signature.
bool CopyOnOneCore(PackedDib& image)
{
    PackedDib copy = image.NewLike();
    std::memcpy(copy.EditBits(), image.Bits(), size_t(image.Stride() * image.Height()));
    return true;
}

bool CopyOnAllCores(PackedDib& image)
{
    PackedDib copy = image.NewLike();
    const uint8_t* from = image.Bits();
    uint8_t* to = copy.EditBits();
    const int64_t stride = image.Stride();
    // Bands are separate ranges of rows with last excluded, so the writes don't overlap: rows 10
    // to 20 copy 10 * stride bytes at offset 10 * stride.
    ForEachBand(image.Height(), stride, [=](int64_t first, int64_t last) {
        std::memcpy(to + first * stride, from + first * stride, size_t((last - first) * stride));
    });
    return true;
}

// As a command does it: the history holds the picture too, so the result is a new block.
void Measure(benchmark::State& state, const std::function<bool(PackedDib&)>& routine)
{
    const PackedDib picture = Picture(int(state.range(0)));
    for (auto _ : state) {
        PackedDib image = picture;
        routine(image);
        benchmark::DoNotOptimize(image.Bits());
    }
    // Gives bytes per second, which can be compared across depths: 24 bits are 5472 * 3 * 3648
    // bytes, about 60 MB per iteration.
    state.SetBytesProcessed(state.iterations() * picture.Stride() * picture.Height());
}

} // namespace

int main(int argc, char** argv)
{
    const struct {
        const char* name;
        std::function<bool(PackedDib&)> routine;
    } rows[] = {
        {"memcpy, one core", CopyOnOneCore},
        {"memcpy, all cores", CopyOnAllCores},
        {"flip horizontal", DibFlipHorizontal},
        {"flip vertical", DibFlipVertical},
        {"invert", DibInvert},
        {"brightness", [](PackedDib& image) { return DibBrightness(image, 20); }},
        {"auto level", [](PackedDib& image) { return DibAutoLevel(image, 0.005, 0.995); }},
        {"gray", DibToGray},
        {"quarter turn", DibRotate90},
    };
    // 9 routines at 3 depths make 27 benchmarks, which have to be registered before the run. Real
    // time, since the CPU time of the calling thread would miss work on other cores.
    for (const auto& row : rows)
        benchmark::RegisterBenchmark(row.name, Measure, row.routine)
            ->Arg(24)
            ->Arg(48)
            ->Arg(16)
            ->ArgName("bits")
            ->Unit(benchmark::kMillisecond)
            ->UseRealTime();
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
}
