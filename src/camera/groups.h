#pragma once

#include "camera/cameralayout.h"

#include <span>

// The groups of the camera pane. Settings keep by these numbers whether a group is shown, and whether it is collapsed.
enum class CameraPaneGroupId {
    Capture = 0,
    Exposure = 1,
    BitDepth = 2,
    WhiteBalance = 3,
    ColorAdjust = 4,
    Power = 5,
    FrameRate = 6,
    ColorMode = 7,
    Flip = 8,
    Rotate = 9,
    Sampling = 10,
    Roi = 11,
    DigitalBin = 12,
    Histogram = 13,
    DarkField = 14,
    BlackLevel = 15,
    LiveStack = 16,
    Cool = 17,
    Misc = 18,
    Preset = 19,
    BitRate = 20,
    Format = 21,
    ConversionGain = 22,
    BlackBalance = 23,
    PixelFormat = 24,
    FlatField = 25,
    Sharpen = 26,
    Focus = 27,
    NoiseReduction = 28,
    Heat = 29,
    Codec = 30,
    LightSource = 31,
    DynamicDefect = 32,
    Hdr = 33,
    Overclock = 34,
    FilterWheel = 35,
    PseudoColor = 36,
    FixedPattern = 37,
    Nosepiece = 38,
    Cds = 39,
    Shutter = 40,
    Readout = 41,
    HardwareBin = 42,
    Lane = 43,
    VoltageBias = 44,
    AntiBlooming = 45,
    HardwareDefect = 46,
};

struct CameraPaneGroup {
    CameraPaneGroupId id;
    const char* key;   // the group's name in the edition file, which can hide it; null: it can't be hidden
    const char* title; // "ids_" key
    const char* icon;
    bool (*fits)(const CameraLayout&) = nullptr; // null: every camera of the types that list it
};
std::span<const CameraPaneGroup> CameraPaneGroups(); // by their ids
const CameraPaneGroup& GroupOf(CameraPaneGroupId id);
QString GroupTitle(const char* key); // the title without the & and dots of menu texts

// The groups for such a camera, from the top.
std::vector<CameraPaneGroupId> BuildGroups(const CameraLayout& layout, bool astronomy);
