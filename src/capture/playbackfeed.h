#pragma once

#include "platform/trelm/taps.h"
#include "platform/trelm/videofile.h"

#include <condition_variable>
#include <deque>
#include <mutex>
#include <thread>

// Decodes a video ahead, on a thread of its own. Used by the window's thread, which never waits for it.
class PlaybackFeed {
public:
    // ready is called on the feed's thread when a frame becomes available.
    PlaybackFeed(std::shared_ptr<VideoFile> file, std::shared_ptr<TapList> taps, std::function<void()> ready);
    ~PlaybackFeed();

    // The next frame; without an image, it is the end of the video. Empty while the frame isn't decoded yet.
    std::optional<VideoFrame> Next(); // throws the Failure that ended the video, once
    void Drop();                      // removes the frame that Next has returned
    void Seek(int64_t time);          // Next goes on with the frame that is shown at this time

private:
    void Run();
    void Work(std::unique_lock<std::mutex>& lock);
    VideoFrame Read(std::optional<int64_t> seek);

    const std::shared_ptr<VideoFile> m_file; // of the feed's thread, like the time
    const std::shared_ptr<TapList> m_taps;
    const std::function<void()> m_ready;
    int64_t m_endTime = 0;

    std::mutex m_mutex; // guards what follows
    std::condition_variable m_changed;
    std::deque<VideoFrame> m_frames;
    std::optional<int64_t> m_seek;
    std::exception_ptr m_error;
    bool m_ended = false;
    Progress m_progress; // cancelled when the feed goes

    std::thread m_thread; // last: it uses all of the above
};

void RunPlaybackTaps(TapList& taps, VideoFrame& frame);
