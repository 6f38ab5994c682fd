/*
 * Picks shots from a camera's frames, its separate stills or a played video, and hands them to a
 * target that saves them. Start makes the target and the taker, then hooks up the source. From
 * there the camera's tap calls TimeLapseStep, while timers and signals call RequestStill or
 * TakePlayed. The threads share the context and the counts under the taker's mutex. A clock polls
 * every 200 ms: it stops a run that is done or has failed, and holds ended targets until their
 * last shots are written.
 */
#include "capture/record/timelapse.h"

#include "base/audit.h"
#include "capture/live/markers.h"
#include "image/convert.h"
#include "platform/glossan/glossan.h"
#include "view/imagesource.h"

using namespace Qt::StringLiterals;

void ShotTaker::TimeLapseStep(const CameraFrame& frame, const StillsOfFrames* stills)
{
    if (IsDone() || !IsTime(frame.timestamp)) return;
    const auto context = Context();
    if (context->stills == CaptureFormat::Rgb24) return Take(frame, *context);
    // At an interval, the timer asks for such stills through RequestStill. IsTime has moved the
    // schedule on nonetheless, so it is still right if the format goes back to RGB24.
    if (!m_settings.everyFrame) return;
    if (const auto still = stills ? stills->Of(frame, context->stills) : std::nullopt) return Take(*still, *context);
    std::lock_guard lock(m_mutex);
    // Before the first shot nothing counts as missed, since the stills may not have begun to come.
    if (m_counts.taken > 0) ++m_passed;
}

void ShotTaker::Take(const CameraFrame& picture)
{
    Take(picture, *Context());
    std::lock_guard lock(m_mutex);
    if (m_passed > 0) --m_passed; // a still of its own stands for one of them
}

void ShotTaker::Take(const CameraFrame& frame, const ShotContext& context)
{
    const bool accepted = m_target.Add(frame, context);
    std::lock_guard lock(m_mutex);
    ++(accepted ? m_counts.taken : m_counts.missed);
}

std::shared_ptr<const ShotContext> ShotTaker::Context() const
{
    std::lock_guard lock(m_mutex);
    return m_context;
}

// The first shot comes after one interval, and the others keep that schedule. A camera that is slower gives every
// frame.
bool ShotTaker::IsTime(uint64_t timestamp)
{
    if (m_settings.everyFrame) return true;
    const uint64_t interval = uint64_t(m_settings.interval) * 1'000'000;
    if (!m_next) m_next = timestamp + interval;
    // With an interval of 6 s, a first frame at 1000000 makes the first shot due at 7000000. If
    // the next frame comes as late as 20500000, it is taken, and the due time moves on by
    // (13500000 / 6000000 + 1) = 3 intervals to 25000000: shots that were slept through are
    // skipped, not made up for in a burst.
    if (timestamp < *m_next) return false;
    *m_next += ((timestamp - *m_next) / interval + 1) * interval;
    return true;
}

void ShotTaker::SetContext(ShotContext context)
{
    auto shared = std::make_shared<const ShotContext>(std::move(context));
    std::lock_guard lock(m_mutex);
    // After the swap, shared holds the old context. It is declared before the lock and so goes
    // after it: freeing a large context doesn't keep the camera's thread waiting.
    m_context.swap(shared);
}

ShotTaker::Counts ShotTaker::GetCounts() const
{
    std::lock_guard lock(m_mutex);
    return {m_counts.taken, m_counts.missed + m_passed};
}

Timelapse::Timelapse(Services& services, LiveCamera& camera, SaveQueue& queue)
    : m_services(services), m_camera(camera), m_queue(queue)
{
    connect(&camera, &LiveCamera::Closed, this, [this] {
        if (!m_played) StopTimeLapse();
    });
    connect(&camera, &LiveCamera::OptionChanged, this, &Timelapse::UpdateContext);
    for (const auto signal :
         {&LiveCamera::GeometryChanged, &LiveCamera::CalibrationChanged, &LiveCamera::MetadataChanged})
        connect(&camera, signal, this, &Timelapse::UpdateContext);
    connect(&camera, &LiveCamera::StillChoiceChanged, this, &Timelapse::FollowCaptureFormat);
    const auto takeDue = [this] {
        if (m_due) Guarded([this] { RequestStill(); });
    };
    // Queued, so that the still is requested after the camera's signal has returned, not from
    // within its change of state.
    connect(&camera, &LiveCamera::StateChanged, this, takeDue, Qt::QueuedConnection);
    m_intervalTimer.setTimerType(Qt::PreciseTimer);
    connect(&m_intervalTimer, &QTimer::timeout, this,
            [this] { Guarded([this] { m_played ? TakePlayed() : RequestStill(); }); });
    connect(&m_clock, &QTimer::timeout, this, [this] { Guarded([this] { Poll(); }); });
}

