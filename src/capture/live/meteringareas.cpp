/*
 * Gives access to the rectangles in which the camera meters, translating between its coordinates
 * and those of the live picture. The camera holds the rectangles; only the bits for which of them
 * are shown live here. When a camera is opened, its geometry changes or its settings are loaded,
 * the areas are checked against what is now read from the sensor, and unusable ones are replaced.
 */
#include "capture/live/meteringareas.h"

#include "capture/live/livecamera.h"

MeteringAreas::MeteringAreas(LiveCamera& camera) : m_camera(camera)
{
    connect(&camera, &LiveCamera::Opened, this, &MeteringAreas::UpdateCameraRoiOverlays);
    connect(&camera, &LiveCamera::GeometryChanged, this, &MeteringAreas::UpdateCameraRoiOverlays);
    connect(&camera, &LiveCamera::SettingsLoaded, this, &MeteringAreas::UpdateCameraRoiOverlays);
}

bool MeteringAreas::HasArea(CameraArea area) const
{
    // The order matters: the interface is asked only once the camera is known to be open.
    return m_camera.IsOpen() && m_camera.Interface()->HasArea(area);
}

QRectF MeteringAreas::GetLiveOverlayRect(CameraArea area) const
{
    return HasArea(area) ? m_camera.Geometry().MapCameraRect(m_camera.Interface()->get_Area(area)) : QRectF();
}

void MeteringAreas::SetArea(CameraArea area, const QRectF& shown)
{
    if (!HasArea(area)) return;
    // The aligned rectangle is rounded outwards, so it covers all of the area that was drawn.
    m_camera.Interface()->put_Area(area, m_camera.Geometry().ToVideo(shown.toAlignedRect()));
    emit Changed();
}

void MeteringAreas::ShowArea(CameraArea area, bool on)
{
    // The bit is kept even if the present camera lacks the area; IsAreaShown checks both.
    const uint32_t bit = 1u << unsigned(area), shown = on ? m_shown | bit : m_shown & ~bit;
    if (std::exchange(m_shown, shown) != shown) emit Changed();
}

bool MeteringAreas::IsAreaShown(CameraArea area) const
{
    return HasArea(area) && (m_shown >> unsigned(area) & 1);
}

// The middle of what is read: the less there is, the more of it.
static QRect MiddleOf(const QRect& read)
{
    const int shorter = std::min(read.width(), read.height());
    const double margin = shorter < 64 ? 0.1 : shorter < 128 ? 0.2 : shorter < 256 ? 0.3 : 0.4;
    // For 640 x 480 the margin is 0.4, which cuts 256 and 192 from each side and leaves 128 x 96.
    // For 100 x 100 it is 0.2 and leaves 60 x 60.
    const int across = int(margin * read.width()), down = int(margin * read.height());
    return read.adjusted(across, down, -across, -down);
}

// What these cameras report below this size is no area to measure in.
static QSize MinAreaSize(CameraDeviceType type)
{
    using enum CameraDeviceType;
    if (type == Fbs || type == His) return {48, 32};
    return type == Sam ? QSize(32, 32) : QSize(1, 1);
}

void MeteringAreas::UpdateCameraRoiOverlays()
{
    const LiveGeometry& geometry = m_camera.Geometry();
    const QRect read = geometry.RoiOn() ? geometry.roi : QRect(QPoint(), geometry.video);
    const QSize minimum = MinAreaSize(m_camera.Model().type);
    for (const CameraArea area : kCameraAreas) {
        if (!HasArea(area)) continue;
        const QRect set = m_camera.Interface()->get_Area(area);
        const bool isUsable = set.width() >= minimum.width() && set.height() >= minimum.height() && read.contains(set);
        // Written directly and not through SetArea, since the rectangle is already in the camera's
        // coordinates and one signal after the loop is enough.
        if (!isUsable) m_camera.Interface()->put_Area(area, MiddleOf(read));
    }
    emit Changed();
}
