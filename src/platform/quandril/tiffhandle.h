#pragma once

#include <QByteArray>
#include <QString>
#include <span>
#include <tiffio.h>

// libtiff on a file in memory. Written files only grow. What it says about errors is kept for the Failure instead of
// printed.
class TiffHandle {
public:
    explicit TiffHandle(std::span<const uint8_t> file); // reads; the file has to stay
    TiffHandle();                                       // writes
    ~TiffHandle();
    TiffHandle(const TiffHandle&) = delete;

    operator TIFF*() const { return m_tiff; }
    QByteArray TakeWritten(); // since the last time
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
    QByteArray m_written;
    uint64_t m_taken = 0; // bytes written before those
    uint64_t m_position = 0;
    QString m_error;
    TIFF* m_tiff = nullptr;
};
