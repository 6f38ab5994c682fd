#pragma once

#include "base/services.h"
#include "platform/sarnix/camera.h"

// Capabilities of a camera that decide whether a group of the pane is shown.
enum class Capability {
    Color,
    Cool,
    Sampling,
    Readout,
    Heat,
    BitRate,
    LightSource,
    AutoFocus,
    Zoom,
    Lens,
    Motor,
    Precise,
    NoiseReduction,
    Cds,
    Shutter,
    Lane,
    AntiBlooming,
    VoltageBias,
    Hdr,
    Codec,
    BlackLevel,
    Overclock,
    Bandwidth,
    HardwareBin,
    HardwareDefect,
    FilterWheel,
};

// How the pixel format is chosen, and the conversion gain. The numbers are kept in settings.
enum class FormatType { None, BitDepth, WithHdr, List };
enum class ConversionGains { None, Two, WithHdr, WithMiddle };

// The properties of a camera by which the pane is arranged. They are kept when the camera closes, and for the next
// start, so that the pane doesn't change when the same camera opens again.
struct CameraLayout {
    CameraDeviceType type = CameraDeviceType::Standard;
    FormatType formatType = FormatType::BitDepth;
    ConversionGains conversionGains = ConversionGains::None;
    std::set<Capability> capabilities;

    bool Has(Capability capability) const { return capabilities.contains(capability); }
    bool IsSdk() const { return KindOf(type) == CameraKind::Sdk; }
    bool operator==(const CameraLayout&) const = default;
};

CameraLayout LayoutOf(const ISarnixCamera& camera, const CameraLayout& before);
CameraLayout LoadLayout(const Services& services); // of the last camera; at first the edition's
void SaveLayout(Profile& profile, const CameraLayout& layout);

int CountAnnouncedFormats(const CameraModelInfo& model);
bool AllAnnouncedFormatsRaw(const CameraModelInfo& model);
