#pragma once

#include "capture/livecamera.h"
#include "capture/savequeue.h"

#include <QTimer>

class Shell;

struct TimeLapseSettings {
    bool everyFrame = false;
    int interval = 6; // seconds between two shots, without everyFrame
    int shots = 0;    // 0: until it is stopped
};

// Takes the shots of a time-lapse out of the stream. The camera's thread shows it the frames, the window's thread does
// all else.
class ShotTaker {
public:
    ShotTaker(SaveQueue& queue, const TimeLapseSettings& settings, std::shared_ptr<ShotSeries> series)
        : m_queue(queue), m_settings(settings), m_series(std::move(series))
    {
    }
    void See(const CameraFrame& frame);
    void SetCamera(const CaptureInfo& camera); // what is known of it for the shots to come

    struct Counts {
        int taken = 0;
        int missed = 0; // while too many waited for the disk; others were taken in their place
    };
    Counts GetCounts() const;
    bool IsDone() const { return m_settings.shots > 0 && GetCounts().taken >= m_settings.shots; }
    const TimeLapseSettings& Settings() const { return m_settings; }
    const ShotSeries& Series() const { return *m_series; }

private:
    bool IsTime(uint64_t timestamp);

    SaveQueue& m_queue;
    const TimeLapseSettings m_settings;
    const std::shared_ptr<ShotSeries> m_series;
    std::optional<uint64_t> m_next; // when the next shot is due; of the camera's thread

    mutable std::mutex m_mutex; // guards what follows
    CaptureInfo m_camera;
    Counts m_counts;
};

// The time-lapse of the live camera. One object of the main window, which saves what it has taken before it goes.
class Timelapse : public QObject {
    Q_OBJECT
public:
    Timelapse(Shell& shell, LiveCamera& camera);

    void Start(const TimeLapseSettings& settings, std::shared_ptr<ShotSeries> series);
    void Stop(); // the only way in which it ends. No shot is taken any more when it returns; the last ones may still
                 // wait for the disk
    bool IsRunning() const { return m_tap != nullptr; }

private:
    void DescribeCamera();
    void Look();
    QString StatusText() const;

    Shell& m_shell;
    LiveCamera& m_camera;
    QTimer m_clock; // runs until the last shot is saved
    SaveQueue m_queue;
    std::unique_ptr<ShotTaker> m_taker;
    std::shared_ptr<TapHold> m_tap; // last: it must go before what it uses
};
