/*
 * Holds the picture that is shown and renews it from the camera. FrameReady leads to OnFrameReady,
 * which takes the frame, describes it into m_shown, passes its pixels to m_display and then emits
 * what has changed. m_frame keeps the same frame without its marks, for stills and for describing
 * it again. While frozen no frame is taken, so all of these stay as they are.
 */
#include "capture/live/livesource.h"

#include "base/debuglog.h"
#include "capture/live/livecamera.h"

LiveSource::LiveSource(LiveCamera& camera) : m_camera(camera)
{
    connect(&camera, &LiveCamera::FrameReady, this, &LiveSource::OnFrameReady);
    connect(&camera, &LiveCamera::CalibrationChanged, this, [this] { emit Changed(SourceChange::Calibration); });
    connect(&camera, &LiveCamera::GeometryChanged, this, [this] {
        if (m_frozen) Freeze(false);
    });
    // Only noted here, as the old picture is still shown; the first frame of the new camera makes
    // it known.
    connect(&camera, &LiveCamera::Opened, this, [this] { m_otherCamera = true; });
    // The next frame may be minutes away, and a frozen picture has none.
    connect(&camera, &LiveCamera::MetadataChanged, this, &LiveSource::UpdateMetadata);
}

// With what the user has entered since. The rest is as it was when the picture came.
void LiveSource::UpdateMetadata()
{
    // Until that first frame, the context would describe the old picture with the new camera's
    // data.
    if (!m_camera.IsOpen() || m_otherCamera) return;
    const CaptureInfo before = std::exchange(m_shown.capture, m_camera.Context().Describe(m_frame, m_shown.geometry));
    // Taken at -10.0 and now at -9.5 degrees, the picture keeps -10.0; a text that is now empty
    // stays empty.
    for (QString CaptureInfo::*text : {&CaptureInfo::originalTime, &CaptureInfo::digitisedTime,
                                       &CaptureInfo::sensorTemperature, &CaptureInfo::targetTemperature})
        if (!(m_shown.capture.*text).isEmpty()) m_shown.capture.*text = before.*text; // else the user doesn't want it
    m_shown.capture.monochrome = before.monochrome;
}

double LiveSource::Scale() const
{
    return m_camera.GetCalibration().ScaleOf(m_shown.geometry);
}

QRect LiveSource::InNextPicture(const QRect& shown) const
{
    // The camera may already have a geometry that the shown picture doesn't have yet.
    return m_shown.geometry.TransformTo(m_camera.Geometry()).mapRect(QRectF(shown)).toRect();
}

void LiveSource::OnFrameReady()
{
    if (m_frozen) return;
    const std::optional<CameraFrame> frame = m_camera.TakeFrame();
    if (!frame) return;
    ++m_shownFrames;
    DebugPrint(EventLogLevel(m_shownFrames), "live frame rate: %.1f, total = %u", m_camera.FrameRate(), m_shownFrames);
    const LiveImage before = std::exchange(m_shown, DescribeLiveImage(m_camera.Context(), *frame));
    m_frame = *frame;
    // Comes after DescribeLiveImage, which gets the frame with its marks.
    if (m_frame.unmarked) m_frame.image = std::exchange(m_frame.unmarked, {});
    m_display.SetImage(m_shown.image);
    // Read and cleared in one step, so that a new camera is told of just once, even if its
    // geometry is the same.
    const bool otherCamera = std::exchange(m_otherCamera, false);
    if (otherCamera || m_shown.geometry != before.geometry)
        NotifyNewGeometry(before.geometry, otherCamera);
    else
        emit Changed(SourceChange::Pixels);
    if (m_shown.image.BitCount() != before.image.BitCount()) emit Changed(SourceChange::State);
}

void LiveSource::NotifyNewGeometry(const LiveGeometry& before, bool otherCamera)
{
    const LiveGeometry& now = m_shown.geometry;
    emit Changed(SourceChange::Size);
    // A region that only moves or changes its size is no restart: Moved then says where the points
    // of the old picture lie in the new one.
    if (otherCamera || now.video != before.video || now.hwBin != before.hwBin) emit Restarted();
    if (now.sensor == before.sensor) emit Moved(before.TransformTo(now)); // also when it was plugged in again
    emit Changed(SourceChange::Calibration);
}

void LiveSource::Paint(QPainter& painter, const ViewMap& map, const QRectF& clip)
{
    PaintImage(painter, map, clip, m_display, Size());
}

PackedDib LiveSource::Copy(CaptureInfo* info) const
{
    if (info) *info = m_shown.capture;
    return m_shown.image;
}

bool LiveSource::TakeStill(const StillCallback& handOver)
{
    const LiveImage unmarked{m_frame.image, m_shown.capture, m_shown.geometry};
    GrabLiveImage(m_camera, unmarked, m_frozen, this, [this, handOver](const LiveImage& taken) {
        const LiveGeometry& shown = m_shown.geometry;
        // If the shown picture has 0.25 pixels for one of the sensor and the still has 1, the
        // scale is 4. Equal geometries are settled first, as both scales are 0 when the sensor is
        // unknown. The point handed over is where the shown picture's corner lies in the still.
        const double scale = shown == taken.geometry ? 1 : taken.geometry.ScaleOfSensor() / shown.ScaleOfSensor();
        handOver(taken.image, taken.capture, {scale, shown.TransformTo(taken.geometry).map(QPointF())});
    });
    return true;
}

void LiveSource::Freeze(bool on)
{
    // Set first, because OnFrameReady returns at once while frozen: it takes the waiting frame
    // only on thawing.
    m_frozen = on;
    OnFrameReady(); // the next frame is only told of once this one is taken
    emit Changed(SourceChange::State);
}
