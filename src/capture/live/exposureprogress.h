#pragma once

#include "capture/live/livecamera.h"

#include <QElapsedTimer>
#include <QTimer>

class Shell;

// The field of the status bar with the progress of a long exposure, while the live window is active.
inline constexpr int kExposureField = 31263;

// How long the next frame takes.
struct FrameWait {
    int64_t microseconds = 0;
    int factor = 1;       // the number of exposures of that length that one frame is made of
    bool isDelay = false; // the delay before a step of a trigger sequence, not an exposure

    bool IsLong() const; // enough to show its progress
    int Percent(int64_t elapsed) const;
    QString Text(int64_t elapsed) const; // such as "Exposure: 40%; 1:00.0 / 2:30.0"; empty unless it is long
};

int ExposureFactor(const LiveCamera& camera); // the camera's FrameWait::factor, at least 1

// Follows the exposures of the live camera, from one frame to the next.
class ExposureProgress : public QObject {
    Q_OBJECT
public:
    ExposureProgress(Shell& shell, LiveCamera& camera);

private:
    void Poll();
    void Show(const QString& text, int percent);

    Shell& m_shell;
    LiveCamera& m_camera;
    QTimer m_clock;
    QElapsedTimer m_since; // since the last frame
    uint32_t m_frame = 0;  // its number
    QString m_text;        // the text that is shown
};
