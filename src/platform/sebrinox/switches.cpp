#include "platform/sebrinox/switches.h"

#include <atomic>
#include <opencv2/core.hpp>

namespace {
std::atomic<bool> ippAllowed = true;
} // namespace

bool dulex_get_ipp()
{
    ApplyIppSwitch();
    return cv::ipp::useIPP();
}

void dulex_set_ipp(bool on)
{
    ippAllowed = on;
}

void dulex_set_simd(bool on)
{
    if (cv::useOptimized() != on) cv::setUseOptimized(on);
}

void ApplyIppSwitch()
{
    cv::ipp::setUseIPP(ippAllowed);
}
