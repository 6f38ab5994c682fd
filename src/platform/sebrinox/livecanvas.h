#pragma once

#include "base/packeddib.h"

#include <QRect>
#include <array>
#include <map>
#include <vector>

enum class StitchBackground { Chequer, White, Black };

// A picture of unlimited size that takes memory only where something was painted. y counts from the top.
class LiveCanvas {
public:
    // Each pixel comes from the frame that had it nearest to its middle, where lenses are best; seams are feathered.
    void Paint(const PackedDib& frame, QPoint corner, bool onlyGaps = false); // of 24 bits
    void Clear();
    QRect Painted() const { return m_painted; }
    PackedDib Render(const QRect& region, QSize size, StitchBackground background) const;

private:
    static constexpr int kTileBits = 8, kTile = 1 << kTileBits;
    using Pixel = std::array<uint8_t, 4>; // blue, green, red and its weight; 0: never painted

    std::map<std::pair<int, int>, std::vector<Pixel>> m_tiles; // by row and column
    QRect m_painted;
};
