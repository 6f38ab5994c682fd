#pragma once

#include "camera/trigger/sequence.h"
#include "camera/trigger/triggeredframes.h"
#include "capture/live/exposureprogress.h"

#include <QTimer>

enum class LiveTriggerMode { Video, Software, External }; // as the camera's option TriggerMode
enum class TriggerRunState { Idle, Single, Loop, Record, Multiple };

// The values for triggered frames, where no step of a sequence sets others.
struct TriggerValues {
    OptionValue exposureTime = 0; // microseconds; 0: as it is
    int gain = 0;                 // 0: as it is
};

inline constexpr int kMaxTriggerCount = ISarnixCamera::kEndless - 1;
inline constexpr IntSetting kTriggerCount{"CameraTrigger", "SeqNum", 1, 1, kMaxTriggerCount};

// After how many milliseconds without a frame a trigger counts as lost.
int TriggerTimeout(OptionValue exposureTime);

// The trigger mode of the live camera and the runs in it: decides when the camera exposes, and with what. Owned by the
// program; it goes before the camera. Window's thread only.
class TriggerRun : public QObject {
    Q_OBJECT
public:
    TriggerRun(Services& services, Naming& naming, LiveCamera& camera, SaveQueue& queue, ScaleBlobWriter writeScale);

    bool IsAvailable() const { return m_available; } // a camera is open that can be triggered
    LiveTriggerMode Mode() const { return m_mode; }
    TriggerRunState State() const { return m_state; }
    bool IsIdle() const { return m_state == TriggerRunState::Idle; }
    bool IsCapturing() const; // or will at the next external trigger; a loop only shows its frames
    bool AllowsSoftwareRuns() const { return m_mode == LiveTriggerMode::Software || m_mix; }
    int Counter() const { return m_counter; } // frames so far
    int Count() const { return m_count; }     // that a counted run is to have

    // Where external triggers are being saved; null: nowhere.
    const ShotTarget* ExternalShots() const { return IsIdle() ? m_frames.Shots() : nullptr; }

    // Each change of the mode ends a run.
    void SetVideoMode();
    void SetTriggerMode();                    // software or external, depending on the chosen source
    std::vector<const char*> Sources() const; // "ids_" keys
    int Source() const;
    void SelectSource(int index);
    void OnTriggerMixChanged();

    LiveSequence& Sequence() { return m_sequence; }
    bool HasSequence() const { return m_sequence.type != SequenceType::Off && !m_sequence.current.steps.empty(); }
    bool Runs(SequenceType type) const { return HasSequence() && m_sequence.type == type; }
    void ScheduleLaunch(); // emits LaunchDue at the sequence's launch time, if that is in the future

    // Nothing happens unless it is idle and software runs are allowed. Record needs a recording that runs.
    void Start(TriggerRunState state, const TriggerValues& values, int count = 1);
    void Stop();

    // For external triggers, which may come at any time.
    void PutValues(const TriggerValues& values);
    void Arm(const TriggerValues& values, int count);
    void ApplyTriggerCount(int count); // frames for each external trigger

signals:
    void Changed(); // mode, state or counter
    void Waiting(const FrameWait& wait);
    void CaptureWanted(uint32_t frameNumber);     // open a new window with that frame
    void Saved(int count, const QString& folder); // all files of a run
    void LaunchDue();

private:
    void OnOpened();
    void OnClosing();
    void SetMode(LiveTriggerMode mode);
    void ApplyTriggerModeToCamera();
    void SetState(TriggerRunState state);
    void Listen();
    void Prepare(const TriggerValues& values);
    void OnTriggerFrame(int frames, uint32_t number);
    void OnTriggerFailed();
    bool ShouldRetrigger() const;
    void ArmNextSequenceStep();
    void ApplySequenceStep();
    void Fire(int frames);
    void ShowExposure();
    const SequenceStep& NextStep() const { return m_steps[size_t(m_counter) % m_steps.size()]; }
    bool WritesFiles() const;

    Services& m_services;
    LiveCamera& m_camera;
    TriggeredFrames m_frames;
    bool m_available = false;
    LiveTriggerMode m_mode = LiveTriggerMode::Video;
    TriggerRunState m_state = TriggerRunState::Idle;
    bool m_mix = false;
    int m_counter = 0;
    int m_count = 0;
    LiveSequence m_sequence;
    std::vector<SequenceStep> m_steps; // of this run; the first has the values that the sequence leaves open
    QTimer m_delay{this}, m_watchdog{this}, m_launch{this};
};
