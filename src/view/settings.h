#pragma once

#include "base/profile.h"

// What becomes of the measurements on the live picture when it is captured.
enum class CapturedMeasurements { Drawn, Attached, None };

// The settings of the image windows.
namespace ViewSettings {
inline constexpr BoolSetting kRulersShown{"Ruler", "Show", true};
inline constexpr IntSetting kGridColor{"Ruler", "clrGrid", 255, 0, 0xFFFFFF}; // red is the lowest byte
inline constexpr IntSetting kGridStyle{"Ruler", "GridStyle", 0, 0, 3};        // solid, dash, dot, dash-dot
inline constexpr IntSetting kGridPixel{"Ruler", "GridPixel", 0, 0, 3};        // width of the lines; 0 and 1: one pixel

inline constexpr TextSetting kExternalProgram{"Settings", "External"}; // empty: the desktop's own

// What becomes of the pictures of a camera.
inline constexpr BoolSetting kCaptureWithGrid{"Settings", "CaptureWithGrid"};
inline constexpr IntSetting kCaptureWithMeasurement{"Settings", "CaptureWithMeasurement", 1, 0,
                                                    2};                     // CapturedMeasurements
inline constexpr BoolSetting kCaptureMono{"Settings", "CaptureMono", true}; // one channel where there is no colour
inline constexpr BoolSetting kFocusNew{"Settings", "FousNew", true};        // their windows come to the front
inline constexpr IntSetting kCaptureDpi{"Settings", "CaptureDPI", 0, 0};

// What auto level and auto contrast cut off at each end, in ten-thousandths of all pixels.
inline constexpr IntSetting kLowLevel{"pddll/Adjust", "low_level", 50, 0, 999};
inline constexpr IntSetting kHighLevel{"pddll/Adjust", "high_level", 50, 0, 999};
inline constexpr IntSetting kLowContrast{"pddll/Adjust", "low_contrast", 50, 0, 999};
inline constexpr IntSetting kHighContrast{"pddll/Adjust", "high_contrast", 50, 0, 999};
} // namespace ViewSettings
