/*
 * Feeds the frames of the camera to a view: each FrameReady leads to Look, which takes the frame,
 * keeps it with its description and tells the view what changed.
 */
#include "capture/livesource.h"

#include "capture/livecamera.h"

LiveSource::LiveSource(LiveCamera& camera) : m_camera(camera)
{
    connect(&camera, &LiveCamera::FrameReady, this, &LiveSource::Look);
}

void LiveSource::Look()
{
    // While frozen, frames aren't taken, so the kept picture and its description stay as they are.
    if (m_frozen) return;
    const std::optional<CameraFrame> frame = m_camera.TakeFrame();
    if (!frame) return;
    const QSize before = Size();
    m_image = frame->image;
    m_info = m_camera.Describe(*frame);
    m_display.SetImage(m_image);
    // The size is compared with that before the frame.
    emit Changed(Size() == before ? SourceChange::Pixels : SourceChange::Size);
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

void LiveSource::Freeze(bool on)
{
    m_frozen = on;
    Look(); // the next frame is only told of once this one is taken
    emit Changed(SourceChange::State);
}
