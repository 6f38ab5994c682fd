#pragma once

#include "base/packeddib.h"

// Rotates and mirrors a picture so that it stands upright. orientation: 1..8, as EXIF counts them; others leave
// the picture as it is.
PackedDib ApplyExifOrientation(PackedDib image, int orientation);
