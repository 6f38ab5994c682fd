#pragma once

#include "base/packeddib.h"

#include <QRgb>
#include <QString>
#include <vector>

// Pseudo colour: from the brightness of a pixel to a colour.

struct ColorGradient {
    static constexpr int kTwoColors = -1;
    int map = 0; // kTwoColors, or a built-in map from 1 on; any other is no mapping
    QRgb start = 0, end = 0;
};

std::vector<const char*> GetPseudoColorMapNames(); // map 1 is the first
QByteArray PseudoColorMapKey(const char* name);    // of its translated name

struct ColorMapTable {
    std::vector<uint16_t> red, green, blue;
};

// Two entries or more, with values from 0 to scale. Empty where the gradient is no mapping.
ColorMapTable BuildColorMapTable(const ColorGradient& gradient, int entries, int scale);

// Palette images change their palette, and grey of 9 to 16 bits becomes deep colour. False where the gradient is no
// mapping.
bool DibPseudoColor(PackedDib& image, const ColorGradient& gradient);
