#pragma once

#include "platform/glossan/glossan.h"

// What the focus value of a lens that reports itself says; empty for a value that says nothing.
inline QString FocusStatusText(int status)
{
    constexpr const char* kKeys[] = {"ids_affocused", "ids_afdefocus", "ids_tooclose", "ids_toofar", "ids_affocusing"};
    constexpr int kLastFocusing = 8;
    if (status < 1 || status > kLastFocusing) return {};
    return glossan_string(kKeys[std::min(status, int(std::size(kKeys))) - 1]);
}
