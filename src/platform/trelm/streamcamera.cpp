/*
 * Plays a video source as if it were a camera. The constructor opens the source and keeps its
 * first frame, which decides the model; Start moves both into a thread, where Run hands the frames
 * to the sink. A recorded source is opened anew after each round while its timestamps go on
 * rising, and a live one is played once. After a Stop nothing is open, so the thread of the next
 * Start opens the source itself.
 */
#include "platform/trelm/streamcamera.h"

#include <chrono>
#include <condition_variable>

// The thread's work: takes the frames of the source, and hands each over when it is due.
class StreamCamera::Run {
public:
    Run(const StreamCamera& camera, Opened opened, CameraSink sink, std::stop_token stop)
        : m_camera(camera), m_source(std::move(opened)), m_sink(std::move(sink)), m_stop(std::move(stop)),
          m_cancel(m_stop, [this] { m_progress.Cancel(); })
    {
    }

    void Play()
    {
        Guarded([&] {
            while (!m_stop.stop_requested()) {
                if (!m_source.feed) m_source = m_camera.Open(m_progress);
                while (auto frame = NextFrame())
                    Send(std::move(*frame));
                if (m_isLive) break;
                // The new round follows at the distance of the last two frames: after stamps 0,
                // 40000 and 80000 it begins at 120000.
                m_begin = m_lastStamp + m_spacing;
                m_source = {};
            }
        });
        // A requested stop is no loss; only an end that came by itself is told.
        if (!m_stop.stop_requested()) m_sink.event({CameraEvent::Lost});
    }

private:
    using Clock = std::chrono::steady_clock;

    std::optional<VideoFrame> NextFrame()
    {
        if (m_stop.stop_requested()) return {};
        // Open has already taken this frame out of the feed, so it must go first.
        if (auto first = std::exchange(m_source.first, {})) return first;
        return m_source.feed(m_progress);
    }

    void Send(VideoFrame frame)
    {
        const uint64_t stamp = m_begin + uint64_t(frame.time);
        if (m_number > 0) m_spacing = stamp - m_lastStamp;
        m_lastStamp = stamp;
        if (!m_isLive) WaitFor(stamp);
        if (m_stop.stop_requested()) return;
        const QSize size(frame.image.Width(), frame.image.Height());
        // The sink hears of a new size before the first frame that has it. The very first frame
        // only sets the size.
        if (std::exchange(m_size, size) != size && m_number > 0) m_sink.event({CameraEvent::SizeChanged});
        m_sink.frame({.image = std::move(frame.image), .number = ++m_number, .timestamp = stamp});
    }

    // What takes too long to decode is played slower, not in jumps.
    void WaitFor(uint64_t stamp)
    {
        constexpr std::chrono::milliseconds kLate(200);
        const auto now = Clock::now(), due = m_zero + std::chrono::microseconds(stamp);
        // m_zero is the time at which stamp 0 was due. A frame due at 1000 ms but ready at 1300
        // moves it by 300 ms, and later frames keep their distance from there; one only 100 ms
        // late leaves it, so that the next ones catch up.
        if (m_number == 0 || now > due + kLate) m_zero = now - std::chrono::microseconds(stamp);
        std::unique_lock lock(m_mutex);
        // The predicate is never true, so only the due time or a stop request ends the wait.
        m_wake.wait_until(lock, m_stop, due, [] { return false; });
    }

    const StreamCamera& m_camera;
    const bool m_isLive = m_camera.m_source.kind == FrameSource::Kind::Live;
    Opened m_source;
    const CameraSink m_sink;
    const std::stop_token m_stop;
    Progress m_progress;
    // Must stay below m_progress: the callback may run as soon as it is constructed, and has to be
    // gone before the progress is.
    const std::stop_callback<std::function<void()>> m_cancel;
    std::mutex m_mutex; // only to wait with
    std::condition_variable_any m_wake;

    // In microseconds, as the camera counts them: over all rounds of a recording.
    uint64_t m_begin = 0; // of this round
    uint64_t m_lastStamp = 0;
    uint64_t m_spacing = 40'000; // of the last two frames
    Clock::time_point m_zero{};
    uint32_t m_number = 0;
    QSize m_size;
};

static CameraModelInfo ModelOf(const QString& name, const VideoFrame& first)
{
    return {.name = name,
            .monochrome = first.image.BitCount() <= 16,
            .resolutions = {{first.image.Width(), first.image.Height()}},
            .sensorRatio = first.sensorRatio,
            .flags = {CameraFlag::Video}};
}

// Relies on the order of the members: Open reads m_source, and the model needs the first frame,
// which Open guarantees.
StreamCamera::StreamCamera(FrameSource source, const Progress& progress)
    : m_source(std::move(source)), m_opened(Open(progress)), m_model(ModelOf(m_source.name, *m_opened.first))
{
}

StreamCamera::Opened StreamCamera::Open(const Progress& progress) const
{
    Opened opened{m_source.open(progress), {}};
    opened.first = opened.feed(progress);
    // Comes before the test for a frame, as a cancelled feed may give none and would be reported
    // as having no video.
    progress.ThrowIfCancelled();
    if (!opened.first) throw Failure("ids_novideo", {m_source.name});
    return opened;
}

void StreamCamera::Start(CameraSink sink)
{
    std::lock_guard control(m_control);
    // Ends and joins the old thread before the new one is created; the assignment below alone
    // would let both run for a moment.
    m_thread = {};
    m_thread = std::jthread(
        [this, opened = std::exchange(m_opened, {}), sink = std::move(sink)](std::stop_token stop) mutable {
            Run(*this, std::move(opened), std::move(sink), std::move(stop)).Play();
        });
}

void StreamCamera::Stop()
{
    std::lock_guard control(m_control);
    m_thread = {}; // asks it to end, and waits for that
    m_opened = {};
}
