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
    Broadcasting = 0x10,
    LiveStacking = 0x200,
    LiveStitching = 0x400,
    LiveDepthOfField = 0x800,
    TriggerRunning = 0x2000,

    // Notices: they are only ever broadcast as cleared.
    VideoSizeChanged = 0x2,
    SourceDialogClosed = 0x20,
    CameraClosing = 0x40, // it is still there
    TriggerEnded = 0x80,
    FormatDialogClosed = 0x100,
    ReadoutChanged = 0x1000, // the resolution or the hardware binning
};

// What the sensor's thermometer read.
struct TemperatureSample {
    QDateTime time;
    int tenths; // of a degree Celsius
};
using CameraTemperatureLog = std::vector<TemperatureSample>;

enum class FocusGroup { Missing, Collapsed, Expanded };

// When a recording ends by itself.
struct RecordTarget {
    int seconds = 0; // 0: no limit
    int frames = 0;
};

inline constexpr CameraArea kCameraAreas[] = {CameraArea::AutoExposure, CameraArea::WhiteBalance,
                                              CameraArea::BlackBalance, CameraArea::Focus};

// Gives the stream of a camera by its id, not yet started.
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

    // Opening takes a moment and ends with Opened, or with a message and Closed. Another camera is closed before.
    void Open(const CameraDevice& device);
    void Close();
    bool IsOpen() const { return m_handle != nullptr; }
    bool IsOpening() const { return m_opening; }
    bool IsStopping() const { return m_closing != nullptr; } // the camera before, and its recording
    const CameraDevice& Device() const { return m_device; }  // also while it opens
    const CameraModelInfo& Model() const;                    // of no camera: empty

    ISarnixCamera* Interface() const { return m_camera.get(); } // null when closed

    // One of its optional interfaces; null when it has none, or is closed. Valid until it closes.
    template <class Part> Part* Query() const { return m_camera ? m_camera->Query<Part>() : nullptr; }

    std::optional<OptionRange> Range(CameraOptionCode option) const;
    std::vector<OptionChoice> List(CameraOptionCode option) const;
    OptionValue Get(CameraOptionCode option) const; // 0 for what the camera doesn't have
    // What the camera refuses at once throws a Failure; what its device refuses later is reported then.
    void Put(CameraOptionCode option, OptionValue value);
    void SetManualExposure(OptionValue time, int gain, bool automatic); // time and gain only without the automatic
    // To be called after many settings were changed at once, as by a preset. reset: the resolution too may differ.
    void OnResolutionChanged(bool reset);
    int Resolution() const;
    void OnSetLiveResolution(int index);
    void ApplyLiveRoi(const QRect& shown); // in the live picture; null: the whole frame
    void SetLiveRoi(const QRect& video);   // in pixels of the resolution; likewise
    RoiMode CurrentRoiMode() const;        // whose presets fit now
    QRect DefaultStillRoi(int size) const; // the part of such a still that the user wants; null: all
    void WhiteBalanceOnce();
    void BlackBalanceOnce();

    // The focus value is measured while the pane's focus group is open; 0: there is none.
    void SetFocusGroup(FocusGroup state) { m_focusGroup = state; }
    bool IsFocusGroupCollapsed() const { return m_focusGroup == FocusGroup::Collapsed; }
    int GetFocusValue() const;

    void LogTemperature();                                                        // of the sensor, now
    const CameraTemperatureLog& TemperatureLog() const { return m_temperatures; } // since the camera was opened

    // The camera's metering rectangles, in pixels of the live picture. They are drawn there while the
    // panel that they belong to is open; kept for the next camera. One that falls outside the ROI is reset to its
    // centre.
    bool HasArea(CameraArea area) const;
    QRectF GetLiveOverlayRect(CameraArea area) const;
    void SetArea(CameraArea area, const QRectF& shown);
    void ShowArea(CameraArea area, bool on);
    bool IsAreaShown(CameraArea area) const;

    const LiveGeometry& Geometry() const { return m_geometry; }
    bool IsSizeLocked() const; // work goes on that needs frames of one size: what changes the size must wait
    bool IsTurnLocked() const; // a live session goes on, whose frames must lie as the first did, too

    // What is selected in the live picture; null: nothing. Triggered frames are cut to it.
    const QRect& Selection() const { return m_selection; }
    void SetSelection(const QRect& shown);

    void UpdateLiveCalibration(const LiveCalibration& calibration);
    const LiveCalibration& GetCalibration() const { return m_calibration; }

    uint32_t State() const { return m_state; }
    void BroadcastCameraState(bool set, CameraStateBits bits);
    double FrameRate() const;
    double Silence() const; // seconds since the last frame, or since the start

    // The newest frame and what is known about how it was taken.
    std::optional<CameraFrame> TakeFrame();
    std::optional<CameraFrame> GrabFrame() const;
    CaptureContext Context() const;

    // What a still is to be, as the user has chosen it. The format is kept for the next camera, if that can take it.
    CaptureFormat GetCaptureFormat() const { return m_format; }
    std::vector<CaptureFormat> Formats() const; // that the camera can take now
    void SetFormat(CaptureFormat format);
    int StillSize() const; // index into the model's stills; -1: as the frames
    bool HasStillResolution() const { return StillSize() >= 0; }
    void SetStillSize(int index);

    // Requests a separate still; StillTaken delivers it. One at a time.
    bool CanTakeStill(const StillRequest& request) const;
    void SnapStill(const StillRequest& request);

    // RecordEnded signals the end of a recording, whatever its cause.
    void Record(const QString& path, int secondsLimit, int framesLimit); // 0: no limit
    void StopRecord();
    RecordStatus RecordingStatus() const;
    bool NeedsOneFormat() const; // an SER file is recorded: other colours or another depth would end it
    const RecordTarget& RecordingTarget() const { return m_recordTarget; }
    bool IsBatchRecording() const { return m_batchRecording; } // in the pauses too
    void SetBatchRecording(bool on) { m_batchRecording = on; }

    // Taps stay from one camera to the next, and played videos pass them too.
    const std::shared_ptr<TapList>& Taps() const { return m_taps; }

