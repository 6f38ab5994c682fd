#include "base/failure.h"
#include "view/scopeview.h"

#include <QContextMenuEvent>
#include <QMouseEvent>
#include <QScrollBar>
#include <QTimerEvent>
#include <algorithm>
#include <cmath>

// The mouse and the keys of the view. Layers come first; what they leave zooms and pans.

LayerMouse CScopeView::MouseOf(const QMouseEvent& event) const
{
    QPointF client = event.position();
    // On a scaled screen the pointer has fractions, which Qt 6.4 keeps only in the window's coordinates.
    if (client == client.toPoint()) client += event.scenePosition() - event.scenePosition().toPoint();
    // The view may begin between two pixels of the display there. It is painted from the nearest one.
    const QPointF begin = viewport()->mapTo(window(), QPointF()) * m_screen;
    client += (begin - begin.toPoint()) / m_screen;
    return {ClientToImage(client), client, event.button(), event.buttons(), event.modifiers()};
}

void CScopeView::mousePressEvent(QMouseEvent* event)
{
    m_mouse = MouseOf(*event);
    if (m_capturing || m_grabbed) return;
    m_capturing = Dispatch([this](ViewLayer& layer) { return layer.MousePress(m_mouse); });
    if (!m_capturing && (event->button() == Qt::LeftButton || event->button() == Qt::MiddleButton))
        m_grabbed = m_mouse.image;
    UpdateCursor();
}

void CScopeView::mouseMoveEvent(QMouseEvent* event)
{
    if (event->buttons() == Qt::NoButton && (m_capturing || m_grabbed)) AbortActions(); // a dialog took the release
    MovePointer(MouseOf(*event));
    if (m_capturing && !viewport()->rect().contains(event->pos())) m_autoScroll.start(25, this);
}

void CScopeView::MovePointer(const LayerMouse& mouse)
{
    m_mouse = mouse;
    m_mouseInside = viewport()->rect().contains(mouse.client.toPoint());
    if (m_capturing)
        Guarded([this] { m_capturing->MouseMove(m_mouse); });
    else if (m_grabbed)
        UpdateLayout(Anchor{mouse.client, *m_grabbed});
    else
        Dispatch([this](ViewLayer& layer) { return layer.MouseMove(m_mouse); });
    NotifyPointer();
    UpdateCursor();
}

void CScopeView::mouseReleaseEvent(QMouseEvent* event)
{
    m_mouse = MouseOf(*event);
    if (m_capturing)
        Guarded([this] { m_capturing->MouseRelease(m_mouse); });
    else if (!m_grabbed)
        Dispatch([this](ViewLayer& layer) { return layer.MouseRelease(m_mouse); });
    if (event->buttons() == Qt::NoButton) {
        m_capturing = nullptr;
        m_grabbed.reset();
    }
    UpdateCursor();
}

void CScopeView::mouseDoubleClickEvent(QMouseEvent* event)
{
    m_mouse = MouseOf(*event);
    if (!Dispatch([this](ViewLayer& layer) { return layer.MouseDoubleClick(m_mouse); })) mousePressEvent(event);
}

// Scrolls towards a pointer that drags something beyond the edge, the faster the farther it is.
void CScopeView::timerEvent(QTimerEvent* event)
{
    if (event->timerId() != m_autoScroll.timerId()) return QAbstractScrollArea::timerEvent(event);
    const QRectF inside = viewport()->rect();
    const QPointF client = m_mouse.client;
    const QPointF beyond(client.x() - std::clamp(client.x(), inside.left(), inside.right()),
                         client.y() - std::clamp(client.y(), inside.top(), inside.bottom()));
    if (!m_capturing || beyond.isNull()) return m_autoScroll.stop();
    const QPointF step = beyond * m_screen / 4;
    horizontalScrollBar()->setValue(horizontalScrollBar()->value() + int(std::lround(step.x())));
    verticalScrollBar()->setValue(verticalScrollBar()->value() + int(std::lround(step.y())));
    LayerMouse mouse = m_mouse;
    mouse.image = ClientToImage(client);
    MovePointer(mouse);
}

void CScopeView::wheelEvent(QWheelEvent* event)
{
    const int turn = event->angleDelta().y();
    if (turn == 0) return QAbstractScrollArea::wheelEvent(event); // sideways
    constexpr double kNotch = 1.25;
    const double before = m_zoom.Ratio();
    double ratio = before * std::pow(kNotch, turn / 120.0);
    if ((before - 1) * (ratio - 1) < 0) ratio = 1; // the true size is never skipped
    SetZoomRatio(Zoom::Of(ratio), event->position());
    event->accept();
}

void CScopeView::keyPressEvent(QKeyEvent* event)
{
    m_mouse.modifiers = event->modifiers();
    const bool isTaken = Dispatch([event](ViewLayer& layer) { return layer.KeyPress(event); });
    UpdateCursor(); // the mouse may do something else now
    if (isTaken) return;
    if (event->key() == Qt::Key_Plus || event->key() == Qt::Key_Equal)
        SetZoomRatio(m_zoom.In());
    else if (event->key() == Qt::Key_Minus)
        SetZoomRatio(m_zoom.Out());
    else
        QAbstractScrollArea::keyPressEvent(event); // the arrows scroll
}

void CScopeView::keyReleaseEvent(QKeyEvent* event)
{
    m_mouse.modifiers = event->modifiers();
    NotifyLayers([event](ViewLayer& layer) { layer.KeyRelease(event); });
    UpdateCursor();
    QAbstractScrollArea::keyReleaseEvent(event);
}

bool CScopeView::viewportEvent(QEvent* event)
{
    if (event->type() == QEvent::Leave) {
        m_mouseInside = false;
        NotifyPointer();
    }
    return QAbstractScrollArea::viewportEvent(event);
}

void CScopeView::contextMenuEvent(QContextMenuEvent* event)
{
    if (!m_capturing) emit ContextMenuRequested(event->globalPos());
}

// Where the pointer is in the image: after a move, and when the image moved below it.
void CScopeView::NotifyPointer()
{
    m_mouse.image = ClientToImage(m_mouse.client);
    const QPointF point = PointInPixel(m_mouse.client);
    const bool isOnImage = m_mouseInside && QRectF(QPointF(), m_source->Size()).contains(point);
    emit PointerMoved(isOnImage ? std::optional(point) : std::nullopt);
}

void CScopeView::UpdateCursor()
{
    std::optional<QCursor> cursor;
    const auto ask = [&](ViewLayer& layer) { return (cursor = layer.Cursor(m_mouse)).has_value(); };
    if (m_capturing)
        ask(*m_capturing);
    else if (m_grabbed)
        cursor = Qt::ClosedHandCursor;
    else
        Dispatch(ask);
    if (!cursor) {
        const bool canPan = horizontalScrollBar()->maximum() > 0 || verticalScrollBar()->maximum() > 0;
        cursor = canPan ? Qt::OpenHandCursor : Qt::ArrowCursor;
    }
    if (viewport()->cursor() != *cursor) viewport()->setCursor(*cursor);
}
