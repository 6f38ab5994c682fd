#include "widgets/progressdlg.h"

#include "platform/glossan/glossan.h"

#include <QCoreApplication>
#include <QDialogButtonBox>
#include <QLabel>
#include <QProgressBar>
#include <QPushButton>
#include <QScopeGuard>
#include <QThread>
#include <QTimer>
#include <QVBoxLayout>

using namespace Qt::StringLiterals;

namespace {
constexpr int kRefreshMs = 50;
int waits = 0; // one may begin inside another
} // namespace

CProgressDlg::CProgressDlg(QWidget* parent, const QString& what, std::shared_ptr<Progress> progress)
    : QDialog(parent), m_progress(std::move(progress)), m_what(new QLabel(what)), m_bar(new QProgressBar),
      m_buttons(new QDialogButtonBox(QDialogButtonBox::Cancel)), m_timer(new QTimer(this)),
      m_loopLevel(QThread::currentThread()->loopLevel())
{
    setWindowModality(Qt::WindowModal);
    setWindowTitle(u"Progress"_s);
    auto* layout = new QVBoxLayout(this);
    m_what->setWordWrap(true);
    layout->addWidget(m_what);
    m_bar->setMinimumWidth(fontMetrics().averageCharWidth() * 60);
    layout->addWidget(m_bar);
    connect(m_buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
    layout->addWidget(m_buttons);
    // It comes up while the user types: Enter or Space were meant for something else.
    m_buttons->button(QDialogButtonBox::Cancel)->setAutoDefault(false);
    setFocusPolicy(Qt::StrongFocus);
    setFocus();
    glossan_dialog(this, "IDD_PROGRESS");

    m_since.start();
    connect(m_timer, &QTimer::timeout, this, &CProgressDlg::Refresh);
    m_timer->start(kRefreshMs);
}

void CProgressDlg::SetText(const QString& what)
{
    if (!m_progress->IsCancelled()) m_what->setText(what);
}

void CProgressDlg::ForbidCancel()
{
    m_cancellable = false;
    m_buttons->hide();
    setWindowFlag(Qt::WindowCloseButtonHint, false);
}

void CProgressDlg::Refresh()
{
    emit Polling();
    if (!m_timer->isActive()) return; // that was the end
    const double fraction = m_progress->Fraction();
    m_bar->setRange(0, fraction < 0 ? 0 : 100); // without a range it is a busy indicator
    m_bar->setValue(int(fraction * 100));
    // A message that has come since would lie below this dialog, and couldn't be closed.
    const bool isInFront = QThread::currentThread()->loopLevel() <= m_loopLevel;
    if (!isVisible() && isInFront && m_since.hasExpired(m_delay.count())) show();
}

void CProgressDlg::Finish()
{
    m_timer->stop();
    hide();
}

void CProgressDlg::reject()
{
    if (!m_cancellable) return;
    SetText(glossan_string("ids_cancelling"));
    m_progress->Cancel();
    m_buttons->setEnabled(false);
}

// Sleeps until the next event; the refresh timer bounds how long a condition that posts none goes unseen.
void CProgressDlg::WaitUntil(const std::function<bool()>& done)
{
    ++waits;
    const QScopeGuard end([] { --waits; });
    while (!done()) {
        const auto input = isVisible() ? QEventLoop::AllEvents : QEventLoop::ExcludeUserInputEvents;
        QCoreApplication::processEvents(input | QEventLoop::WaitForMoreEvents);
    }
}

bool CProgressDlg::IsWaiting()
{
    return waits > 0;
}

void CProgressDlg::RunJob(JobRunner& jobs, std::function<void(Progress&)> work)
{
    std::optional<JobResult<bool>> result;
    jobs.Run(
        this,
        [progress = m_progress, work = std::move(work)](Progress&) {
            progress->ThrowIfCancelled();
            work(*progress);
            return true;
        },
        [&result](JobResult<bool> finished) { result = std::move(finished); });
    WaitUntil([&result] { return result.has_value(); });
    result->Take();
}
