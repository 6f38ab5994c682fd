#include "capture/register.h"

#include "base/text.h"
#include "capture/livesource.h"
#include "capture/livestatus.h"
#include "capture/videoframe.h"
#include "platform/glossan/glossan.h"
#include "view/save.h"

#include <QApplication>
#include <QFileInfo>
#include <QStorageInfo>
#include <QTimer>

using namespace Qt::StringLiterals;

namespace {

// Keeps window and camera together: the window is there while a camera is open, and closing either closes the other.
class LiveWindow : public QObject {
public:
    LiveWindow(Shell& shell, LiveCamera& camera);

private:
    void OnOpened();
    void OnClosed();
    void OnRecordEnded(const RecordStatus& status);
    void CloseWindow();
    void UpdateStatus();
    void AskForRoom(const QString& folder);

    Shell& m_shell;
    LiveCamera& m_camera;
    CVideoFrame* m_frame = nullptr;
    QTimer m_clock;
    int64_t m_room = -1; // on the disk of the recording; negative: not known yet
    bool m_askingForRoom = false;
};

LiveWindow::LiveWindow(Shell& shell, LiveCamera& camera) : QObject(shell.Window()), m_shell(shell), m_camera(camera)
{
    connect(&camera, &LiveCamera::Opened, this, &LiveWindow::OnOpened);
    connect(&camera, &LiveCamera::Closed, this, &LiveWindow::OnClosed);
    connect(&camera, &LiveCamera::RecordEnded, this, &LiveWindow::OnRecordEnded);
    connect(&camera, &LiveCamera::StateChanged, this, &LiveWindow::UpdateStatus);
    connect(&camera, &LiveCamera::StateChanged, this, [this] { m_shell.UpdateCommandUi(); });
    connect(&m_clock, &QTimer::timeout, this, &LiveWindow::UpdateStatus);
}

void LiveWindow::OnOpened()
{
    m_clock.start(500);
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
    m_shell.AddWindow(m_frame);
}

void LiveWindow::OnClosed()
{
    m_shell.UpdateCommandUi();
    if (m_camera.IsOpening()) return; // the window stays for the next one
    m_clock.stop();
    CloseWindow();
}

// A camera may be pulled at any time. What the user is doing with the last picture then comes first: the window waits
// for open dialogs and menus, and for a file that is being saved.
void LiveWindow::CloseWindow()
{
    constexpr int kAgain = 200;
    if (!m_frame || m_camera.IsOpen() || m_camera.IsOpening()) return;
    const bool busy = QApplication::activeModalWidget() || QApplication::activePopupWidget();
    if (busy || !m_frame->CanClose()) {
        QTimer::singleShot(kAgain, this, &LiveWindow::CloseWindow);
        return;
    }
    m_shell.CloseWindow(std::exchange(m_frame, nullptr));
}

void LiveWindow::OnRecordEnded(const RecordStatus& status)
{
    if (status.frames == 0) return ShowNotice(m_shell, {}); // there is no file
    ShowNotice(m_shell, glossan_string("ids_savedas", {QFileInfo(status.path).fileName()}));
    m_shell.AddRecentFile(status.path);
}

void LiveWindow::UpdateStatus()
{
    if (!m_frame || !m_camera.IsOpen()) return;
    m_frame->UpdateSign();
    m_shell.SetStatusText(FrameRateField, RateText(m_camera.FrameRate()));
    if (!(m_camera.State() & Recording)) return;
    const RecordStatus status = m_camera.RecordingStatus();
    AskForRoom(QFileInfo(status.path).path());
    m_shell.SetStatusText(SaveNoticeField, RecordingText(status, m_camera.RecordingGoal(), m_room));
}

// In the background: a disk of the network may take its time to answer.
void LiveWindow::AskForRoom(const QString& folder)
{
    if (std::exchange(m_askingForRoom, true)) return;
    m_shell.GetServices().jobs.Run(
        this, [folder](Progress&) { return QStorageInfo(folder).bytesAvailable(); },
        [this](JobResult<qint64> room) {
            m_askingForRoom = false;
            m_room = room.Take();
        });
}

} // namespace

void AttachLiveWindow(Shell& shell, LiveCamera& camera)
{
    new LiveWindow(shell, camera); // belongs to the main window
}
