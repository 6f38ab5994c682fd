#include "platform/quandril/orientation.h"

#include "image/pixels.h"

namespace {

// How the upright picture is read from the stored one: whether its rows are the stored columns, and which stored
// directions then run backwards.
struct Turn {
    bool swapped, fromRight, fromBottom;
};
constexpr Turn kTurns[] = {
    {false, false, false}, // 1: upright
    {false, true, false},  // 2: mirrored
    {false, true, true},   // 3: upside down
    {false, false, true},  // 4: upside down and mirrored
    {true, false, false},  // 5: transposed
    {true, false, true},   // 6: to be rotated clockwise
    {true, true, true},    // 7: transverse
    {true, true, false},   // 8: to be rotated anticlockwise
};

} // namespace

PackedDib ApplyExifOrientation(PackedDib image, int orientation)
{
    if (orientation <= 1 || orientation > 8) return image;
    const auto [swapped, fromRight, fromBottom] = kTurns[orientation - 1];
    const int width = image.Width(), height = image.Height();
    const PixelPath::Step origin{fromRight ? width - 1 : 0, fromBottom ? height - 1 : 0};
    const PixelPath::Step along{fromRight ? -1 : 1, 0}, down{0, fromBottom ? -1 : 1};
    if (!swapped) return MovePixels(image, width, height, {origin, along, down});
    PackedDib turned = MovePixels(image, height, width, {origin, down, along});
    turned.SetResolution(image.Header().biYPelsPerMeter, image.Header().biXPelsPerMeter);
    return turned;
}
