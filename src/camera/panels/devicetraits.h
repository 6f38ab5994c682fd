#pragma once

#include "camera/valuerow.h"

// How a camera finds its white balance.
enum class Balance {
    Marked, // one-shot, metered in a rectangle
    Once,   // one-shot
    Always, // continuous or manual
    Modes,  // continuous over the whole picture or a rectangle, or manual
    ModesOrOnce,
};

// What differs from one family to the next beside the settings that it has.
struct DeviceTraits {
    Unit time;          // how its exposure times read
    bool autoIsDefault; // Defaults decides about auto exposure, too
    Balance balance;

    bool HasModes() const { return balance >= Balance::Modes; }
    bool BalancesOnce() const { return balance != Balance::Always && balance != Balance::Modes; }
};
const DeviceTraits& TraitsOf(CameraDeviceType type);
