#include "capture/capturestatus.h"

#include "capture/live/liverecorder.h"
#include "capture/live/livestatus.h"
#include "platform/glossan/glossan.h"
#include "view/save/save.h"
#include "view/scopeview.h"
#include "view/shell.h"

#include <QFileInfo>

CaptureStatus::CaptureStatus(Shell& shell, LiveCamera& camera, CaptureRuns& runs)
    : QObject(shell.Window()), m_shell(shell), m_camera(camera), m_runs(runs),
      m_space(shell.GetServices().jobs, nullptr)
{
    constexpr auto update = &CaptureStatus::UpdateCaptureStatusText;
    m_clock.setInterval(kStatusPeriodMs);
    connect(&m_clock, &QTimer::timeout, this, update);
    connect(&camera, &LiveCamera::Opened, this, update);
    connect(&camera, &LiveCamera::Closed, this, update, Qt::QueuedConnection);
    connect(&camera, &LiveCamera::StateChanged, this, update);
    connect(&runs.batch, &BatchRecord::Changed, this, update);
    connect(&shell.GetFrontView(), &FrontView::Changed, this, update, Qt::QueuedConnection);
    connect(&camera.Recorder(), &LiveRecorder::Ended, this, &CaptureStatus::OnRecordEnded);
    connect(&runs.timelapse, &Timelapse::Started, this, update);
    connect(&runs.timelapse, &Timelapse::Finished, this, &CaptureStatus::OnTimeLapseFinished);
    connect(&runs.timelapse, &QObject::destroyed, this, [this] { delete this; });
}

void CaptureStatus::UpdateCaptureStatusText()
{
    const std::optional<Status> work = WorkStatus();
    const Status status = work ? *work : IdleStatus();
    const bool hidesNotice = work && !m_tellsLoss;
    if (hidesNotice || !m_shell.GetNotice().expiry.isActive()) ShowNotice(m_shell, status.text, true, status.path);
    if (status.text.isEmpty())
        m_clock.stop();
    else if (!m_clock.isActive())
        m_clock.start();
}

std::optional<CaptureStatus::Status> CaptureStatus::WorkStatus()
{
    const Timelapse& timelapse = m_runs.timelapse;
    if (timelapse.IsRunning()) return TimeLapseStatus();
    if ((m_camera.State() & Recording) || m_runs.batch.IsRunning()) return RecordingStatus();
    if (timelapse.Target() && timelapse.Target()->IsVideo()) return TimeLapseStatus();
    return std::nullopt;
}

CaptureStatus::Status CaptureStatus::TimeLapseStatus()
{
    const ShotTarget& target = *m_runs.timelapse.Target();
    const ShotTaker& taker = *m_runs.timelapse.Taker();
    const auto [taken, missed] = taker.GetCounts();
    QStringList parts;
    if (m_runs.timelapse.IsRunning()) parts << TimeLapseText(taken, taker.Settings().shots, missed);
    if (target.IsVideo())
        parts << TimeLapseVideoText(target.GetProgress().bytes, m_space.Of(QFileInfo(target.Path()).path()));
    parts << BackgroundSavesText(m_runs.GetSaveQueueCounts());
    parts.removeAll(QString());
    return {parts.join(QLatin1String("; ")), target.Path()};
}

CaptureStatus::Status CaptureStatus::RecordingStatus()
{
    const bool recording = m_camera.State() & Recording;
    const RecordStatus status = m_camera.Recorder().Status();
    const int64_t space = m_space.Of(QFileInfo(status.path).path());
    const BatchRecord& batch = m_runs.batch;
    const BatchPosition position{batch.Done() + recording, batch.Number()};
    return {recording ? RecordingText(status, m_camera.Recorder().Target(), space, position)
                      : PauseText(position, batch.PauseElapsed(), batch.Pause(), space),
            status.path};
}

CaptureStatus::Status CaptureStatus::IdleStatus() const
{
    const QString waiting = BackgroundSavesText(m_runs.GetSaveQueueCounts());
    if (const ShotTarget* shots = m_runs.externalShots()) {
        const QString path = shots->Path();
        const QString saved = glossan_string("ids_tlended", {QString::number(shots->GetProgress().saved), path});
        return {waiting.isEmpty() ? saved : saved + QLatin1String("; ") + waiting, path};
    }
    if (!waiting.isEmpty()) return {waiting};
    if (const ChildWindow* window = m_shell.ActiveWindow(); window && window->Kind() == WindowKind::Playback)
        return {QFileInfo(window->Path()).fileName(), window->Path()};
    return {m_camera.IsOpen() ? m_camera.Device().name : QString()};
}

void CaptureStatus::OnRecordEnded(const RecordStatus& status)
{
    if (status.frames == 0) return; // there is no file
    ShowSaved(status.path, status.taken + status.dropped - status.frames);
}

void CaptureStatus::OnTimeLapseFinished(int saved, int lost, const QString& path, bool isVideo)
{
    if (!isVideo)
        ShowEnd(glossan_string("ids_tlended", {QString::number(saved), path}), path, lost);
    else if (saved > 0)
        ShowSaved(path, lost);
}

void CaptureStatus::ShowSaved(const QString& path, int lost)
{
    ShowEnd(SavedText(path), path, lost);
    m_shell.AddRecentFile(path);
}

void CaptureStatus::ShowEnd(const QString& text, const QString& path, int lost)
{
    m_tellsLoss = lost > 0;
    ShowNotice(m_shell, m_tellsLoss ? glossan_string("ids_frameslost", {text, QString::number(lost)}) : text, false,
               path);
}
