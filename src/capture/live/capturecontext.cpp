#include "capture/live/capturecontext.h"

#include "base/capturetime.h"
#include "capture/live/settings.h"
#include "files/formats/capturedata.h"
#include "files/formats/naming.h"

#include <chrono>
#include <cmath>

// Sensor pixels across one pixel of the picture; 0 when that is no whole number.
static int TotalBin(const LiveGeometry& geometry)
{
    const int width = geometry.video.width();
    return width > 0 && geometry.sensor.width() % width == 0 ? geometry.sensor.width() / width * geometry.Bin() : 0;
}

// In the unit in which the camera counts; the header of a RAW file holds the bare numerator.
static void DescribeExposure(CaptureInfo& info, int64_t microseconds, CameraDeviceType type)
{
    using enum CameraDeviceType;
    if (microseconds <= 0) return;
    if (type == Uvc || type == UvcWithoutBalance) { // most know only powers of two of a second
        const int exponent = std::clamp(int(std::lround(std::log2(double(microseconds) / 1e6))), -30, 30);
        if (std::llround(std::ldexp(1e6, exponent)) == microseconds) {
            info.exposureNumerator = 1 << std::max(exponent, 0);
            info.exposureDenominator = 1 << std::max(-exponent, 0);
            return;
        }
    }
    const bool countsMilliseconds = (type == Fbs || type == Nxp || type == His) && microseconds % 1000 == 0;
    const int unit = countsMilliseconds || microseconds > INT32_MAX ? 1000 : 1;
    info.exposureNumerator = int32_t(microseconds / unit);
    info.exposureDenominator = 1'000'000 / unit;
}

// Of the exposure. A frame may have waited since its end; a time stamp that is no time of this machine doesn't tell how
// long. Videos know no exposure.
static QDateTime BeginOf(const CameraFrame& frame)
{
    using namespace std::chrono;
    const QDateTime now = QDateTime::currentDateTime();
    if (frame.exposureTime <= 0) return now;
    const microseconds waited =
        duration_cast<microseconds>(steady_clock::now().time_since_epoch()) - microseconds(int64_t(frame.timestamp));
    const bool isKnown = waited > 0s && waited < 1min;
    return now.addMSecs(-(frame.exposureTime + (isKnown ? waited.count() : 0)) / 1000);
}

CaptureContext MakeCaptureContext(const Services& services)
{
    CaptureInfo info;
    if (services.Astronomy()) {
        info.object = services.profile.Get(kCurrentTarget);
        info.imageType = services.profile.Get(CaptureSettings::kImageType);
    }
    return {{}, {}, info, CMetadataStore(services)};
}

LiveGeometry CaptureContext::GeometryOf(const PackedDib& image, QSize still) const
{
    const QSize size(image.Width(), image.Height());
    for (const LiveGeometry& frames : geometries) {
        const LiveGeometry geometry = still.isEmpty() ? frames : frames.OfStill(still);
        if (geometry.GetLiveImageSize() == size) return geometry;
    }
    // A source that sends another size than it announced still shows its whole field.
    LiveGeometry whole = geometries.empty() ? LiveGeometry() : geometries.front();
    whole.hwBin = whole.digitalBin = 1;
    return whole.OfStill(whole.rotation % 180 ? size.transposed() : size);
}

CaptureInfo CaptureContext::Describe(const CameraFrame& frame, const LiveGeometry& geometry) const
{
    CaptureInfo info = camera;
    DescribeExposure(info, frame.exposureTime, type);
    if (KindOf(type) != CameraKind::Library || type == CameraDeviceType::Sam) info.gain = frame.gain;
    info.timestamp = frame.timestamp;
    info.frameNumber = frame.number;
    info.raw = frame.format == CaptureFormat::Raw;
    info.mosaic = frame.mosaic;
    info.monochrome &= !frame.isTinted;
    info.digitisedTime = CaptureTimeOf(BeginOf(frame));
    info.originalTime = originalTime.value_or(info.digitisedTime);
    info.binning *= TotalBin(geometry);
    if (const double ratio = geometry.SensorRatio(); ratio > 0) {
        info.sensorRatio = ratio;
        const auto ofResolution = float(info.sensorRatio / geometry.Bin()); // the pixel size leaves binning out
        info.pixelWidth *= ofResolution;
        info.pixelHeight *= ofResolution;
    }
    FillCaptureInfo(info, metadata);
    return info;
}
