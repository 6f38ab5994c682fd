/*
 * Describes the stored settings for SER and MP4 recordings and gathers them from a profile into
 * one RecordOptions.
 */
#pragma once

#include "base/profile.h"
#include "platform/trelm/recordoptions.h"

// The user's choices for the files of recordings.
inline constexpr IntSetting kSerBigEndian{"trelm", "SerByteOrder", 1, 0, 1};
inline constexpr IntSetting kSerStretch{"trelm", "SerStretch", 1, 0, 1};
inline constexpr IntSetting kMp4Codec{"trelm", "Mp4Codec", 0, 0, int(Mp4Codec::H265)};
inline constexpr IntSetting kMp4Bitrate{"trelm", "Mp4Bitrate", 100, 10, 400};

inline RecordOptions ReadRecordOptions(const Profile& profile)
{
    // The switches are stored as integers, and 1 alone turns one on. Codec and bitrate are taken
    // over as the profile returns them.
    return {.ser = {profile.Get(kSerBigEndian) == 1, profile.Get(kSerStretch) == 1},
            .mp4 = {Mp4Codec(profile.Get(kMp4Codec)), profile.Get(kMp4Bitrate)}};
}
