/*
 * Keeps the trigger mode and the state of a run, and turns both into trigger commands. Start
 * prepares the values, enters a state and fires; each arrival comes back through TriggeredFrames
 * to OnTriggerFrame, which fires again, arms the next step of a sequence or ends the run. SetState
 * is the one place where the state changes: it stops the timers of the run and calls Listen, so
 * that the receiver fits the new situation. External triggers are received while the state is
 * Idle.
 */
#include "camera/trigger/triggerrun.h"

#include "capture/live/liverecorder.h"
#include "platform/sarnix/iolines.h"

using enum TriggerRunState;
using Option = CameraOptionCode;

namespace {

constexpr IntSetting kServiceMode{"CameraTrigger", "Trigger"};
constexpr IntSetting kIoSource{"CameraTrigger", "IoSource", 0, 0, 5};
constexpr IntSetting kSource{"CameraTrigger", "Source", 0, 0, 1};
constexpr BoolSetting kSaveExternal{"Settings", "TriggerExternalSaveDisk", true};
// Both the value for the camera's trigger source and the index of "ids_sw" in the longer list of
// Sources.
constexpr int kSoftwareIoSource = 5;

void PutIo(const LiveCamera& camera, IoSetting setting, int value)
{
    if (auto* lines = camera.Query<IIoLines>()) lines->put_Io(0, setting, value);
}

} // namespace

// From microseconds to milliseconds. The second term leads up to 200 s of exposure, the first one
// beyond: 100 ms gives 8100, 300 s gives 310000.
int TriggerTimeout(OptionValue exposureTime)
{
    return int(std::max((exposureTime * 102 / 100 + 4'000'000) / 1000, 8000 + exposureTime / 1000));
}

TriggerRun::TriggerRun(Services& services, Naming& naming, LiveCamera& camera, SaveQueue& queue,
                       ScaleBlobWriter writeScale)
    : m_services(services), m_camera(camera), m_frames(services, naming, camera, queue, std::move(writeScale))
{
    connect(&camera, &LiveCamera::Opened, this, [this] { Guarded([this] { OnOpened(); }); });
    connect(&camera, &LiveCamera::Closing, this, &TriggerRun::OnClosing);
    connect(&camera, &LiveCamera::VideoSizeChanged, this, &TriggerRun::Stop);
    // A Record run has no purpose without its recording, so it ends when the Recording bit is
    // cleared.
    connect(&camera, &LiveCamera::StateChanged, this, [this](bool set, uint32_t bits) {
        if (m_state == Record && !set && (bits & Recording)) Stop();
    });
    connect(&camera, &LiveCamera::StillChoiceChanged, this, [this] {
        if (IsIdle()) Guarded([this] { Listen(); }); // RAW is always saved
    });
    // Loaded settings may have replaced the trigger options in the camera, so the current mode is
    // put there again; a reset leads back to video.
    connect(&camera, &LiveCamera::SettingsLoaded, this, [this](bool reset) {
        if (m_available) Guarded([&] { reset ? SetMode(LiveTriggerMode::Video) : ApplyTriggerModeToCamera(); });
    });
    connect(&camera, &LiveCamera::EventReceived, this, [this](const CameraEvent& event) {
        if (event.kind == CameraEvent::TriggerFailed) OnTriggerFailed();
    });
    connect(&m_frames, &TriggeredFrames::Saved, this, &TriggerRun::Saved);
    connect(&m_frames, &TriggeredFrames::Arrived, this, [this](int frames, uint32_t number) {
        if (!Guarded([&] { OnTriggerFrame(frames, number); })) Stop();
    });

    m_delay.setSingleShot(true);
    m_delay.setTimerType(Qt::PreciseTimer);
    m_delay.callOnTimeout([this] {
        if (!Guarded([this] { ApplySequenceStep(); })) Stop();
    });
    m_watchdog.setObjectName("watchdog");
    m_watchdog.setSingleShot(true);
    m_watchdog.setTimerType(Qt::PreciseTimer); // others may be early
    // Fire starts the watchdog again, so a lost trigger is repeated until a frame arrives or the
    // state changes.
    m_watchdog.callOnTimeout([this] { Fire(1); });
    // Polling the wall clock follows later changes of both the launch time and the system's clock.
    // A launch that falls due during a run is dropped.
    m_launch.setInterval(200);
    m_launch.callOnTimeout([this] {
        if (QDateTime::currentSecsSinceEpoch() < m_sequence.launchTime) return;
        m_launch.stop();
        if (IsIdle()) emit LaunchDue();
    });
}

