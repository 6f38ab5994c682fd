/*
 * Draws the rectangle for a new region of interest over the live picture and lets the mouse move
 * and resize it. A press stores the grip and the starting rectangle, moves work out a new
 * rectangle from that start, a release ends the drag and an abort goes back to the start. Every
 * change passes through SetRect, which clips to the picture and signals. The camera is only read
 * here; applying the rectangle is left to others.
 */
#include "capture/live/roilayer.h"

#include "capture/live/livecamera.h"
#include "platform/glossan/glossan.h"
#include "view/scopeview.h"

// Whole() already uses m_camera, so that member has to stay declared before m_rect.
RoiLayer::RoiLayer(const CScopeView& view, const LiveCamera& camera)
    : ViewLayer(LayerOrder::CameraRectangles), m_view(view), m_camera(camera), m_rect(Whole())
{
    connect(&camera, &LiveCamera::GeometryChanged, this, &RoiLayer::Reset);
    connect(&camera, &LiveCamera::Opened, this, &RoiLayer::Reset);
}

QRectF RoiLayer::Whole() const
{
    return {QPointF(), m_camera.Geometry().GetLiveImageSize()};
}

void RoiLayer::Reset()
{
    // The drag goes first: its starting rectangle belongs to the old geometry and must not come
    // back through Abort.
    m_drag.reset();
    SetRect(Whole());
}

void RoiLayer::Show(bool on)
{
    m_shown = on;
    emit Repaint();
}

// Just after a change of the size, the picture is still the one before.
bool RoiLayer::IsShown() const
{
    return m_shown && m_camera.Model().roiSupported && m_view.Source().Size() == Whole().size();
}

QRect RoiLayer::Rect() const
{
    // Rounds to the nearest pixel, then clears the lowest bit: 101.4 becomes 101, then 100. The
    // stored rectangle keeps its fractions.
    const auto even = [](double pixels) { return qRound(pixels) & ~1; };
    return {even(m_rect.x()), even(m_rect.y()), even(m_rect.width()), even(m_rect.height())};
}

void RoiLayer::SetRect(const QRectF& rect)
{
    m_rect = rect & Whole();
    emit Changed();
    emit Repaint();
}

void RoiLayer::Paint(QPainter& painter, const ViewMap& map, const ExportOptions* saved)
{
    // The rectangle is an aid on the screen and doesn't go into saved pictures.
    if (saved || !IsShown()) return;
    const QString label = QStringLiteral("%1 (%2%3%4)")
                              .arg(glossan_string("ids_roi"), QString::number(Rect().width()),
                                   glossan_string("ids_mul"), QString::number(Rect().height()));
    PaintMarkedRect(painter, map.ToClient(m_rect), label, Qt::blue);
}

// Inside it, the mouse stays free for measuring, and for all work where it is as large as the picture and can't move.
int RoiLayer::GripOf(const LayerMouse& mouse) const
{
    const int grip = IsShown() ? GripAt(m_view.Map().ToClient(m_rect), mouse.client) : 0;
    const bool leavesInside = m_view.Mode() == MouseMode::Measure || m_rect == Whole();
    return grip == GripAll && leavesInside ? 0 : grip;
}

bool RoiLayer::MousePress(const LayerMouse& mouse)
{
    if (const int grip = GripOf(mouse); grip && mouse.button == Qt::LeftButton) m_drag = {grip, m_rect, mouse.image};
    // Also true for another button pressed during a drag, so that press is taken here as well.
    return m_drag.has_value();
}

bool RoiLayer::MouseMove(const LayerMouse& mouse)
{
    if (!m_drag) return false;
    const QRectF rect = m_drag->To(mouse.image, Whole().size(), mouse.modifiers & Qt::ShiftModifier);
    // An empty result is ignored and the last rectangle stays, but the move still counts as
    // handled.
    if (!rect.isEmpty()) SetRect(rect);
    return true;
}

bool RoiLayer::MouseRelease(const LayerMouse& mouse)
{
    if (!m_drag) return false;
    if (mouse.button == Qt::LeftButton) m_drag.reset();
    return true;
}

std::optional<QCursor> RoiLayer::Cursor(const LayerMouse& mouse)
{
    // During a drag the cursor keeps the shape of the grip that was taken, even where the mouse
    // has left it.
    const int grip = m_drag ? m_drag->grip : GripOf(mouse);
    return grip ? std::optional<QCursor>(GripCursor(grip)) : std::nullopt;
}

void RoiLayer::Abort()
{
    // The drag is cleared before SetRect signals, so listeners find none in progress.
    if (const auto drag = std::exchange(m_drag, std::nullopt)) SetRect(drag->start);
}
