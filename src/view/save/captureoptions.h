#pragma once

#include "base/packeddib.h"

class Profile;

// The preferences that change every captured picture, however it is saved. A plain value, for any thread.
struct CaptureOptions {
    static CaptureOptions Read(const Profile& profile);
    PackedDib Apply(PackedDib picture, bool monochrome) const; // monochrome: taken by such a sensor, or in such a mode

    // The scale, in pixels per metre, that the file of a picture tells other programs in place of its dots per inch.
    // None when the user has chosen those.
    double ScaleToTell(const PackedDib& picture, double scale) const;

    bool singleChannel = false; // monochrome pictures have one, else three
    int dpi = 0;                // 0: none
};
