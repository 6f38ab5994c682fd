/*
 * Turns key strokes into the mouse events that a viewport would get from a real mouse. An event
 * filter on the view and its viewport picks out the keys; the arrows go to BringPointer, which
 * moves the system's pointer or, on Wayland, a drawn cross, and the button keys send a press and
 * later a release. Place tells where the pointer is, and m_isPressed ties a press to its release
 * and turns the moves in between into drags.
 */
#include "view/keypointer.h"

#include <QAbstractScrollArea>
#include <QApplication>
#include <QContextMenuEvent>
#include <QCursor>
#include <QLabel>
#include <QMouseEvent>
#include <QPainter>
#include <algorithm>
#include <private/qhighdpiscaling_p.h>
#include <qpa/qplatformcursor.h>
#include <qpa/qplatformscreen.h>
#include <qpa/qplatformwindow.h>

// Goes by the platform's cursor, whose whole native pixels become fractions on a scaled screen:
// with a factor of 1.5, pixel 100 of the window is 66.67. The window must already have its native
// handle.
QPointF PointerIn(const QWidget& view)
{
    const QWindow* window = view.window()->windowHandle();
    const QPlatformCursor* cursor = window->screen()->handle()->cursor();
    if (!cursor) return view.mapFromGlobal(QPointF(QCursor::pos())); // Qt's VNC has none
    const QPointF pixel = window->handle()->mapFromGlobal(cursor->pos());
    return view.mapFrom(view.window(), QHighDpi::fromNativeLocalPosition(pixel, window));
}

namespace {

// The reverse of PointerIn, to a whole native pixel. Where the platform has no cursor object
// nothing moves, so the caller has to read the place again.
void SetPointerIn(const QWidget& view, QPointF place)
{
    const QWindow* window = view.window()->windowHandle();
    const QPointF pixel = QHighDpi::toNativeLocalPosition(view.mapTo(view.window(), place), window);
    if (QPlatformCursor* cursor = window->screen()->handle()->cursor())
        cursor->setPos(window->handle()->mapToGlobal(pixel.toPoint()));
}

bool IsButton(const QKeyEvent& key)
{
    return key.key() == Qt::Key_Space || key.key() == Qt::Key_Return || key.key() == Qt::Key_Enter;
}

// A pixel for each stroke; a key that is held goes faster.
QPoint StepOf(const QKeyEvent& key)
{
    const int length = key.isAutoRepeat() ? 10 : 1;
    switch (key.key()) {
    case Qt::Key_Left:
        return {-length, 0};
    case Qt::Key_Right:
        return {length, 0};
    case Qt::Key_Up:
        return {0, -length};
    case Qt::Key_Down:
        return {0, length};
    default:
        return {};
    }
}

void Send(QWidget& viewport, QEvent::Type type, QPointF at, Qt::MouseButton button, Qt::KeyboardModifiers modifiers)
{
    // The held buttons are those after the event, so a release has none. A move names no button of
    // its own, but with one held it counts as a drag.
    const Qt::MouseButtons held = type == QEvent::MouseButtonRelease ? Qt::NoButton : button;
    QMouseEvent event(type, at, viewport.mapToGlobal(at), type == QEvent::MouseMove ? Qt::NoButton : button, held,
                      modifiers);
    QApplication::sendEvent(&viewport, &event);
}

QLabel* MakeCross(QWidget& viewport)
{
    // Odd, so that there is a middle pixel: 10 of 0 to 20, the same that rect().center() gives in
    // MoveCross.
    constexpr int kSize = 21;
    QPixmap picture(kSize, kSize);
    picture.fill(Qt::transparent);
    QPainter painter(&picture);
    // The wide white line goes first and stays visible as a rim around the black one, on dark and
    // light pictures alike.
    for (const QPen& pen : {QPen(Qt::white, 3), QPen(Qt::black, 1)}) {
        painter.setPen(pen);
        painter.drawLine(0, kSize / 2, kSize, kSize / 2);
        painter.drawLine(kSize / 2, 0, kSize / 2, kSize);
    }
    auto* cross = new QLabel(&viewport);
    cross->setAttribute(Qt::WA_TransparentForMouseEvents);
    cross->setPixmap(picture);
    cross->resize(kSize, kSize);
    return cross;
}

} // namespace

KeyPointer::KeyPointer(QAbstractScrollArea& view) : QObject(&view), m_view(view)
{
    view.installEventFilter(this);
    view.viewport()->installEventFilter(this);
}

