#include "multi/session/sessionframe.h"

#include "capture/live/livesource.h"
#include "capture/live/videoframe.h"
#include "measure/document/blob.h"
#include "multi/session/settings.h"
#include "view/save/captureoptions.h"
#include "view/save/save.h"
#include "widgets/messages.h"
#include "widgets/opendialogs.h"

#include <QPainter>

namespace {
// A session's view has no measurements, which tell this of other images.
class CalibrationNameLayer : public ViewLayer {
public:
    explicit CalibrationNameLayer(QString name) : ViewLayer(LayerOrder::Indicators), m_name(std::move(name)) {}
    void Paint(QPainter&, const ViewMap&, const ExportOptions*) override {}
    QString CalibrationName() const override { return m_name; }

private:
    const QString m_name;
};
} // namespace

SessionFrame::SessionFrame(WindowKind kind, Shell& shell, LiveCamera& camera, std::unique_ptr<SessionSource> source,
                           const QString& title)
    : CScopeFrame(kind, shell,
                  new CScopeView(kind == WindowKind::Edf ? ViewKind::Edf : ViewKind::Stitch, std::move(source))),
      m_camera(camera), m_geometry(camera.Geometry()), m_info{.capture = Source().Capture(), .onlyScale = true}
{
    setWindowTitle(title);
    TakeCalibration();
    connect(&camera, &LiveCamera::CalibrationChanged, this, &SessionFrame::TakeCalibration);
    connect(&camera, &LiveCamera::FrameReady, View()->viewport(), qOverload<>(&QWidget::update));
    connect(&camera, &LiveCamera::Closed, this, &SessionFrame::StopWhenIdle);
    // Its auto exposure can still be switched on again.
    connect(&camera, &LiveCamera::Closing, this, &SessionFrame::EndSession);
    connect(&camera, &LiveCamera::GeometryChanged, this, &SessionFrame::OnGeometryChanged);
    connect(&shell.Events(), &ShellEvents::WindowClosed, this, [this](ChildWindow* window) {
        if (window != this) return;
        m_closed = true;
        EndSession();
    });
    // No idle moment comes any more.
    connect(&shell.Events(), &ShellEvents::RescueBegins, this, [this] { Guarded([this] { KeepResult(); }); });
    if (ShouldSuspendAutoExposure()) SuspendAutoExposure();
    Start();
}

SessionFrame::~SessionFrame()
{
    EndSession();
}

// Takes a calibration that the user chooses after the session has begun. It belongs to the picture itself: a picture
// that is saved while its window closes never gets layers.
void SessionFrame::TakeCalibration()
{
    const LiveCalibration& calibration = m_camera.GetCalibration();
    if (!Source().TakeScale(calibration.ScaleOf(m_geometry))) return;
    m_info.measurementBlob = WriteScaleBlob(Source().Scale(), calibration.name);
    View()->AddLayer<CalibrationNameLayer>(calibration.name);
    emit Source().Changed(SourceChange::Calibration);
}

CameraStateBits SessionFrame::StateBit() const
{
    return Kind() == WindowKind::Edf ? LiveDepthOfField : LiveStitching;
}

void SessionFrame::Start()
{
    const auto post = [&jobs = GetShell().GetServices().jobs, self = QPointer(this)](std::function<void()> action) {
        jobs.Post([self, action = std::move(action)] {
            if (self) action();
        });
    };
    const auto changed = [this, post] {
        if (m_refreshPosted.exchange(true)) return;
        post([this] {
            m_refreshPosted = false;
            Source().RequestRedraw();
        });
    };
    const auto failed = [this, post](const Failure& failure) {
        post([this, failure, window = GetShell().Window()] {
            StopWhenIdle();
            ShowMessage(window, FailureText(failure), MessageKind::Warning);
        });
    };
    LiveSession& session = Source().Session();
    session.Start({changed, failed});
    m_tap = m_camera.Taps()->Add(TapOrder::Stacking, TapPicture::Live, [this, &session](CameraFrame& frame) {
        if (m_feeding) session.Feed(frame.image);
    });
    m_camera.BroadcastCameraState(true, StateBit());
    // Its picture is shown here, too, at the place of the newest frame.
    if (CVideoFrame* video = CurrentVideoFrame(GetShell())) video->Live().Freeze(false);
}

