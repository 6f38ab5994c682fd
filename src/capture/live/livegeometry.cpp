/*
 * Reads from the camera how its picture comes about, and converts between sensor, video frame and
 * live picture. The steps have a fixed order: region, binning, flips, then the clockwise turn.
 * MapCameraRect follows them forwards and ToVideo backwards, both in whole pixels, while
 * TransformTo goes through the sensor with matrices and so can relate pictures of different
 * resolutions. ReadOut gives the size between binning and flips, on which the others build.
 */
#include "capture/live/livegeometry.h"

namespace {

// A rectangle of a picture as it lies after the picture is turned clockwise. The size is that of the turned picture.
QRect Turned(const QRect& rect, int degrees, QSize turned)
{
    // On a picture of 640 x 480 turned by 90 degrees, 100 x 50 at (10, 20) comes to lie at (410,
    // 10) as 50 x 100, since 480 - 20 - 50 = 410.
    const int right = turned.width() - rect.x(), bottom = turned.height() - rect.y();
    switch (degrees) {
    case 90:
        return {turned.width() - rect.y() - rect.height(), rect.x(), rect.height(), rect.width()};
    case 180:
        return {right - rect.width(), bottom - rect.height(), rect.width(), rect.height()};
    case 270:
        return {rect.y(), turned.height() - rect.x() - rect.width(), rect.height(), rect.width()};
    default:
        return rect;
    }
}

QRect Flipped(QRect rect, bool horizontal, bool vertical, QSize size)
{
    if (horizontal) rect.moveLeft(size.width() - rect.x() - rect.width());
    if (vertical) rect.moveTop(size.height() - rect.y() - rect.height());
    return rect;
}

// The pixels that show something of the rectangle when several become one.
QRect Binned(const QRect& rect, int bin)
{
    // Rounds the near edges down and the far ones up: in twos, the columns 3 to 6 become 1 to 3.
    // Coordinates must not be negative, as division rounds those towards zero; MapCameraRect crops
    // first.
    const int left = rect.x() / bin, top = rect.y() / bin;
    return {left, top, (rect.x() + rect.width() + bin - 1) / bin - left,
            (rect.y() + rect.height() + bin - 1) / bin - top};
}

} // namespace

// What the camera reads out, already binned: flips and turning come after it.
QSize LiveGeometry::ReadOut() const
{
    const QSize size = RoiOn() ? roi.size() : video;
    // With digital binning both sides are cut to even numbers: 1030 rows in twos give 515, of
    // which 514 remain. Hardware binning alone keeps the 515.
    const int even = digitalBin > 1 ? ~1 : ~0;
    return {size.width() / Bin() & even, size.height() / Bin() & even};
}

QSize LiveGeometry::GetLiveImageSize() const
{
    return rotation % 180 ? ReadOut().transposed() : ReadOut();
}

double LiveGeometry::ScaleOfSensor() const
{
    // A frame 2048 wide of a sensor 4096 wide, binned by 2, gives 0.25, and SensorRatio then gives
    // 4.
    return sensor.isEmpty() ? 0 : double(video.width()) / sensor.width() / Bin();
}

double LiveGeometry::SensorRatio() const
{
    const double scale = ScaleOfSensor();
    return scale > 0 ? 1 / scale : 0;
}

LiveGeometry LiveGeometry::OfStill(QSize resolution) const
{
    LiveGeometry still = *this;
    still.video = resolution;
    still.roi = {};
    return still;
}

QTransform LiveGeometry::SensorToPicture() const
{
    const QSize size = ReadOut();
    const double scale = ScaleOfSensor();
    const QTransform read(scale, 0, 0, scale, -double(roi.x()) / Bin(), -double(roi.y()) / Bin());
    // Qt applies the step added last first, so this flips and then turns, as the camera's picture
    // does.
    const QTransform turned = QTransform().rotate(rotation).scale(flipHorizontal ? -1 : 1, flipVertical ? -1 : 1);
    // Turning about the origin moves the picture off it: 640 x 480 turned by 90 degrees begins at
    // x = -480. The translation brings its corner back to (0, 0).
    const QPointF corner = turned.mapRect(QRectF(QPointF(), size)).topLeft();
    return read * turned * QTransform::fromTranslate(-corner.x(), -corner.y());
}

QTransform LiveGeometry::TransformTo(const LiveGeometry& other) const
{
    // Equal geometries get the exact identity, without the rounding of an inversion.
    return *this == other ? QTransform() : SensorToPicture().inverted() * other.SensorToPicture();
}

QRect LiveGeometry::ToVideo(const QRect& shown) const
{
    const QSize size = ReadOut();
    // Turning on by the rest of the circle undoes the rotation, and a flip undoes itself; the turn
    // goes first because it came last.
    const QRect read = Flipped(Turned(shown, (360 - rotation) % 360, size), flipHorizontal, flipVertical, size);
    return QRect(read.topLeft() * Bin(), read.size() * Bin()).translated(roi.topLeft());
}

QRect LiveGeometry::MapCameraRect(const QRect& video) const
{
    const QSize size = ReadOut();
    // Cropped to what is read, so an area wholly outside the region comes out without a size.
    const QRect read = Binned(video.translated(-roi.topLeft()) & QRect(QPoint(), size * Bin()), Bin());
    return Turned(Flipped(read, flipHorizontal, flipVertical, size), rotation, GetLiveImageSize());
}

LiveGeometry ReadLiveGeometry(const ISarnixCamera& camera)
{
    const auto get = [&camera](CameraOptionCode option, int defaultValue) {
        return camera.HasOption(option) ? int(camera.get_Option(option)) : defaultValue;
    };
    const std::vector<QSize>& sizes = camera.Model().resolutions;
    LiveGeometry geometry{.sensor = sizes.front() * camera.Model().sensorRatio,
                          .video = sizes[size_t(camera.get_Resolution())],
                          .hwBin = std::max(1, get(CameraOptionCode::HardwareBin, 1)),
                          .digitalBin = std::max(1, get(CameraOptionCode::DigitalBin, 1)),
                          .rotation = get(CameraOptionCode::Rotation, 0),
                          .flipHorizontal = get(CameraOptionCode::FlipHorizontal, 0) != 0,
                          .flipVertical = get(CameraOptionCode::FlipVertical, 0) != 0};
    const QRect roi = camera.get_Roi();
    // A region that covers the whole frame is stored as null, so both ways of reading everything
    // compare as equal.
    if (!roi.isEmpty() && roi != QRect(QPoint(), geometry.video)) geometry.roi = roi;
    return geometry;
}
