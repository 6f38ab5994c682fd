#pragma once

#include "base/packeddib.h"

// Tone adjustments by look-up table, for every pixel format; palette images through their palette. Return whether the
// image was changed.
bool DibBrightness(PackedDib& image, int value); // -150..150
bool DibContrast(PackedDib& image, int value);   // -200..200
bool DibGamma(PackedDib& image, double gamma);   // 0.1..3

// The following are for images of 1, 4, 8 and 24 bits.

// The three values of each model: offsets of red, green and blue, or of cyan, magenta and yellow, in levels; a shift of
// the hue in degrees, then changes of saturation and intensity, or of lightness and saturation, in percent.
enum class ColorModel { Rgb = 0, Cmyk = 1, Hsi = 2, Hls = 3 };
bool DibAdjustColor(PackedDib& image, ColorModel model, int value1, int value2, int value3);

// Offsets for the brightest, the middle and the darkest third of the colours, each applied to the result of the one
// before. For grey of 9 to 16 bits too, where the offsets are in levels of 8 bits as well.
bool DibAdjustHms(PackedDib& image, int highlight, int midtone, int shadow);
