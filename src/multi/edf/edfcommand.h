#pragma once

#include "multi/edf/fusion/edfjob.h"
#include "multi/sources.h"
#include "view/commands.h"

Command EdfCommand(); // for files and open images

// The work of the command, on a worker. The result has 8 bits a sample, and is grey when all slices are. It has
// their scale where they all have the same.
SourceImage FuseImages(const std::vector<ChosenImage>& slices, const EdfOptions& options, Progress& progress);
