#pragma once

#include <QPointer>
#include <QTimer>
#include <QWidget>

// While it exists, what closes below an open dialog or progress, as at a logout, is only hidden. It is deleted once the
// event loop has control again: whoever has opened the dialog may go on using its window.
class ClosedWindows : public QObject {
public:
    ClosedWindows();
    ~ClosedWindows() override;
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    void Delete();

    QList<QPointer<QWidget>> m_closed;
    QTimer m_timer; // runs while there are any
};
