#pragma once

#include "capture/live/livecamera.h"

#include <QElapsedTimer>
#include <QTimer>

class Shell;

// In the status bar while the live picture is in front: how far a long exposure is.
inline constexpr int kExposureField = 31263;

// What the next frame is waited for with.
struct FrameWait {
    int64_t microseconds = 0;
    int factor = 1;       // the frame is made of so many exposures of that length
    bool isDelay = false; // of a step of a sequence; else the exposure

    bool IsLong() const; // enough to be shown
    int Percent(int64_t elapsed) const;
    QString Text(int64_t elapsed) const; // such as "Exposure: 40%; 1:00.0 / 2:30.0"; empty unless it is long
};

int ExposureFactor(const LiveCamera& camera); // at least 1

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
    QElapsedTimer m_since; // the last frame
    uint32_t m_frame = 0;  // its number
    QString m_text;        // that is shown
};
