#pragma once

#include "base/jobs.h"

#include <QDialog>
#include <QElapsedTimer>

class QDialogButtonBox;
class QLabel;
class QProgressBar;
class QTimer;

// The one way to wait for long work: shows how far it is, with Cancel. It appears only when the work takes longer than
// a moment, and goes with Finish or its own end.
class CProgressDlg : public QDialog {
    Q_OBJECT
public:
    CProgressDlg(QWidget* parent, const QString& what,
                 std::shared_ptr<Progress> progress = std::make_shared<Progress>());

    Progress& GetProgress() const { return *m_progress; }
    void SetText(const QString& what);
    void SetDelay(std::chrono::milliseconds delay) { m_delay = delay; } // after which it appears
    void ForbidCancel();                                                // for work whose data would be lost
    void Finish();
    void reject() override; // cancels the work; the dialog stays until that has ended

    // Returns once done() is true. Windows go on painting meanwhile; mouse and keys reach only this dialog.
    void WaitUntil(const std::function<bool()>& done);
    static bool IsWaiting(); // somewhere on the stack

    // Runs work(progress) as a job and waits for it. Gives its value, or throws what it threw: Cancelled after Cancel.
    template <class Work> auto Run(JobRunner& jobs, Work work)
    {
        using Value = decltype(work(*m_progress));
        if constexpr (std::is_void_v<Value>) {
            RunJob(jobs, std::move(work));
        } else {
            const auto value = std::make_shared<std::optional<Value>>();
            RunJob(jobs,
                   [value, work = std::move(work)](Progress& progress) mutable { value->emplace(work(progress)); });
            return std::move(**value);
        }
    }

signals:
    void Polling(); // before each refresh: for work whose progress has to be fetched

private:
    void RunJob(JobRunner& jobs, std::function<void(Progress&)> work);
    void Refresh();

    std::shared_ptr<Progress> m_progress;
    QLabel* m_what;
    QProgressBar* m_bar;
    QDialogButtonBox* m_buttons;
    QTimer* m_timer;
    QElapsedTimer m_since;
    std::chrono::milliseconds m_delay{400};
    const int m_loopLevel; // of the event loops, when the work began
    bool m_cancellable = true;
};

// A single job behind a progress dialog of its own.
template <class Work> auto RunWithProgress(JobRunner& jobs, QWidget* parent, const QString& what, Work work)
{
    return CProgressDlg(parent, what).Run(jobs, std::move(work));
}
