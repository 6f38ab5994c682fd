#pragma once

#include "base/packeddib.h"

#include <QSize>

// Rotates and mirrors a picture so that it stands upright. orientation: 1..8, as EXIF counts them; others leave
// the picture as it is.
PackedDib ApplyExifOrientation(PackedDib image, int orientation);
inline QSize ApplyExifOrientation(QSize size, int orientation)
{
    return orientation >= 5 && orientation <= 8 ? size.transposed() : size;
}
