// What the camera reads of its sensor, and the rectangles in it.
#include "capture/live/livecamera.h"

// Gives 0 while no camera is open, which is also the index of the first resolution, so
// OnSetLiveResolution tests m_camera by itself.
int LiveCamera::Resolution() const
{
    return m_camera ? m_camera->get_Resolution() : 0;
}

// The resolution goes to the camera first, because ApplyDefaultRoi looks up the region by the mode
// that the camera then reports. SetupLiveSizes comes last, so resolution and region are announced
// as one change.
void LiveCamera::OnSetLiveResolution(int index)
{
    if (!m_camera || index == Resolution()) return;
    m_camera->put_Resolution(index);
    ApplyDefaultRoi();
    SetupLiveSizes();
}

bool LiveCamera::IsSizeLocked() const
{
    constexpr uint32_t kLocking =
        Recording | TimeLapse | Broadcasting | LiveStacking | LiveStitching | LiveDepthOfField | TriggerRunning;
    return (m_state & kLocking) != 0;
}

// Both of these states lock the size too, so a picture that can't be turned can't be resized
// either.
bool LiveCamera::IsTurnLocked() const
{
    return (m_state & (LiveStitching | LiveDepthOfField)) != 0;
}

void LiveCamera::SetSelection(const QRect& shown)
{
    if (std::exchange(m_selection, shown) != shown) emit SelectionChanged();
}

// Works in pixels of the live picture and rounds all four numbers down to even ones: 203 x 99 at
// (101, 51) becomes 202 x 98 at (100, 50). A selection that is too small after that throws before
// the camera is touched.
static QRect SelectionToSensorRoi(const QRect& shown, const LiveGeometry& geometry)
{
    constexpr int kEven = ~1; // sensors read colours in pairs of rows and columns
    const QRect even(shown.x() & kEven, shown.y() & kEven, shown.width() & kEven, shown.height() & kEven);
    if (even.width() < kMinRoiSize || even.height() < kMinRoiSize) throw Failure("ids_roitosmall");
    return geometry.ToVideo(even);
}

void LiveCamera::ApplyLiveRoi(const QRect& shown)
{
    SetLiveRoi(shown.isNull() ? QRect() : SelectionToSensorRoi(shown, m_geometry));
}

void LiveCamera::SetLiveRoi(const QRect& video)
{
    if (!m_camera || video == m_camera->get_Roi()) return;
    m_camera->put_Roi(video);
    SetupLiveSizes();
}

RoiMode LiveCamera::CurrentRoiMode() const
{
    if (!m_camera) return {};
    // Read anew from the camera: ApplyDefaultRoi comes here before SetupLiveSizes has renewed
    // m_geometry.
    const LiveGeometry geometry = ReadLiveGeometry(*m_camera);
    const bool isSdk = KindOf(Model().type) == CameraKind::Sdk;
    return {isSdk ? Model().name : m_device.name, Resolution(), geometry.video, geometry.hwBin};
}

QRect LiveCamera::DefaultStillRoi(int size) const
{
    // Only negative sizes are turned away; any other must be a valid index into the model's
    // stills.
    if (size < 0 || KindOf(Model().type) != CameraKind::Sdk) return {};
    return LoadDefaultRoi(m_services.profile, {Model().name, size, Model().stills[size_t(size)]});
}

// A resolution, and a binning of the sensor, begins with the region that the user has made its default.
void LiveCamera::ApplyDefaultRoi()
{
    // Needs an open camera and leaves m_geometry as it was, so SetupLiveSizes has to follow.
    if (!Model().roiSupported || KindOf(Model().type) != CameraKind::Sdk) return;
    if (const QRect roi = LoadDefaultRoi(m_services.profile, CurrentRoiMode()); !roi.isNull()) m_camera->put_Roi(roi);
}

void LiveCamera::WhiteBalanceOnce()
{
    if (m_camera) m_camera->WhiteBalanceOnce();
}

void LiveCamera::BlackBalanceOnce()
{
    if (m_camera) m_camera->BlackBalanceOnce();
}

