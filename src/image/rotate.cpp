/*
 * Turns an image by quarter turns by copying its pixels along a path through the source, then
 * replaces the image with the copy.
 */
#include "image/rotate.h"

#include "image/pixels.h"

namespace {

bool Turn(PackedDib& image, const PixelPath& path)
{
    if (!image) return false;
    const bool lies = path.right.x == 0; // width and height change places, and so do the two resolutions
    PackedDib turned =
        MovePixels(image, lies ? image.Height() : image.Width(), lies ? image.Width() : image.Height(), path);
    if (lies) turned.SetResolution(image.Header().biYPelsPerMeter, image.Header().biXPelsPerMeter);
    image = std::move(turned);
    return true;
}

} // namespace

bool DibRotate90(PackedDib& image)
{
    // The top left pixel of the result comes from the bottom left of the source, so a step right
    // reads one row higher.
    return Turn(image, {.origin = {0, image.Height() - 1}, .right = {0, -1}, .down = {1, 0}});
}

bool DibRotate180(PackedDib& image)
{
    return Turn(image, {.origin = {image.Width() - 1, image.Height() - 1}, .right = {-1, 0}, .down = {0, -1}});
}

bool DibRotate270(PackedDib& image)
{
    return Turn(image, {.origin = {image.Width() - 1, 0}, .right = {0, 1}, .down = {-1, 0}});
}
