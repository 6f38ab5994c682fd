#pragma once

#include "base/services.h"

// The settings of the camera pane that the preferences change.
namespace CameraSettings {
inline constexpr IntSetting kGainShow{"Settings", "GainShow", 0, 0, 2, 1}; // percent, multiple, decibels
} // namespace CameraSettings

// One of the two buttons of the first group may save the live picture at once. The edition gives the default.
enum class QuickSaveButton { None, Record, Snap };
IntSetting QuickSaveButtonSetting(const Edition& edition);

struct PanelRow;
bool CanHideCameraPaneGroup(const PanelRow& row);
bool IsCameraPaneGroupEnabled(const Services& services, const PanelRow& row);
void EnableCameraPaneGroup(Profile& profile, const PanelRow& row, bool enabled);
