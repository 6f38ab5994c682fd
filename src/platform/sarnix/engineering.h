#pragma once

#include <cstdint>

// Switches for factory and support work. They hold for all cameras until the program ends. Any thread.

enum PrivateFlag : uint32_t {
    FactoryModeFlag = 0x20, // every simulated camera is listed
    IppFlag = 0x2000,
    SimdFlag = 0x4000,
};
uint32_t DllgetPrivateFlag();
void DllputPrivateFlag(uint32_t value, uint32_t mask);

// How fast the simulated cameras send their frames, in per cent of their own rate.
int FrameRatePercent();
void SetFrameRatePercent(int percent); // 0: their own rate
