#include "capture/live/livesource.h"

#include "capture/live/livecamera.h"

LiveSource::LiveSource(LiveCamera& camera) : m_camera(camera), m_stills(camera)
{
    connect(&camera, &LiveCamera::FrameReady, this, &LiveSource::OnFrameReady);
    connect(&camera, &LiveCamera::ScaleChanged, this, [this] { emit Changed(SourceChange::Calibration); });
    connect(&camera, &LiveCamera::GeometryChanged, this, [this] {
        if (m_frozen) Freeze(false);
    });
    connect(&camera, &LiveCamera::Opened, this, [this] { m_otherCamera = true; });
}

double LiveSource::Scale() const
{
    return m_camera.Scale();
}

void LiveSource::OnFrameReady()
{
    if (m_frozen) return;
    const std::optional<CameraFrame> frame = m_camera.TakeFrame();
    if (!frame) return;
    const QSize before = Size();
    m_image = frame->image;
    m_info = m_camera.Describe(*frame);
    m_display.SetImage(m_image);
    const bool newPicture = std::exchange(m_otherCamera, false) || Size() != before;
    emit Changed(newPicture ? SourceChange::Size : SourceChange::Pixels);
}

void LiveSource::Paint(QPainter& painter, const ViewMap& map, const QRectF& clip)
{
    PaintImage(painter, map, clip, m_display, Size());
}

PackedDib LiveSource::Copy(CaptureInfo* info) const
{
    if (info) *info = m_info;
    return m_image;
}

bool LiveSource::TakeStill(const StillCallback& handOver)
{
    m_stills.GrabLiveImage(m_image, m_info, m_frozen, handOver);
    return true;
}

void LiveSource::Freeze(bool on)
{
    m_frozen = on;
    OnFrameReady(); // the next frame is only told of once this one is taken
    emit Changed(SourceChange::State);
}
