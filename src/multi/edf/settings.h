#pragma once

#include "base/profile.h"
#include "multi/edf/fusion/edfjob.h"

namespace EdfSettings {

inline constexpr IntSetting kMethod{"Edf", "Method", 0, 0, 2};
inline constexpr BoolSetting kAutoReference{"Edf", "AutoRef", true};
inline constexpr IntSetting kAlignMode{"EdfAlign", "AutoAlign", 0, 0, 2};
inline constexpr IntSetting kMaxAnglePosition{"EdfAlign", "MaxAngleP", 101}; // of its slider; the default if it is none

// Each pyramid method keeps its own gains.
struct Gain {
    int EdfParams::*member;
    const char* names[2];
    int defaultValue;
    int weightingPreset; // what "Defaults" gives that method

    static constexpr int kMin = 10, kMax = 240;
    constexpr IntSetting Of(EdfMethod method) const
    {
        return {"EdfPyd", names[method == EdfMethod::Weighting], defaultValue, kMin, kMax};
    }
};
inline constexpr Gain kGains[] = {
    {&EdfParams::brightness, {"Brightness0", "Brightness1"}, 107, 110},
    {&EdfParams::foreground, {"Foreground0", "Foreground1"}, 125, 150},
    {&EdfParams::background, {"Background0", "Background1"}, 93, 90},
};

} // namespace EdfSettings
