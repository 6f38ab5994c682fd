#pragma once

#include "platform/sarnix/simulated/camerasettings.h"

// What the options of a simulated camera do to its picture, beside exposure, geometry and tone. Each is a row in
// effects.cpp, and acts on the models that have the option.

void ApplyEffects(Shot& shot, const CameraSettings& settings); // before the sensor is read

enum class EffectStage {
    Sensor,    // on what was read, also for raw stills
    Developed, // after the tone
    Levelled,  // after the levels
};
void ApplyEffects(PackedDib& image, const CameraSettings& settings, EffectStage stage);

// Effects that have a file of their own.
void ApplySensorModes(Shot& shot, const CameraSettings& settings);          // simulatedmodes.cpp
using Development = void(PackedDib& image, const CameraSettings& settings); // development.cpp
Development ApplyDemosaicMethod, ReduceNoise, ApplyUnsharpMask, ApplySharpness, ApplyToneMapping, ApplyPseudoColor;
void DrawTestPattern(PackedDib& image, const CameraSettings& settings);
