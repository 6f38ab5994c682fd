#pragma once

#include "base/profile.h"

// The settings of the program's shell.
namespace ShellSettings {
inline constexpr TextSetting kLanguageName{"Settings", "LanguageName", "auto"};
inline constexpr TextSetting kOpenFolder{"Settings", "OpenFolder"}; // where the last image was opened
} // namespace ShellSettings