bool SessionFrame::ShouldSuspendAutoExposure() const
{
    const BoolSetting& setting =
        Kind() == WindowKind::Edf ? LiveEdfSettings::kDisableAutoExposure : LiveStitchSettings::kDisableAutoExposure;
    return GetShell().GetServices().profile.Get(setting) && m_camera.Get(CameraOptionCode::AutoExposure);
}

// Switches auto exposure off during the session, since frames of changing brightness would leave patches. Afterwards it
// is switched on again, unless the user has changed it meanwhile.
void SessionFrame::SuspendAutoExposure()
{
    m_camera.Put(CameraOptionCode::AutoExposure, 0);
    m_aeSuspended = true;
    connect(&m_camera, &LiveCamera::OptionChanged, this, [this](CameraOptionCode option) {
        if (option == CameraOptionCode::AutoExposure && m_camera.Get(option)) m_aeSuspended = false;
    });
}

// Its panels lock what the user could change; a preset or the camera itself may still do it.
void SessionFrame::OnGeometryChanged()
{
    if (!m_tap || m_camera.Geometry() == m_geometry) return;
    GetShell().GetServices().jobs.Post([failure = Failure("ids_sessionended", {windowTitle()})] {
        ReportFailure(failure); // once everybody knows the new picture
    });
    StopWhenIdle();
}

void SessionFrame::EndSession()
{
    if (!std::exchange(m_tap, nullptr)) return;
    Source().Session().Stop();
    m_camera.BroadcastCameraState(false, StateBit());
    if (m_aeSuspended && m_camera.IsOpen()) Guarded([this] { m_camera.Put(CameraOptionCode::AutoExposure, 1); });
}

// The window must not go while a dialog or a menu may be at work on it, nor while its result is being saved.
void SessionFrame::StopWhenIdle()
{
    EndSession();
    WhenNoDialogIsOpen(this, [this] {
        if (m_offering) return false;
        Stop();
        return true;
    });
}

void SessionFrame::Stop()
{
    if (m_closed) return;
    KeepResult();
    GetShell().CloseWindow(this);
}

void SessionFrame::KeepResult()
{
    if (m_closed) return;
    EndSession();
    NewImage result = ResultImage(); // when memory fails here, the window stays, and the user can try again
    m_closed = true;
    result.activate = GetShell().ActiveWindow() == this;
    if (result.image) GetShell().OpenImageWindow(std::move(result));
}

NewImage SessionFrame::ResultImage()
{
    PackedDib image = Source().Result();
    if (image) image = CaptureOptions::Read(GetShell().GetServices().profile).Apply(image, m_info.capture.monochrome);
    return {.image = image, .info = m_info, .title = windowTitle(), .scale = Source().Scale()};
}

bool SessionFrame::MayDiscard()
{
    if (m_closed) return true;
    if (std::exchange(m_offering, true)) return false;
    m_feeding = false;
    const auto resume = qScopeGuard([this] {
        m_offering = false;
        m_feeding = !m_frozen;
    });
    NewImage result = ResultImage();
    if (!result.image) return true;
    CImageFrame unseen(GetShell(), std::move(result));
    return ConfirmClose(GetShell(), {unseen.View()});
}

void SessionFrame::Freeze(bool on)
{
    m_frozen = on;
    m_feeding = !on;
    emit StateChanged();
}

void SessionFrame::PaintCamera(QPainter& painter, const QRectF& target) const
{
    CVideoFrame* video = CurrentVideoFrame(GetShell());
    if (!video || !video->View()->HasImage()) return;
    LiveSource& live = video->Live();
    live.Paint(painter, {target.width() / live.Size().width(), target.topLeft()}, target & painter.window());
}

SessionSource::SessionSource(bool keepsCalibration, const LiveCamera& camera)
    : m_keepsCalibration(keepsCalibration), m_capture{.monochrome = camera.Model().monochrome,
                                                      .sensorRatio = camera.Geometry().SensorRatio()}
{
}

bool SessionSource::TakeScale(double scale)
{
    if (!m_keepsCalibration || m_scale > 0 || scale <= 0) return false;
    m_scale = scale;
    return true;
}
