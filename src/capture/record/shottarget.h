#pragma once

#include "capture/live/capturecontext.h"
#include "capture/record/savequeue.h"
#include "platform/trelm/recording.h"

// How shots are described and saved at this moment. The window's thread replaces it whole.
struct ShotContext {
    CaptureContext capture;
    CaptureOptions options{};
    CaptureFormat stills = CaptureFormat::Rgb24; // any other: the shots are separate stills, not frames
    ShotFileType fileType{};                     // of shots that are images
    QRect crop{};                                // null: the whole picture. RAW data are never cropped
};

struct ShotProgress {
    int waiting = 0; // for the disk
    int saved = 0;
    int64_t bytes = 0;   // of the video file; 0 when each shot has a file of its own
    bool failed = false; // nothing more can be saved
};

// Where the shots of a time-lapse go.
class ShotTarget {
public:
    virtual ~ShotTarget() = default; // returns when everything is written

    // On the camera's thread. Never waits for the disk; false when memory is short.
    virtual bool Add(const CameraFrame& frame, const ShotContext& context) = 0;

    virtual void End() {} // no more shots come. Returns at once
    virtual ShotProgress GetProgress() const = 0;
    virtual QString Path() const = 0; // the folder of the images, or the file
    virtual bool IsVideo() const = 0;
};

// A file for each shot.
class ImageShots : public ShotTarget {
public:
    ImageShots(SaveQueue& queue, std::shared_ptr<ShotSeries> series) : m_queue(queue), m_series(std::move(series)) {}
    bool Add(const CameraFrame& frame, const ShotContext& context) override;
    ShotProgress GetProgress() const override;
    QString Path() const override;
    bool IsVideo() const override { return false; }

private:
    SaveQueue& m_queue;
    const std::shared_ptr<ShotSeries> m_series;
};

struct ShotVideo {
    QString path;
    int framesPerSecond = 5;
    std::optional<int> quality; // of the compression, in percent; empty: uncompressed
    double sensorRatio = 0;     // as in RecordOptions
    bool hasText = false;       // likewise
};

// One video in which each shot is shown for the same time.
class VideoShots : public ShotTarget {
public:
    explicit VideoShots(const ShotVideo& video);
    ~VideoShots() override; // reports its errors
    bool Add(const CameraFrame& frame, const ShotContext& context) override;
    void End() override;
    ShotProgress GetProgress() const override;
    QString Path() const override { return m_path; }
    bool IsVideo() const override { return true; }

private:
    const QString m_path;
    const int m_framesPerSecond;
    std::atomic<int> m_added = 0;
    bool m_ended = false;
    class Recording m_recording; // a state of the camera has the same name
};