bool KeyPointer::eventFilter(QObject*, QEvent* event)
{
    switch (event->type()) {
    case QEvent::KeyPress:
        return OnKeyPress(static_cast<QKeyEvent&>(*event));
    case QEvent::KeyRelease:
        return OnKeyRelease(static_cast<QKeyEvent&>(*event));
    case QEvent::ContextMenu:
        if (const auto& menu = static_cast<QContextMenuEvent&>(*event); menu.reason() == QContextMenuEvent::Keyboard)
            ClickRight(menu.modifiers());
        return false;
    case QEvent::FocusOut: // the key comes up elsewhere
        m_isPressed = false;
        return false;
    case QEvent::MouseMove: {
        const auto& mouse = static_cast<QMouseEvent&>(*event);
        // Events from Send aren't spontaneous, so only a real mouse hides the cross.
        if (m_cross && mouse.spontaneous()) m_cross->hide();
        // With the button held by a key, the system still reports moves without one. Such a move
        // is swallowed and sent again as a drag; the copy has a button and so passes here.
        if (!m_isPressed || mouse.buttons() != Qt::NoButton) return false;
        Send(*m_view.viewport(), QEvent::MouseMove, Place(), Qt::LeftButton, mouse.modifiers());
        return true;
    }
    default:
        return false;
    }
}

bool KeyPointer::OnKeyPress(const QKeyEvent& key)
{
    // Alt isn't needed for dragging: with Space it would open the menu of the window.
    const bool moves = m_isPressed || key.modifiers().testFlag(Qt::AltModifier);
    if (const QPoint step = StepOf(key); moves && !step.isNull()) {
        BringPointer(step);
        return true;
    }
    if (!IsButton(key)) return false;
    // The repeats of a held key are taken too, but don't press again.
    if (!key.isAutoRepeat()) {
        const QPointF at = BringPointer();
        Send(*m_view.viewport(), QEvent::MouseMove, at, Qt::NoButton, key.modifiers()); // it may just have come here
        // Set after the move, which eventFilter would otherwise make a drag before the press, and
        // before the press, so that a loss of focus during it can still clear this.
        m_isPressed = true;
        Send(*m_view.viewport(), QEvent::MouseButtonPress, at, Qt::LeftButton, key.modifiers());
    }
    return true;
}

bool KeyPointer::OnKeyRelease(const QKeyEvent& key)
{
    if (!m_isPressed || !IsButton(key)) return false;
    // A held key can give releases between its repeats; the button stays down through them.
    if (key.isAutoRepeat()) return true;
    m_isPressed = false;
    Send(*m_view.viewport(), QEvent::MouseButtonRelease, BringPointer(), Qt::LeftButton, key.modifiers());
    return true;
}

// The menu follows if nobody takes the click, as after that of a mouse.
void KeyPointer::ClickRight(Qt::KeyboardModifiers modifiers)
{
    const QPointF at = BringPointer();
    Send(*m_view.viewport(), QEvent::MouseButtonPress, at, Qt::RightButton, modifiers);
    const auto release = [this, at, modifiers] {
        Send(*m_view.viewport(), QEvent::MouseButtonRelease, at, Qt::RightButton, modifiers);
    };
    // Queued, so that the menu event which brought the press reaches the view before the release.
    // With this object as context, the call is dropped if it is deleted first.
    QMetaObject::invokeMethod(this, release, Qt::QueuedConnection);
}

QPointF KeyPointer::Place() const
{
    return m_cross && m_cross->isVisible() ? m_cross->geometry().center() : PointerIn(*m_view.viewport());
}

// Goes on from where the mouse has left it, or begins in the middle. Gives the place in the viewport.
QPointF KeyPointer::BringPointer(QPoint step)
{
    const QWidget& viewport = *m_view.viewport();
    const QRect room = viewport.rect();
    const QPoint now = Place().toPoint();
    // The clamp keeps the place inside: in a viewport 800 wide, a step of 10 from 795 ends at 799.
    const QPoint wanted = (room.contains(now) ? now : room.center()) + step;
    const QPoint place(std::clamp(wanted.x(), room.left(), room.right()),
                       std::clamp(wanted.y(), room.top(), room.bottom()));
    // Nothing to move, as for a click where the pointer is or a step against the border. The place
    // keeps its fractions, which now has lost.
    if (place == now) return Place();
    if (qEnvironmentVariableIsEmpty("WAYLAND_DISPLAY"))
        SetPointerIn(viewport, place);
    else
        MoveCross(place); // X11 would take the pointer for moved, but the user wouldn't see that
    return Place();
}

void KeyPointer::MoveCross(QPoint place)
{
    QWidget& viewport = *m_view.viewport();
    if (!m_cross) m_cross = MakeCross(viewport);
    m_cross->move(place - m_cross->rect().center());
    m_cross->show();
    // The pointer itself stays, so the view has to be told. While the button is held, eventFilter
    // makes a drag of this.
    Send(viewport, QEvent::MouseMove, place, Qt::NoButton, {});
}
