#pragma once

#include "base/packeddib.h"
#include "platform/sarnix/cameraoptions.h"
#include "platform/sarnix/corrections.h"
#include "platform/sarnix/pixelformat.h"

#include <QRect>
#include <QSize>
#include <QString>
#include <functional>
#include <memory>
#include <optional>
#include <set>
#include <vector>

// The interface of all cameras, whatever drives them. The numbers by which devices know their settings stay inside the
// adapter of each kind.

// What a still can be. The numbers are kept in settings.
enum class CaptureFormat {
    Rgb24, // as the frames are
    Raw,   // unprocessed sensor data; rotated and cropped as the frames are
    Rgb48, // the sensor's full bit depth
};

// The metering rectangles of a camera's automatic functions.
enum class CameraArea { AutoExposure, WhiteBalance, BlackBalance, Focus };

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

// Who drives the cameras of a type.
enum class CameraKind { Sdk = 1, Network = 2, Library = 3 };
CameraKind KindOf(CameraDeviceType type);
bool HasTrigger(CameraDeviceType type);

// Properties of a model besides its options and its parts.
enum class CameraFlag {
    Video, // no camera at all: a file or a stream takes its place
    GigE,  // on a network cable
    GenICam,
    Isp, // processes its picture in hardware
    Tec, // is cooled; where it has no option Cooling, always
    GlobalShutter,
    HdrGain,         // ConversionGain 2 is HDR
    MiddleGain,      // ConversionGain 2 is between low and high
    ChangingFormats, // which pixel formats it takes depends on its resolution
    LongLevels,      // its levels have a reset of their own
    FocusMotor,      // a bare motor
    AutoFocusLens,   // with a distance scale
    ZoomLens,
    ReportingLens,     // has an ILens
    FilterWheel,       // one is built in, or attached beside it
    LightSetsExposure, // the mains frequency changes the exposure time
    ExternalTrigger,
    SingleTrigger, // one frame for each trigger
    LoopTrigger,
};

// What a model is built like. It never changes while the camera is open.
struct CameraModelInfo {
    QString name;
    QString serialNumber;
    CameraDeviceType type = CameraDeviceType::Standard;
    bool monochrome = false;
    std::vector<QSize> resolutions; // the first is the whole sensor
    std::vector<QSize> stills;      // sizes of separate stills; empty: a still is a frame
    double sensorRatio = 1;         // of a recorded video: sensor pixels across one of its own
    double pixelWidth = 0;          // micrometres
    double pixelHeight = 0;
    bool roiSupported = false; // can read out a region of interest
    std::set<CameraFlag> flags;
    std::vector<PixelFormatCode> formats;    // the usual ones that it announces
    std::vector<PixelFormatCode> ownFormats; // further ones, such as those for HDR
    int ioLines = 0;
    QSize focusGrid; // columns and rows of the cells on which it can focus

    bool Has(CameraFlag flag) const { return flags.contains(flag); }
};

struct CameraFrame {
    PackedDib image;                             // copy-on-write
    CaptureFormat format = CaptureFormat::Rgb24; // of a still: as it was asked for
    uint32_t number = 0;
    uint64_t timestamp = 0;   // microseconds, monotonic
    int64_t exposureTime = 0; // with which this frame was taken
    int gain = 0;
    std::optional<MosaicPattern> mosaic; // the Bayer pattern of a raw colour picture
    bool isTinted = false;               // the program has coloured it

    // Levels are for looking. So what the taps compute from many frames takes the picture from before them, and applies
    // them to its result. Without an image where they changed nothing.
    struct {
        PackedDib image;
        CameraLevels levels;
    } unlevelled;

    PackedDib unmarked; // for captures; null when they get what the video shows
};

// A still, taken separately from the stream.
struct StillRequest {
    CaptureFormat format = CaptureFormat::Rgb24;
    int size = -1; // index into the model's stills; -1: the size of the frames
};

struct CameraEvent {
    enum Kind {
        OptionChanged,      // the device took another value, or changed one by itself
        RangeChanged,       // the ranges changed: read them again
        SizeChanged,        // frames from now on have another size
        TriggerFailed,      // a trigger gave no frame
        Lost,               // unplugged; nothing more will come
        WriteFailed,        // the device refused the option; the value is the system's error number
        CorrectionChanged,  // the state of one; the value is its Correction
        CorrectionSwitched, // by the user: on, off or to other data
        LevelsChanged,
        CaptureRequested, // by a button on the camera
        RecordRequested,
    } kind;
    CameraOptionCode option = CameraOptionCode::ExposureTime;
    OptionValue value = 0;
};

// All are called on the camera's thread and must not wait for the window.
struct CameraSink {
    std::function<void(CameraFrame frame)> frame;
    std::function<void(const CameraEvent& event)> event;
    std::function<void(CameraFrame still)> still; // that TakeStill has asked for; without an image when it failed
};

// Something that only some cameras have, such as a filter wheel. It implements one of the small interfaces beside this
// header, and lives as long as its camera.
class CameraPart {
public:
    virtual ~CameraPart() = default;
};

class ISarnixCamera {
public:
    virtual ~ISarnixCamera() = default; // stops

    virtual const CameraModelInfo& Model() const = 0;

    // What a camera doesn't override, it doesn't support.

    // Any thread. get returns the last known value at once. put clamps the value, caches it and leaves the rest to the
    // camera's thread; an event follows when the device sets another value, or refuses. An invalid value that is known
    // beforehand makes put throw a Failure.
    virtual std::optional<OptionRange> range_Option(CameraOptionCode) const { return std::nullopt; }
    virtual OptionValue get_Option(CameraOptionCode) const { return 0; }
    virtual void put_Option(CameraOptionCode, OptionValue) {}
    virtual std::vector<OptionChoice> list_Option(CameraOptionCode) const { return {}; } // valid now
    bool HasOption(CameraOptionCode option) const { return range_Option(option).has_value(); }

    virtual int get_Resolution() const { return 0; } // index into the model's resolutions
    virtual void put_Resolution(int /*index*/) {}
    virtual QRect get_Roi() const { return {}; } // in pixels of the resolution; empty: all of it
    virtual void put_Roi(const QRect&) {}
    virtual bool HasArea(CameraArea) const { return false; }
    virtual QRect get_Area(CameraArea) const { return {}; } // in pixels of the resolution, as the sensor reads them
    virtual void put_Area(CameraArea, const QRect&) {}
    virtual void WhiteBalanceOnce() {} // one-shot white balance
    virtual void BlackBalanceOnce() {}

    // The part with this interface; null when the camera has none.
    template <class Interface> Interface* Query()
    {
        for (CameraPart* part : Parts())
            if (auto* found = dynamic_cast<Interface*>(part)) return found;
        return nullptr;
    }
    virtual std::vector<CameraPart*> Parts() { return {}; }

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
