#pragma once

#include "base/failure.h"

#include <QString>
#include <linux/videodev2.h>

// The system calls that the cameras use; tests replace them. Calls return 0 or more, or a negative errno value.
class VideoKernel {
public:
    virtual ~VideoKernel() = default;
    virtual int Open(const QString& path) = 0; // the file descriptor
    virtual void Close(int file) = 0;
    virtual int Control(int file, unsigned long request, void* data) = 0;
    virtual uint8_t* Map(int file, size_t length, int64_t offset) = 0; // null when it can't
    virtual void Unmap(uint8_t* memory, size_t length) = 0;
    virtual int Poll(int file, int milliseconds) = 0; // poll's revents; 0 on timeout
};
VideoKernel& SystemKernel();

// An open device. Its calls may come from several threads.
class DeviceFile {
public:
    DeviceFile(VideoKernel& kernel, const QString& path); // throws a Failure
    ~DeviceFile() { m_kernel.Close(m_file); }
    DeviceFile(const DeviceFile&) = delete;

    // TryIoctl returns whether it succeeded; Ioctl throws a Failure.
    template <class Data> bool TryIoctl(unsigned long request, Data& data) const
    {
        return m_kernel.Control(m_file, request, &data) >= 0;
    }
    template <class Data> int IoctlError(unsigned long request, Data& data) const // 0: none
    {
        return std::max(0, -m_kernel.Control(m_file, request, &data));
    }
    template <class Data> void Ioctl(unsigned long request, Data& data) const
    {
        const int answer = m_kernel.Control(m_file, request, &data);
        if (answer < 0) Throw(-answer);
    }

    uint8_t* Map(size_t length, int64_t offset) const { return m_kernel.Map(m_file, length, offset); }
    void Unmap(uint8_t* memory, size_t length) const { m_kernel.Unmap(memory, length); }
    int Poll(int milliseconds) const { return m_kernel.Poll(m_file, milliseconds); }

    const QString& Name() const { return m_name; } // of the camera
    bool Streams() const { return m_streams; }     // a capture node, not a metadata node
    const QString& Bus() const { return m_bus; }   // where it is plugged in
    [[noreturn]] void Throw(int errorNumber) const;

private:
    VideoKernel& m_kernel;
    int m_file;
    QString m_name, m_bus;
    bool m_streams = false;
};
