// Tables, curves, filters, resizing and turning of 20 megapixels on all cores, beside OpenCV with the same method; and
// auto level of 48 bits beside 24. Prints the best of several runs, which alternate.
//     ninja bench_opencv && bin/bench_opencv
#include "image/adjust.h"
#include "image/dib.h"
#include "image/filters/convolve.h"
#include "image/filters/morphology.h"
#include "image/filters/rank.h"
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

// Times two jobs in turn and prints the best time of each, with their ratio. The functions below
// pair a routine of the program with an OpenCV call, and main runs them one after another on a
// shared picture. Even runs take the first job and odd runs the second, so 24 runs give 12 to each
// side, and a slow spell of the machine tends to hit both. A ratio under 1 means the first was
// faster: 30 ms beside 40 ms prints 0.75. The jobs run before this returns, which lets callers
// capture their locals by reference.
void Compare(const std::string& name, const Work& own, const Work& other)
{
    // Milliseconds, and far above a real run, so the first run of each side replaces them.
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
    // Captures by value, since the routine is a parameter that is gone once On returns. The copy
    // made in each run keeps a routine from working on its own earlier result.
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
    // One table for all channels, and one with a column for each channel; cv::LUT wants 256
    // entries for 8-bit input. randu leaves out its upper bound, so the values run from 0 to 255.
    cv::Mat result, one(1, 256, CV_8UC1), three(1, 256, CV_8UC3);
    cv::randu(one, 0, 256);
    cv::randu(three, 0, 256);
    Compare("gamma : cv::LUT", On(picture, [](PackedDib& image, Progress&) { DibGamma(image, 0.7); }),
            [&] { cv::LUT(ReadMat(picture), one, result); });
    Compare("curves : cv::LUT", On(picture, [&](PackedDib& image, Progress&) { DibApplyCurves(image, curves); }),
            [&] { cv::LUT(ReadMat(picture), three, result); });
    // The own routine adjusts the colours, while OpenCV's side is the conversion to HLS alone,
    // without the way back.
    for (const auto& [name, model] : {std::pair{"HSI", ColorModel::Hsi}, {"HLS", ColorModel::Hls}})
        Compare(name + std::string(" : cv::cvtColor to HLS"),
                On(picture, [model](PackedDib& image, Progress&) { DibAdjustColor(image, model, 20, 10, 10); }),
                [&] { cv::cvtColor(ReadMat(picture), result, cv::COLOR_BGR2HLS); });
}

// Spreads the list of taps into the full matrix that OpenCV takes; cells without a tap stay 0.
// Filters pass a flatWeight of 0 to keep their weights. Structuring elements pass 1, so that a tap
// of weight 0 becomes 1 and cv::erode counts its cell as part of the element.
template <class Cell> cv::Mat_<Cell> MatOf(const KERNAL& kernel, int flatWeight)
{
    cv::Mat_<Cell> cells = cv::Mat_<Cell>::zeros(kernel.height, kernel.width);
    // dy runs against the matrix rows and is subtracted: with yOffset 1, a tap of dy 1 lands in
    // row 0 and one of dy -1 in row 2.
    for (const Tap& tap : kernel.taps)
        cells(kernel.yOffset - tap.dy, kernel.xOffset + tap.dx) = Cell(tap.weight + flatWeight);
    return cells;
}

// OpenCV does these on one core.
void CompareFilters(const PackedDib& picture)
{
    cv::Mat result;
    for (const char* name : {"gauss 3x3", "unsharp 5x5", "gauss 7x7", "higauss 9x9"}) {
        const KERNAL& kernel = BuiltinKernel(name);
        Compare(name + std::string(" : cv::filter2D"),
                On(picture, [&](PackedDib& image, Progress& progress) { DibConvolve(image, kernel, 1, 10, progress); }),
                [&] { cv::filter2D(ReadMat(picture), result, -1, MatOf<float>(kernel, 0)); });
    }
    for (const char* name : {"Square 2x2", "Cross 3x3", "Circle 7x7", "Circle 11x11"}) {
        const KERNAL& element = BuiltinKernel(name);
        Compare(name + std::string(" : cv::erode"),
                On(picture, [&](PackedDib& image, Progress& progress) { DibErode(image, element, 1, progress); }),
                [&] { cv::erode(ReadMat(picture), result, MatOf<uint8_t>(element, 1)); });
    }
    Compare("Sobel : cv::Sobel in x and in y", On(picture, DibSobel), [&] {
        // CV_16S because the 3 x 3 derivatives of 8-bit values reach from -1020 to 1020.
        cv::Sobel(ReadMat(picture), result, CV_16S, 1, 0);
        cv::Sobel(ReadMat(picture), result, CV_16S, 0, 1);
    });
    Compare(
        "median 7x7 : cv::medianBlur",
        On(picture, [](PackedDib& image, Progress& progress) { DibRankFilter(image, 7, 1, kMedianRank, progress); }),
        [&] { cv::medianBlur(ReadMat(picture), result, 7); });
}

void CompareResampling(const PackedDib& picture, const std::string& name, ResizeMethod method, int flag)
{
    cv::Mat result;
    for (const int percent : {70, 130}) {
        // QSize rounds the quotient: 5472 x 3648 at 70 % becomes 3830 x 2554. Both sides get this
        // one size, so they produce the same number of pixels.
        const QSize size = QSize(picture.Width(), picture.Height()) * percent / 100;
        Compare("resize " + name + " " + std::to_string(percent) + " %",
                On(picture, [=](PackedDib& image, Progress& progress) { DibResize(image, size, method, progress); }),
                [&] {
                    cv::resize(ReadMat(picture), result, {size.width(), size.height()}, 0, 0, flag);
                });
    }
    // Area and Lanczos are to end here, which relies on ResizeMethod listing them after Bicubic.
    // The next line takes whatever is left and not bilinear as bicubic.
    if (method > ResizeMethod::Bicubic) return;
    const auto quality = method == ResizeMethod::Bilinear ? Interpolation::Bilinear : Interpolation::Bicubic;
    const QRect whole(0, 0, picture.Width(), picture.Height());
    const QTransform t = RotationTransform(whole.size(), 30);
    const QSize size = t.mapRect(whole).size();
    // QTransform computes x' = m11 x + m21 y + dx and y' = m12 x + m22 y + dy, so m21 comes before
    // m12 in the row order that cv::Matx23d takes. The matrix maps source to target; warpAffine
    // inverts it by itself.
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
    CompareFilters(picture);
    CompareTables(picture);
    CompareResampling(picture, "bilinear", ResizeMethod::Bilinear, cv::INTER_LINEAR);
    CompareResampling(picture, "bicubic", ResizeMethod::Bicubic, cv::INTER_CUBIC);
    CompareResampling(picture, "area", ResizeMethod::Area, cv::INTER_AREA);
    CompareResampling(picture, "Lanczos", ResizeMethod::Lanczos, cv::INTER_LANCZOS4);
    const auto autoLevel = [](PackedDib& image, Progress&) { DibAutoLevel(image, 0.05, 0.95); };
    // Both sides are the program's own here: the first column is 48 bits, the second 24. The pixel
    // data doubles, so a ratio of 2 means that time grows in step with it.
    Compare("auto level, 48 : 24 bits", On(Picture(48), autoLevel), On(picture, autoLevel));
}
