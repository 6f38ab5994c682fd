#pragma once

#include <QPointer>
#include <QSocketNotifier>
#include <QTimer>
#include <QWidget>
#include <chrono>
#include <functional>
#include <thread>

// The program ends in one of three ways. The user closes its window: then he is asked what to save, and may change his
// mind. It is terminated, at a logout or without one, and nobody may be there to answer: then what isn't saved is
// rescued. Or the display is gone: then that is done while nothing can be shown any more.

// Calls terminate() on the window's thread for SIGTERM, SIGINT and SIGHUP, and when the session ends while the window
// is still open. Another signal ends a program that hasn't reacted for some seconds. A write beyond the file size limit
// fails in place of ending it. One at a time.
//
// When the display is gone, Qt or GTK calls exit() or _exit(), whatever the program is at. Then exits() does what is
// left to do, and is not to handle any event.
class TerminationWatch : public QObject {
public:
    TerminationWatch(QWidget& window, std::function<void(bool isLogout)> terminate, std::function<void()> exits);
    ~TerminationWatch() override;

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    const QPointer<QWidget> m_window;
    const std::function<void(bool)> m_terminate;
    QSocketNotifier m_notifier{QSocketNotifier::Read};
};

// Calls giveUp, on a thread of its own, when a drive that no longer answers holds the end of the program: when the
// thread that made this has done nothing for the timeout, and no file has been written. A slow drive and an open dialog
// have all the time that they need.
class EndWatch {
public:
    EndWatch(std::function<void()> giveUp, std::chrono::milliseconds timeout);

private:
    QTimer m_events; // what waits for the user does something, too
    std::jthread m_thread;
};

// At a logout: waits for captures on their way to the disk, since the desktop soon ends all programs, and asks what to
// save. Nothing ends yet: the user or another program may still call it off. Session: QSessionManager; Frame:
// CMainFrame.
template <class Session, class Frame>
void OnSessionEnds(Session& session, Frame& frame,
                   const std::function<bool(const std::function<bool()>& isOver)>& awaitDisk)
{
    const auto isCalledOff = [&session] { return !session.allowsInteraction(); };
    if (isCalledOff()) return frame.OnUnaskedEnd();
    const bool mayEnd = awaitDisk(isCalledOff) && !isCalledOff() && frame.MayEndSession();
    if (isCalledOff()) return frame.ForgetAgreed();
    mayEnd ? session.release() : session.cancel();
}
