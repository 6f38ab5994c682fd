#pragma once

#include "base/packeddib.h"

class Profile;

// The preferences that change every captured picture, however it is saved. A plain value, for any thread.
struct CaptureOptions {
    static CaptureOptions Read(const Profile& profile);
    PackedDib Apply(PackedDib picture, bool monochrome) const; // monochrome: taken by such a sensor, or in such a mode

    bool singleChannel = false; // monochrome pictures have one, else three
    int dpi = 0;                // 0: none
};
