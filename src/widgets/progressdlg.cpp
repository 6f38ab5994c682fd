#include "widgets/progressdlg.h"

#include "platform/glossan/glossan.h"

#include <QAbstractEventDispatcher>
#include <QApplication>
#include <QDialogButtonBox>
#include <QKeyEvent>
#include <QLabel>
#include <QProgressBar>
#include <QPushButton>
#include <QScopeGuard>
#include <QThread>
#include <QTimer>
#include <QVBoxLayout>

using namespace Qt::StringLiterals;

namespace {
constexpr int kShowDelayMs = 400, kTypingDelayMs = 3000;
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

CProgressDlg::~CProgressDlg()
{
    if (m_typed.empty()) return;
    // Once the caller has shown the result, which they may be about.
    QWidget* window = parentWidget()->window();
    const auto deliver = [window, keys = std::make_shared<decltype(m_typed)>(std::move(m_typed))] {
        for (const auto& key : *keys)
            if (QWidget* typedIn = window->focusWidget()) QCoreApplication::sendEvent(typedIn, key.get());
    };
    QMetaObject::invokeMethod(window, deliver, Qt::QueuedConnection);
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

void CProgressDlg::LetUserType()
{
    m_isUserTyping = true;
    m_buttons->button(QDialogButtonBox::Cancel)->setFocusPolicy(Qt::NoFocus); // Tab is meant for the next cell
}

bool CProgressDlg::event(QEvent* event)
{
    const bool isKey = event->type() == QEvent::KeyPress && m_isUserTyping; // which the first events come before
    if (!isKey || static_cast<QKeyEvent*>(event)->key() == Qt::Key_Escape) return QDialog::event(event);
    m_typed.emplace_back(event->clone());
    return true;
}

// Those that were held back until now, Qt only finds when it is woken.
void CProgressDlg::DeliverHeldInput()
{
    QAbstractEventDispatcher::instance()->wakeUp();
    QCoreApplication::processEvents();
}

bool CProgressDlg::eventFilter(QObject*, QEvent* event)
{
    m_hasSeenKey |= event->type() == QEvent::KeyPress;
    return false;
}

// Until the desktop has given it the keys, those that are typed are lost. So it doesn't come while the user is typing.
void CProgressDlg::Appear()
{
    if (m_isUserTyping) {
        const QSignalBlocker noRefresh(m_timer);
        qApp->installEventFilter(this);
        DeliverHeldInput();
        qApp->removeEventFilter(this);
        m_since.restart();
        if (std::exchange(m_hasSeenKey, false)) return;
    }
    if (m_timer->isActive()) show();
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
    if (!isVisible() && isInFront && m_since.elapsed() >= (m_isUserTyping ? kTypingDelayMs : kShowDelayMs)) Appear();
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
