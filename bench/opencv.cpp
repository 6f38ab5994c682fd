// Tables, curves, resizing and turning of 20 megapixels on all cores, beside OpenCV with the same method; and auto
// level of 48 bits beside 24. Prints the best of several runs, which alternate.
//     ninja bench_opencv && bin/bench_opencv
#include "image/adjust.h"
#include "image/dib.h"
#include "image/resample.h"
#include "image/tone.h"
#include "picture.h"
#include "platform/sebrinox/cvimage.h"
#include "platform/sebrinox/resize.h"

#include <chrono>
#include <cstdio>
#include <opencv2/imgproc.hpp>

namespace {

using Work = std::function<void()>;

void Compare(const std::string& name, const Work& own, const Work& other)
{
    double best[] = {1e9, 1e9};
    for (int run = 0; run < 24; ++run) {
        const auto start = std::chrono::steady_clock::now();
        run % 2 ? other() : own();
        const std::chrono::duration<double, std::milli> time = std::chrono::steady_clock::now() - start;
        best[run % 2] = std::min(best[run % 2], time.count());
    }
    std::printf("%-32s %7.1f ms %7.1f ms %5.2f\n", name.c_str(), best[0], best[1], best[0] / best[1]);
}

// As a command does it: the history holds the picture too, so the result is a new block.
Work On(const PackedDib& picture, std::function<void(PackedDib&, Progress&)> routine)
{
    return [=] {
        PackedDib image = picture;
        Progress progress;
        routine(image, progress);
    };
}

void CompareTables(const PackedDib& picture)
{
    CurveTables curves;
    curves.fill(IdentityCurve());
    cv::Mat result, one(1, 256, CV_8UC1), three(1, 256, CV_8UC3);
    cv::randu(one, 0, 256);
    cv::randu(three, 0, 256);
    Compare("gamma : cv::LUT", On(picture, [](PackedDib& image, Progress&) { DibGamma(image, 0.7); }),
            [&] { cv::LUT(ReadMat(picture), one, result); });
    Compare("curves : cv::LUT", On(picture, [&](PackedDib& image, Progress&) { DibApplyCurves(image, curves); }),
            [&] { cv::LUT(ReadMat(picture), three, result); });
    for (const auto& [name, model] : {std::pair{"HSI", ColorModel::Hsi}, {"HLS", ColorModel::Hls}})
        Compare(name + std::string(" : cv::cvtColor to HLS"),
                On(picture, [model](PackedDib& image, Progress&) { DibAdjustColor(image, model, 20, 10, 10); }),
                [&] { cv::cvtColor(ReadMat(picture), result, cv::COLOR_BGR2HLS); });
}

void CompareResampling(const PackedDib& picture, const std::string& name, ResizeMethod method, int flag)
{
    cv::Mat result;
    for (const int percent : {70, 130}) {
        const QSize size = QSize(picture.Width(), picture.Height()) * percent / 100;
        Compare("resize " + name + " " + std::to_string(percent) + " %",
                On(picture, [=](PackedDib& image, Progress& progress) { DibResize(image, size, method, progress); }),
                [&] {
                    cv::resize(ReadMat(picture), result, {size.width(), size.height()}, 0, 0, flag);
                });
    }
    if (method > ResizeMethod::Bicubic) return;
    const auto quality = method == ResizeMethod::Bilinear ? Interpolation::Bilinear : Interpolation::Bicubic;
    const QRect whole(0, 0, picture.Width(), picture.Height());
    const QTransform t = RotationTransform(whole.size(), 30);
    const QSize size = t.mapRect(whole).size();
    const cv::Matx23d matrix(t.m11(), t.m21(), t.dx(), t.m12(), t.m22(), t.dy());
    Compare("rotate " + name, On(picture, [=](PackedDib& image, Progress& p) { DibRotate(image, 30, quality, p); }),
            [&] {
                cv::warpAffine(ReadMat(picture), result, matrix, {size.width(), size.height()}, flag);
            });
}

} // namespace

int main()
{
    const PackedDib picture = Picture(24);
    CompareTables(picture);
    CompareResampling(picture, "bilinear", ResizeMethod::Bilinear, cv::INTER_LINEAR);
    CompareResampling(picture, "bicubic", ResizeMethod::Bicubic, cv::INTER_CUBIC);
    CompareResampling(picture, "area", ResizeMethod::Area, cv::INTER_AREA);
    CompareResampling(picture, "Lanczos", ResizeMethod::Lanczos, cv::INTER_LANCZOS4);
    const auto autoLevel = [](PackedDib& image, Progress&) { DibAutoLevel(image, 0.05, 0.95); };
    Compare("auto level, 48 : 24 bits", On(Picture(48), autoLevel), On(picture, autoLevel));
}
