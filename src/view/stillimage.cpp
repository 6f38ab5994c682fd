#include "view/stillimage.h"

#include "image/convert.h"
#include "platform/glossan/glossan.h"

#include <QFileInfo>
#include <cmath>
#include <limits>

namespace {

// By how much lengths grow; exactly 1 for a turn, and for a resize that was undone.
double ZoomOf(const QTransform& moved)
{
    const double zoom = std::sqrt(std::abs(moved.determinant()));
    return qFuzzyCompare(zoom, 1) ? 1 : zoom;
}

} // namespace

StillImage::StillImage(QObject* parent)
    : ImageSource(parent), m_history([this](const PackedDib& image) { Show(image); })
{
    connect(&m_history, &ImageHistory::Changed, this, [this] { emit Changed(SourceChange::State); });
    connect(&m_history, &ImageHistory::Moved, this, &StillImage::FollowMove);
}

QSize StillImage::Size() const
{
    return {m_image.Width(), m_image.Height()};
}

void StillImage::Paint(QPainter& painter, const ViewMap& map, const QRectF& clip)
{
    PaintImage(painter, map, clip, m_display, Size());
}

PackedDib StillImage::Copy(CaptureInfo* info) const
{
    if (info) *info = m_info.capture;
    return m_image;
}

void StillImage::Load(PackedDib image, ImageInfo info)
{
    m_info = std::move(info);
    const double width = m_info.capture.pixelWidth, height = m_info.capture.pixelHeight;
    m_toSensor = QTransform::fromScale(width, height > 0 ? height : width); // square, where a file tells only one
    m_history.Clear();
    Show(WithGrayRamp(image));
    m_history.PushHistoryStep(glossan_string("ids_open"), m_image);
    MarkSaved();
    m_isFileDeep = IsDeep(m_image);
}

bool StillImage::Edit(const QString& label, const std::function<bool(PackedDib&)>& routine, const QTransform& moved)
{
    PackedDib changed = m_image;
    if (changed.IsNull() || !routine(changed)) return false;
    Show(WithGrayRamp(changed));
    m_history.PushHistoryStep(label, m_image, moved);
    return true;
}

void StillImage::Show(PackedDib image)
{
    const QSize before = Size();
    m_image = std::move(image);
    m_display.SetImage(m_image);
    emit Changed(Size() == before ? SourceChange::Pixels : SourceChange::Size);
}

void StillImage::ShowFrame(PackedDib image, const QString& originalTime)
{
    m_info.capture.originalTime = originalTime;
    Show(std::move(image));
}

void StillImage::SetCalibrationScale(double pixelsPerMetre)
{
    if (m_image.IsNull() || std::abs(pixelsPerMetre - m_scale) < std::numeric_limits<double>::epsilon()) return;
    m_scale = m_calibratedScale = pixelsPerMetre;
    m_sinceCalibration.reset();
    emit Changed(SourceChange::Calibration);
    MarkInfoModified();
}

double StillImage::ScaleAfter(const QTransform& moved, QSize size) const
{
    // A resize in proportion is off by up to a pixel, since sizes are whole numbers.
    const QTransform all = m_sinceCalibration * moved;
    const double tolerance = std::max(0.005, 1.0 / std::min(size.width(), size.height()));
    const double zoom = ZoomOf(all), squares = all.m11() * all.m11() + all.m12() * all.m12() + all.m21() * all.m21() +
                                               all.m22() * all.m22();
    const double stretch = std::sqrt(std::max(0.0, squares / (zoom * zoom) - 2)); // longest less shortest axis, by zoom
    return stretch > tolerance ? 0 : m_calibratedScale * zoom;
}

void StillImage::FollowMove(const QTransform& moved)
{
    CaptureInfo& capture = m_info.capture;
    m_toSensor = moved.inverted() * m_toSensor;
    capture.pixelWidth = float(std::hypot(m_toSensor.m11(), m_toSensor.m12()));
    capture.pixelHeight = float(std::hypot(m_toSensor.m21(), m_toSensor.m22()));
    if (const double zoom = ZoomOf(moved); zoom != 1) capture.sensorRatio = capture.SensorRatio() / zoom;
    const double scale = ScaleAfter(moved, Size());
    m_sinceCalibration *= moved;
    if (std::exchange(m_scale, scale) != scale) emit Changed(SourceChange::Calibration);
    emit Moved(moved);
}

QString StillImage::Title() const
{
    return m_path.isEmpty() ? m_title : QFileInfo(m_path).fileName();
}

void StillImage::SetPath(const QString& path, const FileStamp& file)
{
    m_path = path;
    m_file = file;
    emit Changed(SourceChange::State);
}

void StillImage::SetTitle(const QString& title)
{
    static int untitled = 0;
    m_title = title.isEmpty() ? QStringLiteral("%1").arg(++untitled, 4, 10, QLatin1Char('0')) : title;
    emit Changed(SourceChange::State);
}

void StillImage::MarkSaved(const Version& saved)
{
    m_saved = saved;
    emit Changed(SourceChange::State);
}

void StillImage::MarkInfoModified()
{
    ++m_infoChanges;
    emit Changed(SourceChange::State);
}

void StillImage::ClearReadLosses()
{
    m_info.losses = {};
    m_isFileDeep = IsDeep(m_image);
}

bool StillImage::IsFileDeeper() const
{
    return m_isFileDeep && !IsDeep(m_image);
}

void StillImage::MarkUnsaved()
{
    MarkSaved({-1, 0}); // no step has that number
}
