#include "capture/live/capturecontext.h"

#include "files/formats/capturedata.h"

#include <QDateTime>

using namespace Qt::StringLiterals;

// Sensor pixels across one pixel of the picture; 0 when that is no whole number.
static int TotalBin(const LiveGeometry& geometry)
{
    const int width = geometry.video.width();
    return width > 0 && geometry.sensor.width() % width == 0 ? geometry.sensor.width() / width * geometry.Bin() : 0;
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
    constexpr int kMicroseconds = 1'000'000;
    CaptureInfo info = camera;
    info.exposureNumerator = frame.exposureTime;
    info.exposureDenominator = frame.exposureTime > 0 ? kMicroseconds : 0;
    info.gain = frame.gain;
    info.timestamp = frame.timestamp;
    info.frameNumber = frame.number;
    info.mosaic = frame.mosaic;
    info.originalTime = info.digitisedTime = QDateTime::currentDateTime().toString(u"yyyy-MM-ddTHH:mm:ss"_s);
    info.binning = TotalBin(geometry);
    if (const double scale = geometry.ScaleOfSensor(); scale > 0) {
        info.sensorRatio = 1 / scale;
        const auto ofResolution = float(info.sensorRatio / geometry.Bin()); // the pixel size leaves binning out
        info.pixelWidth *= ofResolution;
        info.pixelHeight *= ofResolution;
    }
    FillCaptureInfo(info, metadata);
    return info;
}
