#pragma once

#include "multi/sources.h"
#include "platform/sebrinox/stitch.h"

// The jobs behind the two commands, for open images and for files. They throw a Failure when there is no result.

struct JoinedImages : SourceImage {
    QStringList leftOut;                         // the titles of the images that aren't in it
    std::vector<std::optional<QPointF>> corners; // of a panorama: where each of the chosen images lies
};

// Leaves out what can't be read, has another format than the first, or doesn't join. The scale is the one that all
// others share.
JoinedImages StitchImageWorker(const std::vector<ChosenImage>& chosen, const StitchOptions& options,
                               Progress& progress);

// Leaves out what can't be read. The scale is that of the first.
JoinedImages HdrWorker(const std::vector<ChosenImage>& chosen, Progress& progress);

// The same for the files of the browser, which have to be 24-bit colour: others are left out of a panorama, and end
// the merging of exposures.
JoinedImages BatchStitchWorker(const std::vector<ChosenImage>& files, const StitchOptions& options, Progress& progress);
JoinedImages BatchHdrWorker(const std::vector<ChosenImage>& files, Progress& progress);
