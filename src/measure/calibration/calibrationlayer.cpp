#include "measure/calibration/calibrationlayer.h"

#include "view/scopeview.h"

#include <QPainter>

CalibrationLayer::CalibrationLayer(const CScopeView& view) : ViewLayer(LayerOrder::Calibration), m_view(view)
{
    PlaceLine();
}

void CalibrationLayer::SetLine(const QLineF& line)
{
    m_line = line;
    emit LineChanged();
    emit Repaint();
}

void CalibrationLayer::PlaceLine()
{
    const QRectF visible = m_view.Map().ToImage(QRectF(m_view.viewport()->rect()) & m_view.GetImageRect());
    const double margin = visible.width() / 10, middle = visible.center().y();
    SetLine({visible.left() + margin, middle, visible.right() - margin, middle});
}

void CalibrationLayer::SetLabel(const QString& label)
{
    m_label = label;
    emit Repaint();
}

void CalibrationLayer::SetStyle(EndPointStyle style)
{
    m_style = style;
    emit Repaint();
}

void CalibrationLayer::OnSourceChanged(SourceChange change)
{
    if (change != SourceChange::Size) return;
    m_dragged = None;
    PlaceLine();
}

CalibrationLayer::End CalibrationLayer::EndAt(QPointF client) const
{
    constexpr double kReach = 8;
    const double first = QLineF(m_view.Map().ToClient(m_line.p1()), client).length();
    const double second = QLineF(m_view.Map().ToClient(m_line.p2()), client).length();
    if (std::min(first, second) > kReach) return None;
    return first < second ? First : Second;
}

bool CalibrationLayer::MousePress(const LayerMouse& mouse)
{
    if (mouse.button != Qt::LeftButton) return false;
    m_dragged = EndAt(mouse.client);
    m_before = m_line;
    return m_dragged != None;
}

bool CalibrationLayer::MouseMove(const LayerMouse& mouse)
{
    if (m_dragged == None) return false;
    const QSizeF image = m_view.Source().Size();
    const QPointF end(std::clamp(mouse.image.x(), 0.0, image.width()),
                      std::clamp(mouse.image.y(), 0.0, image.height()));
    SetLine(m_dragged == First ? QLineF(end, m_line.p2()) : QLineF(m_line.p1(), end));
    return true;
}

bool CalibrationLayer::MouseRelease(const LayerMouse& mouse)
{
    if (m_dragged == None) return false;
    if (mouse.button != Qt::LeftButton) return true;
    m_dragged = None;
    emit Placed();
    return true;
}

std::optional<QCursor> CalibrationLayer::Cursor(const LayerMouse& mouse)
{
    if (m_dragged == None && EndAt(mouse.client) == None) return std::nullopt;
    return Qt::CrossCursor;
}

void CalibrationLayer::Abort()
{
    if (m_dragged == None) return;
    m_dragged = None;
    SetLine(m_before);
}

void CalibrationLayer::PaintEnds(QPainter& painter, const QLineF& line) const
{
    if (m_style == EndPointStyle::Normal) {
        constexpr double kHalf = 4;
        for (QPointF end : {line.p1(), line.p2()})
            painter.drawRect(QRectF(end - QPointF(kHalf, kHalf), end + QPointF(kHalf, kHalf)));
        return;
    }
    // Across the whole image: what leaves it is clipped.
    const QRectF image = m_view.GetImageRect();
    const QLineF across = line.length() > 0 ? line.normalVector().unitVector() : QLineF(0, 0, 0, 1);
    const QPointF reach = (across.p2() - across.p1()) * (image.width() + image.height());
    painter.setClipRect(image);
    painter.setPen(QPen(painter.pen().color(), 1, Qt::DotLine));
    for (QPointF end : {line.p1(), line.p2()})
        painter.drawLine(end - reach, end + reach);
    painter.setClipping(false);
}

void CalibrationLayer::Paint(QPainter& painter, const ViewMap& map, const ExportOptions* saved)
{
    if (saved) return;
    const QLineF line(map.ToClient(m_line.p1()), map.ToClient(m_line.p2()));
    painter.setRenderHint(QPainter::Antialiasing, line.dx() != 0 && line.dy() != 0);
    painter.setPen(Qt::red);
    painter.drawLine(line);
    PaintEnds(painter, line);

    const QFontMetricsF metrics(painter.font());
    QRectF label(0, 0, metrics.horizontalAdvance(m_label) + 8, metrics.height() + 2);
    if (m_label.isEmpty()) return;
    label.moveCenter(line.center() - QPointF(0, label.height()));
    painter.fillRect(label, QColor(255, 255, 255, 200)); // readable on every picture
    painter.setPen(Qt::red);
    painter.drawText(label, Qt::AlignCenter, m_label);
}
