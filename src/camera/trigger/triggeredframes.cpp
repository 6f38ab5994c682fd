/*
 * Receives frames in a camera tap, hands them to the save queue if asked, and reports their count
 * to the window's thread. Begin creates a Receiver, gives it a context and only then adds the tap;
 * End removes the tap before it lets go of the Receiver. The two threads share the context and the
 * counters under the Receiver's mutex. An ended Receiver with files lives on in a polling timer
 * until the queue has dealt with them, and Saved follows if there are any.
 */
#include "camera/trigger/triggeredframes.h"

#include "camera/trigger/sequence.h"
#include "capture/record/shottarget.h"
#include "capture/shotseries.h"

#include <QTimer>
#include <chrono>

using namespace Qt::StringLiterals;

// Compared with the timestamps of frames, so both must count microseconds on the same steady
// clock.
static uint64_t TimestampNow()
{
    using namespace std::chrono;
    return uint64_t(duration_cast<microseconds>(steady_clock::now().time_since_epoch()).count());
}

// The frames of one run.
class TriggeredFrames::Receiver : public std::enable_shared_from_this<Receiver> {
public:
    Receiver(TriggeredFrames& frames, std::unique_ptr<ImageShots> target, int limit)
        : owner(&frames), shots(std::move(target)), m_jobs(frames.m_services.jobs), m_limit(limit)
    {
    }

    // frameType: of frames that were under way when RAW was chosen.
    void SetContext(ShotContext context, ShotFileType frameType)
    {
        auto shared = std::make_shared<const ShotContext>(std::move(context));
        std::lock_guard lock(m_mutex);
        // The swap leaves the old context in the local pointer, which was declared before the
        // lock, so it is freed after the mutex is released.
        m_context.swap(shared);
        m_frameType = std::move(frameType);
    }

    int Taken() const
    {
        std::lock_guard lock(m_mutex);
        return m_taken;
    }

    // On the camera's thread.
    void OnFrame(const CameraFrame& frame, const StillsOfFrames& stills)
    {
        // Taken locks the mutex itself, so it must not be held here.
        if (frame.timestamp < m_since || (m_limit > 0 && Taken() >= m_limit)) return;
        // A frame that could not be handed over is not counted either, so the file numbers of the
        // next run leave no gap for it.
        if (shots && !Save(frame, stills)) return;
        std::lock_guard lock(m_mutex);
        ++m_taken;
        m_lastNumber = frame.number;
        // Only the first untold frame posts a job; later ones join it. Three frames before Notify
        // runs give one Arrived with count 3 and the number of the third.
        if (m_untold++ == 0) m_jobs.Post([self = shared_from_this()] { self->Notify(); });
    }

    TriggeredFrames* owner;                  // window's thread only; null once the run is over
    const std::unique_ptr<ImageShots> shots; // null: nothing is saved
    std::atomic<bool> isEnding = false;      // the window's thread waits for the tap, and must not wait for the disk

private:
    bool Save(const CameraFrame& frame, const StillsOfFrames& stills)
    {
        std::unique_lock lock(m_mutex);
        ShotContext context = *m_context;
        const ShotFileType frameType = m_frameType;
        // Add may be retried for a long time below, and SetContext on the window's thread must not
        // wait for that.
        lock.unlock();
        const std::optional<CameraFrame> still = stills.Of(frame, context.stills);
        // Without a RAW still the frame itself is saved, and that needs a file type for ordinary
        // pictures.
        if (!still && context.stills == CaptureFormat::Raw) context.fileType = frameType;
        while (!shots->Add(still ? *still : frame, context)) {
            if (isEnding) return false;
            std::this_thread::sleep_for(std::chrono::milliseconds(2));
        }
        return true;
    }

    void Notify()
    {
        std::unique_lock lock(m_mutex);
        const int count = std::exchange(m_untold, 0);
        const uint32_t number = m_lastNumber;
        lock.unlock();
        // End may have run since the job was posted; the count is then dropped, while the job's
        // own pointer has kept the Receiver alive.
        if (owner) emit owner->Arrived(count, number);
    }

    JobRunner& m_jobs;
    const int m_limit;
    const uint64_t m_since = TimestampNow();

    mutable std::mutex m_mutex; // guards what follows
    std::shared_ptr<const ShotContext> m_context;
    ShotFileType m_frameType;
    int m_taken = 0;
    int m_untold = 0;
    uint32_t m_lastNumber = 0;
};

