/*
 * Records the live video into a file through the camera's stream and keeps the camera's Recording
 * state in step: Start sets it and OnRecordEnded clears it, not Stop. When the camera closes
 * during a recording, that recording moves to m_unfinished, where it stays until it has ended or
 * AwaitFiles stops it.
 */
#include "capture/live/liverecorder.h"

#include "base/audit.h"
#include "capture/live/livecamera.h"
#include "capture/live/livestatus.h"
#include "capture/live/markers.h"
#include "capture/live/videosettings.h"
#include "platform/sarnix/framestills.h"
#include "platform/trelm/recording.h"

// The only kind of recording that can hold the sensor's data.
static bool IsSer(const QString& path)
{
    return path.endsWith(QStringLiteral(".ser"), Qt::CaseInsensitive);
}

void LiveRecorder::Start(const QString& path, const RecordTarget& target)
{
    if (!m_stream) return;
    const LiveGeometry& geometry = m_camera.Geometry();
    RecordOptions options = ReadRecordOptions(m_services.profile);
    if (!m_services.Astronomy()) options.sensorRatio = geometry.SensorRatio(); // astronomy has no calibrations
    options.hasText = marker_get_txt(m_services.profile).IsShown();
    options.size = geometry.GetLiveImageSize();
    options.raw = IsSer(path) && m_camera.GetCaptureFormat() == CaptureFormat::Raw && m_camera.Query<IFrameStills>();
    options.isForData = m_services.Astronomy();
    trelm_record_astro(m_stream, path, target.seconds, target.frames, options);
    // The target is stored before the broadcast, so whoever hears of the recording finds its own
    // limits in Target().
    m_target = target;
    m_camera.BroadcastCameraState(true, Recording);
}

void LiveRecorder::Stop()
{
    if (m_camera.State() & Recording) trelm_stop_record(m_stream);
}

// The disk may need long for the last frames, or never answer again: the camera doesn't wait for it.
void LiveRecorder::OnCameraCloses()
{
    // Has to come before the reset, as stopping needs the stream.
    const auto recording = m_camera.State() & Recording ? trelm_stop_record(m_stream) : nullptr;
    if (recording) m_unfinished.push_back(recording);
    m_stream.reset();
}

RecordStatus LiveRecorder::Status() const
{
    return m_stream ? trelm_get_record(m_stream) : RecordStatus();
}

bool LiveRecorder::NeedsOneFormat() const
{
    return (m_camera.State() & Recording) && IsSer(Status().path);
}

static void ReportEnd(const RecordStatus& status)
{
    if (status.frames > 0) WriteFileAuditLog("ids_record", status.path); // else there is no file
    ReportRecordEnd(status);
}

void LiveRecorder::AwaitFiles()
{
    // The list is emptied before the loop, so a change to m_unfinished meanwhile can't disturb it.
    for (const auto& recording : std::exchange(m_unfinished, {})) {
        recording->Stop();
        ReportEnd(recording->Status());
    }
}

void LiveRecorder::OnRecordEnded(const RecordStatus& status)
{
    std::erase_if(m_unfinished, [](const auto& recording) { return !recording->Status().running; });
    // The recording that ended may be one of a closed camera while another runs, hence the look at
    // the present one. The state is cleared before Ended, or a recording started by a slot would
    // lose it.
    if (!Status().running) m_camera.BroadcastCameraState(false, Recording);
    emit Ended(status);
    ReportEnd(status);
}
