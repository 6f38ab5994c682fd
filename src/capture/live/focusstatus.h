#pragma once

#include "platform/glossan/glossan.h"

// The focus value of a lens that reports its state, as text; empty for an unknown value.
inline QString FocusStatusText(int status)
{
    constexpr const char* kKeys[] = {"ids_affocused", "ids_afdefocus", "ids_tooclose", "ids_toofar", "ids_affocusing"};
    constexpr int kLastFocusing = 8;
    if (status < 1 || status > kLastFocusing) return {};
    return glossan_string(kKeys[std::min(status, int(std::size(kKeys))) - 1]);
}
