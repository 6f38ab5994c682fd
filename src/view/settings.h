#pragma once

#include "base/profile.h"

// The settings of the image windows.
namespace ViewSettings {
inline constexpr BoolSetting RulersShown{"Ruler", "Show", true};
inline constexpr IntSetting GridColor{"Ruler", "clrGrid", 255, 0, 0xFFFFFF}; // red is the lowest byte
inline constexpr IntSetting GridStyle{"Ruler", "GridStyle", 0, 0, 3};        // solid, dash, dot, dash-dot
inline constexpr IntSetting GridPixel{"Ruler", "GridPixel", 0, 0, 3};        // width of the lines; 0 and 1: one pixel

inline constexpr TextSetting ExternalProgram{"Settings", "External"}; // empty: the desktop's own

// What auto level and auto contrast cut off at each end, in ten-thousandths of all pixels.
inline constexpr IntSetting LowLevel{"pddll/Adjust", "low_level", 50, 0, 999};
inline constexpr IntSetting HighLevel{"pddll/Adjust", "high_level", 50, 0, 999};
inline constexpr IntSetting LowContrast{"pddll/Adjust", "low_contrast", 50, 0, 999};
inline constexpr IntSetting HighContrast{"pddll/Adjust", "high_contrast", 50, 0, 999};
} // namespace ViewSettings
