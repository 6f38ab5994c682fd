#pragma once

#include "camera/trigger/triggerrun.h"

#include <QElapsedTimer>

class CommandTable;
class Shell;

// Shows a triggered run outside its panel: the count, the progress and what was saved in the status bar, and frames in
// new windows.
class TriggerStatus : public QObject {
public:
    TriggerStatus(Shell& shell, LiveCamera& camera, const CommandTable& commands, TriggerRun& run);

private:
    void ShowCount();
    void StartTrigger(const FrameWait& wait);
    void UpdateTriggerProgress();
    void CaptureWhenShown();

    Shell& m_shell;
    const CommandTable& m_commands;
    TriggerRun& m_run;
    FrameWait m_wait;
    QElapsedTimer m_since;
    QTimer m_clock;                   // runs while a progress is shown
    std::optional<uint32_t> m_wanted; // the frame that is to be captured
};
