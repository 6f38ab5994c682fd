#pragma once

#include "base/failure.h"
#include "base/packeddib.h"

#include <QByteArray>
#include <QString>
#include <functional>

class QFile;

// For every file that comes from outside. Throws a Failure for one that can't be read, and for pipes and devices: they
// have no end, and opening one may already wait for ever.
void OpenForReading(QFile& file);
void CheckIsFile(const QString& path); // for libraries that open it themselves

// Whole files. Both throw a Failure that names the path and says why.
QByteArray ReadWholeFile(const QString& path, int64_t maxBytes = int64_t(1) << 31);

// The same for files as large as pictures: fresh memory costs more than the reading, so this takes a picture's block,
// which is kept for the next one.
class FileBlock {
public:
    FileBlock(const QString& path, int64_t maxBytes);
    std::span<const uint8_t> Bytes() const { return {m_block.Bits(), m_size}; }

private:
    PackedDib m_block;
    size_t m_size = 0;
};

// Writes beside the old file and takes its place only when everything is on disk, so a failure leaves the old one.
void ReplaceFile(const QString& path, const QByteArray& bytes);
// The same for what is too long to be held in memory: content is given a function that writes a part of it.
using WritePart = std::function<void(const QByteArray& bytes)>;
void ReplaceFileInParts(const QString& path, const std::function<void(const WritePart& write)>& content);

// Makes a folder with those above it, if need be. The Failure with this key names the path and says why it can't be.
void MakeFolder(const QString& path, const char* failureKey = "ids_errfolder");

// The same file, however its path is written. Paths that don't exist are compared as text.
bool SameFile(const QString& a, const QString& b);

// Runs what makes sense of a file's content. A Failure of it that names no file gets this one's name.
template <class Read> auto ForFile(const QString& path, Read read)
{
    try {
        return read();
    } catch (const Failure& failure) {
        if (!failure.Arguments().isEmpty()) throw;
        throw Failure(failure.Key(), {path}, failure.Detail());
    }
}
