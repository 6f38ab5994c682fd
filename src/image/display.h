#pragma once

#include "base/packeddib.h"

#include <QImage>
#include <QRectF>
#include <QSize>
#include <memory>

// Shows an image at any zoom. Only what is visible is scaled; for small zooms it works from half-size copies, made
// when first needed and kept until the image changes. Deep images are mapped with their full range. Belongs to the
// window's thread.
class DisplayImage {
public:
    DisplayImage();
    ~DisplayImage();

    void SetImage(const PackedDib& image); // shares the image's block
    void Clear();

    // The part of the image, in image pixels, scaled to the size. Enlarged pixels stay squares; reduced ones are
    // averaged. The result is valid until the next call and opaque.
    const QImage& Render(const QRectF& part, const QSize& size);

private:
    struct Levels;
    std::unique_ptr<Levels> m_levels;
    PackedDib m_image;
    QImage m_output;
};
