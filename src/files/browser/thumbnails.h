#pragma once

#include "base/jobs.h"
#include "base/packeddib.h"

#include <QSize>

inline constexpr int kLargeThumbBox = 96, kSmallThumbBox = 32;

// The sides of the squares into which thumbnails fit, in the display's own pixels.
struct ThumbBoxes {
    int large = kLargeThumbBox;
    int small = kSmallThumbBox;
};

// What the browser knows of an image without opening it. All empty for a file that can't be read.
struct Thumbnails {
    PackedDib large, small; // 24 bits
    QSize imageSize{0, 0};
    int bitCount = 0;
    bool isGray = false; // 8 bits with the grey ramp
};

QSize ThumbnailSize(QSize image, int box); // never enlarged, never empty

// Fills one 24-bit image with another: by the mean of the covered area, or bilinear where a side doesn't shrink.
void ResampleRgb24(PackedDib& target, const PackedDib& source);

PackedDib MakeThumbnailBitmap(const PackedDib& image, QSize size);                              // of any format
Thumbnails LoadThumbnails(const QString& path, ThumbBoxes boxes, Progress* progress = nullptr); // throws a Failure