TriggeredFrames::TriggeredFrames(Services& services, Naming& naming, LiveCamera& camera, SaveQueue& queue,
                                 ScaleBlobWriter writeScale)
    : m_services(services), m_naming(naming), m_camera(camera), m_queue(queue), m_writeScale(std::move(writeScale))
{
    connect(&camera, &LiveCamera::OptionChanged, this, &TriggeredFrames::UpdateContext);
    for (const auto signal :
         {&LiveCamera::GeometryChanged, &LiveCamera::CalibrationChanged, &LiveCamera::MetadataChanged,
          &LiveCamera::SelectionChanged, &LiveCamera::StillChoiceChanged})
        connect(&camera, signal, this, &TriggeredFrames::UpdateContext);
}

TriggeredFrames::~TriggeredFrames()
{
    End();
}

void TriggeredFrames::RestartNumbers()
{
    End();
    m_firstNumber.reset();
}

// None: the files go on behind those that are there. A first number that the user has changed counts at once.
std::optional<unsigned> TriggeredFrames::NextNumber()
{
    const Profile& profile = m_services.profile;
    std::optional<unsigned> first;
    if (profile.Get(TriggerOptions::kSeqEnable)) first = unsigned(profile.Get(TriggerOptions::kSeqStart));
    // Any change of the first number, also switching it on or off, restarts the count. Starting at
    // 10, a run that took 3 frames makes the next one begin at 13.
    if (std::exchange(m_firstNumber, first) != first) m_saved = 0;
    return first ? std::optional(*first + m_saved) : std::nullopt;
}

void TriggeredFrames::Begin(bool save, int limit)
{
    // Ends the earlier run first, since that adds its frames to m_saved, which NextNumber reads
    // below.
    End();
    std::unique_ptr<ImageShots> shots;
    if (save) {
        const QString folder = m_naming.GetSaveFolder(m_naming.AutomaticSection(), true);
        shots =
            std::make_unique<ImageShots>(m_queue, MakeSeries(m_services, m_naming, folder, NextNumber(), m_writeScale));
    }
    m_receiver = std::make_shared<Receiver>(*this, std::move(shots), limit);
    // Must come before the tap is added: Save dereferences the context without a check.
    UpdateContext();
    // The tap holds a plain pointer, valid because End resets the tap before it gives up
    // m_receiver.
    m_tap = m_camera.Taps()->Add(
        TapOrder::Capture, TapPicture::Live,
        [this, receiver = m_receiver.get()](const CameraFrame& frame) { receiver->OnFrame(frame, m_stills); });
}

void TriggeredFrames::End()
{
    if (!m_receiver) return;
    m_receiver->isEnding = true;
    m_tap.reset();
    m_stills.Choose(CaptureFormat::Rgb24);
    std::shared_ptr<Receiver> ended = std::exchange(m_receiver, nullptr);
    ended->owner = nullptr;
    if (!ended->shots) return;
    // Final only now that the tap is gone and no frame can be added any more.
    m_saved += unsigned(ended->Taken());
    NotifyWhenSaved(std::move(ended));
}

void TriggeredFrames::NotifyWhenSaved(std::shared_ptr<Receiver> ended)
{
    constexpr int kPollMs = 100;
    // The lambda owns the Receiver and thus its ImageShots while files are waiting. With this as
    // context, the timer is dropped if the object goes first.
    QTimer::singleShot(kPollMs, this, [this, ended = std::move(ended)] {
        const ShotProgress progress = ended->shots->GetProgress();
        if (progress.waiting > 0)
            NotifyWhenSaved(ended);
        else if (progress.saved > 0)
            emit Saved(progress.saved, ended->shots->Path());
    });
}

const ShotTarget* TriggeredFrames::Shots() const
{
    return m_receiver ? m_receiver->shots.get() : nullptr;
}

bool TriggeredFrames::HasFailed() const
{
    return Shots() && Shots()->GetProgress().failed;
}

void TriggeredFrames::UpdateContext()
{
    if (!m_receiver || !m_receiver->shots) return;
    const CaptureFormat chosen = m_camera.GetCaptureFormat();
    const bool areFramesDeep = m_camera.Get(CameraOptionCode::BitDepth) > 8;
    // With deep frames a chosen Rgb48 is passed on as Rgb24: at 12 bits it becomes Rgb24, at 8
    // bits it stays Rgb48.
    const CaptureFormat format = chosen == CaptureFormat::Rgb48 && areFramesDeep ? CaptureFormat::Rgb24 : chosen;
    const ShotFileType type = FileTypeOfShots(m_services, m_naming, m_camera);
    m_receiver->SetContext(
        {m_camera.Context(), CaptureOptions::Read(m_services.profile), format, type, m_camera.Selection()},
        chosen == CaptureFormat::Raw ? FileTypeOfShots(m_services, m_naming, SampleShot(m_camera)) : type);
    m_stills.Choose(format);
}
