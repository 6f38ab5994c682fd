#pragma once

#include "image/filters/kernel.h"
#include "image/filters/neighbourhood.h"

// The minimum or the maximum sample under the element's taps, for each channel. Taps outside the image are skipped; a
// pixel that has none inside keeps its value.
bool DibErode(PackedDib& image, const KERNAL& element, int passes, Progress& progress);
bool DibDilate(PackedDib& image, const KERNAL& element, int passes, Progress& progress);

// All passes of the one, then of the other. The second step mirrors the element, so that the picture stays in place.
bool DibOpen(PackedDib& image, const KERNAL& element, int passes, Progress& progress);
bool DibClose(PackedDib& image, const KERNAL& element, int passes, Progress& progress);

// The rest is for grey images only.

// The weights are subtracted from the samples, or added to those of the mirrored element, modulo 256.
bool DibGrayErode(PackedDib& image, const KERNAL& element, Progress& progress);
bool DibGrayDilate(PackedDib& image, const KERNAL& element, Progress& progress);
bool DibMorphGradient(PackedDib& image, const KERNAL& element, Progress& progress); // the difference of the two

// Objects are what is brighter than the percentage of white. Each of their pixels gets ten levels for every pixel of
// its distance from the background.
bool DibDistanceMap(PackedDib& image, int percentage, Progress& progress);

// Objects are what is within the percentage of white. Leaves their skeleton, white on black, by Hilditch's method.
bool DibThin(PackedDib& image, int percentage, Progress& progress);
