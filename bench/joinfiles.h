/*
 * Opens the images named after OUT, passes them with a Progress to the given work, saves the
 * joined picture and prints where each image went. The work can be anything callable that returns
 * JoinedImages, so each benchmark only has to supply its worker. A Failure from any step ends the
 * run with its message and a failing exit code.
 */
#pragma once

#include "multi/stitch/workers.h"
#include "platform/quandril/quandril.h"

#include <QCoreApplication>
#include <QElapsedTimer>
#include <clocale>
#include <cstdio>
#include <sys/resource.h>

// The main function of a benchmark whose arguments are OUT IMAGE...
template <class Work> int JoinFiles(int argc, char** argv, Work work)
{
    const QCoreApplication application(argc, argv);
    const QStringList arguments = application.arguments();
    // Must follow QCoreApplication, which sets the user's locale on Unix. A decimal comma would
    // break the comma-separated lines below.
    std::setlocale(LC_NUMERIC, "C");
    // The program's name, OUT and at least two images make 4.
    if (arguments.size() < 4) {
        std::fprintf(stderr, "%s OUT IMAGE IMAGE...\n", argv[0]);
        return EXIT_FAILURE;
    }
    try {
        QList<ChosenImage> images;
        for (const QString& path : arguments.mid(2))
            images.push_back(ImageOfFile(path));
        Progress progress;
        QElapsedTimer timer;
        timer.start();
        const JoinedImages result = work(images, progress);
        const double seconds = double(timer.nsecsElapsed()) / 1e9;
        Quandril_Save(arguments[1], result.image, {}, {});
        // The corners have the order of the images, so one index finds the title. An empty corner
        // marks an image left out.
        for (size_t index = 0; const std::optional<QPointF>& corner : result.corners) {
            std::printf("%s,", qPrintable(images[index++].title));
            if (corner)
                std::printf("%.2f,%.2f\n", corner->x(), corner->y());
            else
                std::puts("left out");
        }
        rusage usage{};
        getrusage(RUSAGE_SELF, &usage);
        // Linux gives ru_maxrss in kilobytes: 2,097,152 print as 2048 MB. It is the peak of the
        // whole process, with loading and saving.
        std::printf("%d x %d: %.2f s, %.2f s with saving, peak %ld MB\n", result.image.Width(), result.image.Height(),
                    seconds, double(timer.nsecsElapsed()) / 1e9, usage.ru_maxrss / 1024);
    } catch (const Failure& failure) {
        std::fprintf(stderr, "%s\n", failure.what());
        return EXIT_FAILURE;
    }
    return EXIT_SUCCESS;
}
