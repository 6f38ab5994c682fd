#pragma once

#include "base/packeddib.h"

// Turns a picture upright that a camera stored lying or mirrored. orientation: 1..8, as EXIF counts them; others leave
// the picture as it is.
PackedDib TurnUpright(PackedDib image, int orientation);
