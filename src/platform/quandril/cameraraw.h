#pragma once

#include "platform/quandril/codec.h"

// Develops a camera RAW file into 16-bit sRGB, or grey from a monochrome sensor. Brightness stays
// as it was taken: stretching it would cut off small bright things on a dark ground.
Codec::Decoded ReadCameraRaw(std::span<const uint8_t> bytes, Progress* progress);