void Timelapse::Start(const TimeLapseSettings& settings, std::shared_ptr<ShotSeries> images,
                      std::function<ShotFileType()> fileType, const ImageSource* played)
{
    if (m_running) return;
    m_fileType = fileType();
    m_askFileType = std::move(fileType);
    Start(settings, std::make_unique<ImageShots>(m_queue, std::move(images)), played);
}

void Timelapse::Start(const TimeLapseSettings& settings, ShotVideo video, const ImageSource* played)
{
    if (m_running) return;
    CaptureInfo shown;
    if (played) played->Copy(&shown);
    video.sensorRatio = played ? shown.sensorRatio : m_camera.Geometry().SensorRatio();
    video.hasText = marker_get_txt(m_services.profile).IsShown();
    Start(settings, std::make_unique<VideoShots>(video), played);
}

void Timelapse::Start(const TimeLapseSettings& settings, std::unique_ptr<ShotTarget> target, const ImageSource* played)
{
    if (!played && !m_camera.IsOpen()) return;
    if (m_target) MakeRoom();
    WriteFileAuditLog("ids_tl", target->Path());
    m_target = std::move(target);
    m_taker = std::make_unique<ShotTaker>(*m_target, settings);
    m_running = true;
    m_requested = false;
    m_played = played;
    m_clock.start(200);
    if (!settings.everyFrame) m_intervalTimer.start(std::chrono::seconds(settings.interval));
    played ? FollowPlayed() : FollowCamera();
    emit Started();
}

void Timelapse::FollowCamera()
{
    m_format = m_camera.GetCaptureFormat();
    m_camera.BroadcastCameraState(true, CameraStateBits::TimeLapse);
    ChooseStills();
    // The tap comes after ChooseStills, which has set the taker's context: TimeLapseStep uses that
    // without a check for null. The callback holds plain pointers, so the tap must be gone before
    // the taker is.
    m_tap = m_camera.Taps()->Add(TapOrder::Capture, TapPicture::Live,
                                 [taker = m_taker.get(), stills = &m_stillsOfFrames](const CameraFrame& frame) {
                                     taker->TimeLapseStep(frame, stills);
                                 });
}

void Timelapse::ChooseStills()
{
    m_still = {.format = StillFormat()};
    UpdateContext();
    // Choose returns false when stills can't come along with the frames. Then this request starts
    // a chain, in which OnStill asks for the next one.
    if (m_taker->Settings().everyFrame && !m_stillsOfFrames.Choose(m_still.format)) RequestStill();
}

void Timelapse::FollowPlayed()
{
    connect(m_played, &ImageSource::Closed, this, &Timelapse::StopTimeLapse);
    if (!m_taker->Settings().everyFrame) return;
    connect(m_played, &ImageSource::FrameShown, this, [this] { Guarded([this] { TakePlayed(); }); });
}

void Timelapse::TakePlayed()
{
    if (m_taker->IsDone()) return;
    CaptureInfo shown;
    const PackedDib image = m_played->Copy(&shown);
    CaptureContext context = MakeCaptureContext(m_services);
    context.geometries = {{.sensor = m_played->Size() * shown.sensorRatio, .video = m_played->Size()}};
    context.calibration = m_camera.GetCalibration();
    context.originalTime = shown.originalTime;
    m_taker->SetContext(
        {.capture = std::move(context), .options = CaptureOptions::Read(m_services.profile), .fileType = m_fileType});
    m_taker->Take({.image = image});
}

// RGB24 where the frames will do.
CaptureFormat Timelapse::StillFormat() const
{
    const auto frame = m_camera.GrabFrame();
    const bool isDeep = frame && IsDeep(frame->image);
    // RGB24 stands for the frames themselves here. A video is made of frames in any case, and for
    // 48 bits they do if they are deep already; otherwise separate stills are needed.
    return m_target->IsVideo() || (m_format == CaptureFormat::Rgb48 && isDeep) ? CaptureFormat::Rgb24 : m_format;
}

