/*
 * Shows the rectangles in which the camera measures and lets the mouse change them. The rectangles
 * belong to the MeteringAreas, in pixels of the live image; they are mapped to the view for
 * painting and for finding the grip. A press stores a grab, each move hands a new rectangle to the
 * camera's areas, and the release ends the grab, while Abort puts the first rectangle back.
 * Repainting follows the Changed signal of the areas.
 */
#include "capture/live/arealayer.h"

#include "capture/live/focuslabel.h"
#include "capture/live/meteringareas.h"
#include "platform/glossan/glossan.h"
#include "view/scopeview.h"

#include <ranges>

namespace {

struct Style {
    CameraArea area;
    const char* text;
    QColor color;
    Qt::Alignment corner; // of its label: at first, the rectangles lie on each other
};

// In the order in which they are painted.
std::span<const Style> Styles()
{
    // The order also decides who gets the mouse: GrabAt goes through it backwards, so the focus
    // area, painted last and on top, is tried first.
    static const Style looks[] = {
        {CameraArea::WhiteBalance, "ids_whitebalance", QColor(255, 0, 0), Qt::AlignTop | Qt::AlignRight},
        {CameraArea::BlackBalance, "ids_blackbalance", QColor(255, 0, 128), Qt::AlignBottom | Qt::AlignLeft},
        {CameraArea::AutoExposure, "ids_exposure", QColor(0, 255, 0), Qt::AlignTop | Qt::AlignLeft},
        {CameraArea::Focus, "ids_focus", QColor(0, 0, 255), Qt::AlignBottom | Qt::AlignRight}};
    return looks;
}

QString LabelOf(const LiveCamera& camera, const Style& style, const QRectF& rect)
{
    // Only the focus label holds a measurement. It is taken anew from the newest frame at each
    // paint, and from empty statistics while there is no frame.
    if (style.area != CameraArea::Focus) return glossan_string(style.text);
    const std::optional<CameraFrame> frame = camera.GrabFrame();
    return FormatFocusAreaLabel(camera, frame ? MeasureFocus(frame->image, rect.toRect()) : FocusStatistics());
}

} // namespace

AreaLayer::AreaLayer(const CScopeView& view, LiveCamera& camera)
    : ViewLayer(LayerOrder::CameraRectangles), m_view(view), m_camera(camera)
{
    connect(&camera.Areas(), &MeteringAreas::Changed, this, &AreaLayer::Repaint);
}

// Just after a change of the size, the picture is still the one before.
bool AreaLayer::IsShown(CameraArea area) const
{
    // The rectangles count in pixels of the live image. After a change from 1920 x 1080 to 960 x
    // 540, one at x = 480 belongs in the middle but would lie at a quarter of the old picture.
    // Until both sizes agree, it is neither painted nor grabbed.
    return m_camera.Areas().IsAreaShown(area) && m_view.Source().Size() == m_camera.Geometry().GetLiveImageSize();
}

QRectF AreaLayer::GetLiveOverlayRectInView(CameraArea area) const
{
    return m_view.Map().ToClient(m_camera.Areas().GetLiveOverlayRect(area));
}

void AreaLayer::Paint(QPainter& painter, const ViewMap&, const ExportOptions* saved)
{
    if (saved) return;
    for (const Style& style : Styles()) {
        if (!IsShown(style.area)) continue;
        const QRectF rect = m_camera.Areas().GetLiveOverlayRect(style.area);
        PaintMarkedRect(painter, GetLiveOverlayRectInView(style.area), LabelOf(m_camera, style, rect), style.color,
                        style.corner);
    }
}

std::optional<AreaLayer::Grab> AreaLayer::GrabAt(const LayerMouse& mouse) const
{
    // In measuring mode a press inside an area is left to others, so that one can measure there;
    // the edges can still be dragged. The search then goes on, as an area below may have an edge
    // at this point.
    const bool leavesInside = m_view.Mode() == MouseMode::Measure;
    for (const Style& style : Styles() | std::views::reverse) {
        if (!IsShown(style.area)) continue;
        const int grip = GripAt(GetLiveOverlayRectInView(style.area), mouse.client);
        if (grip && !(grip == GripAll && leavesInside))
            return Grab{style.area, {grip, m_camera.Areas().GetLiveOverlayRect(style.area), mouse.image}};
    }
    return std::nullopt;
}

bool AreaLayer::MousePress(const LayerMouse& mouse)
{
    // Another button during a drag leaves the grab alone, and the press still counts as handled.
    if (mouse.button == Qt::LeftButton) m_grab = GrabAt(mouse);
    return m_grab.has_value();
}

bool AreaLayer::MouseMove(const LayerMouse& mouse)
{
    if (!m_grab) return false;
    // Each rectangle is computed from the start of the drag and not from the last move, so refused
    // steps leave no error behind.
    const RectDrag& drag = m_grab->drag;
    const QRectF rect = drag.To(mouse.image, m_view.Source().Size(), mouse.modifiers & Qt::ShiftModifier);
    // At binning 4 the minimum is 32 / 4 = 8 pixels. An area that began only 6 wide may keep 6, or
    // it couldn't even be moved. A rectangle below the limit is skipped, and the last accepted one
    // stays.
    const double minimum = 32.0 / m_camera.Geometry().Bin(); // cameras measure nothing in less
    if (rect.width() >= std::min(minimum, drag.start.width()) &&
        rect.height() >= std::min(minimum, drag.start.height()))
        m_camera.Areas().SetArea(m_grab->area, rect);
    return true;
}

bool AreaLayer::MouseRelease(const LayerMouse& mouse)
{
    if (!m_grab) return false;
    if (mouse.button == Qt::LeftButton) m_grab.reset();
    return true;
}

std::optional<QCursor> AreaLayer::Cursor(const LayerMouse& mouse)
{
    // During a drag the cursor stays that of the grip, even where the pointer has left it.
    const std::optional<Grab> hold = m_grab ? m_grab : GrabAt(mouse);
    return hold ? std::optional<QCursor>(GripCursor(hold->drag.grip)) : std::nullopt;
}

void AreaLayer::Abort()
{
    if (m_grab) m_camera.Areas().SetArea(m_grab->area, m_grab->drag.start);
    m_grab.reset();
}
