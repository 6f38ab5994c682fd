#pragma once

#include "base/profile.h"

// The folder that was chosen last in the folders pane, which keeps it. The first picture is saved there.
inline constexpr TextSetting kBrowsedFolder{"titleext", "bdir"};
