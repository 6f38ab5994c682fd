#pragma once

#include "base/services.h"
#include "capture/live/capturecontext.h"
#include "capture/live/roipresets.h"
#include "platform/trelm/taps.h"
#include "platform/trelm/trelm.h"

#include <QDateTime>
#include <QObject>
#include <optional>

// The capture work in progress; panels lock the controls that would disturb it.
enum CameraStateBits : uint32_t {
    Recording = 0x1,
    TakingStill = 0x4,
    TimeLapse = 0x8,
    LiveStacking = 0x200,
    LiveStitching = 0x400,
    LiveDepthOfField = 0x800,
    TriggerRunning = 0x2000,
};

// A reading of the sensor's thermometer.
struct TemperatureSample {
    QDateTime time;
    int tenths; // of a degree Celsius
};
using CameraTemperatureLog = std::vector<TemperatureSample>;

enum class FocusGroup { Missing, Collapsed, Expanded };

class CorrectionStore;
class LiveRecorder;
class MeteringAreas;

// Opens the stream of the camera with that id, without starting it.
using CameraOpener = std::function<TrelmHandle(const QString& id)>;

// The one live camera of the program. It describes the open camera and signals every change; its users query it and
// keep no copy. Owned by the program; used on the window's thread only.
class LiveCamera : public QObject {
    Q_OBJECT
public:
    // Without an opener, the cameras of this machine are opened. Tests inject their own.
    explicit LiveCamera(Services& services, CameraOpener opener = {});
    ~LiveCamera() override; // ends a recording and closes

    std::vector<CameraDevice> Devices() const;

    // Opening takes a moment and ends with Opened, or with a message and Closed. An open camera is closed first.
    void Open(const CameraDevice& device);
    void Close();
    bool IsOpen() const { return m_handle != nullptr; }
    bool IsOpening() const { return m_opening; }
    bool IsStopping() const { return m_closing != nullptr; } // the previous camera
    const CameraDevice& Device() const { return m_device; }  // also while it opens
    const CameraModelInfo& Model() const;                    // empty without a camera

    ISarnixCamera* Interface() const { return m_camera.get(); } // null when closed

    // An optional interface of the camera; null when the camera lacks it or is closed. Valid until Closed.
    template <class Part> Part* Query() const { return m_camera ? m_camera->Query<Part>() : nullptr; }

    std::optional<OptionRange> Range(CameraOptionCode option) const;
    std::vector<OptionChoice> List(CameraOptionCode option) const;
    OptionValue Get(CameraOptionCode option) const; // 0 when the camera lacks the option
    // Throws a Failure when the camera refuses the value at once. What its device refuses later is reported then.
    void Put(CameraOptionCode option, OptionValue value);
    void SetManualExposure(OptionValue time, int gain, bool automatic); // automatic: time and gain are ignored
    // To be called after many settings were changed at once, as by a preset. reset: the resolution may differ, too.
    void OnResolutionChanged(bool reset);
    int Resolution() const;
    void OnSetLiveResolution(int index);
    void ApplyLiveRoi(const QRect& shown); // in pixels of the live picture; null: the whole frame
    void SetLiveRoi(const QRect& video);   // in pixels of the video frame; likewise
    RoiMode CurrentRoiMode() const;        // that the ROI presets have to belong to
    QRect DefaultStillRoi(int size) const; // that such stills are cropped to; null: they aren't
    void WhiteBalanceOnce();
    void BlackBalanceOnce();

    // The focus value is measured while the pane's focus group is open; 0: there is none.
    void SetFocusGroup(FocusGroup state) { m_focusGroup = state; }
    bool IsFocusGroupCollapsed() const { return m_focusGroup == FocusGroup::Collapsed; }
    int GetFocusValue() const;

    void LogTemperature(); // adds the sensor's temperature to the log
    const CameraTemperatureLog& TemperatureLog() const { return m_temperatures; } // since the camera was opened

    const LiveGeometry& Geometry() const { return m_geometry; }
    bool IsSizeLocked() const; // the work in progress needs frames of one size, so nothing may change it
    bool IsTurnLocked() const; // a live session runs, whose frames mustn't be turned or flipped either

    // The selected part of the live picture; null: none. Triggered frames are cropped to it.
    const QRect& Selection() const { return m_selection; }
    void SetSelection(const QRect& shown);

