#include "app/termination.h"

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
} // namespace

TerminationWatch::TerminationWatch(std::function<void()> terminate)
{
    SetHandler(SIGXFSZ, [](int) {}); // not SIG_IGN, which the programs that we start would inherit
    if (EventFile() < 0) return;
    m_notifier.setSocket(EventFile());
    m_notifier.setEnabled(true);
    QObject::connect(&m_notifier, &QSocketNotifier::activated, [terminate = std::move(terminate)] {
        eventfd_t count = 0;
        if (eventfd_read(EventFile(), &count) == 0) terminate();
    });
    for (const int signal : kEndingSignals)
        SetHandler(signal, OnEndingSignal, SA_RESETHAND);
}

TerminationWatch::~TerminationWatch()
{
    for (const int signal : kEndingSignals)
        SetHandler(signal, SIG_DFL);
}
