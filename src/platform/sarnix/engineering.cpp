/*
 * Holds the process-wide switches and the simulated frame rate in atomics, so no lock is needed.
 */
#include "platform/sarnix/engineering.h"

#include <atomic>

namespace {
std::atomic<uint32_t> privateFlags = IppFlag | SimdFlag;
std::atomic<int> frameRatePercent = 100;
} // namespace

uint32_t DllgetPrivateFlag()
{
    return privateFlags;
}

void DllputPrivateFlag(uint32_t value, uint32_t mask)
{
    // Bits outside the mask stay: value 0 with mask 0x4000 clears SimdFlag alone.
    privateFlags &= value | ~mask;
    privateFlags |= value & mask;
}

int FrameRatePercent()
{
    return frameRatePercent;
}

void SetFrameRatePercent(int percent)
{
    frameRatePercent = percent > 0 ? percent : 100;
}
