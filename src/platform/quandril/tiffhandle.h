#pragma once

#include <QByteArray>
#include <QString>
#include <span>
#include <tiffio.h>

// A TIFF file to read. Bytes and descriptor must outlive the reading.
struct TiffSource {
    std::span<const uint8_t> bytes;
    int descriptor = -1; // of the open file, where the bytes hold no more than its first directory
};

// A libtiff handle on such a source, or one that writes to memory. Written files are only appended to. Error messages
// of the library are kept for the Failure instead of printed.
class TiffHandle {
public:
    explicit TiffHandle(const TiffSource& source); // reads
    TiffHandle();                                  // writes
    ~TiffHandle();
    TiffHandle(const TiffHandle&) = delete;

    operator TIFF*() const { return m_tiff; }
    QByteArray TakeWritten(); // written since the last call
    size_t Size() const { return m_file.size(); }
    [[noreturn]] void ThrowError() const;

    // A number of the current directory; 0 when it has none.
    template <class T> T Field(uint32_t tag) const
    {
        T value = 0;
        return TIFFGetFieldDefaulted(m_tiff, tag, &value) ? value : T(0);
    }

private:
    void Open(const char* mode);
    static tmsize_t Read(thandle_t handle, void* bytes, tmsize_t count);
    static tmsize_t Write(thandle_t handle, void* bytes, tmsize_t count);
    static toff_t Seek(thandle_t handle, toff_t offset, int whence);
    static toff_t End(thandle_t handle);
    static int Map(thandle_t handle, void** bytes, toff_t* size);

    std::span<const uint8_t> m_file;
    int m_descriptor = -1;
    QByteArray m_written;
    uint64_t m_taken = 0; // bytes written before those
    uint64_t m_position = 0;
    QString m_error;
    TIFF* m_tiff = nullptr;
};
