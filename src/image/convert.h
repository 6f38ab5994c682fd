#pragma once

#include "base/packeddib.h"

#include <QImage>

PackedDib WithEightBits(const PackedDib& image); // deep grey or colour to the high 8 bits of a sample; others stay
PackedDib ExpandDibTo24(const PackedDib& image); // any format

// A run of pixels as a screen shows them: 0xffRRGGBB. Of deep samples the high bits count.
void ScreenColors(const PackedDib& image, int x, int y, int count, uint32_t* colors);

// From BGR to RGB or back: 3 bytes for each pixel.
void SwapRedAndBlue(const uint8_t* pixels, int64_t count, uint8_t* swapped);

bool IsGrayscaleDib(const PackedDib& image); // 8 bits with the identity grey ramp
bool HasOnlyGray(const PackedDib& image);    // no pixel has a colour; palette images are judged by their palette

// An 8-bit image of grey colours as plain grey: levels in its pixels, and the ramp as its palette. In the same way 1 is
// white in one of black and white. Others stay.
PackedDib WithGrayRamp(const PackedDib& image);
bool IsDeepColorDib(const PackedDib& image); // colour with more than 8 bits a channel
bool IsDeep(const PackedDib& image);         // grey or colour, with 16 bits stored for each sample

// To and from Qt, for the clipboard, printing and formats that only Qt reads. Deep images keep their depth.
QImage ImageFromDib(const PackedDib& image);
PackedDib DibFromImage(const QImage& image);

// The colour of a pixel in the image's own range: grey images give three equal values.
struct PixelValue {
    int red = 0, green = 0, blue = 0;
    int index = -1; // of palette images
};
PixelValue PixelAt(const PackedDib& image, int x, int y); // y from the top; the point lies inside
