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
    constexpr off_t kPart = 256 << 10; // as fast as the whole, and a slow disk takes it in a few seconds
    for (off_t at = 0; at < size; at += kPart) {
        if (sync_file_range(file, at, kPart, kWriteAndWait) != 0) {
            if (errno == EINVAL || errno == ENOSYS || errno == ESPIPE) break; // not every file system can do this
            return errno;                                                     // fsync wouldn't tell it again
        }
        DiskWatch::CountPart();
        if (report) report(std::min(1.0, double(at + kPart) / double(size)));
    }
    if (fsync(file) != 0) return errno;
    DiskWatch::CountPart();
    return 0;
}
