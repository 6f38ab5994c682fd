#include "capture/live/arealayer.h"

#include "platform/glossan/glossan.h"
#include "view/scopeview.h"

#include <ranges>

namespace {

struct Look {
    CameraArea area;
    const char* text;
    QColor color;
    Qt::Alignment corner; // of its label: at first, the rectangles lie on each other
};

// In the order in which they are painted.
std::span<const Look> Looks()
{
    static const Look looks[] = {
        {CameraArea::WhiteBalance, "ids_whitebalance", QColor(255, 64, 64), Qt::AlignTop | Qt::AlignRight},
        {CameraArea::BlackBalance, "ids_blackbalance", QColor(255, 0, 128), Qt::AlignBottom | Qt::AlignLeft},
        {CameraArea::AutoExposure, "ids_exposure", QColor(0, 255, 0), Qt::AlignTop | Qt::AlignLeft},
        {CameraArea::Focus, "ids_focus", QColor(64, 128, 255), Qt::AlignBottom | Qt::AlignRight}};
    return looks;
}

} // namespace

AreaLayer::AreaLayer(const CScopeView& view, LiveCamera& camera)
    : ViewLayer(LayerOrder::CameraRectangles), m_view(view), m_camera(camera)
{
    connect(&camera, &LiveCamera::AreasChanged, this, &AreaLayer::Repaint);
}

// Just after a change of the size, the picture is still the one before.
bool AreaLayer::IsShown(CameraArea area) const
{
    return m_camera.IsAreaShown(area) && m_view.Source().Size() == m_camera.Geometry().Shown();
}

void AreaLayer::Paint(QPainter& painter, const ViewMap& map, bool forSaving)
{
    if (forSaving) return;
    for (const Look& look : Looks()) {
        if (!IsShown(look.area)) continue;
        PaintMarkedRect(painter, map.ToClient(m_camera.Area(look.area)), glossan_string(look.text), look.color,
                        look.corner);
    }
}

std::optional<AreaLayer::Hold> AreaLayer::HoldAt(const LayerMouse& mouse) const
{
    for (const Look& look : Looks() | std::views::reverse) {
        if (!IsShown(look.area)) continue;
        const QRectF rect = m_camera.Area(look.area);
        if (const int grip = GripAt(m_view.Map().ToClient(rect), mouse.client))
            return Hold{look.area, {grip, rect, mouse.image}};
    }
    return std::nullopt;
}

bool AreaLayer::MousePress(const LayerMouse& mouse)
{
    if (mouse.button == Qt::LeftButton) m_held = HoldAt(mouse);
    return m_held.has_value();
}

bool AreaLayer::MouseMove(const LayerMouse& mouse)
{
    if (!m_held) return false;
    const RectDrag& drag = m_held->drag;
    const QRectF rect = drag.To(mouse.image, m_view.Source().Size(), mouse.modifiers & Qt::ShiftModifier);
    const double least = 32.0 / m_camera.Geometry().Bin(); // cameras measure nothing in less
    if (rect.width() >= std::min(least, drag.start.width()) && rect.height() >= std::min(least, drag.start.height()))
        m_camera.SetArea(m_held->area, rect);
    return true;
}

bool AreaLayer::MouseRelease(const LayerMouse& mouse)
{
    if (!m_held) return false;
    if (mouse.button == Qt::LeftButton) m_held.reset();
    return true;
}

std::optional<QCursor> AreaLayer::Cursor(const LayerMouse& mouse)
{
    const std::optional<Hold> hold = m_held ? m_held : HoldAt(mouse);
    return hold ? std::optional<QCursor>(GripCursor(hold->drag.grip)) : std::nullopt;
}

void AreaLayer::Abort()
{
    if (m_held) m_camera.SetArea(m_held->area, m_held->drag.start);
    m_held.reset();
}
