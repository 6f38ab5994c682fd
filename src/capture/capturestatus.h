#pragma once

#include "capture/record/captureruns.h"
#include "capture/record/diskspace.h"

class Shell;

// Fills the notice field of the status bar: with what is being captured, else with the file that was saved last, else
// with the name of the camera. A double click on the field opens the folder that its text tells of.
class CaptureStatus : public QObject {
public:
    CaptureStatus(Shell& shell, LiveCamera& camera, CaptureRuns& runs); // goes with the main window or the runs

private:
    struct Status {
        QString text;
        QString path{}; // a file or a folder
    };

    void UpdateCaptureStatusText();
    std::optional<Status> WorkStatus();
    Status TimeLapseStatus();
    Status RecordingStatus();
    Status IdleStatus() const;
    void OnRecordEnded(const RecordStatus& status);
    void OnTimeLapseFinished(int saved, int lost, const QString& path, bool isVideo);
    void ShowSaved(const QString& path, int lost);
    void ShowEnd(const QString& text, const QString& path, int lost);

    Shell& m_shell;
    LiveCamera& m_camera;
    CaptureRuns& m_runs;
    DiskSpace m_space;
    QTimer m_clock;           // runs while there is something to say
    bool m_tellsLoss = false; // the last notice of an end: the next recording of a series doesn't hide it at once
};
