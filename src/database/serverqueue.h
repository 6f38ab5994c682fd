#pragma once

#include "base/jobs.h"

#include <QDeadlineTimer>

class CDb;
class CProgressDlg;

// What is asked of the database's server, one thing after the other, while the user goes on. Belongs to the window's
// thread.
class ServerQueue : public QObject {
    Q_OBJECT
public:
    using Done = std::function<void(const std::exception_ptr& error)>; // on the window's thread. Null: it has succeeded
    // A driver's call can't be interrupted when the server doesn't answer. So the work has a thread of its own, not one
    // of the jobs', and may be left behind: it must own all that it uses.
    struct Call {
        const char* what;        // key of the progress dialog's text
        std::shared_ptr<CDb> db; // that it works on; null while it connects, which is left at once
        std::function<void()> work;
        Done done;
        QPointer<QObject> receiver; // who wants it: the call is interrupted when that goes
    };

    explicit ServerQueue(JobRunner& jobs);
    ~ServerQueue() override;

    // Does the step from the event loop, once all that was posted before has come to its end; not when the receiver has
    // gone by then. A step may start a call. What follows waits for its end, and for whatever that starts.
    void Post(QObject* receiver, std::function<void()> step);
    void Start(Call call);
    // The call that is under way, if there is one. A server that doesn't answer this, either, is given up.
    void Interrupt();
    void SetCancelTimeout(int ms) { m_cancelTimeoutMs = ms; } // after which that happens

    // For a command: does what was posted before, then what start(done) starts, and waits for it behind a progress
    // dialog. Throws what that threw; Cancelled when the user has cancelled any of it.
    void Run(QWidget* parent, const std::function<void(Done)>& start);
    bool Finish(QWidget* parent); // does what was posted; false when the user has cancelled that

    // The program is being terminated, and may have lost its display. Does what was posted as far as that time allows,
    // without handling any event. After that, nothing waits for the server any more.
    void End();
    bool IsEnding() const { return !m_end.isForever(); } // nobody may be there to be asked

    bool IsEmpty() const { return !IsHeld() && !m_running && m_steps.empty(); }
    bool IsHeld() const { return m_isHeld; } // by a command
    bool HasWorkFor(const QObject* receiver) const;

signals:
    void Idle(); // from the event loop

private:
    struct Running;
    void GoOn();
    void GoOnLater();
    void DoNext();
    bool IsOver(const QDeadlineTimer& by = {});
    void Leave();
    void Deliver();
    void Wait(QWidget* parent, const std::function<void(CProgressDlg&)>& last);
    void Await(CProgressDlg& dialog);

    JobRunner& m_jobs;
    std::deque<std::pair<QPointer<QObject>, std::function<void()>>> m_steps;
    std::shared_ptr<Running> m_running; // null: no call is under way
    bool m_isHeld = false;
    int m_cancelTimeoutMs = 4000;
    QDeadlineTimer m_end{QDeadlineTimer::Forever};
};
