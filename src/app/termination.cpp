#include "app/termination.h"

#include <QApplication>
#include <cerrno>
#include <csignal>
#include <sys/eventfd.h>

namespace {
constexpr int kEndingSignals[] = {SIGTERM, SIGINT, SIGHUP};

// Never closed: a handler may be running on any thread.
int EventFile()
{
    static const int file = eventfd(0, EFD_CLOEXEC | EFD_NONBLOCK);
    return file;
}

void OnEndingSignal(int)
{
    const int error = errno;
    eventfd_write(EventFile(), 1);
    errno = error;
}

// What the starter of the program has set to be ignored, as nohup does, stays so.
void SetHandler(int signal, void (*handler)(int), unsigned flags = 0)
{
    struct sigaction action {};
    if (sigaction(signal, nullptr, &action) != 0 || action.sa_handler == SIG_IGN) return;
    action.sa_handler = handler;
    action.sa_flags = int(flags | SA_RESTART);
    sigaction(signal, &action, nullptr);
}

void SetHandlers()
{
    for (const int signal : kEndingSignals)
        SetHandler(signal, OnEndingSignal, SA_RESETHAND);
}
} // namespace

TerminationWatch::TerminationWatch(QWidget& window, std::function<void()> terminate)
    : m_window(&window), m_terminate(std::move(terminate))
{
    qApp->installEventFilter(this);
    SetHandler(SIGXFSZ, [](int) {}); // not SIG_IGN, which the programs that we start would inherit
    if (EventFile() < 0) return;
    m_notifier.setSocket(EventFile());
    m_notifier.setEnabled(true);
    connect(&m_notifier, &QSocketNotifier::activated, this, [this] {
        eventfd_t count = 0;
        if (eventfd_read(EventFile(), &count) != 0) return;
        SetHandlers(); // again
        m_terminate();
    });
    SetHandlers();
}

TerminationWatch::~TerminationWatch()
{
    for (const int signal : kEndingSignals)
        SetHandler(signal, SIG_DFL);
}

// Qt would close the window, which asks. It sends the same after the user has closed it.
bool TerminationWatch::eventFilter(QObject* watched, QEvent* event)
{
    if (event->type() != QEvent::Quit || watched != qApp || !m_window || !m_window->isVisible()) return false;
    m_terminate();
    return true;
}
