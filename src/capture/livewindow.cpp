#include "capture/register.h"

#include "base/audit.h"
#include "capture/awake.h"
#include "capture/capturestatus.h"
#include "capture/live/livesource.h"
#include "capture/live/livestatus.h"
#include "capture/live/settings.h"
#include "capture/live/videoframe.h"
#include "platform/glossan/glossan.h"
#include "view/shell.h"
#include "widgets/opendialogs.h"

#include <QPointer>
#include <QTimer>

namespace {

constexpr BoolSetting kScreenStaysOn{"Settings", "ScreenSaver", true};

// Keeps window and camera together: the window is there while a camera is open, and closing either closes the other.
// Only the window of a camera that was lost stays, with its last picture and what was measured in it.
class LiveWindow : public QObject {
public:
    LiveWindow(Shell& shell, LiveCamera& camera, CaptureRuns& runs);

private:
    void OnOpened();
    void OnClosed();
    void ShowLoss();
    void CloseWindow();
    void UpdateLiveStatusText();
    void UpdateTemperatureIndicator();

    Shell& m_shell;
    LiveCamera& m_camera;
    QPointer<CVideoFrame> m_frame;
    QTimer m_clock, m_thermometer;
    QString m_name;                     // of the camera that was opened last
    std::unique_ptr<StayAwake> m_awake; // while one is open
    bool m_isCamera = false;            // that one; not a file or a stream in its place
    bool m_lost = false;                // it was unplugged
};

LiveWindow::LiveWindow(Shell& shell, LiveCamera& camera, CaptureRuns& runs)
    : QObject(shell.Window()), m_shell(shell), m_camera(camera)
{
    connect(&camera, &LiveCamera::Opened, this, &LiveWindow::OnOpened);
    connect(&camera, &LiveCamera::Closed, this, &LiveWindow::OnClosed);
    connect(&camera, &LiveCamera::EventReceived, this,
            [this](const CameraEvent& event) { m_lost |= event.kind == CameraEvent::Lost; });
    connect(&camera, &LiveCamera::StateChanged, this, &LiveWindow::UpdateLiveStatusText);
    connect(&camera, &LiveCamera::StateChanged, this, [this] { m_shell.UpdateCommandUi(); });
    connect(&camera, &LiveCamera::StillChoiceChanged, this, [this] { m_shell.UpdateCommandUi(); });
    connect(&runs.batch, &BatchRecord::Changed, this, [this] { m_shell.UpdateCommandUi(); });
    connect(&runs.timelapse, &Timelapse::Started, this, [this] { m_shell.UpdateCommandUi(); });
    connect(&runs.timelapse, &Timelapse::Finished, this, [this] { m_shell.UpdateCommandUi(); });
    connect(&shell.Events(), &ShellEvents::WindowClosed, this, [this](ChildWindow* window) {
        if (window != m_frame) return;
        m_frame = nullptr;
        m_camera.Close();
    });
    connect(&m_clock, &QTimer::timeout, this, &LiveWindow::UpdateLiveStatusText);
    connect(&m_thermometer, &QTimer::timeout, &camera, &LiveCamera::LogTemperature);
    connect(&m_thermometer, &QTimer::timeout, this, &LiveWindow::UpdateTemperatureIndicator);
    connect(&shell.Events(), &ShellEvents::PreferencesChanged, this, &LiveWindow::UpdateTemperatureIndicator);
    connect(&shell.Events(), &ShellEvents::PreferencesChanged, &camera, &LiveCamera::MetadataChanged);
}

void LiveWindow::OnOpened()
{
    m_name = m_camera.Device().name;
    m_isCamera = !m_camera.Model().Has(CameraFlag::Video);
    if (m_isCamera) WriteAuditLog("ids_opcam", m_name);
    m_awake = std::make_unique<StayAwake>(m_shell.GetServices().profile.Get(kScreenStaysOn));
    m_lost = false;
    m_clock.start(kStatusPeriodMs);
    m_thermometer.start(2000);
    UpdateTemperatureIndicator();
    if (m_frame) { // it showed another camera
        m_frame->ShowCameraName();
        m_frame->Live().Freeze(false);
        m_frame->View()->ZoomToFit();
    } else {
        m_frame = new CVideoFrame(m_shell, m_camera);
        m_shell.CreateChildFrame(m_frame, !IsDialogOpen());
    }
    WhenNoDialogIsOpen(m_frame, [this] { // before, it would hide the image that the dialog works on
        if (m_frame) m_shell.Activate(m_frame);
        return true;
    });
}

void LiveWindow::OnClosed()
{
    if (m_awake && m_isCamera) WriteAuditLog("ids_clcam", m_name);
    m_awake.reset();
    m_shell.UpdateCommandUi();
    if (m_camera.IsOpening()) return; // the window stays for the next one
    m_clock.stop();
    m_thermometer.stop();
    m_lost ? ShowLoss() : CloseWindow();
}

void LiveWindow::ShowLoss()
{
    if (!m_frame) return;
    m_frame->setWindowTitle(glossan_string("ids_videolost", {m_name}));
    emit m_frame->TitleChanged();
    m_frame->UpdateIndicators();
    for (const int field : {kFrameRateField, kTemperatureField})
        m_shell.SetStatusText(field, {});
}

// What the user is doing with the last picture comes first: the window waits for open dialogs and menus, and for a
// file that is being saved.
void LiveWindow::CloseWindow()
{
    WhenNoDialogIsOpen(this, [this] {
        if (!m_frame || m_lost || m_camera.IsOpen() || m_camera.IsOpening()) return true;
        if (!m_frame->View()->MayClose()) return false;
        m_frame->LetGo();
        m_shell.CloseWindow(std::exchange(m_frame, nullptr));
        return true;
    });
}

void LiveWindow::UpdateLiveStatusText()
{
    if (!m_frame || !m_camera.IsOpen()) return;
    m_frame->UpdateIndicators();
    m_frame->ShowFrameRate();
}

void LiveWindow::UpdateTemperatureIndicator()
{
    constexpr auto kSensor = CameraOptionCode::SensorTemperature;
    const bool celsius = m_shell.GetServices().profile.Get(CaptureSettings::kCentigrade);
    m_shell.SetStatusText(kTemperatureField,
                          m_camera.Range(kSensor) ? TemperatureText(int(m_camera.Get(kSensor)), celsius) : QString());
}

} // namespace

void AttachLiveWindow(Shell& shell, LiveCamera& camera, CaptureRuns& runs)
{
    new LiveWindow(shell, camera, runs); // both belong to the main window
    new CaptureStatus(shell, camera, runs);
}