void TriggerRun::OnOpened()
{
    const CameraModelInfo& model = m_camera.Model();
    m_available = HasTrigger(model.type);
    if (!m_available) return;
    // Replaces the whole sequence, so its type and launch time go back to their defaults and only
    // the steps come from the profile.
    m_sequence = {.current = LoadModelSequence(m_services.profile, model.name)};
    const int stored = m_services.edition.features.serviceMode ? m_services.profile.Get(kServiceMode) : 0;
    auto mode = stored == 1 || stored == 2 ? LiveTriggerMode(stored) : LiveTriggerMode::Video;
    if (mode == LiveTriggerMode::External && !model.Has(CameraFlag::ExternalTrigger)) mode = LiveTriggerMode::Software;
    SetMode(mode);
}

void TriggerRun::OnClosing()
{
    if (!std::exchange(m_available, false)) return;
    m_mix = false;
    // Set before SetState, whose Listen would otherwise begin to wait for external triggers of a
    // camera that is closing.
    m_mode = LiveTriggerMode::Video;
    m_launch.stop();
    m_camera.Interface()->Trigger(0);
    SetState(Idle);
}

// Modes

void TriggerRun::SetVideoMode()
{
    SetMode(LiveTriggerMode::Video);
}

void TriggerRun::SetTriggerMode()
{
    // The software source has index 5 in the list for cameras with I/O lines and index 0 in the
    // short one.
    const int software = m_camera.Model().ioLines > 0 ? kSoftwareIoSource : 0;
    const bool isExternal = m_camera.Model().Has(CameraFlag::ExternalTrigger) && Source() != software;
    SetMode(isExternal ? LiveTriggerMode::External : LiveTriggerMode::Software);
}

std::vector<const char*> TriggerRun::Sources() const
{
    if (m_camera.Model().ioLines == 0) return {"ids_sw", "ids_extrigger"};
    return {"ids_ioctrlii", "ids_ioctrlg0", "ids_ioctrlg1", "ids_ioctrlco", "ids_ioctrlpw", "ids_sw"};
}

int TriggerRun::Source() const
{
    const CameraModelInfo& model = m_camera.Model();
    if (!model.Has(CameraFlag::ExternalTrigger)) return model.ioLines > 0 ? kSoftwareIoSource : 0;
    return m_services.profile.Get(model.ioLines > 0 ? kIoSource : kSource);
}

void TriggerRun::SelectSource(int index)
{
    m_services.profile.Set(m_camera.Model().ioLines > 0 ? kIoSource : kSource, index);
    SetTriggerMode();
}

void TriggerRun::OnTriggerMixChanged()
{
    // Entering the same mode again makes SetMode read the option anew; in the other modes m_mix is
    // false anyway.
    if (m_mode == LiveTriggerMode::External) SetMode(m_mode);
}

void TriggerRun::SetMode(LiveTriggerMode mode)
{
    if (!m_available) return;
    // The run must end while m_mode still is the mode in which it was started.
    Stop();
    m_mode = mode;
    m_mix = mode == LiveTriggerMode::External && m_camera.Range(Option::TriggerMix) &&
            m_services.profile.Get(TriggerOptions::kTriggerMix);
    if (m_services.edition.features.serviceMode) m_services.profile.Set(kServiceMode, int(mode));
    ApplyTriggerModeToCamera();
    // Needed even if Stop has just set Idle: Listen and the listeners of Changed must see the new
    // mode.
    SetState(Idle);
}

