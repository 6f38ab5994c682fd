#pragma once

#include "base/jobs.h"
#include "base/packeddib.h"

#include <QMargins>

// What the filters of this folder share. They take images of 8 and 24 bits and treat each byte of a row alike, whatever
// its channel. They return false for another depth and for an image that is too small for them; then, and when they
// throw, the image is as before.

bool CanFilter(const PackedDib& image);

// The image with samples that are levels: as it is, unless it has another palette than the grey ramp. Then a grey one
// gets the ramp, and a coloured one 24 bits. Null for the depths that can't be filtered.
PackedDib WithLevels(const PackedDib& image);

// A run of samples to compute.
struct SampleRun {
    const uint8_t* source; // its first sample in the image that is read
    uint8_t* target;
    int64_t count;
    int64_t right, up; // from a sample to the same channel of its neighbours
    int y;             // the row, from the top
};
constexpr int64_t kMaxRun = 2048; // what a filter keeps for each sample of such a run stays in the first cache

// Runs a filter over the rows of the image, on all cores; each pass reads the result of the one before.
bool FilterRows(PackedDib& image, int passes, Progress& progress, const std::function<void(const SampleRun&)>& filter);

// The same for the pixels inside a border, in runs of at most kMaxRun. The border keeps its values.
bool FilterInterior(PackedDib& image, const QMargins& border, int passes, Progress& progress,
                    const std::function<void(const SampleRun&)>& filter);
