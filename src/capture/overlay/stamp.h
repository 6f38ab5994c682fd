#pragma once

#include "base/packeddib.h"

#include <QImage>
#include <vector>

// An overlay that is painted once and blended into many pictures. It keeps only the pixels that aren't transparent, so
// a cross costs a frame no more than its lines.
class Stamp {
public:
    Stamp() = default;
    Stamp(const QImage& painted, QPoint origin); // ARGB32_Premultiplied; origin: where it lies in the pictures

    // Pictures keep their format: on grey ones the marks are grey. What lies outside is cut off.
    void BlendInto(PackedDib& image) const;

private:
    struct Run {
        int x, y, count;
        size_t first; // in m_pixels
    };
    template <class Sample, int kChannels, int kStep> void Blend(PackedDib& image) const;

    std::vector<Run> m_runs;
    std::vector<QRgb> m_pixels;
};

QImage TransparentImage(QSize size); // to paint a stamp on
