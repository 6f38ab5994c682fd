/*
 * Watches the events of the whole application while a view is set, and swallows mouse and key
 * input meant for widgets outside it. Opening a modal window or popup is announced and let
 * through, so the receiver of Interrupted can release the input.
 */
#include "measure/panes/toolactionview.h"

#include <QApplication>
#include <QWidget>

// Qt sends the second press of a double click as an event of its own type.
static bool IsPress(QEvent::Type type)
{
    return type == QEvent::MouseButtonPress || type == QEvent::MouseButtonDblClick;
}

static bool IsInput(QEvent::Type type)
{
    return IsPress(type) || type == QEvent::MouseButtonRelease || type == QEvent::MouseMove || type == QEvent::Wheel ||
           type == QEvent::ContextMenu || type == QEvent::KeyPress || type == QEvent::KeyRelease;
}

void ToolActionView::Set(QWidget* view)
{
    if (view == m_view) return;
    m_view = view;
    if (view)
        qApp->installEventFilter(this);
    else
        qApp->removeEventFilter(this);
}

bool ToolActionView::eventFilter(QObject* receiver, QEvent* event)
{
    // Windows and other objects get events too; only those of widgets are judged.
    if (!receiver->isWidgetType()) return false;
    auto* widget = static_cast<QWidget*>(receiver);
    if (event->type() == QEvent::Show && (widget->isModal() || widget->windowType() == Qt::Popup)) {
        emit Interrupted();
        return false;
    }
    if (event->type() == QEvent::ShortcutOverride) { // no command may save, turn or close half an object
        event->accept();
        return true;
    }
    if (event->type() == QEvent::Close && event->spontaneous() && widget == m_view->window()) { // by its title bar
        QApplication::beep();
        event->ignore();
        return true;
    }
    // The view's own children, such as an editor in it, keep their input.
    if (!IsInput(event->type()) || widget == m_view || m_view->isAncestorOf(widget)) return false;
    if (IsPress(event->type())) QApplication::beep();
    if (event->type() == QEvent::KeyPress || IsPress(event->type())) m_view->setFocus(); // Escape must find it
    return true;
}
