#include "base/files.h"

#include "base/diskwatch.h"
#include "base/givenup.h"
#include "base/jobs.h"
#include "base/memory.h"
#include "base/parallel.h"

#include <QDir>
#include <QFileInfo>
#include <QSaveFile>
#include <cerrno>
#include <filesystem>
#include <sys/stat.h>
#include <sys/uio.h>
#include <unistd.h>
#include <vector>

namespace {

// Copying a large file out of the system's cache takes one core longer than decoding it takes all of them. So all cores
// copy the cached part. The rest is read in order, and a drive that doesn't answer blocks only this thread.
int64_t ReadLarge(QFile& file, char* memory, int64_t size)
{
    constexpr int64_t kPart = 1 << 20;
    std::vector<int64_t> counts(size_t((size + kPart - 1) / kPart));
    const auto sizeOf = [=](int64_t part) { return std::min(kPart, size - part * kPart); };
    ForEachBand(std::ssize(counts), kPart, [&](int64_t first, int64_t last) {
        for (int64_t part = first; part < last; ++part) {
            const iovec place{memory + part * kPart, size_t(sizeOf(part))};
            counts[size_t(part)] = std::max<int64_t>(0, preadv2(file.handle(), &place, 1, part * kPart, RWF_NOWAIT));
        }
    });
    for (int64_t part = 0; part < std::ssize(counts); ++part) {
        const int64_t missing = sizeOf(part) - counts[size_t(part)], end = part * kPart + sizeOf(part);
        if (missing == 0) continue;
        file.seek(end - missing);
        const int64_t count = file.read(memory + end - missing, missing);
        if (count < missing) return count < 0 ? count : end - missing + count; // the file has become shorter
    }
    return size;
}

// Calls memory(size) for the place to read to, and gives the number of bytes that are there.
template <class Memory> int64_t ReadInto(const QString& path, int64_t maxBytes, Memory memory)
{
    QFile file(path);
    OpenForReading(file);
    const int64_t size = file.size();
    if (size > maxBytes) throw Failure("ids_filetoobig", {path});
    constexpr int64_t kLarge = 8 << 20;
    const int64_t count = size < kLarge ? file.read(memory(size), size) : ReadLarge(file, memory(size), size);
    if (count < 0) throw Failure("ids_erropenfile", {path}, file.errorString());
    return count;
}

[[noreturn]] void ThrowNotSaved(const QSaveFile& file, const QString& reason)
{
    throw Failure("ids_savefilefail2", {file.fileName()}, reason);
}

// A disk that runs full first accepts a part, and reports the error only at the next write. The progress counts a byte
// twice: once it is written, and once the disk has it.
void WriteAll(QSaveFile& file, const QByteArray& bytes, Progress& progress)
{
    constexpr qint64 kPart = 1 << 20;
    for (qint64 done = 0; done < bytes.size();) {
        progress.ThrowIfCancelled();
        const qint64 count = file.write(bytes.data() + done, std::min(kPart, bytes.size() - done));
        if (count <= 0) ThrowNotSaved(file, file.errorString());
        done += count;
        DiskWatch::CountPart();
        progress.Report(double(done), 2.0 * double(bytes.size()));
    }
}

// Waits until the disk has all that was written. QSaveFile::commit doesn't report when the rest of its buffer finds no
// room, nor when a network drive, which has accepted everything, can't store it.
void Sync(QSaveFile& file, Progress& progress)
{
    if (!file.flush() && !file.flush()) // only the second one knows why a part of the buffer was left
        ThrowNotSaved(file, file.errorString());
    const int error = SyncInParts(file.handle(), file.size(), [&progress](double fraction) {
        progress.ThrowIfCancelled();
        progress.Report(1 + fraction, 2);
    });
    if (error == ENOSPC || error == EDQUOT || error == EIO) ThrowNotSaved(file, qt_error_string(error));
}

// Somebody else's file stays theirs, or at least their group's: in a shared folder they couldn't open it otherwise.
void KeepOwner(const QSaveFile& file)
{
    struct stat old {};
    if (stat(QFile::encodeName(file.fileName()).constData(), &old) != 0) return;
    if (fchown(file.handle(), old.st_uid, old.st_gid) != 0) std::ignore = fchown(file.handle(), uid_t(-1), old.st_gid);
}

void Replace(const QString& path, Progress& progress, const std::function<void(QSaveFile& file)>& write)
{
    progress.Report(0, 1);
    QSaveFile file(path);
    if (!file.open(QIODevice::WriteOnly)) ThrowNotSaved(file, file.errorString());
    KeepOwner(file);
    write(file);
    Sync(file, progress);
    ThrowIfGivenUp(); // the disk may have blocked for long: by now, somebody may have written a newer file
    if (!file.commit()) ThrowNotSaved(file, qt_error_string(errno)); // Qt has lost that of a name that is too long
    DiskWatch::CountPart();
}

} // namespace

void CheckIsFile(const QString& path)
{
    const QFileInfo info(path);
    if (info.exists() && !info.isFile()) throw Failure("ids_erropenfile", {path});
}

void OpenForReading(QFile& file)
{
    CheckIsFile(file.fileName());
    if (!file.open(QIODevice::ReadOnly)) throw Failure("ids_erropenfile", {file.fileName()}, file.errorString());
}

QByteArray ReadWholeFile(const QString& path, int64_t maxBytes)
{
    QByteArray bytes;
    bytes.truncate(ReadInto(path, maxBytes, [&bytes](int64_t size) {
        CheckMemory(size);
        bytes = QByteArray(size, Qt::Uninitialized);
        return bytes.data();
    }));
    return bytes;
}

FileBlock::FileBlock(const QString& path, int64_t maxBytes)
{
    m_size = size_t(ReadInto(path, maxBytes, [this](int64_t size) {
        constexpr int kRow = 4096;
        m_block = PackedDib(kRow, int(size / kRow) + 1, 8);
        return reinterpret_cast<char*>(m_block.EditBits());
    }));
}

void ReplaceFile(const QString& path, const QByteArray& bytes, Progress* progress)
{
    Progress unseen;
    Progress& report = progress ? *progress : unseen;
    Replace(path, report, [&](QSaveFile& file) { WriteAll(file, bytes, report); });
}

void ReplaceFileInParts(const QString& path, const std::function<void(const WritePart& write)>& content,
                        Progress* progress)
{
    Progress unseen, ofPart;
    Progress& report = progress ? *progress : unseen;
    Replace(path, report, [&](QSaveFile& file) {
        content([&](const QByteArray& bytes) {
            report.ThrowIfCancelled();
            WriteAll(file, bytes, ofPart);
        });
    });
}

void MakeFolder(const QString& path, const char* failureKey)
{
    std::error_code error; // Qt's own way doesn't tell the reason
    std::filesystem::create_directories(QDir(path).filesystemPath(), error);
    if (error) throw Failure(failureKey, {path}, QString::fromLocal8Bit(error.message()));
}

bool SameFile(const QString& a, const QString& b)
{
    const QString realA = QFileInfo(a).canonicalFilePath(), realB = QFileInfo(b).canonicalFilePath();
    if (realA.isEmpty() && realB.isEmpty()) return QDir::cleanPath(a) == QDir::cleanPath(b);
    return realA == realB;
}
