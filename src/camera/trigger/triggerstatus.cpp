/*
 * Shows the progress of trigger runs in the current video window and the status bar, and opens
 * captures that a run asks for. It only reacts to signals of the run and the camera. A wanted
 * frame number is kept until the window shows that frame or a later one.
 */
#include "camera/trigger/triggerstatus.h"

#include "capture/commandids.h"
#include "capture/live/videoframe.h"
#include "platform/glossan/glossan.h"
#include "view/save/save.h"
#include "view/shell.h"

using namespace Qt::StringLiterals;

TriggerStatus::TriggerStatus(Shell& shell, LiveCamera& camera, const CommandTable& commands, TriggerRun& run)
    : m_shell(shell), m_commands(commands), m_run(run)
{
    connect(&run, &TriggerRun::Changed, this, &TriggerStatus::ShowCount);
    connect(&run, &TriggerRun::Waiting, this, &TriggerStatus::StartTrigger);
    connect(&run, &TriggerRun::Saved, this, [&shell](int count, const QString& folder) {
        ShowNotice(shell, glossan_string("ids_tlended", {QString::number(count), folder}), false, folder);
    });
    connect(&run, &TriggerRun::CaptureWanted, this, [this](uint32_t number) {
        m_wanted = number;
        CaptureWhenShown();
    });
    connect(&camera, &LiveCamera::FrameReady, this, &TriggerStatus::CaptureWhenShown, Qt::QueuedConnection);
    connect(&camera, &LiveCamera::Closed, this, [this] { m_wanted.reset(); });
    connect(&m_clock, &QTimer::timeout, this, &TriggerStatus::UpdateTriggerProgress);
}

void TriggerStatus::ShowCount()
{
    CVideoFrame* window = CurrentVideoFrame(m_shell);
    if (!window) return;
    // An empty text removes the count of an earlier run.
    if (m_run.State() != TriggerRunState::Multiple) return window->SetSeriesText({});
    QString text = u"%1/%2"_s.arg(m_run.Counter()).arg(m_run.Count());
    if (m_run.HasSequence())
        text.prepend(glossan_string(m_run.Runs(SequenceType::Hardware) ? "ids_hw" : "ids_sw") + ": "_L1);
    window->SetSeriesText(text);
}

void TriggerStatus::StartTrigger(const FrameWait& wait)
{
    m_wait = wait;
    m_since.start();
    // A short wait that follows a long one is drawn once, so the old progress doesn't stay; a
    // short one after a short one draws nothing.
    if (wait.IsLong() || m_clock.isActive()) UpdateTriggerProgress();
    wait.IsLong() ? m_clock.start(100) : m_clock.stop();
}

void TriggerStatus::UpdateTriggerProgress()
{
    // From nanoseconds to microseconds, the unit of FrameWait.
    const int64_t elapsed = m_since.nsecsElapsed() / 1000;
    m_shell.SetStatusProgress(kExposureField, m_wait.Text(elapsed), m_wait.Percent(elapsed));
}

// A frame is counted a moment before the window gets it.
void TriggerStatus::CaptureWhenShown()
{
    CVideoFrame* window = m_wanted ? CurrentVideoFrame(m_shell) : nullptr;
    if (!window) return;
    CaptureInfo shown;
    window->View()->Source().Copy(&shown);
    // If frame 12 is wanted and 11 is shown, the next FrameReady tries again.
    if (shown.frameNumber < *m_wanted) return;
    // Cleared before the command runs, so that a frame arriving meanwhile doesn't capture twice.
    m_wanted.reset();
    Run(*m_commands.Find(CaptureCommands::kCaptureImage), {m_shell, window, window->View()});
}
