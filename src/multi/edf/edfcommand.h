#pragma once

#include "multi/edf/fusion/edfjob.h"
#include "multi/sources.h"
#include "view/commands.h"

Command EdfCommand(); // for files and open images

// The work of the command, on a worker. The result has the depth of its slices, is grey when they all are, and
// has their scale where they all have the same.
SourceImage FuseImages(const QList<ChosenImage>& slices, const EdfOptions& options, Progress& progress);
