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

    // What comes next: a frame without image is the end of the video. Nothing while it isn't decoded yet.
    std::optional<VideoFrame> Next(); // throws the Failure that ended the video, once
    void Drop();                      // Next is done with
    void Seek(int64_t time);          // goes on with the frame that is seen at this time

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
