// The browser: how soon a folder of 10,000 images is on the screen and how long a step of scrolling takes; and a screen
// of 20-megapixel JPEGs with a cold cache, as "ratio" to decoding them whole. "cpu_ratio" compares the processor's
// time instead: it tells what decoding at a reduced scale gains without the threads.
//   ninja -C build/release bench_browse && build/release/bin/bench_browse

#include "files/browser/browseview.h"
#include "picture.h"
#include "platform/quandril/quandril.h"
#include "view/fakeshell.h"

#include <QApplication>
#include <QElapsedTimer>
#include <QEventLoop>
#include <QFile>
#include <QScrollBar>
#include <benchmark/benchmark.h>
#include <ctime>

namespace {

// All with one picture.
QStringList FillFolder(const QTemporaryDir& folder, const PackedDib& image, int count, int quality)
{
    // The count must be at least 1, since the first path is used without a check.
    QStringList paths;
    for (int i = 0; i < count; ++i)
        paths << folder.filePath(QStringLiteral("capture-%1.jpg").arg(i));
    // Only the first file is encoded and the others are copies of it, which keeps the preparation
    // short. QFile::copy doesn't overwrite, so the folder has to be empty at the start.
    Quandril_Save(paths.first(), image, {}, {.quality = quality});
    for (const QString& path : paths.mid(1))
        QFile::copy(paths.first(), path);
    return paths;
}

// Runs the action on the calling thread and keeps the fraction: 2,500,000 ns become 2.5 ms.
double MillisecondsOf(const std::function<void()>& action)
{
    QElapsedTimer timer;
    timer.start();
    action();
    return double(timer.nsecsElapsed()) / 1e6;
}

// A browser in a window of fixed size, so that each run has the same room for cells. The frame is
// built with the shell, so the shell must be declared first; both exist when the constructor's
// body hands the frame over.
struct OpenBrowser {
    OpenBrowser()
    {
        shell.CreateChildFrame(frame);
        shell.Window()->resize(1366, 768);
        shell.Window()->show();
        // Handles the events of showing and resizing now, so that they don't count in the first
        // measurement.
        QApplication::processEvents();
    }
    // Sleeps between events instead of spinning, and returns at once if the thumbnails are already
    // complete. Loading goes on while events are handled here.
    void WaitForThumbnails() const
    {
        while (!frame->Model().ThumbnailsComplete())
            QApplication::processEvents(QEventLoop::WaitForMoreEvents);
    }
    FakeShell shell;
    CBrowseFrame* frame = new CBrowseFrame(shell);
};

void LargeFolder(benchmark::State& state)
{
    const QTemporaryDir folder;
    PackedDib image(200, 150, 24);
    std::fill_n(image.EditBits(), image.Stride() * image.Height(), 128);
    FillFolder(folder, image, 10000, 92);
    for ([[maybe_unused]] auto step : state) {
        OpenBrowser browser;
        CBrowseView& cells = browser.frame->Cells();
        // The grab makes the cells paint themselves inside the measured time; without it,
        // ShowFolder could return before anything is drawn.
        state.counters["shown_ms"] = MillisecondsOf([&] {
            browser.frame->ShowFolder(folder.path());
            cells.grab();
        });
        // Loading has to end first, or its work would mix with the times of scrolling.
        browser.WaitForThumbnails();
        constexpr int kSteps = 100;
        // The mean of 100 page steps: 250 ms in all would give 2.5 ms. Unlike update(), repaint()
        // draws before it returns, so each step includes its drawing.
        state.counters["scroll_step_ms"] =
            MillisecondsOf([&] {
                for (int i = 0; i < kSteps; ++i) {
                    cells.verticalScrollBar()->triggerAction(QScrollBar::SliderPageStepAdd);
                    cells.viewport()->repaint();
                }
            }) /
            kSteps;
        state.counters["all_images_ms"] = MillisecondsOf([&] { browser.frame->AllImages(); });
    }
}

void ColdScreen(benchmark::State& state)
{
    const QTemporaryDir folder;
    const QStringList paths = FillFolder(folder, Photo(), 40, int(state.range()));
    for ([[maybe_unused]] auto step : state) {
        OpenBrowser browser;
        // std::clock counts the processor time of the whole process, with that of its worker
        // threads, while MillisecondsOf takes the time on the clock.
        const std::clock_t start = std::clock();
        const double thumbnails = MillisecondsOf([&] {
            browser.frame->ShowFolder(folder.path());
            browser.WaitForThumbnails();
        });
        const std::clock_t between = std::clock();
        const double whole = MillisecondsOf([&] {
            // Opens the files one after another on this thread, as the measure for both ratios.
            // Thumbnails in 400 ms against 2,000 ms here give a ratio of 0.2; below 1 the
            // thumbnails are faster.
            for (const QString& path : paths)
                Quandril_Open(path);
        });
        state.counters["thumbnails_ms"] = thumbnails;
        state.counters["ratio"] = thumbnails / whole;
        state.counters["cpu_ratio"] = double(between - start) / double(std::clock() - between);
    }
}

BENCHMARK(LargeFolder)->Iterations(1)->Unit(benchmark::kMillisecond);
// One iteration, since a second would show the same files again and no longer start cold.
BENCHMARK(ColdScreen)->ArgName("quality")->Arg(85)->Arg(92)->Iterations(1)->Unit(benchmark::kMillisecond);

} // namespace

int main(int argc, char** argv)
{
    // Must come before QApplication, which chooses its platform plugin when it is constructed.
    // Offscreen needs no display.
    qputenv("QT_QPA_PLATFORM", "offscreen");
    const QApplication application(argc, argv);
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
}
