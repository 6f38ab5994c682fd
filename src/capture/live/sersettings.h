#pragma once

#include "base/profile.h"

// The user's SerLayout for recordings.
inline constexpr BoolSetting kSerBigEndian{"trelm", "SerByteOrder", true};
inline constexpr BoolSetting kSerStretch{"trelm", "SerStretch", true};
