#pragma once

#include "multi/sources.h"
#include "platform/sebrinox/stitch.h"

// The jobs behind the two commands, for open images and for files. They throw a Failure when there is no result.

struct JoinedImages : SourceImage {
    QStringList leftOut;                         // the titles of the images that aren't in it
    std::vector<std::optional<QPointF>> corners; // of a panorama: where each of the chosen images lies
};

// Leaves out what can't be read, doesn't go together with the first, or doesn't join. The scale is the one that all
// others share.
JoinedImages StitchImageWorker(const QList<ChosenImage>& chosen, const StitchOptions& options, Progress& progress);

// Leaves out what can't be read. The scale is that of the first.
JoinedImages HdrWorker(const QList<ChosenImage>& chosen, Progress& progress);

// The same for the files of the browser, which may be all of a large folder: the first that doesn't fit ends it.
JoinedImages BatchHdrWorker(const QList<ChosenImage>& files, Progress& progress);
