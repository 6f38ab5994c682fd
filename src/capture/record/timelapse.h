#pragma once

#include "capture/live/livecamera.h"
#include "capture/record/shottarget.h"
#include "capture/record/stillsofframes.h"

#include <QTimer>

class ImageSource;

struct TimeLapseSettings {
    bool everyFrame = false;
    int interval = 6; // seconds between two shots, without everyFrame
    int shots = 0;    // 0: until it is stopped
};

// Takes the shots of a time-lapse out of the stream. The camera's thread feeds it the frames, the window's thread does
// all else.
class ShotTaker {
public:
    ShotTaker(ShotTarget& target, const TimeLapseSettings& settings) : m_target(target), m_settings(settings) {}

    // Takes the frame when a shot is due; with another capture format, the frame's still.
    void TimeLapseStep(const CameraFrame& frame, const StillsOfFrames* stills = nullptr);
    void Take(const CameraFrame& picture); // whatever the schedule
    void SetContext(ShotContext context);  // of the shots to come; needed before the first

    struct Counts {
        int taken = 0;
        int missed = 0; // memory was short, or the camera gave no still
    };
    Counts GetCounts() const;
    bool IsDone() const { return m_settings.shots > 0 && GetCounts().taken >= m_settings.shots; }
    const TimeLapseSettings& Settings() const { return m_settings; }

private:
    bool IsTime(uint64_t timestamp);
    std::shared_ptr<const ShotContext> Context() const;
    void Take(const CameraFrame& frame, const ShotContext& context);

    ShotTarget& m_target;
    const TimeLapseSettings m_settings;
    std::optional<uint64_t> m_next; // when the next shot is due; of the camera's thread

    mutable std::mutex m_mutex; // guards what follows
    std::shared_ptr<const ShotContext> m_context;
    Counts m_counts;
    int m_passed = 0; // frames without a still, since the first shot
};

// The time-lapse of the live camera, or of a video that is played. Owned by the program.
class Timelapse : public QObject {
    Q_OBJECT
public:
    Timelapse(Services& services, LiveCamera& camera, SaveQueue& queue);

    // Starting does nothing while one runs. The disk may still be at the shots of the one before, or never answer
    // again. Images are taken in the capture format of the moment: fileType is asked now and when that changes. With a
    // played video the shots are what it shows; it ends when that closes.
    void Start(const TimeLapseSettings& settings, std::shared_ptr<ShotSeries> images,
               std::function<ShotFileType()> fileType, const ImageSource* played = nullptr);
    void Start(const TimeLapseSettings& settings, ShotVideo video, const ImageSource* played = nullptr);
    void StopTimeLapse(); // the only way in which it ends. No shot is taken any more when it returns; the last ones may
                          // still wait for the disk

    bool IsRunning() const { return m_running; }
    const ImageSource* Played() const { return m_played; } // the video whose shots it takes; null: the camera's
    bool IsBusy() const { return m_target || !m_unfinished.empty(); } // runs, or the last shots are being saved
    bool IsSaving() const { return IsBusy() && !m_running; }
    int WaitingForVideo() const;                                // shots that are still to be written into one
    const ShotTarget* Target() const { return m_target.get(); } // these two are of the last one, until it is saved
    const ShotTaker* Taker() const { return m_taker.get(); }

signals:
    void Started();
    void Finished(int saved, int lost, const QString& path, bool isVideo); // the last shot is written

private:
    void Start(const TimeLapseSettings& settings, std::unique_ptr<ShotTarget> target, const ImageSource* played);
    void FollowCamera();
    void FollowPlayed();
    void TakePlayed();
    CaptureFormat StillFormat() const;
    void FollowCaptureFormat();
    void ChooseStills();
    void UpdateContext();
    void RequestStill();
    void OnStill(const CameraFrame& still);
    void MakeRoom();
    void Poll();

    Services& m_services;
    LiveCamera& m_camera;
    SaveQueue& m_queue;
    QTimer m_clock; // runs until the last shot is saved
    bool m_running = false;
    const ImageSource* m_played = nullptr; // while it runs on one

    CaptureFormat m_format = CaptureFormat::Rgb24; // the capture format of the shots; it follows the user's choice
    std::function<ShotFileType()> m_askFileType;
    ShotFileType m_fileType;

    // For shots that are stills, not frames. They come along with the frames if the camera can do that, else they are
    // taken one by one. The timer also runs while shots are frames, so that a change of the format keeps the schedule.
    StillRequest m_still;
    StillsOfFrames m_stillsOfFrames{m_camera};
    QTimer m_intervalTimer;
    bool m_due = false;       // a still is to be taken as soon as the camera can
    bool m_requested = false; // the camera takes a still for this time-lapse

    // Those that have ended, and whose last shots the disk doesn't have yet.
    struct Unfinished {
        std::unique_ptr<ShotTarget> target;
        ShotTaker::Counts counts;
    };
    std::vector<Unfinished> m_unfinished;
    std::unique_ptr<ShotTarget> m_target;
    std::unique_ptr<ShotTaker> m_taker;
    std::shared_ptr<TapHold> m_tap; // last: it must go before what it uses
};
