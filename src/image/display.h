#pragma once

#include "base/packeddib.h"

#include <QImage>
#include <QRectF>
#include <QSize>
#include <cmath>
#include <vector>

// Automatic: enlarged pixels stay squares, reduced ones are averaged.
enum class DisplayInterpolation { Automatic = -1, Nearest, Bilinear, Bicubic, Area, Lanczos };

// The pixel that is painted where a point of the image lies in the middle of a screen pixel. Of two that meet there, it
// is the second, whatever rounding has done to the point.
inline double PixelBelow(double middle)
{
    return std::floor(middle + 1e-6);
}

// Shows an image at any zoom. Only what is visible is scaled; for small zooms it works from smaller copies, made
// when first needed and kept until the image changes. Deep images are mapped with their full range. Belongs to the
// window's thread.
class DisplayImage {
public:
    void SetImage(const PackedDib& image); // shares the image's block
    void Clear();
    void ReleaseMemory(); // while nobody looks; the next Render takes it again
    void SetInterpolation(DisplayInterpolation interpolation) { m_interpolation = interpolation; }

    // The part of the image, in image pixels, scaled to the size. The part may begin inside a pixel; what lies outside
    // the image repeats its edge. The result is valid until the next call and opaque; it is null without an image.
    const QImage& Render(const QRectF& part, const QSize& size);

private:
    struct HalvedImage {
        PackedDib image; // kept for the next picture of the same size
        bool isCurrent = false;
    };
    // Makes the copy that was halved so often, if there is memory for it. Gives the halvings of the best one to show:
    // from a finer one it takes longer.
    int PrepareLevel(int halvings);
    const PackedDib& Level(int halvings) const;

    PackedDib m_image;
    DisplayInterpolation m_interpolation = DisplayInterpolation::Automatic;
    std::vector<HalvedImage> m_levels; // the first is halved once
    PackedDib m_memory; // of the output, as large as ever needed: fresh memory would cost more than the painting
    QImage m_output;
};
