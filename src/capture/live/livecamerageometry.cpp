// What the camera reads of its sensor, and how the live picture lies on that.
#include "capture/live/livecamera.h"

int LiveCamera::Resolution() const
{
    return m_camera ? m_camera->get_Resolution() : 0;
}

// Does nothing for the resolution already in use, so the region set by the user survives choosing
// it again.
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
        Recording | TimeLapse | LiveStacking | LiveStitching | LiveDepthOfField | TriggerRunning;
    return (m_state & kLocking) != 0;
}

bool LiveCamera::IsTurnLocked() const
{
    return (m_state & (LiveStitching | LiveDepthOfField)) != 0;
}

// The new selection is stored before the signal, so slots that ask for it get the new one; setting
// the same again is silent.
void LiveCamera::SetSelection(const QRect& shown)
{
    if (std::exchange(m_selection, shown) != shown) emit SelectionChanged();
}

static QRect SelectionToSensorRoi(const QRect& shown, const LiveGeometry& geometry)
{
    constexpr int kEven = ~1; // sensors read colours in pairs of rows and columns
    const QRect even(shown.x() & kEven, shown.y() & kEven, shown.width() & kEven, shown.height() & kEven);
    if (even.width() < kMinRoiSize || even.height() < kMinRoiSize) throw Failure("ids_roitosmall");
    return geometry.ToVideo(even);
}

void LiveCamera::ApplyLiveRoi(const QRect& shown)
{
    // A null selection means the whole frame, and skips the rounding and the test for the least
    // size.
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
    // m_geometry may still describe the previous resolution here, as ApplyDefaultRoi runs between
    // put_Resolution and SetupLiveSizes.
    const LiveGeometry geometry = ReadLiveGeometry(*m_camera);
    const bool isSdk = KindOf(Model().type) == CameraKind::Sdk;
    return {isSdk ? Model().name : m_device.name, Resolution(), geometry.video, geometry.hwBin};
}

QRect LiveCamera::DefaultStillRoi(int size) const
{
    if (size < 0 || KindOf(Model().type) != CameraKind::Sdk) return {};
    return LoadDefaultRoi(m_services.profile, {Model().name, size, Model().stills[size_t(size)]});
}

// A resolution, and a binning of the sensor, begins with the region that the user has made its default.
void LiveCamera::ApplyDefaultRoi()
{
    // The region only reaches the camera here; the caller tells of it through SetupLiveSizes.
    if (!Model().roiSupported || KindOf(Model().type) != CameraKind::Sdk) return;
    if (const QRect roi = LoadDefaultRoi(m_services.profile, CurrentRoiMode()); !roi.isNull()) m_camera->put_Roi(roi);
}

// Compares what the camera reports with m_geometry and is silent when they agree. The callers make
// sure that there is a camera.
void LiveCamera::SetupLiveSizes()
{
    const LiveGeometry geometry = ReadLiveGeometry(*m_camera);
    if (geometry == m_geometry) return;
    constexpr size_t kRemembered = 16;
    const LiveGeometry before = std::exchange(m_geometry, geometry);
    // Newest first; the 17th pushes out the oldest.
    m_geometries.insert(m_geometries.begin(), geometry);
    if (m_geometries.size() > kRemembered) m_geometries.pop_back();
    emit GeometryChanged();
    // Turning 1920 x 1080 by 90 degrees changes this size but not the readout. A region that moves
    // and keeps its size causes GeometryChanged alone.
    if (geometry.GetLiveImageSize() != before.GetLiveImageSize()) emit VideoSizeChanged();
    if (geometry.video != before.video || geometry.hwBin != before.hwBin) emit ReadoutChanged();
}

void LiveCamera::UpdateLiveCalibration(const LiveCalibration& calibration)
{
    if (std::exchange(m_calibration, calibration) != calibration) emit CalibrationChanged();
}
