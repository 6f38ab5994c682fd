// Live stitching and live depth of field on the simulated microscopes, at 2 megapixels: the milliseconds for a frame
// beside those of one cv::phaseCorrelate. With a folder as argument, the results are written there.
#include "platform/sarnix/simulated/framemaker.h"
#include "platform/sebrinox/cvimage.h"
#include "platform/sebrinox/liveedf.h"
#include "platform/sebrinox/livestitch.h"

#include "image/convert.h"

#include <QCoreApplication>
#include <QElapsedTimer>
#include <QImage>
#include <cstdio>
#include <opencv2/imgproc.hpp>

namespace {

// Feeds a live session with frames of a simulated microscope, one for each tenth of a second of
// simulated time, and times only the adding. Run then prints the median and the ninth decile
// beside one phase correlation of the last frame. Both sessions belong to main, so their results
// can still be saved after the timing.
constexpr QSize kFrame(1920, 1080);

void Run(const char* id, LiveSession& session, double seconds)
{
    // The id must be that of a simulated model, since the result of the search is used without a
    // check.
    const SimulatedModel& model = *std::ranges::find(SimulatedModels(), QLatin1String(id),
                                                     [](const SimulatedModel& each) { return each.device.id; });
    FrameMaker maker(model);
    std::vector<double> times;
    PackedDib frame;
    QElapsedTimer timer;
    // Simulated time isn't waited for: 30 seconds give about 300 frames as fast as they can be
    // added. It must be above 0, as the median needs at least one time.
    for (double time = 0; time < seconds; time += 0.1) {
        frame = maker.Take(CameraSettings(model), time);
        // Started after Take, so that making the frame doesn't count.
        timer.start();
        session.Add(frame);
        times.push_back(double(timer.nsecsElapsed()) / 1e6);
    }
    cv::Mat gray;
    cv::cvtColor(ReadMat(frame), gray, cv::COLOR_BGR2GRAY);
    // cv::phaseCorrelate takes only floating-point images of one channel.
    gray.convertTo(gray, CV_32F);
    timer.start();
    cv::phaseCorrelate(gray, gray);
    std::ranges::sort(times);
    // Of 300 sorted times, the median is at index 150 and the ninth decile at 270.
    std::printf("%s: median %.1f ms, 9 of 10 within %.1f ms; cv::phaseCorrelate %lld ms\n", id, times[times.size() / 2],
                times[times.size() * 9 / 10], timer.elapsed());
}

} // namespace

int main(int argc, char** argv)
{
    const QCoreApplication application(argc, argv);
    const auto stitch = sebrinox_stitch_newV3(kFrame, {});
    Run("simulated-stage", *stitch, 30);
    const auto edf = sebrinox_edf_new(0, kFrame);
    Run("simulated-focus", *edf, 6);
    if (argc < 2) return 0;
    const QString folder = QString::fromLocal8Bit(argv[1]);
    // If the first picture can't be saved, the second isn't tried, and the program returns 1.
    const bool saved = ImageFromDib(stitch->Panorama(true)).save(folder + QStringLiteral("/stitch.png")) &&
                       ImageFromDib(edf->sebrinox_edf_readdata()).save(folder + QStringLiteral("/edf.png"));
    return saved ? 0 : 1;
}
