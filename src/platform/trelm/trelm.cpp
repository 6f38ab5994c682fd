/*
 * Connects a camera with taps, recordings and the screen. Each frame of the stream passes OnFrame
 * on the camera's thread: through the taps, into a running recording unless that is raw, and into
 * the slot that trelm_take empties. Stills take a path of their own through the taps to their
 * callback. Starting, stopping and beginning a recording exclude one another by m_control, while
 * mutex guards the slot, the clock and the recording's pointer and is held only briefly; where
 * both are needed, m_control is locked first.
 */
#include "platform/trelm/trelm.h"

#include "base/failure.h"
#include "platform/sarnix/framestills.h"
#include "platform/trelm/librarypart.h"
#include "platform/trelm/recording.h"
#include "platform/trelm/taps.h"

#include <chrono>

namespace {
// The rate of the last seconds, by the times at which frames came.
class FrameClock {
public:
    void Tick()
    {
        const auto now = Clock::now();
        m_times.push_back(now);
        // Two times are kept however old they are, so a camera with a frame every 5 seconds still
        // has a rate, 0.2.
        while (m_times.size() > 2 && now - m_times.front() > std::chrono::seconds(2))
            m_times.pop_front();
    }

    double Rate() const
    {
        if (m_times.size() < 2) return 0;
        const std::chrono::duration<double> span = m_times.back() - m_times.front(),
                                            silence = Clock::now() - m_times.back();
        // There is one spacing fewer than times: 51 times across 2 seconds make 0.04 seconds, or
        // 25 frames a second.
        const double spacing = span.count() / double(m_times.size() - 1);
        // With that spacing, a silence of 1 second lowers the rate from 25 to 1, and it goes on
        // falling until a frame comes.
        return 1 / (silence.count() > 2 * spacing ? silence.count() : spacing); // it may have become slower
    }

    double Silence() const
    {
        return std::chrono::duration<double>(Clock::now() - (m_times.empty() ? m_start : m_times.back())).count();
    }

private:
    using Clock = std::chrono::steady_clock;
    Clock::time_point m_start = Clock::now();
    std::deque<Clock::time_point> m_times;
};
} // namespace

class TrelmSource {
public:
    explicit TrelmSource(std::shared_ptr<ISarnixCamera> openCamera) : camera(std::move(openCamera)) {}
    // The camera is shared and may live on, but its callbacks hold a bare pointer to this object,
    // so they have to end first.
    ~TrelmSource() { Stop(); }

    void Start(TrelmCallbacks newCallbacks);
    void Stop();
    void Record(const QString& path, const RecordLimits& limits, const RecordOptions& options);
    void TakeStill(const StillRequest& request);
    std::shared_ptr<Recording> CurrentRecording() const;

    const std::shared_ptr<ISarnixCamera> camera;
    std::shared_ptr<TapList> taps = std::make_shared<TapList>(); // replaced only before the start

    mutable std::mutex mutex; // guards what follows
    std::optional<CameraFrame> last;
    bool fresh = false; // nobody has taken it
    FrameClock clock;
    bool wantsStill = false; // the next frame serves as one

private:
    void OnFrame(CameraFrame frame);
    void OnStill(CameraFrame still);
    void OnEvent(const CameraEvent& event);
    void SendRaw(const std::shared_ptr<Recording>& recording);

    std::shared_ptr<Recording> m_recording; // the running or the last one; guarded as well
    std::mutex m_control;                   // one thread at a time starts and stops
    bool m_running = false;
    TrelmCallbacks m_callbacks; // changes only while neither the camera nor a recording runs
};

void TrelmSource::Start(TrelmCallbacks newCallbacks)
{
    std::lock_guard control(m_control);
    if (m_running) throw Failure("ids_camerabusy");
    // Set before the camera starts, since its first frame may come before Start returns.
    m_callbacks = std::move(newCallbacks);
    {
        std::lock_guard lock(mutex);
        last.reset();
        // If fresh stayed set from an earlier run, the first frame would not call frameReady.
        fresh = wantsStill = false;
        clock = {};
    }
    camera->Start({[this](CameraFrame frame) { OnFrame(std::move(frame)); },
                   [this](const CameraEvent& event) { OnEvent(event); },
                   [this](CameraFrame still) { OnStill(std::move(still)); }});
    // Set only now, so that a camera that fails to start by throwing can be started again.
    m_running = true;
}

void TrelmSource::Stop()
{
    std::lock_guard control(m_control);
    // The camera goes first, so that no frame comes for a recording that is ending. The mutex must
    // not be held here: a callback still running may need it to finish.
    camera->Stop();
    m_running = false;
    if (const auto recording = CurrentRecording()) recording->End();
}

void TrelmSource::OnFrame(CameraFrame frame)
{
    std::unique_lock lock(mutex);
    const bool isStill = std::exchange(wantsStill, false);
    lock.unlock();
    // The still passes the taps by itself, so it branches off before the live ones change the
    // frame.
    if (isStill) OnStill(frame);
    taps->Run(frame, TapPicture::Live);
    // Sees the frame with the changes of the taps. A raw recording is fed by SendRaw instead.
    if (const auto recording = CurrentRecording(); recording && !recording->IsRaw()) recording->Add(frame);

    lock.lock();
    clock.Tick();
    last = std::move(frame);
    // The slot still held a frame that nobody took. It is replaced, and the earlier frameReady
    // serves for the new one.
    if (std::exchange(fresh, true)) return;
    lock.unlock();
    if (m_callbacks.frameReady) m_callbacks.frameReady();
}

