#include "base/diskwatch.h"

#include <algorithm>
#include <atomic>
#include <cerrno>
#include <fcntl.h>
#include <unistd.h>

static std::atomic<int64_t> partsWritten = 0;

void DiskWatch::CountPart()
{
    ++partsWritten;
}

bool DiskWatch::IsSilent(std::chrono::milliseconds timeout)
{
    const int64_t parts = partsWritten;
    const bool isSilent = std::exchange(m_parts, parts) == parts;
    if (!isSilent) m_since.start();
    return isSilent && m_since.hasExpired(timeout.count());
}

int SyncInParts(int file, int64_t size, const std::function<void(double fraction)>& report)
{
    constexpr unsigned kWriteAndWait = SYNC_FILE_RANGE_WAIT_BEFORE | SYNC_FILE_RANGE_WRITE | SYNC_FILE_RANGE_WAIT_AFTER;
    constexpr off_t kLargestPart = 4 << 20; // as fast as the whole, but may take a slow disk half a minute
    constexpr qint64 kQuick = 100;          // milliseconds
    off_t part = 256 << 10;
    QElapsedTimer time;
    time.start();
    for (off_t at = 0; at < size;) {
        if (sync_file_range(file, at, part, kWriteAndWait) != 0) {
            if (errno == EINVAL || errno == ENOSYS || errno == ESPIPE) break; // not every file system can do this
            return errno;                                                     // fsync wouldn't tell it again
        }
        DiskWatch::CountPart();
        at += part;
        if (report) report(std::min(1.0, double(at) / double(size)));
        if (time.restart() < kQuick) part = std::min(2 * part, kLargestPart);
    }
    if (fsync(file) != 0) return errno;
    DiskWatch::CountPart();
    return 0;
}
