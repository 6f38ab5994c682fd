#pragma once

#include "base/jobs.h"
#include "base/packeddib.h"

#include <QSize>
#include <optional>

struct ReducedImage {
    PackedDib image;
    QSize fullSize; // as Quandril_Open would give it
};

// For previews: a JPEG decodes much faster at a half, a quarter or an eighth of its size. Gives the smallest of these
// whose longer side has at least minSide pixels, upright; nothing for a file of another format. Throws a Failure.
std::optional<ReducedImage> Quandril_OpenReducedJpeg(const QString& path, int minSide, Progress* progress = nullptr);
