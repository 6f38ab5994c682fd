#include "platform/quandril/orientation.h"
#include "base/parallel.h"

#include "platform/quandril/codec.h"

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

template <int Bytes> struct Pixel {
    uint8_t bytes[Bytes];
};

// Tile by tile, so that the rows and columns in use stay in the cache.
template <int Bytes> void CopyTurned(const PackedDib& from, const Turn& turn, PackedDib& to)
{
    constexpr int kTile = 32;
    const int64_t lastX = from.Width() - 1, lastY = from.Height() - 1;
    const uint8_t* origin = from.Row(turn.fromBottom ? int(lastY) : 0) + (turn.fromRight ? lastX * Bytes : 0);
    const int64_t column = turn.fromRight ? -Bytes : Bytes;
    const int64_t row = turn.fromBottom ? from.Stride() : -from.Stride(); // rows are stored from the bottom
    const int64_t stepX = turn.swapped ? row : column, stepY = turn.swapped ? column : row;

    const TopRows rows(to);
    const int width = to.Width(), height = to.Height();
    ForEachBand((height + kTile - 1) / kTile, to.Stride() * kTile, [&](int64_t first, int64_t last) {
        for (int64_t top = first * kTile; top < std::min<int64_t>(last * kTile, height); top += kTile)
            for (int left = 0; left < width; left += kTile)
                for (int64_t y = top; y < std::min<int64_t>(top + kTile, height); ++y) {
                    auto* out = reinterpret_cast<Pixel<Bytes>*>(rows[y]);
                    const uint8_t* in = origin + y * stepY + left * stepX;
                    for (int x = left; x < std::min(left + kTile, width); ++x, in += stepX)
                        out[x] = *reinterpret_cast<const Pixel<Bytes>*>(in);
                }
    });
}

} // namespace

PackedDib ApplyExifOrientation(PackedDib image, int orientation)
{
    if (orientation <= 1 || orientation > 8) return image;
    if (image.BitCount() < 8)
        return ToSmallestIndexed(ApplyExifOrientation(ToIndexed8(image), orientation), 1 << image.BitCount());

    const Turn& turn = kTurns[orientation - 1];
    PackedDib result = turn.swapped ? image.NewLike(image.Height(), image.Width(), image.BitCount()) : image.NewLike();
    switch (image.Kind()) {
    case PixelKind::Indexed8:
        CopyTurned<1>(image, turn, result);
        break;
    case PixelKind::Gray16:
        CopyTurned<2>(image, turn, result);
        break;
    case PixelKind::Bgr24:
        CopyTurned<3>(image, turn, result);
        break;
    case PixelKind::Bgrx32:
        CopyTurned<4>(image, turn, result);
        break;
    default:
        CopyTurned<6>(image, turn, result);
    }
    if (turn.swapped) result.SetResolution(image.Header().biYPelsPerMeter, image.Header().biXPelsPerMeter);
    return result;
}
