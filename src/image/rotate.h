#pragma once

#include "base/packeddib.h"

// Quarter turns clockwise: exact, for every pixel format.
bool DibRotate90(PackedDib& image);
bool DibRotate180(PackedDib& image);
bool DibRotate270(PackedDib& image);
