#pragma once

#include <QSocketNotifier>
#include <QWidget>
#include <functional>

// Turns SIGTERM, SIGINT and SIGHUP into a call on the window's thread, so that the program can close its files; the
// same signal a second time ends it at once. A write beyond the file size limit fails in place of ending the program.
// One at a time.
class TerminationWatch {
public:
    explicit TerminationWatch(std::function<void()> terminate);
    ~TerminationWatch();
    TerminationWatch(const TerminationWatch&) = delete;

private:
    QSocketNotifier m_notifier{QSocketNotifier::Read};
};

// The user logs out: asks what to save and finishes the files before the session goes on, since the desktop soon ends
// under what comes later. Session: QSessionManager.
template <class Session> void OnSessionEnds(Session& session, QWidget& frame, const std::function<void()>& finishFiles)
{
    if (!session.allowsInteraction()) return; // it may only want to know how to start the program again
    if (!frame.close()) return session.cancel();
    finishFiles();
    session.release();
}
