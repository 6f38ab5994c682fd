#pragma once

#include "base/packeddib.h"

#include <QRect>
#include <QSize>
#include <QString>
#include <functional>
#include <memory>
#include <optional>
#include <vector>

// What every camera is to the program, whatever drives it. The numbers by which devices know their settings stay inside
// the adapter of each kind.

// A setting of a camera. What a camera has no range for, it doesn't have.
enum class CameraOptionCode {
    ExposureTime, // microseconds
    Gain,         // percent: 100 is unity gain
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
    FrameRateLimit,        // tenths of frames a second, 0: as fast as it goes
    ExposureCompensation,  // of cameras that know no target for their auto exposure
    LowLight,              // on or off: auto exposure may make the frames come slower
    TriggerMode,           // 0: free-running, 1: software trigger, 2: external trigger
    AutoExposurePolicy,    // what it changes: 0 the time, 1 the time before the gain, 2 the gain, 3 the gain before the
                           // time
    AutoExposureThreshold, // how far the brightness may be from the target before it acts
    AutoExposurePeak,      // per cent of the pixels, the brightest, by which it goes; 0: by all
    AutoExposureTimeDamping, // per cent: the more, the slower
    AutoExposureGainDamping,
    OverExposurePolicy, // what it does when all is white: 0 takes the least, 1 goes by the ratio, else tenths of a per
                        // cent of the longest time and highest gain, from which it starts again
    WhiteBalancePeriod, // milliseconds between two corrections while AutoWhiteBalance is on
};

// What a still can be. The numbers are kept in settings.
enum class CaptureFormat {
    Rgb24, // as the frames are
    Raw,   // unprocessed sensor data; rotated and cropped as the frames are
    Rgb48, // the sensor's full bit depth
};

// The metering rectangles of a camera's automatic functions.
enum class CameraArea { AutoExposure, WhiteBalance, BlackBalance, Focus };

struct OptionRange {
    int min = 0;
    int max = 0;
    int defaultValue = 0;
    bool operator==(const OptionRange&) const = default;
};

// The families of cameras, by the numbers under which settings keep them. Panels differ a little from one to the next.
enum class CameraDeviceType {
    Standard = 0,          // everything about the picture can be set
    Uvc = 1,               // USB cameras that need no driver of their own
    Network = 2,           // one-shot white balance
    NetworkCheck = 3,      // continuous or manual white balance
    NetworkUvc = 4,        // is set as a USB camera
    Fbs = 5,               // exposures in whole milliseconds; white balance by gains of red and blue
    NetworkGain = 6,       // white balance by gains of red, green and blue
    NetworkCheckGain = 7,  // the same, continuous or manual
    Trigger = 8,           // as the standard one, and takes single frames on demand
    UvcWithoutBalance = 9, // colours are as they come
    Nxp = 10,              // as Fbs, with a compensation in place of the target brightness
    Network4K = 11,        // white balance by the whole picture, by an area or by hand
    Sam = 12,              // likewise; short exposures and regions
    TriggerStills = 13,    // as Trigger, with stills of its own
    His = 14,              // as Nxp, with a gain of green, too
    TriggerNoGain = 15,    // as Trigger, without gain control
};

// What a model is built like. It never changes while the camera is open.
struct CameraModelInfo {
    QString name;
    QString serialNumber;
    CameraDeviceType type = CameraDeviceType::Standard;
    bool monochrome = false;
    std::vector<QSize> resolutions; // the first is the whole sensor
    std::vector<QSize> stills;      // sizes of separate stills; empty: a still is a frame
    double pixelWidth = 0;          // micrometres
    double pixelHeight = 0;
    bool roiSupported = false; // can read out a region of interest
};

struct CameraFrame {
    PackedDib image; // copy-on-write
    uint32_t number = 0;
    uint64_t timestamp = 0; // microseconds, monotonic
    int exposureTime = 0;   // with which this frame was taken
    int gain = 0;
    std::optional<MosaicPattern> mosaic; // the Bayer pattern of a raw colour picture
};

// A still, taken separately from the stream.
struct StillRequest {
    CaptureFormat format = CaptureFormat::Rgb24;
    int size = -1; // index into the model's stills; -1: the size of the frames
};

struct CameraEvent {
    enum Kind {
        OptionChanged, // the device took another value, or changed one by itself
        RangeChanged,  // the ranges changed: read them again
        SizeChanged,   // frames from now on have another size
        TriggerFailed, // a trigger gave no frame
        Lost,          // unplugged; nothing more will come
    } kind;
    CameraOptionCode option = CameraOptionCode::ExposureTime;
    int value = 0;
};

// Both are called on the camera's thread and must not wait for the window.
struct CameraSink {
    std::function<void(CameraFrame frame)> frame;
    std::function<void(const CameraEvent& event)> event;
    std::function<void(CameraFrame still)> still; // that TakeStill has asked for; without an image when it failed
};

class ISarnixCamera {
public:
    virtual ~ISarnixCamera() = default; // stops

    virtual const CameraModelInfo& Model() const = 0;

    // What a camera doesn't override here, it doesn't have.

    // Any thread. get answers at once with the last known value. put clamps the value, caches it and
    // leaves the rest to the camera's thread; an event follows when the device takes another one.
    virtual std::optional<OptionRange> range_Option(CameraOptionCode) const { return std::nullopt; }
    virtual int get_Option(CameraOptionCode) const { return 0; }
    virtual void put_Option(CameraOptionCode, int /*value*/) {}
    bool HasOption(CameraOptionCode option) const { return range_Option(option).has_value(); }

    virtual int get_Resolution() const { return 0; } // index into the model's resolutions
    virtual void put_Resolution(int /*index*/) {}
    virtual QRect get_Roi() const { return {}; } // in pixels of the resolution; empty: all of it
    virtual void put_Roi(const QRect&) {}
    virtual bool HasArea(CameraArea) const { return false; }
    virtual QRect get_Area(CameraArea) const { return {}; } // in pixels of the resolution, as the sensor reads them
    virtual void put_Area(CameraArea, const QRect&) {}
    virtual void WhiteBalanceOnce() {} // one-shot white balance

    // Stills in other formats or sizes than the frames. One at a time, while frames come.
    virtual bool CanTakeStill(const StillRequest&) const { return false; }
    virtual void TakeStill(const StillRequest&) {}

    // Software trigger, while the trigger mode is 1. 0 stops, kEndless goes on until then.
    static constexpr int kEndless = 0xFFFF;
    virtual void Trigger(int /*frames*/) {}

    // Frames come until Stop. Both may take a moment, so they are called from jobs; Stop returns when no callback runs
    // any more, and may be called twice. Start throws a Failure.
    virtual void Start(CameraSink sink) = 0;
    virtual void Stop() = 0;
};

// A camera that could be opened.
struct CameraDevice {
    QString id; // stays the same when it is plugged in again
    QString name;
    bool operator==(const CameraDevice&) const = default;
};
