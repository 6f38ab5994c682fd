#include "view/selectionlayer.h"

#include "view/scopeview.h"

#include <QKeyEvent>
#include <QPainter>
#include <algorithm>
#include <cmath>

bool SelectionLayer::IsOn() const
{
    return m_view.Mode() == MouseMode::ImageSelect && m_view.HasImage();
}

int SelectionLayer::GripAt(QPointF client) const
{
    return m_view.Selection() ? ::GripAt(m_view.Map().ToClient(*m_view.Selection()), client) : 0;
}

bool SelectionLayer::MousePress(const LayerMouse& mouse)
{
    if (!IsOn() || mouse.button != Qt::LeftButton) return false;
    m_before = m_view.Selection();
    m_drag = {GripAt(mouse.client), m_before.value_or(QRectF()), mouse.image};
    m_drawing = m_drag.grip == 0;
    if (m_drawing) {
        const QSizeF image = m_view.Source().Size();
        const QPointF point = RoundedUp(mouse.image);
        const QPointF corner(std::clamp(point.x(), 0.0, image.width()), std::clamp(point.y(), 0.0, image.height()));
        m_drag = {GripRight | GripBottom, {corner, QSizeF(0, 0)}, corner};
        m_view.SetSelection(std::nullopt);
    }
    return true;
}

bool SelectionLayer::MouseMove(const LayerMouse& mouse)
{
    if (m_drag.grip == 0) return false;
    m_view.SetSelection(m_drag.To(mouse.image, m_view.Source().Size(), mouse.modifiers & Qt::ShiftModifier));
    return true;
}

bool SelectionLayer::MouseRelease(const LayerMouse& mouse)
{
    if (m_drag.grip == 0) return false;
    if (mouse.button == Qt::LeftButton) m_drag.grip = 0;
    return true;
}

void SelectionLayer::Abort()
{
    if (m_drag.grip == 0) return;
    m_drag.grip = 0;
    m_view.SetSelection(m_before);
}

bool SelectionLayer::KeyPress(QKeyEvent* event)
{
    if (!IsOn() || event->key() != Qt::Key_Escape) return false;
    if (m_drag.grip != 0)
        Abort();
    else if (m_view.Selection())
        m_view.SetSelection(std::nullopt);
    else
        m_view.SetMode(MouseMode::Pan);
    return true;
}

std::optional<QCursor> SelectionLayer::Cursor(const LayerMouse& mouse)
{
    if (!IsOn()) return std::nullopt;
    if (m_drag.grip != 0) return m_drawing ? Qt::CrossCursor : GripCursor(m_drag.grip);
    return GripCursor(GripAt(mouse.client));
}

void SelectionLayer::Paint(QPainter& painter, const ViewMap& map, const ExportOptions* saved)
{
    if (saved || !m_view.Selection()) return;
    // Inside the selected pixels, dark dashes on white: visible on every picture.
    const QRectF rect = map.ToClient(*m_view.Selection());
    const QRectF frame(QPointF(std::floor(rect.left()), std::floor(rect.top())),
                       QPointF(std::ceil(rect.right()) - 1, std::ceil(rect.bottom()) - 1));
    painter.setPen(Qt::white);
    painter.drawRect(frame);
    QPen dashes(Qt::black, 1);
    dashes.setDashPattern({4, 4});
    painter.setPen(dashes);
    painter.drawRect(frame);
    if (!IsOn()) return;

    painter.setPen(Qt::black);
    PaintGrips(painter, frame);
}
