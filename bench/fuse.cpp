// Fuses a focus series from files as the program does, and prints the seconds and the peak memory.
//     bench_fuse [OPTION...] OUT SLICE...
// Without options: the first method with its default gains, aligned by shift and scale.
//     --weighting, --quick    another method
//     --rotate, --unaligned   another alignment
//     --neutral               all gains at 100
//     --cancel                instead: how long Cancel takes to act, at ten moments of the job
#include "multi/edf/edfcommand.h"
#include "multi/edf/settings.h"
#include "multi/sources.h"
#include "platform/quandril/quandril.h"

#include <QCoreApplication>
#include <QElapsedTimer>
#include <cstdio>
#include <future>
#include <sys/resource.h>

static void MeasureCancel(const QList<ChosenImage>& slices, const EdfOptions& options)
{
    for (int tenth = 0; tenth < 10; ++tenth) {
        Progress progress;
        auto job = std::async(std::launch::async, [&] { FuseImages(slices, options, progress); });
        while (job.wait_for(std::chrono::milliseconds(50)) != std::future_status::ready &&
               progress.Fraction() < tenth / 10.0) {
        }
        QElapsedTimer timer;
        timer.start();
        progress.Cancel();
        job.wait();
        std::printf("%d%%: %lld ms\n", 10 * tenth, timer.elapsed());
    }
}

int main(int argc, char** argv)
{
    const QCoreApplication application(argc, argv);
    QStringList arguments = application.arguments().mid(1);
    const auto has = [&](const char* option) { return arguments.removeAll(QLatin1String(option)) > 0; };
    EdfOptions options;
    options.method = has("--weighting") ? EdfMethod::Weighting : has("--quick") ? EdfMethod::Quick : options.method;
    options.alignMode = has("--rotate")      ? EdfAlignMode::Rotation
                        : has("--unaligned") ? EdfAlignMode::None
                                             : EdfAlignMode::ShiftScale;
    if (!has("--neutral"))
        for (const EdfSettings::Gain& gain : EdfSettings::kGains)
            options.params.*gain.member = gain.Of(options.method).defaultValue;
    options.params.autoReference = EdfSettings::kAutoReference.defaultValue;
    const bool cancels = has("--cancel");
    if (arguments.size() < 2) {
        std::fprintf(stderr,
                     "bench_fuse [--weighting|--quick] [--rotate|--unaligned] [--neutral] [--cancel] OUT SLICE...\n");
        return EXIT_FAILURE;
    }
    try {
        QList<ChosenImage> slices;
        for (const QString& path : arguments.mid(1))
            slices.push_back(ImageOfFile(path));
        if (cancels) {
            MeasureCancel(slices, options);
            return EXIT_SUCCESS;
        }
        Progress progress;
        QElapsedTimer timer;
        timer.start();
        const PackedDib result = FuseImages(slices, options, progress).image;
        const double seconds = double(timer.nsecsElapsed()) / 1e9;
        Quandril_Save(arguments.front(), result, {}, {});
        rusage usage{};
        getrusage(RUSAGE_SELF, &usage);
        std::printf("%.2f s, %.2f s with saving, peak %ld MB\n", seconds, double(timer.nsecsElapsed()) / 1e9,
                    usage.ru_maxrss / 1024);
    } catch (const Failure& failure) {
        std::fprintf(stderr, "%s\n", failure.what());
        return EXIT_FAILURE;
    }
}
