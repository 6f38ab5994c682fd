#pragma once

#include "base/jobs.h"
#include "base/packeddib.h"

#include <QStringList>

// Extended depth of field: makes one picture that is sharp everywhere of slices that are focused at different depths.

enum class EdfMethod {
    Selection, // at each place and scale, the detail of the sharpest slice
    Weighting, // the details of all slices, weighted by their sharpness
    Quick,     // the pixels of all slices, weighted by their sharpness; it always aligns, in its own way
};

enum class EdfAlignMode { None, ShiftScale, Rotation };

struct EdfParams {
    // Of the two pyramid methods, in percent.
    int brightness = 100; // of the whole result
    int foreground = 100; // its fine detail
    int background = 100; // its broad tones
    int maxAngle = 10;    // in tenths of a degree: the first step of the search for a rotation

    bool autoReference = false; // the quick method aligns to the slice with the most detail instead of the first
};

struct EdfOptions {
    EdfMethod method = EdfMethod::Selection;
    EdfAlignMode alignMode = EdfAlignMode::None;
    EdfParams params;
};

inline constexpr int kMaxEdfSlices = 512;

struct EdfJob {
    EdfOptions options;
    QStringList names; // one for each slice, for messages

    // Gives a slice or throws a Failure. Slices are never all in memory, so each may be asked for several times: one
    // call at a time, on any thread.
    std::function<PackedDib(int index)> load;
};

// Does the job, on all cores. The slices have 24 bits and one size, and so has the result. Throws a Failure, or
// Cancelled.
PackedDib edf_worker(const EdfJob& job, Progress& progress);
