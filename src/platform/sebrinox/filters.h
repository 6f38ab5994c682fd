#pragma once

#include "base/jobs.h"
#include "base/packeddib.h"

// The filters that denoise and enhance. Each gives a new image of the same size and format, works on all cores, reports
// its progress and throws Cancelled soon after it is asked to. "Grey" is 8 bits with the grey ramp.

// Non-local means, for grey and 24 bits. The strengths are those for brightness and for colour, in grey levels; the
// windows are odd.
PackedDib dulex_nlm(const PackedDib& image, float strength, float colorStrength, int templateWindow, int searchWindow,
                    Progress& progress);

// Block matching and 3D filtering with both of its steps, for grey. The strengths 2, 3 and 4 stand for noise of sigma
// 8, 15 and 25. The block is a power of two from 2 to 32, the search window the width of the area in which blocks are
// looked for.
PackedDib dulex_bm3d(const PackedDib& image, float strength, int block, int searchWindow, Progress& progress);

// For grey and all formats without a palette. The sigmas are 15 * value in levels of 8 bits, and space / 10 in pixels.
PackedDib dulex_bilateral(const PackedDib& image, int value, int space, Progress& progress);

// Contrast-limited equalization of the brightness in 8 x 8 regions, for grey and 24 bits. The clip limit is
// 1 + strength / 10.
PackedDib dulex_clahe(const PackedDib& image, int strength, Progress& progress);

// For grey and all formats without a palette. What differs from a Gaussian blur of sigma radius by the threshold or
// more, in levels of 8 bits, is added again sqrt(amount) times.
PackedDib dulex_unsharp_mask(const PackedDib& image, int radius, int threshold, int amount, Progress& progress);

// Local colour correction, for grey and 24 bits: a gamma for each pixel lightens dark surroundings and darkens bright
// ones. The damping goes from 1, the strongest correction, to 100.
PackedDib dulex_llc(const PackedDib& image, int damping, Progress& progress);

// By the domain transform, for grey, also of 9 to 16 bits, and for colour of 24 and 30 to 48 bits. The spatial sigma is
// in pixels, the range sigma in percent of the largest sample; with a sigma of 0 nothing changes.
enum class SmoothFilter { Recursive = 1, NormalizedConvolution = 2 };
PackedDib dulex_edgepreservingsmooth(const PackedDib& image, SmoothFilter filter, int spatial, int range,
                                     Progress& progress);
PackedDib dulex_detailenhance(const PackedDib& image, int spatial, int range, Progress& progress);

// In a catch block around one of these: throws what was caught as a failure that can be told to the user.
[[noreturn]] void ReportProcessingError();
