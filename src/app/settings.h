#pragma once

#include "base/profile.h"

// The settings of the program's shell.
namespace ShellSettings {
inline constexpr TextSetting LanguageName{"Settings", "LanguageName", "auto"};
inline constexpr TextSetting OpenFolder{"Settings", "OpenFolder"}; // where the last image was opened
} // namespace ShellSettings
