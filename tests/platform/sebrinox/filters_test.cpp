/*
 * Runs the filters on small made-up pictures and measures the result against the same picture
 * without noise, against OpenCV or against the input. The pictures come from a fixed seed, so
 * equal arguments give equal pixels and a noise of 0 gives the clean reference. Measurements are
 * brought to levels from 0 to 255, which lets one limit serve all bit depths. The last two tests
 * check how OpenCV's errors and its demand for memory are reported.
 */
#include "platform/sebrinox/filters.h"

#include "base/memory.h"
#include "image/composite.h"
#include "image/pixels.h"
#include "platform/sebrinox/cvimage.h"
#include "testprogram.h"

#include <opencv2/imgproc.hpp>
#include <opencv2/photo.hpp>

namespace {

using Filter = std::function<PackedDib(const PackedDib&, Progress&)>;

// Dark on the left and bright on the right, wider than a tile. Levels and noise are those of 8 bits.
PackedDib Halves(int bitCount, double noise, cv::Size size = {300, 40})
{
    PackedDib image(size.width, size.height, bitCount);
    // This is a view of the image's own memory. The last conversion fills it in place because size
    // and type already fit.
    cv::Mat pixels = EditMat(image), levels(size, CV_32FC(pixels.channels()));
    cv::RNG(1).fill(levels, cv::RNG::NORMAL, cv::Scalar::all(60), cv::Scalar::all(noise));
    // The halves lie at 60 and 190. With a width of 1 the dark half has no columns, so the tiny
    // pictures are all bright.
    levels.colRange(size.width / 2, size.width) += cv::Scalar::all(130);
    levels.convertTo(pixels, pixels.depth(), ColorMax(image) / 255.0);
    return image;
}

// The first channel in levels of 8 bits.
cv::Mat_<float> Levels(const PackedDib& image)
{
    cv::Mat first;
    cv::extractChannel(ReadMat(image), first, 0);
    first.convertTo(first, CV_32F, 255.0 / ColorMax(image));
    return first;
}

// Root of the mean square difference, in the first channel alone: if each pixel is off by 3, this
// is 3. Both images must have the same size.
double Deviation(const PackedDib& a, const PackedDib& b)
{
    return cv::norm(Levels(a), Levels(b)) / std::sqrt(a.Width() * a.Height());
}

Filter Bm3d(int block, int searchWindow)
{
    return
        [=](const PackedDib& image, Progress& progress) { return dulex_bm3d(image, 3, block, searchWindow, progress); };
}

Filter Smooth(SmoothFilter filter)
{
    return [=](const PackedDib& image, Progress& progress) {
        return dulex_edgepreservingsmooth(image, filter, 20, 60, progress);
    };
}

// The first bit count of a row also serves the test with tiny images.
const struct {
    const char* name;
    Filter filter;
    std::vector<int> bitCounts;
    double noiseLeft; // of sigma 15, edge included
} kDenoisers[] = {
    {"nlm", [](auto& image, auto& progress) { return dulex_nlm(image, 15, 15, 7, 11, progress); }, {8, 24}, 6},
    {"bm3d", Bm3d(8, 16), {8}, 2.5},
    {"bm3d, smallest blocks", Bm3d(2, 4), {8}, 7},
    {"bm3d, largest blocks", Bm3d(32, 33), {8}, 3},
    {"bilateral",
     [](auto& image, auto& progress) { return dulex_bilateral(image, 3, 20, progress); },
     {8, 12, 24, 32, 36},
     9},
    {"recursive", Smooth(SmoothFilter::Recursive), {8, 24, 36}, 8},
    {"normalized", Smooth(SmoothFilter::NormalizedConvolution), {12, 24, 48}, 8},
};

} // namespace

TEST(Filters, DenoisersLowerTheNoiseAndKeepTheEdge)
{
    for (const auto& row : kDenoisers)
        for (const int bitCount : row.bitCounts) {
            SCOPED_TRACE(testing::Message() << row.name << ", " << bitCount << " bits");
            Progress progress;
            const PackedDib result = row.filter(Halves(bitCount, 15), progress);
            ASSERT_EQ(result.BitCount(), bitCount);
            EXPECT_LT(Deviation(result, Halves(bitCount, 0)), row.noiseLeft);
            const cv::Mat_<float> levels = Levels(result);
            // Columns 149 and 150 are the last dark and the first bright one. Of the step of 130
            // more than 90 must remain, which plain blurring would not leave.
            EXPECT_GT(cv::mean(levels.col(150) - levels.col(149))[0], 90);
        }
}

TEST(Filters, GrayComesOutAsItWouldInColor)
{
    const PackedDib gray = Halves(12, 15), color = DeepGrayToColor(gray);
    const Filter filters[] = {Smooth(SmoothFilter::Recursive), Smooth(SmoothFilter::NormalizedConvolution),
                              [](auto& image, auto& progress) { return dulex_detailenhance(image, 20, 40, progress); },
                              [](auto& image, auto& progress) { return dulex_bilateral(image, 5, 20, progress); }};
    for (const Filter& filter : filters) {
        Progress progress;
        // One step of 12 bits is 255 / 4095, about 0.06 levels. The limit lets fewer than 3 in 100
        // pixels differ by such a step.
        EXPECT_LT(Deviation(filter(gray, progress), filter(color, progress)), 0.01);
    }
}

