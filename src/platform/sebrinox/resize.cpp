/*
 * Scales images in their own format, through DibResample or through OpenCV. DibResize checks the
 * input, allocates the target and hands the work to sebrinox_resizeV1, which picks one of the two.
 * Images with a colour palette take a detour over their colours, since a mean of two indices means
 * nothing.
 */
#include "platform/sebrinox/resize.h"

#include "image/convert.h"
#include "image/dib.h"
#include "image/pixels.h"
#include "image/resample.h"
#include "platform/sebrinox/cvimage.h"

#include <opencv2/imgproc.hpp>

namespace {

bool CanResample(const PackedDib& image)
{
    return image && image.Kind() != PixelKind::Bgrx32;
}

Interpolation InterpolationOf(ResizeMethod method)
{
    return method == ResizeMethod::Bilinear ? Interpolation::Bilinear : Interpolation::Bicubic;
}

int OpenCvMethod(ResizeMethod method, bool shrinks)
{
    // Must come before the table, where -1 would give the index -2. If only one side shrinks, as
    // from 100 x 100 to 50 x 200, the method is cubic.
    if (method == ResizeMethod::Automatic) return shrinks ? cv::INTER_AREA : cv::INTER_CUBIC;
    // In the order of the enum values from 1, so Lanczos, which is 4, finds entry 3.
    constexpr int kMethods[] = {cv::INTER_LINEAR, cv::INTER_CUBIC, cv::INTER_AREA, cv::INTER_LANCZOS4};
    return kMethods[int(method) - 1];
}

} // namespace

void sebrinox_resizeV1(const PackedDib& source, PackedDib& target, ResizeMethod method, Progress& progress)
{
    // So that a colour image and a palette image give the same picture.
    if ((method == ResizeMethod::Bilinear || method == ResizeMethod::Bicubic) && CanResample(source))
        return DibResample(source, target, InterpolationOf(method), progress);

    cv::Mat pixels = EditMat(target);
    const bool shrinks = target.Width() <= source.Width() && target.Height() <= source.Height();
    cv::resize(ReadMat(source), pixels, pixels.size(), 0, 0, OpenCvMethod(method, shrinks));
    const int max = ColorMax(target); // the overshoot at an edge must not leave the range of 10 to 14 bits
    if (max != 255 && max != 65535) MapSamples(target, [max](int sample, int) { return std::min(sample, max); });
}

bool DibResize(PackedDib& image, QSize size, ResizeMethod method, Progress& progress)
{
    if (!CanResample(image) || size.isEmpty() || size == QSize(image.Width(), image.Height())) return false;
    PackedDib result = NewResized(image, size);
    if (image.Palette().empty() || IsGrayscaleDib(image)) {
        sebrinox_resizeV1(image, result, method, progress);
    } else { // its colours, each of which then becomes the nearest entry
        const PackedDib colors = ExpandDibTo24(image);
        PackedDib resized = NewResized(colors, size);
        sebrinox_resizeV1(colors, resized, method, progress);
        // Both have the same size here, so this pass only changes the format.
        DibResample(resized, result, Interpolation::Bilinear, progress);
    }
    // Replaced only now, so an exception on the way leaves the image as it was.
    image = std::move(result);
    return true;
}
