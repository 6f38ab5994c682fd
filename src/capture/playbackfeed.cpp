/*
 * The thread that the constructor starts loops in Run: it waits until a seek is pending or fewer
 * than three frames are queued, reads one frame with the lock released, stores the outcome and
 * then calls the ready callback. The window's thread takes frames with Next and Drop. The queue,
 * the pending seek, the error and the end flag change hands under m_mutex.
 */
#include "capture/playbackfeed.h"

namespace {
constexpr size_t kAhead = 3; // frames: enough to even out those that take longer
}

PlaybackFeed::PlaybackFeed(std::shared_ptr<VideoFile> file, std::shared_ptr<TapList> taps, std::function<void()> ready)
    : m_file(std::move(file)), m_taps(std::move(taps)), m_ready(std::move(ready)), m_thread([this] { Run(); })
{
}

PlaybackFeed::~PlaybackFeed()
{
    {
        std::lock_guard lock(m_mutex);
        m_progress.Cancel();
    }
    m_changed.notify_one();
    m_thread.join();
}

std::optional<VideoFrame> PlaybackFeed::Next()
{
    std::lock_guard lock(m_mutex);
    // The frame stays queued until Drop, so asking twice gives the same one.
    if (!m_frames.empty()) return m_frames.front();
    if (m_error) std::rethrow_exception(std::exchange(m_error, nullptr));
    return std::nullopt;
}

void PlaybackFeed::Drop()
{
    {
        std::lock_guard lock(m_mutex);
        m_frames.pop_front();
    }
    m_changed.notify_one();
}

void PlaybackFeed::Seek(int64_t time)
{
    {
        std::lock_guard lock(m_mutex);
        m_seek = time;
        m_frames.clear();
        m_error = nullptr;
        // After the end or an error the thread rests; this lets it read again.
        m_ended = false;
    }
    m_changed.notify_one();
}

void PlaybackFeed::Run()
{
    std::unique_lock lock(m_mutex);
    for (;;) {
        m_changed.wait(lock,
                       [this] { return m_progress.IsCancelled() || m_seek || (!m_ended && m_frames.size() < kAhead); });
        if (m_progress.IsCancelled()) return;
        Work(lock);
        lock.unlock();
        // Called without the lock, so that it may use Next or Drop without a deadlock.
        m_ready();
        lock.lock();
    }
}

// Adds the next frame, unless another one was wanted meanwhile.
void PlaybackFeed::Work(std::unique_lock<std::mutex>& lock)
{
    const std::optional<int64_t> seek = std::exchange(m_seek, std::nullopt);
    VideoFrame frame;
    std::exception_ptr error;
    lock.unlock();
    try {
        frame = Read(seek);
    } catch (...) {
        error = std::current_exception();
    }
    lock.lock();
    // A seek came during the read, so this frame is stale; m_seek is still set and Run takes it up
    // next.
    if (m_seek) return;
    // Also true after an error, as the frame then stayed empty.
    m_ended = !frame.image;
    m_error = error;
    if (!error) m_frames.push_back(std::move(frame));
}

VideoFrame PlaybackFeed::Read(std::optional<int64_t> seek)
{
    // Holds its own reference to the file and nothing of this object, so that a read left behind
    // can still finish.
    const auto read = [file = m_file, seek](const Progress& progress) {
        if (seek) file->Seek(*seek, progress);
        return file->Next();
    };
    auto frame = ValueOrLeave(read, m_progress); // closing the window doesn't wait for a drive
    if (!frame) return {{}, m_endTime};
    // The end is due when the last frame has had its time: 960,000 plus 40,000 gives 1,000,000.
    m_endTime = frame->time + m_file->FrameTime();
    RunPlaybackTaps(*m_taps, *frame);
    return std::move(*frame);
}

void RunPlaybackTaps(TapList& taps, VideoFrame& frame)
{
    CameraFrame picture{.image = std::move(frame.image), .timestamp = uint64_t(frame.time)};
    taps.Run(picture, TapPicture::Playback);
    frame.image = std::move(picture.image);
}
