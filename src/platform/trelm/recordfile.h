#pragma once

#include <QString>
#include <cstdint>
#include <span>

// The file that a recording is written into. It is always a new one. Space is preallocated, so that a full disk still
// takes the trailer without which a video can't be played.
class RecordFile {
public:
    explicit RecordFile(const QString& path); // throws a Failure, also when there is such a file already
    ~RecordFile();
    RecordFile(const RecordFile&) = delete;

    // Throws a Failure when the disk has no space for this many bytes beyond the end of the file.
    void Reserve(int64_t bytes);
    void Write(std::span<const uint8_t> bytes); // at the position, which moves on
    void Seek(int64_t position) { m_position = position; }
    void Read(int64_t position, std::span<uint8_t> bytes) const; // all of which are there

    void BeginSync(); // so that Sync, which returns when everything is on the disk, won't take long
    void Sync();

    int64_t Position() const { return m_position; }
    int64_t Size() const { return m_size; }
    void Close(); // throws a Failure on a deferred write error
    void Remove();
    bool Exists() const; // somebody may have deleted or moved it while it was written

private:
    const QString m_path;
    int m_file;
    int64_t m_position = 0;
    int64_t m_size = 0;
    int64_t m_reserved = 0;
};
