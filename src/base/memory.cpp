#include "base/memory.h"

#include "base/failure.h"

#include <QFile>
#include <atomic>

namespace {
constexpr int64_t kMegabyte = 1 << 20;
constexpr int64_t kMinChecked = 16 * kMegabyte; // worth the 0.1 ms that asking takes
constexpr int64_t kVeryLarge = 256 * kMegabyte; // for a thread in the background
constexpr int64_t kReserve = 128 * kMegabyte;   // left for the rest of the program

constexpr int64_t kReal = -1;
std::atomic<int64_t> simulatedMemory = kReal;

std::mutex grantMutex;
int64_t granted = 0; // in large blocks

std::mutex backgroundMutex; // held by the thread that has very large blocks
thread_local BackgroundMemory* background = nullptr;

QByteArray ReadSmallFile(const QByteArray& path)
{
    QFile file(QString::fromUtf8(path));
    return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
}

// The number behind a label, such as "MemAvailable:"; 0 when there is none.
int64_t NumberAfter(const QByteArray& text, QByteArrayView label)
{
    const qsizetype at = text.indexOf(label);
    return at < 0 ? 0 : std::atoll(text.constData() + at + label.size());
}

int64_t AvailableInCgroup(const QByteArray& folder)
{
    const QByteArray limit = ReadSmallFile(folder + "/memory.max");
    if (limit.isEmpty() || limit.startsWith("max")) return INT64_MAX;
    const QByteArray statistics = ReadSmallFile(folder + "/memory.stat");
    const int64_t cached = NumberAfter(statistics, "\ninactive_file ") + NumberAfter(statistics, "\nactive_file ");
    return std::max<int64_t>(0, limit.toLongLong() - ReadSmallFile(folder + "/memory.current").toLongLong() + cached);
}

// Each group above the program's own may have a limit, too.
int64_t AvailableInCgroups()
{
    static const QByteArray own = [] {
        const QByteArray groups = ReadSmallFile("/proc/self/cgroup");
        const qsizetype at = groups.indexOf("0::/");
        return at < 0 ? QByteArray() : groups.sliced(at + 3).split('\n').first();
    }();
    int64_t left = INT64_MAX;
    for (QByteArray group = own; group.size() > 1; group.truncate(group.lastIndexOf('/')))
        left = std::min(left, AvailableInCgroup("/sys/fs/cgroup" + group));
    return std::min(left, AvailableInCgroup("/sys/fs/cgroup"));
}

int64_t Available(bool withSwap)
{
    if (simulatedMemory != kReal) return simulatedMemory;
    const QByteArray machine = ReadSmallFile("/proc/meminfo");
    const int64_t swap = withSwap ? NumberAfter(machine, "SwapFree:") : 0;
    return std::min((NumberAfter(machine, "MemAvailable:") + swap) * 1024, AvailableInCgroups());
}

// Memory that was reserved but not yet filled still counts as free for the system.
int64_t UnfilledReservations()
{
    const QByteArray program = ReadSmallFile("/proc/self/status");
    return std::max<int64_t>(0, granted - 1024 * (NumberAfter(program, "RssAnon:") + NumberAfter(program, "VmSwap:")));
}
} // namespace

int64_t AvailableMemory()
{
    return Available(false);
}

bool GrantMemory(int64_t bytes)
{
    if (bytes < kMinChecked) return true;
    if (background && bytes >= kVeryLarge && !background->m_turn.owns_lock()) background->m_turn.lock();
    const std::lock_guard lock(grantMutex);
    const int64_t free = Available(true) - UnfilledReservations() - kReserve; // swap counts, too
    if (bytes > (background ? free / 2 : free)) return false;
    granted += bytes;
    return true;
}

void ReturnMemory(int64_t bytes)
{
    if (bytes < kMinChecked) return;
    const std::lock_guard lock(grantMutex);
    granted -= bytes;
}

void CheckMemory(int64_t bytes)
{
    if (!GrantMemory(bytes)) throw Failure("ids_memory");
    ReturnMemory(bytes);
}

BackgroundMemory::BackgroundMemory() : m_turn(backgroundMutex, std::defer_lock)
{
    background = this;
}

BackgroundMemory::~BackgroundMemory()
{
    background = nullptr;
}

void SimulateAvailableMemory(std::optional<int64_t> bytes)
{
    simulatedMemory = bytes.value_or(kReal);
}