TEST(Filters, TakeTinyImagesAndCanBeCancelled)
{
    for (const auto& row : kDenoisers) {
        SCOPED_TRACE(row.name);
        Progress progress;
        // One column of three pixels, smaller than the filters' windows. It is flat, so it should
        // come back nearly as it was.
        const PackedDib tiny = Halves(row.bitCounts[0], 0, {1, 3});
        EXPECT_LT(Deviation(row.filter(tiny, progress), tiny), 2);
        // Cancelled before the call, so even an image this small must end in the exception. Each
        // row has its own Progress, and the next one starts afresh.
        progress.Cancel();
        EXPECT_THROW(row.filter(tiny, progress), Cancelled);
    }
}

TEST(Filters, TilesLeaveNoSeams)
{
    const PackedDib image = Halves(8, 15, {300, 270});
    Progress progress;
    cv::Mat whole;
    // The reference is made in one piece. With a patch of 5 and a search window of 9, a pixel
    // depends on others up to 2 + 4 = 6 away, so a tile needs that much beyond its edge to give
    // the very same values.
    cv::fastNlMeansDenoising(ReadMat(image), whole, 12, 5, 9);
    EXPECT_EQ(cv::norm(ReadMat(dulex_nlm(image, 12, 12, 5, 9, progress)), whole, cv::NORM_INF), 0);
}

TEST(Filters, UnsharpMaskSteepensWhatReachesTheThresholdWithinTheRange)
{
    Progress progress;
    for (const int bitCount : {8, 12, 32, 36}) {
        SCOPED_TRACE(bitCount);
        const PackedDib image = Halves(bitCount, 1);
        const cv::Mat_<float> before = Levels(image), after = Levels(dulex_unsharp_mask(image, 2, 10, 255, progress));
        // The overshoot at the edge must stop at 0 and 255 rather than wrap round. Ten columns
        // away from it nothing may change at all.
        EXPECT_EQ(after(20, 149), 0);
        EXPECT_FLOAT_EQ(after(20, 150), 255);
        EXPECT_EQ(cv::norm(before.colRange(0, 140), after.colRange(0, 140)), 0) << "the noise is below the threshold";
    }
}

TEST(Filters, EnhancersBringOutFaintDetailTheMoreTheStrongerTheyAre)
{
    // The noise of 3 plays the faint detail here.
    const PackedDib image = Halves(24, 3, {320, 240});
    Progress progress;
    const auto detail = [](const PackedDib& result) { // of the dark half
        cv::Scalar mean, deviation;
        cv::meanStdDev(Levels(result).colRange(10, 70), mean, deviation);
        return deviation[0];
    };
    EXPECT_GT(detail(dulex_clahe(image, 20, progress)), 1.3 * detail(image));
    // Together with the line above, strength 200 must give at least 1.95 times the detail of the
    // source.
    EXPECT_GT(detail(dulex_clahe(image, 200, progress)), 1.5 * detail(dulex_clahe(image, 20, progress)));
    EXPECT_GT(detail(dulex_detailenhance(image, 60, 40, progress)), 1.3 * detail(image));
    EXPECT_TRUE(SameImage(dulex_detailenhance(image, 0, 40, progress), image));

    // Height of the step between two columns far from the edge, 130 in the source. A value of 100
    // keeps it, and smaller ones flatten it more.
    const auto step = [&](int damping) {
        const cv::Mat levels = Levels(dulex_llc(image, damping, progress));
        return cv::mean(levels.col(300) - levels.col(20))[0];
    };
    EXPECT_NEAR(step(100), 130, 3);
    EXPECT_LT(step(51), 90);
    EXPECT_LT(step(1), step(51) - 30);
}

TEST(ReportProcessingError, TellsLackOfMemoryFromOtherErrors)
{
    for (const auto& [code, key] :
         {std::pair(cv::Error::StsNoMem, "ids_memory"), {cv::Error::StsBadArg, "ids_actionfailed"}}) {
        try {
            try {
                CV_Error(code, "");
            } catch (...) {
                // Takes no argument, so it has to be called inside a handler, where the current
                // exception can be looked at.
                ReportProcessingError();
            }
        } catch (const Failure& failure) {
            EXPECT_STREQ(failure.what(), key);
        }
    }
}

TEST(OpenCvBuffers, AskForMemoryFirst)
{
    ShareThreadsWithOpenCv();
    SimulateAvailableMemory(1 << 30);
    // Ends the simulation even if a check throws. Against 1 GiB, the first matrix asks for 20000 *
    // 20000 * 12 bytes, or 4.8 GB, and the second for 48 MB.
    const auto real = qScopeGuard([] { SimulateAvailableMemory({}); });
    EXPECT_EQ(FailureKeyOf([] { cv::Mat(20000, 20000, CV_32FC3); }), "ids_memory");
    EXPECT_EQ(cv::Mat(2000, 2000, CV_32FC3).rows, 2000);
}