signals:
    void DevicesChanged();
    void Opened();
    void Closed(); // when another one follows, IsOpening is true
    void OptionChanged(CameraOptionCode option);
    void RangesChanged();
    void SettingsLoaded(bool reset);              // by OnResolutionChanged
    void EventReceived(const CameraEvent& event); // every one, after the signal of its own
    void GeometryChanged();
    void CalibrationChanged();
    void SelectionChanged();
    void MetadataChanged(); // the target, the frame type or a field; emitted by whoever sets them
    void StateChanged(bool set, uint32_t bits);
    void AreasChanged();                       // one of them, or which are shown
    void StillChoiceChanged();                 // format or size
    void FrameReady();                         // a new frame can be taken
    void StillTaken(const CameraFrame& still); // without an image when the camera gave none
    void RecordEnded(const RecordStatus& status);

private:
    class EventChannel;
    void OpenPending();
    void OnStarted(const std::shared_ptr<EventChannel>& channel, JobResult<TrelmHandle> result);
    void Release();
    void Stop(const TrelmHandle& handle, bool recording);
    void OnCameraEvent(const CameraEvent& event);
    void OnStill(const CameraFrame& still);
    void OnRecordEnded();
    void NotifyRecordEnded(const RecordStatus& status);
    void ApplyStartSettings();
    void ResetHiddenAeOptions();
    void ApplyDefaultRoi();
    void SetupLiveSizes();
    void RefreshCaptureFormats();
    void UpdateCameraRoiOverlays();

    Services& m_services;
    CameraOpener m_opener;
    std::shared_ptr<void> m_watch; // hot-plug notifications
    TrelmHandle m_handle;
    TrelmHandle m_closing;        // the camera before, while it is stopped
    bool m_closingRecord = false; // a recording ends with it
    std::shared_ptr<ISarnixCamera> m_camera;
    std::shared_ptr<EventChannel> m_channel; // carries the open camera's events
    std::shared_ptr<Progress> m_openJob;
    CameraDevice m_device;
    LiveGeometry m_geometry;
    std::vector<LiveGeometry> m_geometries; // the present one and a few before it
    LiveCalibration m_calibration;
    const std::shared_ptr<TapList> m_taps = std::make_shared<TapList>();
    QRect m_selection;
    RecordTarget m_recordTarget;
    bool m_batchRecording = false;
    CameraTemperatureLog m_temperatures;
    FocusGroup m_focusGroup = FocusGroup::Missing;
    CaptureFormat m_format = CaptureFormat::Rgb24;
    int m_stillSize = -1;
    uint32_t m_state = 0;
    uint32_t m_shownAreas = 0; // a bit for each CameraArea
    bool m_opening = false;
    bool m_busy = false; // a job opens or stops a camera
};
