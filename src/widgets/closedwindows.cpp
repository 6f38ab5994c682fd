#include "widgets/closedwindows.h"

#include "widgets/progressdlg.h"

#include <QApplication>
#include <QEvent>
#include <QThread>

namespace {
// Whether something on the stack waits for a dialog, a menu or a job. The outermost event loop has level 1. The
// desktop's own dialogs for files and colors have a loop that isn't counted.
bool IsAnythingWaiting()
{
    return QThread::currentThread()->loopLevel() > 1 || CProgressDlg::IsWaiting() || QApplication::activeModalWidget();
}
} // namespace

ClosedWindows::ClosedWindows()
{
    m_timer.setInterval(10); // ms
    m_timer.callOnTimeout([this] {
        if (!IsAnythingWaiting()) Delete();
    });
    qApp->installEventFilter(this);
}

ClosedWindows::~ClosedWindows()
{
    Delete();
}

bool ClosedWindows::eventFilter(QObject* watched, QEvent* event)
{
    if (event->type() != QEvent::DeferredDelete || !watched->isWidgetType() || !IsAnythingWaiting()) return false;
    auto* widget = static_cast<QWidget*>(watched);
    widget->hide();
    m_closed << widget;
    m_timer.start();
    return true;
}

void ClosedWindows::Delete()
{
    m_timer.stop();
    for (const QPointer<QWidget>& widget : std::exchange(m_closed, {}))
        delete widget;
}
