/*
 * Denoises, sharpens and evens out the light of pictures in two ways. Filters that look only at
 * near pixels run through FilterInTiles, with a margin as wide as their reach so that no seams
 * show. Corrections that depend on the whole picture first compute a map of it, then change each
 * sample by its place with MapWithPlace. Formats that an OpenCV filter doesn't take make a detour
 * through WithFloats.
 */
#include "platform/sebrinox/filters.h"

#include "image/pixels.h"
#include "platform/sebrinox/cvimage.h"

#include <opencv2/imgproc.hpp>
#include <opencv2/photo.hpp>

namespace {

// Runs a filter on the colours of a tile as floats, and brings them back into its format and range. The fourth byte of
// 32 bits stays as it is.
cv::Mat WithFloats(const cv::Mat& tile, int maximum, const std::function<cv::Mat(const cv::Mat&)>& filter)
{
    cv::Mat colors = tile;
    if (tile.channels() == 4) cv::cvtColor(tile, colors, cv::COLOR_BGRA2BGR);
    // Another depth means new memory, so the tile, which colors may still share here, stays
    // unchanged.
    colors.convertTo(colors, CV_32F);
    cv::Mat filtered = filter(colors);
    // A view of the same floats with one channel, so that the limit applies to every sample. It
    // matters where the maximum is below that of the type: with 4095, an overshoot to 4200 would
    // fit into 16 bits and stay.
    cv::Mat samples = filtered.reshape(1);
    cv::min(samples, maximum, samples);
    // Rounds, and turns negative values into 0.
    filtered.convertTo(filtered, tile.depth());
    if (tile.channels() != 4) return filtered;
    cv::Mat result = tile.clone();
    cv::mixChannels(filtered, result, {0, 0, 1, 1, 2, 2});
    return result;
}

cv::Mat Brightness(const cv::Mat& image)
{
    if (image.channels() == 1) return image;
    cv::Mat gray;
    cv::cvtColor(image, gray, cv::COLOR_BGR2GRAY);
    return gray;
}

// The brightness of each pixel's wide surroundings.
cv::Mat Surroundings(const cv::Mat& image)
{
    constexpr double kSide = 256, kSigma = 8; // so smooth a picture is as good when it is made small
    // 4096 x 2048 shrinks by 0.0625 to 256 x 128; smaller pictures are never enlarged. Rounding up
    // below keeps at least one pixel in a very narrow picture.
    const double shrink = std::min(1.0, kSide / std::max(image.cols, image.rows));
    cv::Mat mask;
    cv::resize(Brightness(image), mask, {cvCeil(image.cols * shrink), cvCeil(image.rows * shrink)}, 0, 0,
               cv::INTER_AREA);
    // The sigma is 1/32 of the longer side at any size: 8 for 256 pixels, 2 for 64.
    cv::GaussianBlur(mask, mask, {}, kSigma * std::max(mask.cols, mask.rows) / kSide);
    cv::resize(mask, mask, image.size(), 0, 0, cv::INTER_LINEAR);
    return mask;
}

// Changes every sample of an image of 8 bits a channel: change(sample, x, y), with rows as in its matrix.
template <class Change> PackedDib MapWithPlace(const PackedDib& image, Progress& progress, Change change)
{
    PackedDib result = image.NewLike();
    const cv::Mat source = ReadMat(image);
    cv::Mat target = EditMat(result);
    const int channels = source.channels();
    ForEachItem(source.rows, progress, [&](int y) {
        // Both pointers start anew in each row because rows can have padding at their end.
        const uint8_t* from = source.ptr(y);
        uint8_t* to = target.ptr(y);
        for (int x = 0; x < source.cols; ++x)
            for (int channel = 0; channel < channels; ++channel)
                *to++ = change(*from++, x, y);
    });
    return result;
}

} // namespace

PackedDib dulex_nlm(const PackedDib& image, float strength, float colorStrength, int templateWindow, int searchWindow,
                    Progress& progress)
{
    // The search moves the centre of a template by half its window, and the template reaches half
    // of its own further: windows of 7 and 21 need 3 + 10 = 13 pixels.
    return FilterInTiles(image, templateWindow / 2 + searchWindow / 2, progress, [=](const cv::Mat& tile) {
        cv::Mat result;
        if (tile.channels() == 1)
            cv::fastNlMeansDenoising(tile, result, strength, templateWindow, searchWindow);
        else
            cv::fastNlMeansDenoisingColored(tile, result, strength, colorStrength, templateWindow, searchWindow);
        return result;
    });
}

