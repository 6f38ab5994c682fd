#pragma once

#include "platform/sarnix/simulated/camerasettings.h"

// The black balance of a simulated camera.

ColorOfLight MeanColor(const PackedDib& image, const QRect& part);       // in parts of white, from a grid of places
void BalanceBlackTo(CameraSettings& settings, const ColorOfLight& dark); // so that this colour becomes black
void SubtractBlack(PackedDib& image, const CameraSettings& settings);
