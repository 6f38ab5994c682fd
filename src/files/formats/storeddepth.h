#pragma once

#include "base/imageinfo.h"

// Cameras of 10, 12 or 14 bits often store their numbers in 16-bit files. Over the range of 16 bits such an image is
// black.

int SampleBits(int bitCount); // of a colour: 8 for a palette
inline int SampleBits(const PackedDib& image)
{
    return SampleBits(image.BitCount());
}

// Gives an image of 16 bits a sample as many as its file says that it uses, which stand in the info as its stored bits.
// Where the file doesn't say, or some sample is larger, it gets the fewest of 10, 12, 14 and 16 that hold all. No
// sample changes, and the info notes that none may change in saving.
void FitDisplayDepth(PackedDib& image, ImageInfo& info);

// The way back: the same numbers as samples of more bits. With ImageInfo::storedBits it makes the images of a series
// comparable again. An image of 8 bits a sample, or one that has as many already, stays as it is.
PackedDib WithSampleBits(const PackedDib& image, int bits);
