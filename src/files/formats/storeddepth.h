#pragma once

#include "base/imageinfo.h"

// Cameras of 10, 12 or 14 bits often store their numbers in 16-bit files. Over the range of 16 bits such an image is
// black.

int SampleBits(int bitCount); // bits per sample; 8 for palette images
inline int SampleBits(const PackedDib& image)
{
    return SampleBits(image.BitCount());
}

// Lowers the bit depth of an image with 16 bits a sample to the bits in use. The file may have told them (storedBits in
// the info). If it didn't, or if some sample is larger, the depth is the lowest of 10, 12, 14 and 16 that holds all
// samples. No sample changes, and the info notes that saving must not scale them.
void FitDisplayDepth(PackedDib& image, ImageInfo& info);

// The reverse: the same values as samples of more bits. With ImageInfo::storedBits it makes the images of a series
// comparable again. An image of 8 bits a sample, or one that has as many already, stays as it is.
PackedDib WithSampleBits(const PackedDib& image, int bits);

// Beside others, equal numbers have to look equal: an image over their range, the largest SampleBits of all. One whose
// file had fewer bits keeps its own.
PackedDib OverCommonRange(const PackedDib& image, const ImageInfo& info, int bits);