// Not while a still is under way: it is saved as what it was asked for.
void Timelapse::FollowCaptureFormat()
{
    if (!m_running || m_played || m_requested || m_target->IsVideo() || m_format == m_camera.GetCaptureFormat()) return;
    m_format = m_camera.GetCaptureFormat();
    m_fileType = m_askFileType();
    ChooseStills();
}

static void WriteTimeLapseStopAuditLog()
{
    WriteAuditLog("ids_tl", glossan_string("ids_stop"));
}

void Timelapse::StopTimeLapse()
{
    if (!m_running) return;
    // Cleared first, so that UpdateContext, a still that comes back late and the Poll below find
    // the run ended. The tap goes before End, since the target must get no frames after it.
    m_running = false;
    m_tap.reset();
    m_stillsOfFrames.Choose(CaptureFormat::Rgb24);
    if (m_played) disconnect(std::exchange(m_played, nullptr), nullptr, this, nullptr);
    m_intervalTimer.stop();
    m_due = false;
    m_target->End();
    m_camera.BroadcastCameraState(false, CameraStateBits::TimeLapse);
    WriteTimeLapseStopAuditLog();
    Poll();
}

void Timelapse::UpdateContext()
{
    if (m_running && !m_played)
        m_taker->SetContext({m_camera.Context(), CaptureOptions::Read(m_services.profile), m_still.format, m_fileType});
}

void Timelapse::RequestStill()
{
    const bool isWanted = m_still.format != CaptureFormat::Rgb24 && !m_taker->IsDone();
    // A request that can't be made now is remembered, and the next change of the camera's state
    // tries again. It is a flag, not a count: three ticks during one slow still leave one still
    // due.
    m_due = isWanted && (m_requested || !m_camera.CanTakeStill(m_still)); // another one is being taken
    if (m_due || !isWanted) return;
    m_requested = true;
    m_camera.SnapStill(m_still, this, [this](const CameraFrame& still) {
        if (std::exchange(m_requested, false) && m_running) OnStill(still);
    });
}

void Timelapse::OnStill(const CameraFrame& still)
{
    if (!still.image) {
        // Stops before it throws, so that the failure leaves no run behind that would go on
        // asking.
        StopTimeLapse();
        throw Failure("ids_videoautofail");
    }
    m_taker->Take(still);
    // A change of format during the still was put off because m_requested was set; it is caught up
    // on here, before the next request.
    FollowCaptureFormat();
    if (m_taker->Settings().everyFrame) RequestStill();
}

int Timelapse::WaitingForVideo() const
{
    const auto waiting = [](const ShotTarget& target) { return target.IsVideo() ? target.GetProgress().waiting : 0; };
    int sum = m_target ? waiting(*m_target) : 0;
    for (const Unfinished& each : m_unfinished)
        sum += waiting(*each.target);
    return sum;
}

// For the next one: it doesn't wait for the disk of this one.
void Timelapse::MakeRoom()
{
    // The counts are copied while the taker exists. The target moves as a pointer and keeps its
    // address, so its writing goes on undisturbed.
    m_unfinished.push_back({std::move(m_target), m_taker->GetCounts()});
    m_taker.reset();
}

void Timelapse::Poll()
{
    const auto isSaved = [](const ShotTarget& target) { return target.GetProgress().waiting == 0; };
    if (m_running && (m_taker->IsDone() || m_target->GetProgress().failed)) return StopTimeLapse();
    if (!m_running && m_target && isSaved(*m_target)) MakeRoom();
    for (;;) { // a message may let the next call come
        const auto saved = std::ranges::find_if(m_unfinished, [&](const auto& each) { return isSaved(*each.target); });
        if (saved == m_unfinished.end()) break;
        // Taken out of the list before the signal: a handler or a message may lead to Poll again,
        // which must not find this entry twice or upset the iterator.
        const auto [target, counts] = std::move(*saved); // reports its errors when it goes
        m_unfinished.erase(saved);
        const int taken = target->GetProgress().saved;
        // Lost are the missed shots and those that were accepted but not written: 10 taken, 2
        // missed and 9 saved make 3.
        emit Finished(taken, counts.taken + counts.missed - taken, target->Path(), target->IsVideo());
    }
    if (!IsBusy()) m_clock.stop();
}
