// Counts the objects of a file, with holes filled and objects under 15 pixels dropped. Writes their numbers as a
// picture of 16 bits, and prints the count and the seconds.
//     bench_count otsu-dark|otsu-bright|watershed IMAGE LABELS.png [particles]
// The scene is the default one, which separates what touches; with "particles" only the watershed does.
#include "image/convert.h"
#include "image/pixels.h"
#include "platform/quandril/quandril.h"
#include "platform/sebrinox/segmentation.h"

#include <QCoreApplication>
#include <QElapsedTimer>
#include <cstdio>
#include <map>

namespace {
PackedDib LabelsOf(const SegmentationResult& result, int width)
{
    PackedDib labels(width, int(result.rows.size()), 16);
    const auto rows = EditRows<uint16_t>(labels);
    for (int y = 0; y < labels.Height(); ++y) {
        std::fill_n(rows[y], width, 0);
        for (const auto& span : result.rows[size_t(y)])
            std::fill(rows[y] + span.begin, rows[y] + span.end, uint16_t(span.id));
    }
    return labels;
}
} // namespace

int main(int argc, char** argv)
{
    const QCoreApplication application(argc, argv);
    const std::map<std::string, CountMethod> methods{{"otsu-dark", CountMethod::OtsuDark},
                                                     {"otsu-bright", CountMethod::OtsuBright},
                                                     {"watershed", CountMethod::Watershed}};
    if (argc < 4 || !methods.contains(argv[1])) {
        std::fprintf(stderr, "bench_count otsu-dark|otsu-bright|watershed IMAGE LABELS.png [particles]\n");
        return EXIT_FAILURE;
    }
    try {
        PackedDib image = Quandril_Open(QString::fromLocal8Bit(argv[2])).image;
        if (!IsDeepColorDib(image)) image = ExpandDibTo24(image);
        const CountScene scene = argc > 4 ? CountScene::Particles : CountScene::Grains;
        Progress progress;
        QElapsedTimer timer;
        timer.start();
        auto session = SegmentationSession::dulex_segm_init(image, {.scene = scene, .fillHoles = true});
        session.dulex_segm_pro({{{.method = methods.at(argv[1])}, {.minArea = 15}}}, progress);
        const SegmentationResult& result = *session.dulex_segm_result();
        std::printf("%zu objects, %.3f s\n", result.objects.size(), double(timer.nsecsElapsed()) / 1e9);
        Quandril_Save(QString::fromLocal8Bit(argv[3]), LabelsOf(result, image.Width()), {}, {});
    } catch (const Failure& failure) {
        std::fprintf(stderr, "%s\n", failure.what());
        return EXIT_FAILURE;
    }
}
