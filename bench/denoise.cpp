// Runs a file through one of the filters that denoise and enhance, as its dialog does, and prints the seconds.
//     bench_denoise nlm|bm3d|bilateral|smooth|unsharp|detail|clahe|llc IN OUT SLIDER...
// Sliders that aren't given keep their defaults.
#include "platform/quandril/quandril.h"
#include "process/enhancefilters.h"

#include <QCoreApplication>
#include <QElapsedTimer>
#include <cstdio>

int main(int argc, char** argv)
{
    const QCoreApplication application(argc, argv);
    const EnhanceFilter* filter = argc > 3 ? FindEnhanceFilter(argv[1]) : nullptr;
    if (!filter || argc - 4 > filter->sliders.size()) {
        std::fprintf(stderr, "bench_denoise FILTER IN OUT SLIDER...\n");
        return EXIT_FAILURE;
    }
    EnhanceSettings settings = filter->Defaults();
    for (int i = 0; i < argc - 4; ++i)
        settings.sliders[i] =
            std::clamp<double>(std::atoi(argv[4 + i]), filter->sliders[i].min, filter->sliders[i].max);
    try {
        const PackedDib image = Quandril_Open(QString::fromLocal8Bit(argv[2])).image;
        if (!filter->accepted.test(image)) throw Failure("ids_unsupportformat");
        Progress progress;
        QElapsedTimer timer;
        timer.start();
        const PackedDib result = filter->run(image, settings, progress);
        std::printf("%.3f s\n", double(timer.nsecsElapsed()) / 1e9);
        Quandril_Save(QString::fromLocal8Bit(argv[3]), result, {}, {});
    } catch (const Failure& failure) {
        std::fprintf(stderr, "%s\n", failure.what());
        return EXIT_FAILURE;
    }
}
