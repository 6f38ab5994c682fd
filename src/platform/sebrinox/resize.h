#pragma once

#include "base/jobs.h"
#include "base/packeddib.h"

#include <QSize>

// Automatic averages areas when it shrinks, and is bicubic otherwise.
enum class ResizeMethod { Automatic = -1, Bilinear = 1, Bicubic = 2, Area = 3, Lanczos = 4 };

// Fills the target with the source, scaled to its size. Both have the same format, which is grey or one without
// a palette.
void sebrinox_resizeV1(const PackedDib& source, PackedDib& target, ResizeMethod method, Progress& progress);

// For all formats but 32 bits. False, and no change, for that one and for the size that the image has.
bool DibResize(PackedDib& image, QSize size, ResizeMethod method, Progress& progress);
