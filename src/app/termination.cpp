#include "app/termination.h"

#include "base/diskwatch.h"

#include <QApplication>
#include <QDialog>
#include <atomic>
#include <cerrno>
#include <condition_variable>
#include <csignal>
#include <ctime>
#include <mutex>
#include <sys/eventfd.h>
#include <unistd.h>

namespace {
constexpr int kEndingSignals[] = {SIGTERM, SIGINT, SIGHUP};

// Never closed: a handler may be running on any thread.
int EventFile()
{
    static const int file = eventfd(0, EFD_CLOEXEC | EFD_NONBLOCK);
    return file;
}

// What the starter of the program has set to be ignored, as nohup does, stays so.
void SetHandler(int signal, void (*handler)(int))
{
    struct sigaction action {};
    if (sigaction(signal, nullptr, &action) != 0 || action.sa_handler == SIG_IGN) return;
    action.sa_handler = handler;
    action.sa_flags = SA_RESTART;
    sigaction(signal, &action, nullptr);
}

std::atomic<time_t> unseenSince = 0; // the first signal that the window's thread hasn't seen yet
std::atomic<bool> isEnding = false; // images are being rescued, which takes long on a slow disk, and gives up by itself

// A terminal that closes and a session that ends send the same signal several times at once. Only one that comes much
// later is of somebody who has waited in vain.
void OnEndingSignal(int signal)
{
    constexpr time_t kTimeToReact = 5;
    const int error = errno;
    timespec now{};
    clock_gettime(CLOCK_MONOTONIC, &now);
    time_t since = 0;
    const bool isFirst = unseenSince.compare_exchange_strong(since, now.tv_sec);
    if (!isFirst && !isEnding && now.tv_sec - since >= kTimeToReact) {
        SetHandler(signal, SIG_DFL);
        raise(signal); // comes when this function returns
    }
    eventfd_write(EventFile(), 1);
    errno = error;
}

// exit() destroys what belongs to the calling thread first, while all the rest is still there.
struct ExitHook {
    ~ExitHook()
    {
        isEnding = true;
        if (action) action();
    }
    std::function<void()> action;
};
thread_local ExitHook exitHook;

std::atomic<pid_t> watchedProcess = 0;

// The desktop's own dialogs for files, colors and fonts have an event loop that QApplication::exit() doesn't end. One
// may also come up afterwards, when a question about the chosen file has been closed.
void CloseDesktopDialogs()
{
    for (QWidget* window : QApplication::topLevelWidgets())
        if (auto* dialog = qobject_cast<QDialog*>(window);
            dialog && dialog->isVisible() && dialog->testAttribute(Qt::WA_DontShowOnScreen))
            dialog->reject();
}
} // namespace

// The C library's function. GTK calls it in place of exit() when the display is gone, and so does Qt under Wayland,
// often on a thread of its own, too: that one waits here until the window's thread has saved all. A child process that
// can't start another program calls it as well.
extern "C" void _exit(int code)
{
    static bool isExiting = false; // on the window's thread, where another call ends the program at once
    if (getpid() == watchedProcess && gettid() == getpid() && !std::exchange(isExiting, true)) std::exit(code);
    if (getpid() == watchedProcess && gettid() != getpid()) {
        QMetaObject::invokeMethod(
            qApp, [code] { _exit(code); }, Qt::QueuedConnection);
        while (watchedProcess != 0)
            std::this_thread::sleep_for(std::chrono::milliseconds(10));
    }
    std::_Exit(code);
}

TerminationWatch::TerminationWatch(QWidget& window, std::function<void(bool)> terminate, std::function<void()> exits)
    : m_window(&window), m_terminate(std::move(terminate))
{
    qApp->installEventFilter(this);
    isEnding = false;
    exitHook.action = std::move(exits);
    watchedProcess = getpid();
    // A file that may not grow, and a terminal that is gone when Qt reports a lost display, are no reason to end.
    for (const int signal : {SIGXFSZ, SIGPIPE})
        SetHandler(signal, [](int) {}); // not SIG_IGN, which the programs that we start would inherit
    if (EventFile() < 0) return;
    m_notifier.setSocket(EventFile());
    m_notifier.setEnabled(true);
    connect(&m_notifier, &QSocketNotifier::activated, this, [this] {
        eventfd_t count = 0;
        if (eventfd_read(EventFile(), &count) != 0) return;
        unseenSince = 0;
        isEnding = true;
        m_terminate(false);
        CloseDesktopDialogs();
    });
    for (const int signal : kEndingSignals)
        SetHandler(signal, OnEndingSignal);
}

TerminationWatch::~TerminationWatch()
{
    watchedProcess = 0;
    exitHook.action = nullptr;
    for (const int signal : kEndingSignals)
        SetHandler(signal, SIG_DFL);
}

// Qt would close the window, which asks. It sends the same after the user has closed it.
bool TerminationWatch::eventFilter(QObject* watched, QEvent* event)
{
    if (isEnding && event->type() == QEvent::Show)
        QMetaObject::invokeMethod(this, &CloseDesktopDialogs, Qt::QueuedConnection);
    if (event->type() != QEvent::Quit || watched != qApp || !m_window || !m_window->isVisible()) return false;
    isEnding = true;
    m_terminate(true);
    CloseDesktopDialogs();
    return true;
}

EndWatch::EndWatch(std::function<void()> giveUp, std::chrono::milliseconds timeout)
{
    constexpr int kLooks = 20;
    m_events.start(timeout / kLooks);
    clockid_t work{}; // runs only while the thread does something, if only between two answers of a drive
    pthread_getcpuclockid(pthread_self(), &work);
    m_thread = std::jthread([=, giveUp = std::move(giveUp)](const std::stop_token& stop) {
        std::mutex mutex;
        std::unique_lock lock(mutex);
        std::condition_variable_any wake;
        DiskWatch disk;
        timespec before{};
        for (int idleLooks = 0; !disk.IsSilent(timeout) || idleLooks < kLooks;) {
            if (wake.wait_for(lock, stop, timeout / kLooks, [&stop] { return stop.stop_requested(); })) return;
            timespec now{};
            clock_gettime(work, &now);
            const bool isIdle = now.tv_sec == before.tv_sec && now.tv_nsec == before.tv_nsec;
            idleLooks = isIdle ? idleLooks + 1 : 0;
            before = now;
        }
        giveUp();
    });
}
