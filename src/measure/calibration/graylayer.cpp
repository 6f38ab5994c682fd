#include "measure/calibration/graylayer.h"

#include "base/text.h"
#include "image/graystatistics.h"
#include "platform/glossan/glossan.h"
#include "view/scopeview.h"

using namespace Qt::StringLiterals;

namespace {
QString Labelled(const char* key, const QString& value)
{
    return glossan_string(key) + u": "_s + value;
}
} // namespace

GrayLayer::GrayLayer(const CScopeView& view, const Profile& profile)
    : ViewLayer(LayerOrder::CameraRectangles), m_view(view), m_profile(profile)
{
    PlaceRect();
}

void GrayLayer::PlaceRect()
{
    const QSizeF image = m_view.Source().Size();
    m_rect = QRectF(QPointF(image.width() / 3, image.height() / 3), image / 3);
}

QString GrayLayer::FormatGreyCalibrationLabel() const
{
    const QRect pixels(QPoint(int(m_rect.left()), int(m_rect.top())),
                       QPoint(int(m_rect.right()) - 1, int(m_rect.bottom()) - 1));
    const GrayStatistics gray = MeasureGray(m_view.Source().Copy(), pixels);
    QStringList values{Labelled("ids_mean", NumberToText(gray.mean, 1))};
    const int wanted = m_profile.Get(kGrayLabelSetting);
    if (wanted & GraySum) values << Labelled("ids_sum", QString::number(gray.sum));
    if (wanted & GrayDeviation) values << Labelled("ids_sstd", NumberToText(gray.deviation, 1));
    return u"%1 (%2)"_s.arg(glossan_string("ids_toolbargray"), values.join(u"; "_s));
}

void GrayLayer::Paint(QPainter& painter, const ViewMap& map, const ExportOptions* saved)
{
    if (!saved && !m_rect.isEmpty())
        PaintMarkedRect(painter, map.ToClient(m_rect), FormatGreyCalibrationLabel(), QColor(255, 128, 128));
}

int GrayLayer::GripOf(const LayerMouse& mouse) const
{
    return m_drag.grip ? m_drag.grip : GripAt(m_view.Map().ToClient(m_rect), mouse.client);
}

bool GrayLayer::MousePress(const LayerMouse& mouse)
{
    if (mouse.button == Qt::LeftButton) m_drag = {GripOf(mouse), m_rect, mouse.image};
    return m_drag.grip != 0;
}

bool GrayLayer::MouseMove(const LayerMouse& mouse)
{
    if (m_drag.grip == 0) return false;
    const QRectF rect = m_drag.To(mouse.image, m_view.Source().Size(), mouse.modifiers & Qt::ShiftModifier);
    if (!rect.isEmpty()) m_rect = rect;
    emit Repaint();
    return true;
}

bool GrayLayer::MouseRelease(const LayerMouse& mouse)
{
    if (m_drag.grip == 0) return false;
    if (mouse.button == Qt::LeftButton) m_drag.grip = 0;
    return true;
}

std::optional<QCursor> GrayLayer::Cursor(const LayerMouse& mouse)
{
    const int grip = GripOf(mouse);
    return grip ? std::optional<QCursor>(GripCursor(grip)) : std::nullopt;
}

void GrayLayer::OnSourceChanged(SourceChange change)
{
    if (change != SourceChange::Size) return;
    m_drag.grip = 0;
    PlaceRect();
}

void GrayLayer::Abort()
{
    if (m_drag.grip) m_rect = m_drag.start;
    m_drag.grip = 0;
    emit Repaint();
}
