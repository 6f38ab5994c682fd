// A recorded frame of 3840 x 2160: the program's own work (taking it from the camera, handing it to screen and queue,
// converting it) beside that of the codec, in milliseconds of one core.
//     ninja bench_record && bin/bench_record
#include "platform/trelm/videowriter.h"
#include "platform/trelm/yuv.h"

#include <QTemporaryDir>
#include <benchmark/benchmark.h>
#include <ctime>

namespace {

constexpr int kWidth = 3840, kHeight = 2160, kFrames = 60;

// Soft structures that move, under a little noise.
std::vector<CameraFrame> Scene(int bitCount)
{
    std::vector<CameraFrame> frames;
    uint32_t noise = 1;
    for (int i = 0; i < 8; ++i) {
        PackedDib image(kWidth, kHeight, bitCount);
        uint8_t* bits = image.EditBits();
        std::vector<double> wave(size_t(image.Stride()));
        for (size_t x = 0; x < wave.size(); ++x)
            wave[x] = 100 * std::sin(double(x + 20 * size_t(i)) / 97);
        for (int64_t y = 0; y < kHeight; ++y) {
            const double height = std::cos(double(y) / 41);
            for (int64_t x = 0; x < image.Stride(); ++x) {
                noise = noise * 1664525 + 1013904223;
                bits[y * image.Stride() + x] = uint8_t(128 + height * wave[size_t(x)] + (noise >> 30));
            }
        }
        frames.push_back({.image = image});
    }
    return frames;
}

// Of all cores together, so that what else runs on the machine doesn't count.
double SecondsOf(const auto& action)
{
    const std::clock_t start = std::clock();
    action();
    return double(std::clock() - start) / CLOCKS_PER_SEC;
}

// A tap that changes a frame makes this copy.
double CopySeconds(const std::vector<CameraFrame>& scene)
{
    return SecondsOf([&] {
        for (int i = 0; i < kFrames; ++i) {
            PackedDib copy = scene[size_t(i) % scene.size()].image;
            benchmark::DoNotOptimize(copy.EditBits());
        }
    });
}

double ConvertSeconds(const std::vector<CameraFrame>& scene)
{
    static std::vector<uint8_t> y(size_t(kWidth) * kHeight), u(y.size() / 4), v(y.size() / 4);
    return SecondsOf([&] {
        for (int i = 0; i < kFrames; ++i)
            ConvertToYuv(scene[size_t(i) % scene.size()].image,
                         {y.data(), u.data(), v.data(), kWidth, kWidth / 2, false});
    });
}

double WriteSeconds(const std::vector<CameraFrame>& scene, const QString& path)
{
    RecordFile file(path);
    const auto writer = FindVideoWriter(path)(file, scene[0], {.frameRate = 30});
    return SecondsOf([&] {
        for (int i = 0; i < kFrames; ++i) {
            CameraFrame frame = scene[size_t(i) % scene.size()];
            frame.timestamp = uint64_t(i) * 33'333;
            writer->Write(frame);
        }
        writer->Flush();
        writer->Finish();
    });
}

void Record(benchmark::State& state, const char* extension)
{
    const auto scene = Scene(int(state.range(0)));
    double copy = 1e9, convert = 1e9, write = 1e9; // the fastest of each: what else runs on the machine only adds
    for ([[maybe_unused]] auto step : state) {
        const QTemporaryDir folder;
        copy = std::min(copy, CopySeconds(scene));
        convert = std::min(convert, ConvertSeconds(scene));
        write = std::min(write, WriteSeconds(scene, folder.filePath(QLatin1String(extension))));
    }
    const double scale = 1000.0 / kFrames;
    state.counters["copy_ms"] = copy * scale;
    state.counters["convert_ms"] = convert * scale;
    state.counters["codec_ms"] = (write - convert) * scale;
    state.counters["own_part"] = (copy + convert) / (write - convert);
}

void Measured(benchmark::internal::Benchmark* benchmark)
{
    benchmark->Arg(24)->Arg(48)->ArgName("bits")->Unit(benchmark::kMillisecond)->Iterations(5);
}
BENCHMARK_CAPTURE(Record, mp4, "video.mp4")->Apply(Measured);
BENCHMARK_CAPTURE(Record, avi, "video.avi")->Apply(Measured);

} // namespace

BENCHMARK_MAIN();
