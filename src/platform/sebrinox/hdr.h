#pragma once

#include "base/jobs.h"
#include "base/packeddib.h"

// Makes one picture of several exposures of a scene, which shows every part as the exposures that suit it do. They come
// in any order, without their times, and may be shifted or turned; the result lies like the one of middle brightness.
// It keeps their depth, and is grey when all are. Null unless there are two or more, of one size and one depth of 8
// bits a sample or more.
PackedDib dulex_hdr(std::vector<PackedDib> images, Progress& progress);
