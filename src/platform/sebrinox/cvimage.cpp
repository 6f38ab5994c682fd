#include "platform/sebrinox/cvimage.h"

namespace {
int MatType(PixelKind kind)
{
    switch (kind) {
    case PixelKind::Gray16:
        return CV_16UC1;
    case PixelKind::Bgr24:
        return CV_8UC3;
    case PixelKind::Bgrx32:
        return CV_8UC4;
    case PixelKind::Bgr48:
        return CV_16UC3;
    default:
        CV_Assert(kind == PixelKind::Indexed8);
        return CV_8UC1;
    }
}
} // namespace

const cv::Mat ReadMat(const PackedDib& image)
{
    return {image.Height(), image.Width(), MatType(image.Kind()), const_cast<uint8_t*>(image.Bits()),
            size_t(image.Stride())};
}

cv::Mat EditMat(PackedDib& image)
{
    image.EditBits(); // a shared block is copied now
    return ReadMat(image);
}
