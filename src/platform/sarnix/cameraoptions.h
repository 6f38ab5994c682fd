#pragma once

#include <QObject>
#include <QString>
#include <vector>

namespace Sarnix {
Q_NAMESPACE

// A setting of a camera. What a camera has no range for, it doesn't have. Exported settings go by these names.
enum class CameraOptionCode {
    ExposureTime, // microseconds
    Gain,         // USB and similar cameras use units of their own
    AutoExposure, // on or off
    AutoExposureTarget,
    AutoExposureMaxTime,
    AutoExposureMaxGain,
    WhiteBalanceTemperature, // kelvin
    WhiteBalanceTint,
    RedGain,
    GreenGain,
    BlueGain,
    Hue,
    Saturation,
    Brightness,
    Contrast,
    Gamma,
    Gray, // a colour camera's picture in grey
    Negative,
    FlipHorizontal,
    FlipVertical,
    Rotation,    // 0, 90, 180, 270 degrees clockwise
    BitDepth,    // significant bits of a sample
    HardwareBin, // bin factor on the sensor
    DigitalBin,
    LightSource,       // anti-flicker: 0 60 Hz, 1 50 Hz, 2 direct current
    Cooling,           // on or off
    CoolingTarget,     // tenths of a degree Celsius
    SensorTemperature, // likewise, read-only
    Focus,
    AutoWhiteBalance, // on or off: cameras that keep it running; setting it by hand ends it. Where the range goes to 2,
                      // that stands for: by CameraArea::WhiteBalance alone
    AutoFocus,        // on or off; setting the focus ends it
    Sharpness,
    FrameRateLimit,        // tenths of frames a second; its range follows the readout
    ExposureCompensation,  // of cameras without a target brightness for auto exposure
    LowLight,              // on or off: auto exposure may make the frames come slower
    TriggerMode,           // 0: free-running, 1: software trigger, 2: external trigger
    AutoExposurePolicy,    // what it changes: 0 the time, 1 the time before the gain, 2 the gain, 3 the gain before the
                           // time
    AutoExposureThreshold, // how far the brightness may be from the target before it acts
    AutoExposurePeak,      // per cent: it looks only at so many of the brightest pixels; 0: at all
    AutoExposureTimeDamping, // per cent: the more, the slower
    AutoExposureGainDamping,
    OverExposurePolicy, // what it does when the picture is saturated: 0 takes the minimum, 1 goes by the ratio, else
                        // tenths of a per cent of the longest time and highest gain, to start again from there
    WhiteBalancePeriod, // milliseconds between two corrections while AutoWhiteBalance is on

    // The picture
    DenoiseLevel,
    NoiseReduction,  // 0 to 100
    SharpenStrength, // of the unsharp mask; 0: off
    SharpenRadius,
    SharpenThreshold,
    DemosaicMethod,   // 0 bilinear, 1 VNG, 3 AHD, 4 edge aware
    ToneMapping,      // 0 off, 1 polynomial, 2 logarithmic
    PseudoColorMap,   // 0 off, -1 a gradient between the two colours below, from 1 on the built-in maps
    PseudoColorStart, // 0xBBGGRR
    PseudoColorEnd,
    BlackLevel,      // the sensor's offset; its range follows the bit depth
    BlackBalanceRed, // subtracted from each colour; monochrome cameras have the red one alone
    BlackBalanceGreen,
    BlackBalanceBlue,
    DeadPixelThreshold, // hundredths; 0: dead pixels stay
    HotPixelThreshold,
    HardwareDefectCorrection, // on or off
    TestPattern,              // 0 none; stripes: 3 diagonal, 5 vertical, 7 horizontal, 9 diagonal in colours

    // The sensor and its readout
    PixelFormat,       // a PixelFormatCode; has a list. BitDepth follows it
    HardwareBinMethod, // has a list: "Average", "Add" and others
    DigitalBinAverage, // on: averages, off: adds
    Skip,              // how smaller resolutions are read: 0 binned, 1 by skipping
    Readout,           // 0 integrates while it reads, 1 integrates and then reads
    SpeedLevel,        // 0 is the slowest
    Bandwidth,         // per cent
    Overclock,
    Lanes,          // has a list
    ConversionGain, // 0 low, 1 high, 2 HDR or middle
    HdrK,           // hundredths
    HdrB,
    HdrThreshold,
    LowNoise, // on or off
    LowPower,
    LowPowerTime, // microseconds
    HighFullWell,
    Cds, // correlated double sampling; 0: off
    AntiBlooming,
    VoltageBias,
    AdOffset,
    ShutterMode,       // 0 rolling, 1 global reset
    MechanicalShutter, // 0 open, 1 closed
    AntiShutterEffect, // on or off

    // The stream
    VideoCodec, // has a list of FourCC names
    BitRate,    // megabits a second; network cameras count in 1024ths of them

    // What is built in
    CoolingPower, // the cooler's drive level, read-only
    Fan,          // 0: off
    Heat,
    TailLight,  // on or off
    LightLevel, // of the lamp

    // Focus and zoom motors; a lens that reports itself is an ILens
    FocusMode,     // 0 manual, 1 auto, 2 once, 3 calibrate
    FocusDistance, // micrometres; its range is that of Focus, from near to far
    FocusValue,    // what the autofocus says, read-only: 1 is in focus; see FocusValueText
    FocusCell,     // of the model's focus grid, row by row
    ZoomFactor,    // tenths of a magnification

    // Triggers
    TriggerExposureTime, // microseconds, of triggered frames
    TriggerMix,          // on or off: software triggers count beside external ones
};
Q_ENUM_NS(CameraOptionCode)
} // namespace Sarnix
using Sarnix::CameraOptionCode;

const std::vector<CameraOptionCode>& AllCameraOptions();
const char* CameraOptionName(CameraOptionCode option);

using OptionValue = int64_t; // times go up to 2^32 microseconds

struct OptionRange {
    OptionValue min = 0;
    OptionValue max = 0;
    OptionValue defaultValue = 0;
    int step = 1; // from one value to the next; 0: each is the double of the one before, and one is a million
    bool readOnly = false;

    OptionValue Nearest(double value) const; // that the camera can take
    OptionValue Highest(double limit) const; // that isn't above it
    bool operator==(const OptionRange&) const = default;
};

// One of the values of an option that has a list.
struct OptionChoice {
    OptionValue value;
    QString name; // the camera's own
    bool operator==(const OptionChoice&) const = default;
};
