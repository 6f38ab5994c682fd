#pragma once

#include "base/services.h"

// The settings of the camera pane that the preferences change.
namespace PaneSettings {
inline constexpr IntSetting kGainShow{"Settings", "GainShow", 0, 0, 2, 1}; // percent, multiple, decibels
} // namespace PaneSettings

// One of the two buttons of the first group may save the live picture at once. The edition gives the default.
enum class QuickSaveButton { None, Record, Snap };
IntSetting QuickSaveButtonSetting(const Edition& edition);

struct CameraPaneGroup;
bool CanHideCameraPaneGroup(const CameraPaneGroup& group);
bool IsCameraPaneGroupEnabled(const Services& services, const CameraPaneGroup& group);
void EnableCameraPaneGroup(Profile& profile, const CameraPaneGroup& group, bool enabled);
