#include "platform/sebrinox/livecanvas.h"

#include "base/parallel.h"

#include <algorithm>

namespace {

// From 0 at both ends to 256 in the middle.
std::vector<int> Tent(int length)
{
    std::vector<int> weights(size_t(length), 0);
    for (int i = 0; i < length; ++i)
        weights[size_t(i)] = (2 * std::min(i, length - 1 - i) + 1) * 256 / length;
    return weights;
}

uint8_t BackgroundAt(StitchBackground background, int x, int y)
{
    if (background != StitchBackground::Chequer) return background == StitchBackground::White ? 255 : 0;
    return (x ^ y) & 64 ? 204 : 230;
}

} // namespace

void LiveCanvas::Paint(const PackedDib& frame, QPoint corner, bool onlyGaps)
{
    constexpr int kFeather = 16; // weights below the stored one over which a frame fades out
    const QRect target(corner, QSize(frame.Width(), frame.Height()));
    std::vector<std::pair<QPoint, Pixel*>> tiles;
    for (int row = target.top() >> kTileBits; row <= target.bottom() >> kTileBits; ++row)
        for (int column = target.left() >> kTileBits; column <= target.right() >> kTileBits; ++column)
            tiles.emplace_back(QPoint(column, row) * kTile,
                               m_tiles.try_emplace({row, column}, kTile * kTile).first->second.data());

    const std::vector<int> across = Tent(target.width()), down = Tent(target.height());
    ForEachBand(std::ssize(tiles), kTile * kTile * 16, [&](int64_t first, int64_t last) {
        for (const auto& [origin, pixels] : std::span(tiles).subspan(size_t(first), size_t(last - first))) {
            const QRect part = (QRect(origin, QSize(kTile, kTile)) & target).translated(-corner);
            for (int y = part.top(); y <= part.bottom(); ++y) {
                const uint8_t* from = frame.Row(y) + 3 * part.left();
                Pixel* to = pixels + (corner.y() + y - origin.y()) * kTile + corner.x() + part.left() - origin.x();
                for (int x = part.left(); x <= part.right(); ++x, from += 3, ++to) {
                    if (onlyGaps && (*to)[3]) continue;
                    const int weight = 1 + across[size_t(x)] * down[size_t(y)] / 259;
                    const int share = std::min({kFeather, kFeather + weight - (*to)[3], (*to)[3] ? weight : kFeather});
                    if (share <= 0) continue;
                    for (size_t c = 0; c < 3; ++c)
                        (*to)[c] = uint8_t((from[c] * share + (*to)[c] * (kFeather - share) + kFeather / 2) / kFeather);
                    (*to)[3] = uint8_t(std::max<int>(weight, (*to)[3]));
                }
            }
        }
    });
    m_painted |= target;
}

void LiveCanvas::Clear()
{
    m_tiles.clear();
    m_painted = {};
}

// Each pixel is the mean of 2 x 2 samples, so the time depends on the size of the result only.
PackedDib LiveCanvas::Render(const QRect& region, QSize size, StitchBackground background) const
{
    const auto sample = [](int start, int length, int samples, int index) {
        return start + int((2 * int64_t(index) + 1) * length / (2 * samples));
    };
    std::vector<int> columns;
    for (int i = 0; i < 2 * size.width(); ++i)
        columns.push_back(sample(region.left(), region.width(), 2 * size.width(), i));

    PackedDib picture(size.width(), size.height(), 24);
    uint8_t* bits = picture.EditBits();
    ForEachBand(size.height(), size.width() * 32, [&](int64_t first, int64_t last) {
        std::vector<int> sums;
        for (int line = int(first); line < last; ++line) {
            sums.assign(size_t(size.width()) * 3, 2);
            for (const int half : {0, 1}) {
                const int y = sample(region.top(), region.height(), 2 * size.height(), 2 * line + half);
                const Pixel* row = nullptr;
                for (size_t i = 0; i < columns.size(); ++i) {
                    const int x = columns[i];
                    if (i == 0 || x >> kTileBits != columns[i - 1] >> kTileBits) {
                        const auto tile = m_tiles.find({y >> kTileBits, x >> kTileBits});
                        row = tile == m_tiles.end() ? nullptr : &tile->second[size_t(y & (kTile - 1)) * kTile];
                    }
                    const Pixel* pixel = row && row[x & (kTile - 1)][3] ? &row[x & (kTile - 1)] : nullptr;
                    for (size_t c = 0; c < 3; ++c)
                        sums[i / 2 * 3 + c] += pixel ? (*pixel)[c] : BackgroundAt(background, x, y);
                }
            }
            std::ranges::transform(sums, bits + (size.height() - 1 - line) * picture.Stride(),
                                   [](int sum) { return uint8_t(sum / 4); });
        }
    });
    return picture;
}