bool LiveCamera::HasArea(CameraArea area) const
{
    return m_camera && m_camera->HasArea(area);
}

QRectF LiveCamera::GetLiveOverlayRect(CameraArea area) const
{
    return HasArea(area) ? m_geometry.MapCameraRect(m_camera->get_Area(area)) : QRectF();
}

void LiveCamera::SetArea(CameraArea area, const QRectF& shown)
{
    if (!HasArea(area)) return;
    // The camera takes areas in pixels of the video frame. toAlignedRect rounds outwards, so no
    // part of what was drawn is lost.
    m_camera->put_Area(area, m_geometry.ToVideo(shown.toAlignedRect()));
    emit AreasChanged();
}

void LiveCamera::ShowArea(CameraArea area, bool on)
{
    // One bit for each area, so the area with number 2 has the value 4. A bit can be set for an
    // area that the camera lacks, hence the HasArea in IsAreaShown.
    const uint32_t bit = 1u << unsigned(area), shown = on ? m_shownAreas | bit : m_shownAreas & ~bit;
    if (std::exchange(m_shownAreas, shown) != shown) emit AreasChanged();
}

bool LiveCamera::IsAreaShown(CameraArea area) const
{
    return HasArea(area) && (m_shownAreas >> unsigned(area) & 1);
}

// Needs an open camera. m_geometry is replaced before anything is emitted, so slots already read
// the new one.
void LiveCamera::SetupLiveSizes()
{
    const LiveGeometry geometry = ReadLiveGeometry(*m_camera);
    if (geometry == m_geometry) return;
    constexpr size_t kRemembered = 16;
    const LiveGeometry before = std::exchange(m_geometry, geometry);
    m_geometries.insert(m_geometries.begin(), geometry);
    if (m_geometries.size() > kRemembered) m_geometries.pop_back();
    // Comes before AreasChanged, so that whoever redraws the areas finds them fitted to the new
    // readout.
    UpdateCameraRoiOverlays();
    emit GeometryChanged();
    emit AreasChanged();
    if (geometry.GetLiveImageSize() != before.GetLiveImageSize()) BroadcastCameraState(false, VideoSizeChanged);
    if (geometry.video != before.video || geometry.hwBin != before.hwBin) BroadcastCameraState(false, ReadoutChanged);
}

// The middle of what is read: the less there is, the more of it.
static QRect MiddleOf(const QRect& read)
{
    const int shorter = std::min(read.width(), read.height());
    // The margin is taken off each side: 1920 x 1080 loses 768 and 432 on each, which leaves 384 x
    // 216, while 100 x 100 keeps 60 x 60.
    const double margin = shorter < 64 ? 0.1 : shorter < 128 ? 0.2 : shorter < 256 ? 0.3 : 0.4;
    const int across = int(margin * read.width()), down = int(margin * read.height());
    return read.adjusted(across, down, -across, -down);
}

// What these cameras report below this size is no area to measure in.
static QSize LeastArea(CameraDeviceType type)
{
    using enum CameraDeviceType;
    if (type == Fbs || type == His) return {48, 32};
    return type == Sam ? QSize(32, 32) : QSize(1, 1);
}

// Replaces each area that is too small or not wholly within what is read, all in pixels of the
// video frame. With a region of 400 x 300 at (800, 600), such an area becomes 80 x 60 at (960,
// 720).
void LiveCamera::UpdateCameraRoiOverlays()
{
    const QRect read = m_geometry.RoiOn() ? m_geometry.roi : QRect(QPoint(), m_geometry.video);
    const QSize least = LeastArea(Model().type);
    for (const CameraArea area : kCameraAreas) {
        if (!HasArea(area)) continue;
        const QRect set = m_camera->get_Area(area);
        const bool isUsable = set.width() >= least.width() && set.height() >= least.height() && read.contains(set);
        if (!isUsable) m_camera->put_Area(area, MiddleOf(read));
    }
}

void LiveCamera::UpdateLiveCalibration(const LiveCalibration& calibration)
{
    if (std::exchange(m_calibration, calibration) != calibration) emit CalibrationChanged();
}
