#pragma once

#include "base/profile.h"
#include "platform/trelm/recordoptions.h"

// The user's choices for the files of recordings.
inline constexpr BoolSetting kSerBigEndian{"trelm", "SerByteOrder", true};
inline constexpr BoolSetting kSerStretch{"trelm", "SerStretch", true};
inline constexpr IntSetting kMp4Codec{"trelm", "Mp4Codec", 0, 0, int(Mp4Codec::H265)};
inline constexpr IntSetting kMp4Bitrate{"trelm", "Mp4Bitrate", 100, 10, 400};

inline RecordOptions ReadRecordOptions(const Profile& profile)
{
    return {.ser = {profile.Get(kSerBigEndian), profile.Get(kSerStretch)},
            .mp4 = {Mp4Codec(profile.Get(kMp4Codec)), profile.Get(kMp4Bitrate)}};
}
