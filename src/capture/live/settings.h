#pragma once

#include "base/profile.h"

// The settings of captures that more than one file reads.
namespace CaptureSettings {
inline constexpr IntSetting kFormat{"CameraPreview", "eCapture"};             // a CaptureFormat
inline constexpr BoolSetting kPreferRgb48{"Settings", "CaptureRGB48", true};  // of sensors with more than 8 bits
inline constexpr TextSetting kImageType{"Settings", "ImageType", "Light"};    // as files say it; astronomy edition
inline constexpr BoolSetting kAeSheet{"Settings", "AeSheet", true};           // auto exposure has advanced options
inline constexpr BoolSetting kEverySimulated{"Settings", "SimulatedCameras"}; // offered, whatever is plugged in
inline constexpr BoolSetting kCentigrade{"Settings", "Centigrade", true};
inline constexpr IntSetting kVideoInterp{"Settings", "videoInterp", -1, -1, 4}; // a DisplayInterpolation
} // namespace CaptureSettings
