#pragma once

#include "capture/live/livecamera.h"

#include <QElapsedTimer>
#include <QTimer>

class Shell;

// In the status bar while the live picture is in front: how far a long exposure is.
inline constexpr int kExposureField = 31263;

// Such as "Exposure: 40%; 1:00.0 / 2:30.0". Empty for short exposures.
QString ExposureText(int64_t exposure, int64_t elapsed, const char* label = "ids_exposure"); // microseconds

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
