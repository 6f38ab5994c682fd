#pragma once

#include "base/packeddib.h"

#include <QPoint>
#include <QRgb>
#include <QSize>
#include <array>
#include <optional>
#include <vector>

// Exposures of one specimen, each in the colour of its dye, added up to one picture.

inline constexpr QRgb kUntinted = 0xffffffff;

// Each from 0 to 100; 50 changes nothing.
struct CompositeLevels {
    int brightness = 50, contrast = 50, gamma = 50;
    bool operator==(const CompositeLevels&) const = default;
};

struct TintedChannel {
    PackedDib image;
    QRgb color = kUntinted;
    CompositeLevels levels{};
    QPoint offset{}; // in pixels: to the right, and up
};

// Grey of 8 bits, or colour of 24 bits or deeper.
bool IsCompositeSourceImage(const PackedDib& image);

// The saturating sum of the channels, and then the levels of the whole. The bit count is 24, for channels of 8 and 24
// bits, or that of deep ones. A channel of another size or depth adds nothing.
PackedDib ComposeChannels(QSize size, int bitCount, const std::vector<TintedChannel>& channels,
                          CompositeLevels levels = {});

// None for a depth that can't be a channel.
std::optional<std::array<int64_t, 256>> ComputeLuminanceHistogram(const PackedDib& image);

// The levels that stretch all but the darkest and the brightest hundredth of the pixels over the whole range.
CompositeLevels ComputeAutoLevels(const PackedDib& image);

// Grey of more than 8 bits as colour of that depth, or of the next one in which colour comes.
PackedDib DeepGrayToColor(const PackedDib& gray);

// Multiplies the image by a colour. Palette images keep their pixels; deep grey becomes deep colour.
void TintImageBits(PackedDib& image, QRgb color);