PackedDib dulex_bilateral(const PackedDib& image, int value, int space, Progress& progress)
{
    const int maximum = ColorMax(image);
    // Scaled to the range of the samples: a value of 2 gives 30 for a maximum of 255, and 7710 for
    // 65535.
    const double valueSigma = 15.0 * value * maximum / 255, spaceSigma = space / 10.0;
    const int radius = cvCeil(2 * spaceSigma);
    const auto filter = [=](const cv::Mat& colors) {
        cv::Mat result;
        // It adds up how far two colours are apart in each channel: in grey, the same edge counts a third.
        const double sigma = colors.channels() == 1 ? valueSigma / 3 : valueSigma;
        cv::bilateralFilter(colors, result, 2 * radius + 1, sigma, spaceSigma);
        return result;
    };
    return FilterInTiles(image, radius, progress, [&](const cv::Mat& tile) {
        // OpenCV's bilateral filter takes one or three channels of 8 bits or floats; 16 bits and
        // four channels must be converted.
        return tile.type() == CV_8UC1 || tile.type() == CV_8UC3 ? filter(tile) : WithFloats(tile, maximum, filter);
    });
}

PackedDib dulex_clahe(const PackedDib& image, int strength, Progress& progress)
{
    // On the whole picture, not in tiles, since the 8 x 8 regions divide its full size.
    const cv::Mat_<uint8_t> before = Brightness(ReadMat(image));
    cv::Mat_<uint8_t> after;
    cv::createCLAHE(1 + strength / 10.0, {8, 8})->apply(before, after);
    return MapWithPlace(image, progress, [&](int sample, int x, int y) { // the same for all channels keeps the colour
        // If the brightness goes from 100 to 130, the samples 90, 100 and 240 become 120, 130 and
        // 255, the last one cut off.
        return cv::saturate_cast<uint8_t>(sample + after(y, x) - before(y, x));
    });
}

PackedDib dulex_unsharp_mask(const PackedDib& image, int radius, int threshold, int amount, Progress& progress)
{
    // The margin is also half the kernel: radius 2 gives 6 pixels to each side and a kernel of 13.
    const int maximum = ColorMax(image), margin = 3 * radius;
    const float least = float(threshold) * float(maximum) / 255, gain = std::sqrt(float(amount));
    const auto sharpen = [=](const cv::Mat& colors) {
        cv::Mat result;
        cv::GaussianBlur(colors, result, {2 * margin + 1, 2 * margin + 1}, radius);
        const float* samples = colors.ptr<float>();
        float* blurred = result.ptr<float>();
        // One run over all samples needs matrices without gaps between rows; both were allocated
        // whole.
        for (size_t i = 0, count = colors.total() * size_t(colors.channels()); i < count; ++i) {
            const float detail = samples[i] - blurred[i];
            // Each blurred value is read just before the result replaces it. With gain 2, a sample
            // of 110 over a blur of 100 becomes 130; below the threshold it stays 110.
            blurred[i] = samples[i] + (std::abs(detail) >= least ? gain * detail : 0);
        }
        return result;
    };
    return FilterInTiles(image, margin, progress,
                         [&](const cv::Mat& tile) { return WithFloats(tile, maximum, sharpen); });
}

PackedDib dulex_llc(const PackedDib& image, int damping, Progress& progress)
{
    const double strength = (101 - damping) / 50.0;
    cv::Mat_<uint8_t> corrected(256, 256); // by the surroundings and the sample
    for (int around = 0; around < 256; ++around) {
        // Surroundings of 128 give gamma 1, so nothing changes. At damping 1 the strength is 2,
        // and black surroundings give 0.25, which lifts a sample of 64 to 180. Samples of 0 and
        // 255 keep their value at every gamma.
        const double gamma = std::exp2(strength * (around - 128) / 128);
        for (int sample = 0; sample < 256; ++sample)
            corrected(around, sample) = cv::saturate_cast<uint8_t>(255 * std::pow(sample / 255.0, gamma));
    }
    const cv::Mat_<uint8_t> mask = Surroundings(ReadMat(image));
    return MapWithPlace(image, progress, [&](int sample, int x, int y) { return corrected(mask(y, x), sample); });
}

void ReportProcessingError()
{
    try {
        // Throws the current exception again to find out its type, so a call outside a catch block
        // would end the program. Whatever isn't from OpenCV passes through unchanged.
        throw;
    } catch (const cv::Exception& error) {
        if (error.code == cv::Error::StsNoMem) throw Failure("ids_memory");
        throw Failure("ids_actionfailed", {}, QString::fromStdString(error.err));
    }
}
