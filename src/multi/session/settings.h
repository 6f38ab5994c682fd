#pragma once

#include "multi/edf/settings.h"

namespace LiveEdfSettings {
using EdfSettings::kMethod;
inline constexpr IntSetting kCorner{"EDF", "Pos", 1};
inline constexpr IntSetting kInsetSize{"EDF", "Size", 3}; // index into kInsetPercents
inline constexpr BoolSetting kCalibrated{"EDF", "Res", true};
inline constexpr BoolSetting kDisableAutoExposure{"Edf", "DisableAutoExpo", true};
inline constexpr int kInsetPercents[]{40, 35, 30, 25, 20, 15, 10}; // of the window's width

int InsetSize(const Profile& profile); // the default for what is no index
int Corner(const Profile& profile);    // 1 bottom left, 2 bottom right, 3 top left, 4 top right
} // namespace LiveEdfSettings

namespace LiveStitchSettings {
inline constexpr IntSetting kBackground{"Stitch", "Background", 0, 0, 2};
inline constexpr IntSetting kThreshold{"Stitch", "Threshold", 2, 0, 4};
inline constexpr IntSetting kPrecision{"Stitch", "Precision", 2, 0, 4};
inline constexpr BoolSetting kKeepCentred{"Stitch", "ScrollMode", true};
inline constexpr BoolSetting kCalibrated{"Stitch", "Res", true};
inline constexpr BoolSetting kAutoCrop{"Stitch", "AutoCrop", true};
inline constexpr BoolSetting kDisableAutoExposure{"Stitch", "DisableAutoExpo", true};
} // namespace LiveStitchSettings
