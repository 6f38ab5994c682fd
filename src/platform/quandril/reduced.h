#pragma once

#include "base/jobs.h"
#include "base/packeddib.h"

#include <QSize>
#include <optional>

// For previews, which take less time and memory than the whole picture. Both give a picture that stands upright, or
// nothing for a file of another format, and throw a Failure.

struct ReducedImage {
    PackedDib image;
    QSize fullSize;     // as Quandril_Open would give it
    int storedBits = 0; // see ImageInfo
};

// A JPEG decodes much faster at a half, a quarter or an eighth of its size. Gives the smallest of these
// whose longer side has at least minSide pixels.
std::optional<ReducedImage> Quandril_OpenReducedJpeg(const QString& path, int minSide, Progress* progress = nullptr);

// Of a high TIFF, only every second, third, ... row is kept, but at least minRows.
std::optional<ReducedImage> Quandril_OpenReducedTiff(const QString& path, int minRows, Progress* progress = nullptr);
