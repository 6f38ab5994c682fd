#include "platform/sebrinox/switches.h"

#include <opencv2/core.hpp>

bool dulex_get_ipp()
{
    return cv::ipp::useIPP();
}

void dulex_set_ipp(bool on)
{
    cv::ipp::setUseIPP(on);
}

void dulex_set_simd(bool on)
{
    if (cv::useOptimized() == on) return;
    const bool ipp = dulex_get_ipp(); // would be switched along
    cv::setUseOptimized(on);
    dulex_set_ipp(ipp);
}
