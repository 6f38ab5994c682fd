#pragma once

#include <QEvent>
#include <QWidget>
#include <functional>

// Does something once, when a window has been painted: then it is on the screen, with its frame.
class AfterPaint : public QObject {
public:
    AfterPaint(QWidget* window, std::function<void()> run) : QObject(window), m_run(std::move(run))
    {
        window->installEventFilter(this);
    }

    bool eventFilter(QObject* window, QEvent* event) override
    {
        if (event->type() != QEvent::Paint) return false;
        window->removeEventFilter(this);
        QMetaObject::invokeMethod(window, m_run, Qt::QueuedConnection);
        deleteLater();
        return false;
    }

private:
    const std::function<void()> m_run;
};
