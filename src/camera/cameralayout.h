#pragma once

#include "camera/valuerow.h"

uint64_t OptionBits(std::initializer_list<CameraOptionCode> options); // a bit for each

// What the pane is arranged by: the family of the camera and the settings that it has. It outlives the camera, and the
// program, so that nothing jumps when a camera closes or the same one opens again.
struct CameraLayout {
    CameraDeviceType type = CameraDeviceType::Standard;
    uint64_t options = 0; // OptionBits

    bool Has(CameraOptionCode option) const { return options & OptionBits({option}); }
    bool operator==(const CameraLayout&) const = default;
};

CameraLayout LayoutOf(const LiveCamera& camera);   // of none: without options
CameraLayout LoadLayout(const Services& services); // of the last camera; at first what most cameras have
void SaveLayout(Profile& profile, const CameraLayout& layout);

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