void TriggerRun::ApplyTriggerModeToCamera()
{
    m_camera.Put(Option::TriggerMix, m_mix);
    m_camera.Put(Option::TriggerMode, int(m_mode));
    if (m_mode == LiveTriggerMode::Video) return;
    PutIo(m_camera, IoSetting::TriggerSource, m_mode == LiveTriggerMode::Software ? kSoftwareIoSource : Source());
}

void TriggerRun::ScheduleLaunch()
{
    m_launch.stop();
    const bool isToCome = m_sequence.launchTime > QDateTime::currentSecsSinceEpoch();
    if (isToCome && m_services.profile.Get(TriggerOptions::kSeqLaunch)) m_launch.start();
}

// Runs

void TriggerRun::PutValues(const TriggerValues& values)
{
    if (values.exposureTime) m_camera.Put(Option::TriggerExposureTime, values.exposureTime);
    if (values.gain) m_camera.Put(Option::Gain, values.gain);
}

// The sequence itself stays as the user made it, so that the next run goes by the values of its own time.
void TriggerRun::Prepare(const TriggerValues& values)
{
    LiveSequence filled = m_sequence;
    if (HasSequence()) {
        // Only the first step is filled, in a copy. A later zero keeps the value of the step
        // before it, but a run that wraps around to the first step must set that one anew. With
        // steps of 0 and 20000 and 5000 in the panel, exposures go 5000, 20000, 5000.
        SequenceStep& first = filled.current.steps.front();
        if (!first.exposureTime) first.exposureTime = uint32_t(values.exposureTime);
        if (!first.gain) first.gain = uint32_t(values.gain);
    }
    m_steps = filled.current.steps;
    LoadHardwareSequence(*m_camera.Interface(), filled);
    PutValues(values);
}

void TriggerRun::ApplyTriggerCount(int count)
{
    m_services.profile.Set(kTriggerCount, count);
    if (m_mode == LiveTriggerMode::External) PutIo(m_camera, IoSetting::FramesPerTrigger, count);
}

void TriggerRun::Arm(const TriggerValues& values, int count)
{
    if (m_mode != LiveTriggerMode::External || !IsIdle()) return;
    ApplyTriggerCount(count);
    Prepare(values);
    // Also ends the present receiver, so Listen begins a new series with the first number.
    m_frames.RestartNumbers();
    Listen();
}

void TriggerRun::Start(TriggerRunState state, const TriggerValues& values, int count)
{
    if (!AllowsSoftwareRuns() || !IsIdle() || (state == Record && !(m_camera.State() & Recording))) return;
    if (state == Multiple) {
        ApplyTriggerCount(count);
        m_frames.RestartNumbers();
    }
    Prepare(values);
    m_counter = 0;
    // Zero stands for no limit, as in Loop and Record. It must be set before SetState, because
    // Listen passes it on as the limit of frames.
    m_count = state == Multiple ? count : state == Single ? 1 : 0;
    try {
        // Comes before the first trigger, so that the receiver is already there when its frame
        // arrives.
        SetState(state);
        if (state == Multiple && Runs(SequenceType::Planned)) return ArmNextSequenceStep();
        Fire(ShouldRetrigger() ? 1 : state == Multiple ? count : ISarnixCamera::kEndless);
    } catch (...) {
        // The state may have been entered already, and a run without a trigger would hang in it.
        Stop();
        throw;
    }
}

void TriggerRun::Stop()
{
    if (IsIdle()) return;
    // The camera is halted first, so that it doesn't go on exposing for a run that is over.
    m_camera.Interface()->Trigger(0);
    if (m_state == Record) m_camera.Recorder().Stop();
    Guarded([this] { SetState(Idle); });
}

void TriggerRun::SetState(TriggerRunState state)
{
    m_state = state;
    m_delay.stop();
    m_watchdog.stop();
    emit Waiting({});
    m_camera.BroadcastCameraState(!IsIdle(), TriggerRunning);
    emit Changed();
    Listen();
}

bool TriggerRun::WritesFiles() const
{
    return GetTriggerOutputMode(m_services.profile) == TriggerOutputMode::Disk ||
           m_camera.GetCaptureFormat() == CaptureFormat::Raw;
}