    void UpdateLiveCalibration(const LiveCalibration& calibration);
    const LiveCalibration& GetCalibration() const { return m_calibration; }

    uint32_t State() const { return m_state; }
    void BroadcastCameraState(bool set, CameraStateBits bits);
    double FrameRate() const;
    double Silence() const; // seconds since the last frame, or since the start

    std::optional<CameraFrame> TakeFrame();       // the newest frame, once
    std::optional<CameraFrame> GrabFrame() const; // the last frame, as often as wanted
    CaptureContext Context() const;               // which describes frames and stills

    // The user's choice for stills. The format is kept for the next camera, if that supports it.
    CaptureFormat GetCaptureFormat() const { return m_format; }
    std::vector<CaptureFormat> Formats() const; // those that the camera supports now
    void SetFormat(CaptureFormat format);
    int StillSize() const; // index into the model's stills; -1: the size of the frames
    bool HasStillResolution() const { return StillSize() >= 0; }
    void SetStillSize(int index);

    // Requests a separate still, one at a time. The receiver gets it while its owner lives and the camera is open;
    // without an image when the camera gave none.
    using StillReceiver = std::function<void(const CameraFrame& still)>;
    bool CanTakeStill(const StillRequest& request) const;
    void SnapStill(const StillRequest& request, const QObject* owner, StillReceiver receiver);

    // These three stay from one camera to the next. Played videos pass the taps, too.
    LiveRecorder& Recorder() const { return *m_recorder; }
    MeteringAreas& Areas() const { return *m_areas; }
    const std::shared_ptr<TapList>& Taps() const { return m_taps; }

signals:
    void DevicesChanged();
    void Opened();
    void Closing(); // the camera still takes commands
    void Closed();  // when another one follows, IsOpening is true
    void OptionChanged(CameraOptionCode option);
    void RangesChanged();
    void SettingsLoaded(bool reset);              // by OnResolutionChanged
    void EventReceived(const CameraEvent& event); // every event, after its own signal
    void GeometryChanged();
    void VideoSizeChanged(); // follows GeometryChanged when the live picture has another size
    void ReadoutChanged();   // likewise, for another resolution or binning of the sensor
    void CalibrationChanged();
    void SelectionChanged();
    void MetadataChanged(); // of captures: target, frame type or a field. Emitted by whoever changes them
    void StateChanged(bool set, uint32_t bits);
    void StillChoiceChanged(); // format or size
    void FrameReady();         // a new frame can be taken

private:
    class EventChannel;
    void OpenPending();
    void OnStarted(const std::shared_ptr<EventChannel>& channel, JobResult<TrelmHandle> result);
    void Release();
    void Stop(const TrelmHandle& handle);
    void WriteCorrections();
    void OnCameraEvent(const CameraEvent& event);
    void OnStill(const CameraFrame& still);
    void ApplyStartSettings();
    void ResetHiddenAeOptions();
    void ApplyDefaultRoi();
    void SetupLiveSizes();
    void RefreshCaptureFormats();

    Services& m_services;
    CameraOpener m_opener;
    std::shared_ptr<void> m_watch; // hot-plug notifications
    TrelmHandle m_handle;
    TrelmHandle m_closing; // the previous camera, while it is being stopped
    std::shared_ptr<ISarnixCamera> m_camera;
    std::shared_ptr<EventChannel> m_channel; // carries the open camera's events
    std::shared_ptr<Progress> m_openJob;
    CameraDevice m_device;
    LiveGeometry m_geometry;
    std::vector<LiveGeometry> m_geometries; // the present one and a few before it
    LiveCalibration m_calibration;
    const std::unique_ptr<LiveRecorder> m_recorder;
    const std::unique_ptr<MeteringAreas> m_areas;
    const std::shared_ptr<CorrectionStore> m_corrections;
    const std::shared_ptr<TapList> m_taps = std::make_shared<TapList>();
    QRect m_selection;
    CameraTemperatureLog m_temperatures;
    FocusGroup m_focusGroup = FocusGroup::Missing;
    CaptureFormat m_format = CaptureFormat::Rgb24;
    int m_stillSize = -1;
    StillReceiver m_stillReceiver; // of the still that is being taken
    uint32_t m_state = 0;
    bool m_opening = false;
    bool m_busy = false; // a job opens or stops a camera
};
