#include "capture/register.h"

#include "base/audit.h"
#include "capture/awake.h"
#include "capture/live/livesource.h"
#include "capture/live/livestatus.h"
#include "capture/live/settings.h"
#include "capture/live/videoframe.h"
#include "capture/record/finishfiles.h"
#include "platform/glossan/glossan.h"
#include "view/save/save.h"

#include <QApplication>
#include <QFileInfo>
#include <QTimer>

namespace {

constexpr BoolSetting kScreenStaysOn{"Settings", "ScreenSaver", true};

// Keeps window and camera together: the window is there while a camera is open, and closing either closes the other.
class LiveWindow : public QObject {
public:
    LiveWindow(Shell& shell, LiveCamera& camera, CaptureRuns& runs);

private:
    void OnOpened();
    void OnClosed();
    void OnRecordEnded(const RecordStatus& status);
    void OnBatchChanged();
    void OnTimeLapseFinished(int saved, const QString& path, bool isVideo);
    void CloseWindow();
    void UpdateLiveStatusText();
    void UpdateCaptureStatusText();

    Shell& m_shell;
    LiveCamera& m_camera;
    BatchRecord& m_batch;
    Timelapse& m_timelapse;
    DiskSpace m_space;
    CVideoFrame* m_frame = nullptr;
    QTimer m_clock, m_thermometer;
    QString m_name;                     // of the camera that was opened last
    std::unique_ptr<StayAwake> m_awake; // while one is open
};

LiveWindow::LiveWindow(Shell& shell, LiveCamera& camera, CaptureRuns& runs)
    : QObject(shell.Window()), m_shell(shell), m_camera(camera), m_batch(runs.batch), m_timelapse(runs.timelapse),
      m_space(shell.GetServices().jobs, nullptr)
{
    connect(&camera, &LiveCamera::Opened, this, &LiveWindow::OnOpened);
    connect(&camera, &LiveCamera::Closed, this, &LiveWindow::OnClosed);
    connect(&camera, &LiveCamera::RecordEnded, this, &LiveWindow::OnRecordEnded);
    connect(&camera, &LiveCamera::StateChanged, this, &LiveWindow::UpdateLiveStatusText);
    connect(&camera, &LiveCamera::StateChanged, this, [this] { m_shell.UpdateCommandUi(); });
    connect(&m_batch, &BatchRecord::Changed, this, &LiveWindow::OnBatchChanged);
    connect(&m_timelapse, &Timelapse::Finished, this, &LiveWindow::OnTimeLapseFinished);
    connect(&m_timelapse, &Timelapse::Progressed, this, [this](const QString& text, const QString& path) {
        if (!(m_camera.State() & Recording)) ShowNotice(m_shell, text, true, path); // else the field is taken
    });
    connect(&m_clock, &QTimer::timeout, this, &LiveWindow::UpdateLiveStatusText);
    connect(&m_thermometer, &QTimer::timeout, &camera, &LiveCamera::LogTemperature);
    connect(qApp, &QCoreApplication::aboutToQuit, this, [this] { FinishFiles(m_timelapse, m_camera); });
}

void LiveWindow::OnOpened()
{
    WriteAuditLog("ids_opcam", m_name = m_camera.Device().name);
    m_awake = std::make_unique<StayAwake>(m_shell.GetServices().profile.Get(kScreenStaysOn));
    m_clock.start(500);
    m_thermometer.start(2000);
    if (m_frame) { // it showed another camera
        m_frame->ShowCameraName();
        m_frame->Live().Freeze(false);
        return m_shell.Activate(m_frame);
    }
    m_frame = new CVideoFrame(m_shell, m_camera);
    connect(m_frame, &QObject::destroyed, &m_camera, [this](QObject* window) {
        if (window != m_frame) return;
        m_frame = nullptr;
        m_camera.Close();
    });
    m_shell.CreateChildFrame(m_frame);
}

void LiveWindow::OnClosed()
{
    if (m_awake) WriteAuditLog("ids_clcam", m_name);
    m_awake.reset();
    m_shell.UpdateCommandUi();
    if (m_camera.IsOpening()) return; // the window stays for the next one
    m_clock.stop();
    m_thermometer.stop();
    CloseWindow();
}

// A camera may be pulled at any time. What the user is doing with the last picture then comes first: the window waits
// for open dialogs and menus, and for a file that is being saved.
void LiveWindow::CloseWindow()
{
    constexpr int kRetryMs = 200;
    if (!m_frame || m_camera.IsOpen() || m_camera.IsOpening()) return;
    const bool busy = QApplication::activeModalWidget() || QApplication::activePopupWidget();
    if (busy || !m_frame->CanClose()) {
        QTimer::singleShot(kRetryMs, this, &LiveWindow::CloseWindow);
        return;
    }
    m_shell.CloseWindow(std::exchange(m_frame, nullptr));
}

void LiveWindow::OnRecordEnded(const RecordStatus& status)
{
    if (status.frames == 0) return ShowNotice(m_shell, {}); // there is no file
    WriteAuditLog("ids_record", status.path);
    ShowSaved(m_shell, status.path);
}

void LiveWindow::OnBatchChanged()
{
    m_shell.UpdateCommandUi();
    if (!m_batch.IsRunning() && !(m_camera.State() & Recording)) ShowNotice(m_shell, {}); // it told of the pause
}

void LiveWindow::OnTimeLapseFinished(int saved, const QString& path, bool isVideo)
{
    if (!isVideo)
        ShowNotice(m_shell, glossan_string("ids_tlended", {QString::number(saved), path}), false, path);
    else if (saved > 0)
        ShowSaved(m_shell, path);
    else
        ShowNotice(m_shell, {}); // there is no file
    m_shell.UpdateCommandUi();
}

void LiveWindow::UpdateLiveStatusText()
{
    if (!m_frame || !m_camera.IsOpen()) return;
    m_frame->UpdateSign();
    m_frame->ShowFrameRate();
    const bool warm = m_camera.Range(CameraOptionCode::SensorTemperature).has_value();
    const int tenths = m_camera.Get(CameraOptionCode::SensorTemperature);
    m_shell.SetStatusText(
        kTemperatureField,
        warm ? TemperatureText(tenths, m_shell.GetServices().profile.Get(CaptureSettings::kCentigrade)) : QString());
    UpdateCaptureStatusText();
}

void LiveWindow::UpdateCaptureStatusText()
{
    const bool recording = m_camera.State() & Recording;
    if (!recording && !m_batch.IsRunning()) return;
    const RecordStatus status = m_camera.RecordingStatus();
    const int64_t space = m_space.Of(QFileInfo(status.path).path());
    const BatchPosition batch{m_batch.Done() + recording, m_batch.Number()};
    ShowNotice(m_shell,
               recording ? RecordingText(status, m_camera.RecordingTarget(), space, batch)
                         : PauseText(batch, m_batch.PauseElapsed(), m_batch.Pause(), space),
               true, status.path);
}

} // namespace

void AttachLiveWindow(Shell& shell, LiveCamera& camera, CaptureRuns& runs)
{
    new LiveWindow(shell, camera, runs); // belongs to the main window
}
