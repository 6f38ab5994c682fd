/*
 * Runs libtiff on a file in memory, on an open descriptor, or on a growing buffer when writing.
 * Open hands the object itself to the library, whose calls come back through Read, Write, Seek,
 * End and Map. Written bytes can be taken away in pieces, while m_taken keeps the offsets counting
 * as in one whole file. The first error message is kept for ThrowError.
 */
#include "platform/quandril/tiffhandle.h"

#include "platform/quandril/codec.h"

#include <cstdarg>
#include <cstdio>
#include <cstring>
#include <unistd.h>

TiffHandle::TiffHandle(const TiffSource& source) : m_file(source.bytes), m_descriptor(source.descriptor)
{
    Open("r");
}

TiffHandle::TiffHandle()
{
    Open("w");
}

void TiffHandle::Open(const char* mode)
{
    const auto keepError = [](TIFF*, void* handle, const char*, const char* format, va_list arguments) {
        char text[256];
        std::vsnprintf(text, sizeof(text), format, arguments);
        if (QString& error = static_cast<TiffHandle*>(handle)->m_error; error.isEmpty())
            error = QString::fromLatin1(text);
        return 1; // nobody else needs to hear of it
    };
    const auto ignoreWarning = [](TIFF*, void*, const char*, const char*, va_list) { return 1; };

    const std::unique_ptr<TIFFOpenOptions, decltype(&TIFFOpenOptionsFree)> options(TIFFOpenOptionsAlloc(),
                                                                                   TIFFOpenOptionsFree);
    TIFFOpenOptionsSetErrorHandlerExtR(options.get(), keepError, this);
    TIFFOpenOptionsSetWarningHandlerExtR(options.get(), ignoreWarning, this);
    // The library keeps this pointer, so the object must stay where it is.
    m_tiff = TIFFClientOpenExt(
        "", mode, this, Read, Write, Seek, [](thandle_t) { return 0; }, End, Map, [](thandle_t, void*, toff_t) {},
        options.get());
    if (!m_tiff) ThrowError();
}

TiffHandle::~TiffHandle()
{
    // libtiff may still flush through Write here, so the members it uses must be alive. What it
    // appends then is lost.
    TIFFCleanup(m_tiff);
}

QByteArray TiffHandle::TakeWritten()
{
    m_taken += uint64_t(m_written.size());
    return std::exchange(m_written, {});
}

void TiffHandle::ThrowError() const
{
    ThrowDamaged(m_error);
}

tmsize_t TiffHandle::Read(thandle_t handle, void* bytes, tmsize_t count)
{
    auto& self = *static_cast<TiffHandle*>(handle);
    // The size of the span counts as the file's, even with a descriptor. Without this test the
    // subtraction below would wrap.
    if (self.m_position >= self.m_file.size()) return 0;
    size_t taken = std::min(size_t(count), self.m_file.size() - self.m_position);
    // pread gets the position with each call, so handles of several threads can share a
    // descriptor. A failed read counts as 0 bytes.
    if (self.m_descriptor < 0)
        std::memcpy(bytes, self.m_file.data() + self.m_position, taken);
    else
        taken = size_t(std::max<ssize_t>(0, pread(self.m_descriptor, bytes, taken, off_t(self.m_position))));
    self.m_position += taken;
    return tmsize_t(taken);
}

tmsize_t TiffHandle::Write(thandle_t handle, void* bytes, tmsize_t count)
{
    static_cast<TiffHandle*>(handle)->m_written.append(static_cast<const char*>(bytes), count);
    return count;
}

toff_t TiffHandle::Seek(thandle_t handle, toff_t offset, int whence)
{
    auto& self = *static_cast<TiffHandle*>(handle);
    const toff_t start = whence == SEEK_SET ? 0 : whence == SEEK_CUR ? self.m_position : End(handle);
    return self.m_position = start + offset;
}

toff_t TiffHandle::End(thandle_t handle)
{
    const auto& self = *static_cast<TiffHandle*>(handle);
    return self.m_file.size() + self.m_taken + uint64_t(self.m_written.size());
}

int TiffHandle::Map(thandle_t handle, void** bytes, toff_t* size)
{
    const auto& self = *static_cast<TiffHandle*>(handle);
    // 0 means that nothing is mapped, so the library falls back on Read.
    if (self.m_descriptor >= 0) return 0;
    *bytes = const_cast<uint8_t*>(self.m_file.data()); // the library only reads it
    *size = self.m_file.size();
    return 1;
}
