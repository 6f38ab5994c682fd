#pragma once

#include "base/profile.h"

// The settings of captures that more than one file reads.
namespace CaptureSettings {
inline constexpr IntSetting Format{"CameraPreview", "eCapture"};             // a CaptureFormat
inline constexpr BoolSetting PreferRgb48{"Settings", "CaptureRGB48", true};  // where the sensor is read with more bits
inline constexpr TextSetting ImageType{"Settings", "ImageType", "Light"};    // as files say it; astronomy edition
inline constexpr BoolSetting EverySimulated{"Settings", "SimulatedCameras"}; // offered, whatever is plugged in
inline constexpr BoolSetting ScaleBar{"Ruler", "LiveScaleBar"};              // over the live picture and in captures
} // namespace CaptureSettings
