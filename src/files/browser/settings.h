#pragma once

#include "base/profile.h"

namespace BrowseSettings {
inline constexpr IntSetting kSortBy{"browse", "sortby"};     // a BrowseSortKey
inline constexpr IntSetting kSortMode{"browse", "sortmode"}; // a BrowseSortMode
inline constexpr BoolSetting kLargeIcons{"browse", "bLargemode", true};

inline constexpr BoolSetting kSaveCurrentDirectory{"Settings", "SaveCurrentDirectory", true};
inline constexpr BoolSetting kDblclickFolders{"Settings", "DblclickFolders", true}; // opens the browser
inline constexpr BoolSetting kAutoFoldersPane{"Settings", "AutoFoldersPane", true}; // comes up with the browser
} // namespace BrowseSettings
