#pragma once

#include "base/failure.h"
#include "base/packeddib.h"

#include <QByteArray>
#include <QString>
#include <functional>

class Progress;
class QFile;

// Opens a file that comes from outside. Throws a Failure if it can't be read, and for pipes and devices: they have no
// end, and merely opening one can block for ever.
void OpenForReading(QFile& file);
void CheckIsFile(const QString& path); // for libraries that open it themselves

// Whole files. Both throw a Failure that names the path and says why.
QByteArray ReadWholeFile(const QString& path, int64_t maxBytes = int64_t(1) << 31);

// The same for large files: reads into a pooled pixel buffer, since allocating fresh memory would take longer than
// reading.
class FileBlock {
public:
    FileBlock(const QString& path, int64_t maxBytes);
    std::span<const uint8_t> Bytes() const { return {m_block.Bits(), m_size}; }

private:
    PackedDib m_block;
    size_t m_size = 0;
};

// Replaces a file atomically: writes a new one beside it and renames that once it is complete on the disk. After a
// failure, the old file is still there. A progress tells how much the disk has: so it is seen to work, however slow it
// is.
void ReplaceFile(const QString& path, const QByteArray& bytes, Progress* progress = nullptr);
// The same for content that is too long for the memory: content calls write for each part. It reports the first half of
// the progress.
using WritePart = std::function<void(const QByteArray& bytes)>;
void ReplaceFileInParts(const QString& path, const std::function<void(const WritePart& write)>& content,
                        Progress* progress = nullptr);

// Creates a folder and its missing parents. Throws a Failure with this key, the path and the reason.
void MakeFolder(const QString& path, const char* failureKey = "ids_errfolder");

// Whether two paths lead to the same file. If there is none, the paths are compared as text.
bool SameFile(const QString& a, const QString& b);

// Runs a parser. If it throws a Failure that names no file, this path is added.
template <class Read> auto ForFile(const QString& path, Read read)
{
    try {
        return read();
    } catch (const Failure& failure) {
        if (!failure.Arguments().isEmpty()) throw;
        throw Failure(failure.Key(), {path}, failure.Detail());
    }
}
