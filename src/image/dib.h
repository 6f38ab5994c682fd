#pragma once

#include "base/packeddib.h"

#include <QRect>

// The simple image commands. Each works on every pixel format, changes the image in place or replaces it, and returns
// whether it changed anything; an image it can't work on stays as it was.

bool DibFlipHorizontal(PackedDib& image);
bool DibFlipVertical(PackedDib& image);
bool DibCrop(PackedDib& image, const QRect& rect); // in picture coordinates; cut to the image
bool DibToGray(PackedDib& image);
bool DibInvert(PackedDib& image);

enum class ColorChannel { Red = 1, Green = 2, Blue = 3 };
bool DibFilterColor(PackedDib& image, ColorChannel channel);  // takes the colour away
bool DibExtractColor(PackedDib& image, ColorChannel channel); // leaves only that colour

// Stretch the values between the fractions of darkest and brightest pixels to the full range, each channel for itself
// or all by the same bounds.
bool DibAutoLevel(PackedDib& image, double lowFraction, double highFraction);
bool DibAutoContrast(PackedDib& image, double lowFraction, double highFraction);

// A part of an image as a new one; null when the rectangle doesn't lie inside the image.
PackedDib DibCopyRect(const PackedDib& image, const QRect& rect);

// The image with another laid over a part of it, which must lie inside. Formats that differ meet in 24 bits.
PackedDib DibWithPatch(const PackedDib& image, const PackedDib& patch, QPoint topLeft);

// 1, 4, 8 or 24 bits: the formats of most adjustments.
bool IsPaletteOr24(const PackedDib& image);

// The entry that comes nearest to the colour; the first of several.
uint8_t NearestPaletteIndex(std::span<const RgbQuad> palette, RgbQuad color);

// Whether the image shows colour: palette images by their palette, others by their bit count.
bool DibIsColor(const PackedDib& image);
