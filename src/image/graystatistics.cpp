/*
 * Measures the grey values in the part of a rectangle that lies in the image. Each band of rows
 * keeps its own totals and adds them to the shared ones under a mutex once, at its end; mean and
 * deviation follow when all bands are in.
 */
#include "image/graystatistics.h"

#include "image/pixels.h"

#include <cmath>
#include <mutex>

GrayStatistics MeasureGray(const PackedDib& image, const QRect& rect)
{
    GrayStatistics result;
    const QRect part = rect & QRect(0, 0, image.Width(), image.Height());
    // Without pixels the zeros are returned, and the divisions by the count are not reached.
    if (part.isEmpty()) return result;
    double squares = 0;
    std::mutex mutex;
    WithPixelType(image.BitCount(), [&]<class Pixel>(Pixel) {
        const auto rows = ReadRows<Pixel>(image);
        const ColorOf colorOf(image);
        ForEachBand(part.height(), int64_t(part.width()) * 4, [&](int64_t first, int64_t last) {
            uint64_t sum = 0;
            double bandSquares = 0;
            for (int64_t y = part.top() + first; y < part.top() + last; ++y) {
                const auto row = rows[y];
                uint64_t rowSquares = 0; // of 16 bits, it holds far more than a row
                for (int x = part.left(); x <= part.right(); ++x) {
                    const auto color = colorOf(row[x]);
                    const auto gray = uint64_t(30 * color.red + 59 * color.green + 11 * color.blue) / 100;
                    sum += gray;
                    rowSquares += gray * gray;
                }
                bandSquares += double(rowSquares);
            }
            std::lock_guard lock(mutex);
            result.sum += sum;
            squares += bandSquares;
        });
    });
    result.count = int64_t(part.width()) * part.height();
    result.mean = double(result.sum) / double(result.count);
    // The mean of the squares less the square of the mean: 10 and 20 give 250 - 225 = 25, so 5.
    // Rounding can push the difference below zero, where the root would be NaN.
    result.deviation = std::sqrt(std::max(0.0, squares / double(result.count) - result.mean * result.mean));
    return result;
}
