#pragma once

#include "base/failure.h"
#include "base/jobs.h"
#include "platform/trelm/trelm.h"
#include "platform/trelm/videowriter.h"

#include <QElapsedTimer>
#include <condition_variable>
#include <deque>
#include <mutex>
#include <thread>

struct RecordLimits {
    int seconds = 0; // 0: none
    int frames = 0;
    int64_t queueBytes = int64_t(512) << 20; // of frames that wait for the disk
};

// One recording, from its first frame to the closed file. Frames wait in a queue for the thread that writes them.
class Recording {
public:
    // Throws a Failure when there is no such kind of video. The file is made on the recording's thread, so that the
    // caller never waits for the disk: one that can't be made ends the recording. ended is called there, too, when the
    // recording ends without Stop.
    Recording(const QString& path, const RecordParams& params, const RecordLimits& limits,
              std::function<void(const RecordStatus&)> ended);
    ~Recording(); // stops

    bool IsRaw() const { return m_params.options.raw; }
    bool TakesFrames() const;
    bool Add(const CameraFrame& frame);  // never waits for the disk; false: not taken
    void End(const char* why = nullptr); // takes no more frames, writes those that wait. Returns at once
    void Stop();                         // likewise, but returns when the file is closed and ended doesn't run
    RecordStatus Status() const;

private:
    bool IsStaleFrame(QSize frame);
    void Run();
    int WriteFile();
    void WriteFrames();
    std::optional<CameraFrame> NextFrame();
    void Try(const std::function<void()>& step);
    void Close(const Failure* why = nullptr);

    const RecordLimits m_limits;
    const std::function<void(const RecordStatus&)> m_ended;
    const MakeVideoWriter m_makeWriter;
    const QString m_path;
    std::optional<RecordFile> m_file; // of the recording's thread, like the writer
    std::unique_ptr<VideoWriter> m_writer;

    mutable std::mutex m_mutex; // guards what follows
    std::condition_variable m_changed;
    std::deque<CameraFrame> m_queue;
    int64_t m_queuedBytes = 0;
    bool m_open = true; // takes frames
    bool m_stopped = false;
    bool m_done = false;
    int m_taken = 0, m_staleFrames = 0;
    QSize m_size; // of the frames
    uint64_t m_firstStamp = 0;
    RecordParams m_params; // complete with the first frame
    RecordStatus m_status;
    QElapsedTimer m_clock; // since the start

    std::thread m_thread; // last: it uses all of the above
};

// Returns when no recording that has ended is still being written into this file: a player would find only a part of
// it. For jobs, as a disk may take its time.
void AwaitRecording(const QString& path, const Progress& progress);
