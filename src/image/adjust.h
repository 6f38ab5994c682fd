#pragma once

#include "base/packeddib.h"

// Tone adjustments by look-up table, for every pixel format; palette images through their palette. Return whether the
// image was changed.
bool DibBrightness(PackedDib& image, int value); // -150..150
bool DibContrast(PackedDib& image, int value);   // -200..200
bool DibGamma(PackedDib& image, double gamma);   // 0.1..3
