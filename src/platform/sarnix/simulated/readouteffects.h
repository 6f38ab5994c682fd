#pragma once

#include "platform/sarnix/simulated/camerasettings.h"

struct SensorReadout;

// What the options for the sensor's electronics, its shutter and the stream do to the picture.

using ReadoutEffect = void(PackedDib& image, const CameraSettings& settings);
ReadoutEffect ApplyShutterMode;   // after a global reset, the rows that are read last are exposed longest
ReadoutEffect ApplyShutterEffect; // a mechanical shutter shades short exposures towards the top and the bottom
ReadoutEffect ApplyBlooming;      // full pixels spill into those below, the less the more is drained
ReadoutEffect ApplyHdrMerge;      // above the threshold the reading at low gain counts, times K, plus B
ReadoutEffect ApplyCds;           // too little of it leaves the reset noise, as bands
ReadoutEffect ApplyAdOffset;
ReadoutEffect AddDeadPixels; // those that the hardware's correction knows, while it is off
ReadoutEffect CorrectDefects;
ReadoutEffect ApplyBitRate; // a rate that is too low for the codec shows its blocks

bool IsUncompressed(const CameraSettings& settings); // such a stream has no blocks, but fills the bus

// A little of the tail light leaks in at one corner of the sensor, and shows in long exposures.
void AddTailLightGlow(PackedDib& image, const SensorReadout& readout, double seconds);
