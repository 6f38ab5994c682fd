#pragma once

#include "base/profile.h"

// The settings of the program's shell.
namespace ShellSettings {
inline constexpr TextSetting kLanguageName{"Settings", "LanguageName", "auto"};
inline constexpr TextSetting kOpenFolder{"Settings", "OpenFolder"}; // where the last image was opened
inline constexpr BoolSetting kSplashWnd{"Settings", "SplashWnd", true};
inline constexpr IntSetting kVisualStyle{"Ui", "Style", 0, 0, 2, 2}; // a VisualStyle; dark at the telescope
} // namespace ShellSettings