bool TriggerRun::IsCapturing() const
{
    if (!IsIdle()) return m_state == Single || m_state == Multiple;
    return m_mode == LiveTriggerMode::External && WritesFiles() && m_services.profile.Get(kSaveExternal);
}

void TriggerRun::Listen()
{
    // Outside a run only external triggers are of interest; they are taken without a limit.
    if (IsIdle() && m_mode != LiveTriggerMode::External) return m_frames.End();
    m_frames.Begin(IsCapturing() && WritesFiles(), IsIdle() ? 0 : m_count);
}

// Whether the camera needs a command for each frame.
bool TriggerRun::ShouldRetrigger() const
{
    const CameraModelInfo& model = m_camera.Model();
    // A planned sequence sets its values between two frames, so the camera can't run through it by
    // itself.
    if (m_state == Single || Runs(SequenceType::Planned)) return true;
    return m_state == Multiple ? model.Has(CameraFlag::SingleTrigger) : !model.Has(CameraFlag::LoopTrigger);
}

void TriggerRun::OnTriggerFrame(int frames, uint32_t number)
{
    if (m_frames.HasFailed()) { // the queue has told why
        // Stop does nothing when idle, so external triggers get a fresh receiver and series here.
        if (IsIdle()) Listen();
        return Stop();
    }
    // Taken before the state changes below: a finished Single run would otherwise pass for an
    // external trigger.
    const bool isCounted = m_state == Multiple || IsIdle();
    const bool getsWindow = GetTriggerOutputMode(m_services.profile) == TriggerOutputMode::NewWindow && !WritesFiles();
    if (!IsIdle()) {
        // Several frames may be told at once, so the counter can advance by more than one. Endless
        // runs leave it at 0.
        if (m_count > 0) m_counter += frames;
        emit Changed();
        if (m_count > 0 && m_counter >= m_count)
            SetState(Idle);
        else if (!ShouldRetrigger())
            ShowExposure();
        else if (m_state == Multiple && Runs(SequenceType::Planned))
            ArmNextSequenceStep();
        else
            Fire(1);
    }
    if (isCounted && getsWindow) emit CaptureWanted(number);
}

void TriggerRun::OnTriggerFailed()
{
    // While the delay runs, its end will fire the next trigger anyway.
    if (!m_services.edition.features.triggerRetry || IsIdle() || m_delay.isActive()) return;
    if (m_state == Multiple || ShouldRetrigger()) Fire(1);
}

void TriggerRun::ArmNextSequenceStep()
{
    const uint32_t delay = NextStep().delay;
    if (delay == 0) return ApplySequenceStep();
    // The delay is in milliseconds and is capped to what QTimer takes; the wait that is shown is
    // in microseconds, so 1500 becomes 1500000.
    m_delay.start(int(std::min<uint32_t>(delay, INT_MAX)));
    emit Waiting({.microseconds = int64_t(delay) * 1000, .isDelay = true});
}

void TriggerRun::ApplySequenceStep()
{
    // The counter hasn't moved during the delay, so this is the same step whose delay was waited
    // for.
    PutValues({NextStep().exposureTime, int(NextStep().gain)});
    Fire(1);
}

void TriggerRun::Fire(int frames)
{
    const bool isWatched = m_state == Single || (m_state == Multiple && !HasSequence());
    // The timeout goes by the exposure time in the camera, so new values must be put there before
    // Fire.
    if (isWatched && m_camera.Model().Has(CameraFlag::SingleTrigger))
        m_watchdog.start(TriggerTimeout(m_camera.Get(Option::TriggerExposureTime)));
    ShowExposure();
    m_camera.Interface()->Trigger(frames);
}

// Which step a camera's own sequencer is at, nobody knows.
void TriggerRun::ShowExposure()
{
    if (Runs(SequenceType::Hardware)) return emit Waiting({});
    const bool runsByItself = m_state == Multiple && !ShouldRetrigger();
    emit Waiting({m_camera.Get(Option::TriggerExposureTime), runsByItself ? ExposureFactor(m_camera) : 1});
}
