// What the overlays cost a frame of 3840 x 2160: 30 frames a second leave 33 ms for each. "copied": the camera still
// holds the frame, so the first mark copies it. Paint is what a change of the marks costs once.
//     ninja bench_overlay && QT_QPA_PLATFORM=offscreen bin/bench_overlay
#include "capture/overlay/markerfigure.h"
#include "capture/overlay/textoverlay.h"
#include "capture/overlay/watermark.h"

#include <QGuiApplication>
#include <QPainter>
#include <benchmark/benchmark.h>

namespace {

constexpr QSize kSize(3840, 2160);

Stamp Marks(QSize watermark)
{
    auto source = std::make_shared<WatermarkSource>();
    source->picture = TransparentImage(watermark);
    source->picture.fill(qRgba(60, 80, 100, 128));
    QImage canvas = TransparentImage(kSize);
    QPainter painter(&canvas);
    PaintWatermark(painter, {source, kSize, {}, 0}, kSize, 0);
    PaintMarker(painter, {.kind = MarkerKind::CrossAndCircle, .graduated = true, .size1 = 100, .size2 = 100}, kSize,
                20);
    painter.end();
    return {canvas, {}};
}

void Frame(benchmark::State& state, QSize watermark)
{
    PackedDib frame(kSize.width(), kSize.height(), 24);
    std::fill_n(frame.EditBits(), frame.Stride() * frame.Height(), uint8_t(90));
    const Stamp marks = Marks(watermark);
    CornerText text{{}, {QPoint(), kSize},     QStringLiteral("2026-01-02 03:04:05"),
                    {}, QStringLiteral("40X"), {400, QStringLiteral("50 µm")}};
    for (auto _ : state) {
        const PackedDib held = state.range(0) ? frame : PackedDib();
        text.clarity = QString::number(ClarityFactor(frame)); // changes with every frame, and so does the text's stamp
        marks.BlendInto(frame);
        PaintCornerText(text).BlendInto(frame);
    }
}

void Paint(benchmark::State& state)
{
    for (auto _ : state)
        benchmark::DoNotOptimize(Marks({600, 300}));
}

void Measure(auto* benchmark)
{
    benchmark->Unit(benchmark::kMillisecond)->MeasureProcessCPUTime()->UseRealTime();
}

BENCHMARK_CAPTURE(Frame, logo, QSize(600, 300))->ArgName("copied")->DenseRange(0, 1)->Apply(Measure);
BENCHMARK_CAPTURE(Frame, covered, kSize)->ArgName("copied")->DenseRange(0, 1)->Apply(Measure);
BENCHMARK(Paint)->Apply(Measure);

} // namespace

int main(int argc, char** argv)
{
    const QGuiApplication application(argc, argv); // for the fonts
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
}
