#pragma once

#include "base/packeddib.h"

// A 24-bit image as an 8-bit one with the palette that suits it best. Up to 256 colours are kept exactly.
PackedDib QuantizeColors(const PackedDib& image);
