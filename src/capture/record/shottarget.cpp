/*
 * Turns frames into shots for one of two destinations: picture files that go through the save
 * queue, or a single video that goes through a recording. Add runs once for each shot and passes
 * on whether it was accepted. GetProgress brings the figures of the queue or the recording into
 * one form, which the time-lapse polls. VideoShots counts its accepted shots itself, and that
 * number gives both the backlog and each frame's time in the video.
 */
#include "capture/record/shottarget.h"

#include "capture/live/livestatus.h"
#include "capture/live/stills.h"
#include "image/dib.h"

bool ImageShots::Add(const CameraFrame& frame, const ShotContext& context)
{
    LiveImage shot = DescribeLiveImage(context.capture, frame);
    // A null crop gives an empty part, and so does one that lies wholly outside the picture: then
    // the whole picture is saved.
    const QRect part = context.crop & QRect(0, 0, shot.image.Width(), shot.image.Height());
    if (!shot.capture.raw && !part.isEmpty()) shot.image = DibCopyRect(shot.image, part);
    const LiveCalibration& calibration = context.capture.calibration;
    return m_queue.EnqueueCapture({.series = m_series,
                                   .image = shot.image,
                                   .capture = shot.capture,
                                   .taken = QDateTime::currentDateTime(),
                                   .scale = calibration.ScaleOf(shot.geometry),
                                   .calibrationName = calibration.name,
                                   .target = context.capture.camera.object,
                                   .options = context.options,
                                   .metadata = context.capture.metadata,
                                   .fileType = context.fileType});
}

QString ImageShots::Path() const
{
    const QString folder = m_queue.GetCounts(*m_series).folder;
    return folder.isEmpty() ? m_series->folder : folder;
}

ShotProgress ImageShots::GetProgress() const
{
    constexpr int kMaxFailures = 10; // a network folder may be away for a moment, a full disk stays full
    const ShotCounts counts = m_queue.GetCounts(*m_series);
    return {.waiting = counts.waiting, .saved = counts.saved, .failed = counts.failedInRow >= kMaxFailures};
}

static RecordParams ParamsOf(const ShotVideo& video)
{
    return {.frameRate = double(video.framesPerSecond),
            .constantRate = true,
            .quality = video.quality.value_or(0),
            .options = {.sensorRatio = video.sensorRatio, .hasText = video.hasText},
            .mayBeEmpty = true}; // the first shot may be hours away
}

VideoShots::VideoShots(const ShotVideo& video)
    : m_path(video.path), m_framesPerSecond(video.framesPerSecond),
      m_recording(video.path, ParamsOf(video), {.queueBytes = INT64_MAX}, {})
{
}

VideoShots::~VideoShots()
{
    m_recording.Stop();
    ReportRecordEnd(m_recording.Status());
}

void VideoShots::End()
{
    m_ended = true;
    m_recording.End();
}

bool VideoShots::Add(const CameraFrame& frame, const ShotContext&)
{
    if (!CanQueueCapture(AvailableMemory(), m_added - m_recording.Status().frames)) return false;
    CameraFrame shot = frame;
    // The time comes from the count, not from the camera, so that shots taken minutes apart follow
    // each other evenly: at 5 frames per second the shot that finds m_added at 3 gets 600000. A
    // refused shot doesn't raise the count and so leaves no gap.
    shot.timestamp = uint64_t(m_added) * 1'000'000 / uint64_t(m_framesPerSecond);
    const bool taken = m_recording.Add(shot);
    m_added += taken;
    return taken;
}

ShotProgress VideoShots::GetProgress() const
{
    const RecordStatus status = m_recording.Status();
    // With all 8 of 8 shots written, waiting stays at 1 after End until the recording no longer
    // runs, so the time-lapse doesn't take an unfinished file for a saved one.
    const int end = m_ended ? 1 : 0; // of the file, which is still to be written
    return {.waiting = status.running ? std::max(end, m_added - status.frames) : 0,
            .saved = status.frames,
            .bytes = status.bytes,
            .failed = !status.error.isEmpty()};
}
