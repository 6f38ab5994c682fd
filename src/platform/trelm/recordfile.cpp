#include "platform/trelm/recordfile.h"

#include "base/diskwatch.h"
#include "base/failure.h"

#include <QFile>
#include <cerrno>
#include <fcntl.h>
#include <sys/resource.h>
#include <sys/statvfs.h>
#include <unistd.h>

namespace {
constexpr int64_t kReserveStep = 32 << 20;

// The Failure has no path: the caller adds it to the message.
[[noreturn]] void ThrowWriteError(int error)
{
    if (error == EEXIST) throw Failure("ids_recordexists");
    if (error == ENOSPC || error == EDQUOT || error == EFBIG) throw Failure("ids_recorddiskfull");
    throw SystemFailure(error);
}

// The maximum file size by the user's resource limit (RLIMIT_FSIZE). Writing beyond it would end the program.
int64_t MaxFileSize()
{
    rlimit limit;
    if (getrlimit(RLIMIT_FSIZE, &limit) != 0 || limit.rlim_cur > rlim_t(INT64_MAX)) return INT64_MAX;
    return int64_t(limit.rlim_cur);
}

// Allocates disk space without growing the file. Returns an errno value.
int Preallocate(int file, int64_t from, int64_t to)
{
    while (fallocate(file, FALLOC_FL_KEEP_SIZE, from, to - from) != 0) {
        if (errno == EINTR) continue;
        if (errno != EOPNOTSUPP && errno != ENOSYS) return errno;
        struct statvfs disk; // no preallocation: at least check the free space
        if (fstatvfs(file, &disk) != 0) return errno;
        return int64_t(disk.f_bavail) * int64_t(disk.f_frsize) < to - from ? ENOSPC : 0;
    }
    return 0;
}
} // namespace

RecordFile::RecordFile(const QString& path)
    : m_path(path), m_file(open(QFile::encodeName(path).constData(), O_RDWR | O_CREAT | O_EXCL | O_CLOEXEC, 0666))
{
    if (m_file < 0) ThrowWriteError(errno);
    DiskWatch::CountPart();
}

RecordFile::~RecordFile()
{
    if (m_file >= 0) close(m_file);
}

void RecordFile::Reserve(int64_t bytes)
{
    const int64_t end = m_size + bytes;
    if (end > MaxFileSize()) ThrowWriteError(EFBIG);
    if (end <= m_reserved) return;
    // In large steps; where these don't fit any more, just what is needed.
    int64_t reserved = std::max(end, m_reserved + kReserveStep);
    int error = Preallocate(m_file, m_reserved, reserved);
    if (error != 0) error = Preallocate(m_file, m_reserved, reserved = end);
    if (error != 0) ThrowWriteError(error);
    m_reserved = reserved;
}

void RecordFile::Write(std::span<const uint8_t> bytes)
{
    while (!bytes.empty()) {
        const ssize_t written = pwrite(m_file, bytes.data(), bytes.size(), m_position);
        if (written < 0 && errno == EINTR) continue;
        if (written < 0) ThrowWriteError(errno);
        bytes = bytes.subspan(size_t(written));
        m_position += written;
        m_size = std::max(m_size, m_position);
        DiskWatch::CountPart();
    }
}

void RecordFile::Read(int64_t position, std::span<uint8_t> bytes) const
{
    const ssize_t count = pread(m_file, bytes.data(), bytes.size(), position);
    if (count != ssize_t(bytes.size())) ThrowWriteError(count < 0 ? errno : EIO);
}

void RecordFile::BeginSync()
{
    sync_file_range(m_file, 0, 0, SYNC_FILE_RANGE_WRITE);
}

void RecordFile::Sync()
{
    if (const int error = SyncInParts(m_file, m_size); error != 0) ThrowWriteError(error);
}

void RecordFile::Close()
{
    const int cut = ftruncate(m_file, m_size); // gives back what was reserved and not needed
    const int error = cut != 0 ? errno : 0;
    const int closed = close(std::exchange(m_file, -1));
    if (closed != 0) ThrowWriteError(errno);
    if (error != 0) ThrowWriteError(error);
    DiskWatch::CountPart();
}

void RecordFile::Remove()
{
    QFile::remove(m_path);
}

bool RecordFile::Exists() const
{
    // In a folder that may no longer be looked into, or on a drive that has failed, it is still there.
    return access(QFile::encodeName(m_path).constData(), F_OK) == 0 || (errno != ENOENT && errno != ENOTDIR);
}
