#pragma once

#include "base/imageinfo.h"
#include "base/services.h"
#include "capture/live/livegeometry.h"
#include "platform/trelm/trelm.h"

#include <QObject>
#include <optional>

// What is going on with the camera; panels lock what would disturb it.
enum CameraState : uint32_t {
    Recording = 0x1,
    TakingStill = 0x4,
    TimeLapse = 0x8,
};

// When a recording ends by itself.
struct RecordGoal {
    int seconds = 0; // 0: no limit
    int frames = 0;
};

inline constexpr CameraArea kCameraAreas[] = {CameraArea::AutoExposure, CameraArea::WhiteBalance,
                                              CameraArea::BlackBalance, CameraArea::Focus};

// Gives the stream of a camera by its id, not yet started.
using CameraOpener = std::function<TrelmHandle(const QString& id)>;

// The one live camera of the program. It describes the open camera and tells of every change; whoever shows or changes
// something of it asks here and keeps no copy. Made once by the program; belongs to the window's thread.
class LiveCamera : public QObject {
    Q_OBJECT
public:
    // Without an opener, the cameras of this machine are opened. Tests bring others.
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

    std::optional<OptionRange> Range(CameraOption option) const;
    int Get(CameraOption option) const; // 0 for what the camera doesn't have
    void Put(CameraOption option, int value);
    int Resolution() const;
    void SetResolution(int index);
    void SetRegion(const QRect& shown); // in the live picture; null: the whole frame
    void WhiteBalanceOnce();

    // The rectangles by which the camera sets something by itself, in the live picture. They are drawn there while the
    // panel that they belong to is open; kept for the next camera. One that leaves what is read goes back to its
    // middle.
    bool HasArea(CameraArea area) const;
    QRectF Area(CameraArea area) const;
    void SetArea(CameraArea area, const QRectF& shown);
    void ShowArea(CameraArea area, bool on);
    bool IsAreaShown(CameraArea area) const;

    const LiveGeometry& Geometry() const { return m_geometry; }
    bool KeepsSize() const { return (m_state & (Recording | TimeLapse)) != 0; } // what changes the size must wait

    // Pixels per metre; 0 without calibration. It is made for the whole sensor, and the live picture's follows from it.
    void SetSensorScale(double scale);
    double Scale() const { return m_sensorScale * m_geometry.ScaleOfSensor(); }

    uint32_t State() const { return m_state; }
    void SetState(CameraState state, bool on);
    double FrameRate() const;

    // The newest frame and what is known about how it was taken.
    std::optional<CameraFrame> TakeFrame();
    std::optional<CameraFrame> GrabFrame() const;
    CaptureInfo Describe(const CameraFrame& frame, int stillSize = -1) const; // of a still of its own: its StillSize

    // What a still is to be, as the user has chosen it. The format is kept for the next camera, if that can take it.
    CaptureFormat Format() const { return m_format; }
    std::vector<CaptureFormat> Formats() const; // that the camera can take now
    void SetFormat(CaptureFormat format);
    int StillSize() const; // index into the model's stills; -1: as the frames
    void SetStillSize(int index);

    // Asks the camera for a picture apart from its frames; StillTaken brings it. One at a time.
    bool CanTakeStill(const StillRequest& request) const;
    void TakeStill(const StillRequest& request);

    // The end of a recording is told by RecordEnded, whatever ended it.
    void Record(const QString& path, int secondsLimit, int framesLimit); // 0: no limit
    void StopRecord();
    RecordStatus RecordingStatus() const;
    const RecordGoal& RecordingGoal() const { return m_goal; }

    const TrelmHandle& Handle() const { return m_handle; } // for taps

signals:
    void DevicesChanged();
    void Opened();
    void Closed(); // when another one follows, IsOpening is true
    void OptionChanged(CameraOption option);
    void RangesChanged();
    void GeometryChanged();
    void ScaleChanged();
    void StateChanged();
    void AreasChanged();                       // one of them, or which are shown
    void StillChoiceChanged();                 // format or size
    void FrameReady();                         // a new frame can be taken
    void StillTaken(const CameraFrame& still); // without an image when the camera gave none
    void RecordEnded(const RecordStatus& status);

private:
    class Line;
    void OpenWanted();
    void OnStarted(const std::shared_ptr<Line>& line, JobResult<TrelmHandle> result);
    void Release();
    void Stop(const TrelmHandle& handle, bool recording);
    void OnEvent(const CameraEvent& event);
    void OnStill(const CameraFrame& still);
    void OnRecordEnded();
    void TellEnd(const RecordStatus& status);
    void UpdateGeometry();
    void UpdateFormat();
    void MendAreas();

    Services& m_services;
    CameraOpener m_opener;
    std::shared_ptr<void> m_watch; // hears of cameras that are plugged in or pulled out
    TrelmHandle m_handle;
    TrelmHandle m_closing;        // the camera before, while it is stopped
    bool m_closingRecord = false; // a recording ends with it
    std::shared_ptr<ISarnixCamera> m_camera;
    std::shared_ptr<Line> m_line; // on which the open camera speaks
    std::shared_ptr<Progress> m_openJob;
    CameraDevice m_device;
    LiveGeometry m_geometry;
    double m_sensorScale = 0;
    RecordGoal m_goal;
    CaptureFormat m_format = CaptureFormat::Rgb24;
    int m_stillSize = -1;
    uint32_t m_state = 0;
    uint32_t m_shownAreas = 0; // a bit for each CameraArea
    bool m_opening = false;
    bool m_busy = false; // a job opens or stops a camera
};

// Sets in the description what differs from frame to frame. Any thread may call it.
void DescribeFrame(CaptureInfo& info, const CameraFrame& frame);