void TrelmSource::OnStill(CameraFrame still)
{
    // A failed still has no image for the taps, but the callback must hear of it.
    if (still.image) taps->Run(still, TapPicture::Still);
    m_callbacks.still(std::move(still));
}

void TrelmSource::TakeStill(const StillRequest& request)
{
    if (camera->CanTakeStill(request)) return camera->TakeStill(request);
    std::lock_guard lock(mutex);
    // A flag and not a count: two requests before the next frame give one still.
    wantsStill = true;
}

void TrelmSource::OnEvent(const CameraEvent& event)
{
    const auto recording = CurrentRecording();
    // Ended before the callback runs, with the loss as its error.
    if (recording && event.kind == CameraEvent::Lost) recording->End("ids_recordlost");
    if (m_callbacks.event) m_callbacks.event(event);
}

std::shared_ptr<Recording> TrelmSource::CurrentRecording() const
{
    // The caller gets a share of its own, so it can use the recording without the lock even if
    // Record replaces it meanwhile.
    std::lock_guard lock(mutex);
    return m_recording;
}

void TrelmSource::Record(const QString& path, const RecordLimits& limits, const RecordOptions& options)
{
    std::lock_guard control(m_control);
    const auto previous = CurrentRecording();
    // The pointer stays after a recording has ended, so its status decides whether another may
    // begin.
    if (!m_running || (previous && previous->Status().running)) throw Failure("ids_recordbusy");
    RecordParams params{camera->Model().name};
    params.options = options;
    {
        std::lock_guard lock(mutex);
        // Zero if fewer than two frames have come since the start.
        params.frameRate = clock.Rate();
    }
    std::unique_lock lock(mutex); // so that its end, which may come at once, finds it
    const auto recording = m_recording = std::make_shared<Recording>(path, params, limits, m_callbacks.recordEnded);
    lock.unlock();
    if (options.raw) SendRaw(recording);
}

// Gives a recording what the sensor has read for each frame, for as long as it takes any.
void TrelmSource::SendRaw(const std::shared_ptr<Recording>& recording)
{
    auto* stills = camera->Query<IFrameStills>();
    // Holds shares of the taps and the recording instead of this object. The recording's address
    // is the key under which the function is registered and later replaced by an empty one.
    stills->SendFrameStills(recording.get(), CaptureFormat::Raw, [taps = taps, recording, stills](CameraFrame still) {
        if (!recording->TakesFrames()) return stills->SendFrameStills(recording.get(), CaptureFormat::Raw, {});
        // Raw stills pass by all taps; for them the call only clears frame.unlevelled.
        taps->Run(still, TapPicture::Still);
        recording->Add(still);
    });
}

TrelmHandle trelm_device(std::shared_ptr<ISarnixCamera> camera)
{
    return std::make_shared<TrelmSource>(WithLibraryParts(std::move(camera)));
}

std::shared_ptr<ISarnixCamera> trelm_get_interface(const TrelmHandle& handle)
{
    return handle->camera;
}

void trelm_start(const TrelmHandle& handle, TrelmCallbacks callbacks)
{
    handle->Start(std::move(callbacks));
}

void trelm_stop(const TrelmHandle& handle)
{
    handle->Stop();
}

std::optional<CameraFrame> trelm_take(const TrelmHandle& handle)
{
    std::lock_guard lock(handle->mutex);
    // Clearing fresh lets the next frame call frameReady again. The frame itself stays for
    // trelm_grab.
    return std::exchange(handle->fresh, false) ? handle->last : std::nullopt;
}

std::optional<CameraFrame> trelm_grab(const TrelmHandle& handle)
{
    std::lock_guard lock(handle->mutex);
    return handle->last;
}

bool trelm_can_grab(const TrelmHandle& handle, const StillRequest& request)
{
    // A frame of the stream can stand in only for Rgb24 with a negative size; any other request
    // needs the camera's own stills.
    return (request.format == CaptureFormat::Rgb24 && request.size < 0) || handle->camera->CanTakeStill(request);
}

void trelm_grab_still(const TrelmHandle& handle, const StillRequest& request)
{
    handle->TakeStill(request);
}

double trelm_get_framerate(const TrelmHandle& handle)
{
    std::lock_guard lock(handle->mutex);
    return handle->clock.Rate();
}

double trelm_get_silence(const TrelmHandle& handle)
{
    std::lock_guard lock(handle->mutex);
    return handle->clock.Silence();
}

void trelm_put_taps(const TrelmHandle& handle, std::shared_ptr<TapList> taps)
{
    // OnFrame reads this pointer without a lock, so it must not change while the stream runs.
    handle->taps = std::move(taps);
}

void trelm_record_astro(const TrelmHandle& handle, const QString& path, int secondsLimit, int framesLimit,
                        const RecordOptions& options)
{
    handle->Record(path, {secondsLimit, framesLimit}, options);
}

std::shared_ptr<Recording> trelm_stop_record(const TrelmHandle& handle)
{
    // Also gives a recording that ended earlier, and null if there was none yet.
    auto recording = handle->CurrentRecording();
    if (recording) recording->End();
    return recording;
}

RecordStatus trelm_get_record(const TrelmHandle& handle)
{
    const auto recording = handle->CurrentRecording();
    return recording ? recording->Status() : RecordStatus();
}
