#pragma once

#include "platform/quandril/codec.h"

// Develops what a camera's sensor saw into 16-bit sRGB colour, or grey from a sensor without colours. Brightness stays
// as it was taken: stretching it would cut off small bright things on a dark ground.
Codec::Decoded ReadCameraRaw(std::span<const uint8_t> bytes, Progress* progress);
