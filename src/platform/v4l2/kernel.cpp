/*
 * Puts the Linux calls that a V4L2 camera needs behind a replaceable interface and opens a device
 * through it. Failed opens, controls and polls come back as negative errno values, which
 * DeviceFile turns into a Failure with a message chosen by the error. The capabilities are queried
 * once, on opening, and yield the name, the bus and whether the node streams.
 */
#include "platform/v4l2/kernel.h"

#include <QFile>
#include <cerrno>
#include <fcntl.h>
#include <poll.h>
#include <sys/ioctl.h>
#include <sys/mman.h>
#include <unistd.h>

namespace {

class System final : public VideoKernel {
public:
    int Open(const QString& path) override
    {
        // Without blocking, a dequeue fails at once when no frame is ready; the waiting is left to
        // Poll and its timeout.
        return Answer([name = QFile::encodeName(path)] { return open(name, O_RDWR | O_NONBLOCK | O_CLOEXEC); });
    }
    void Close(int file) override { close(file); }

    int Control(int file, unsigned long request, void* data) override
    {
        return Answer([=] { return ioctl(file, request, data); });
    }

    uint8_t* Map(int file, size_t length, int64_t offset) override
    {
        void* memory = mmap(nullptr, length, PROT_READ | PROT_WRITE, MAP_SHARED, file, offset);
        return memory == MAP_FAILED ? nullptr : static_cast<uint8_t*>(memory);
    }
    void Unmap(uint8_t* memory, size_t length) override { munmap(memory, length); }

    int Poll(int file, int milliseconds) override
    {
        pollfd waiting{.fd = file, .events = POLLIN, .revents = 0};
        const int answer = Answer([&] { return poll(&waiting, 1, milliseconds); });
        return answer > 0 ? waiting.revents : answer;
    }

private:
    // A signal may interrupt a call, so EINTR means to try again; an interrupted poll then starts
    // over with its full timeout.
    template <class Call> static int Answer(Call call)
    {
        int answer;
        do
            answer = call();
        while (answer < 0 && errno == EINTR);
        return answer < 0 ? -errno : answer;
    }
};

// A name is often reported twice, the second time cut off: "USB Camera: USB Cam".
QString NameOf(const v4l2_capability& about)
{
    const auto* card = reinterpret_cast<const char*>(about.card);
    const QString name = QString::fromUtf8(card, qsizetype(strnlen(card, sizeof about.card))).trimmed();
    const QString first = name.section(QStringLiteral(": "), 0, 0);
    // "USB Camera: USB Cam" splits into "USB Camera" and "USB Cam", which begins the first part,
    // so "USB Camera" remains. "HD Cam: Rear" stays whole, as "HD Cam" doesn't start with "Rear".
    return first.startsWith(name.sliced(first.size()).mid(2)) ? first : name;
}

} // namespace

VideoKernel& SystemKernel()
{
    static System system;
    return system;
}

DeviceFile::DeviceFile(VideoKernel& kernel, const QString& path)
    : m_kernel(kernel), m_file(kernel.Open(path)), m_name(path)
{
    // The destructor doesn't run when a constructor throws, so the negative number is never passed
    // to Close.
    if (m_file < 0) Throw(-m_file);
    v4l2_capability about{};
    if (!TryIoctl(VIDIOC_QUERYCAP, about)) return; // no camera, or it was pulled just now
    constexpr uint32_t kNeeded = V4L2_CAP_VIDEO_CAPTURE | V4L2_CAP_STREAMING;
    // capabilities covers all nodes of the device, device_caps just this one. Without the
    // distinction a camera's metadata node would pass for a capture node.
    const uint32_t able = about.capabilities & V4L2_CAP_DEVICE_CAPS ? about.device_caps : about.capabilities;
    m_streams = (able & kNeeded) == kNeeded;
    m_name = NameOf(about);
    const auto* bus = reinterpret_cast<const char*>(about.bus_info);
    m_bus = QString::fromLatin1(bus, qsizetype(strnlen(bus, sizeof about.bus_info)));
}

void DeviceFile::Throw(int errorNumber) const
{
    const QString detail = qt_error_string(errorNumber);
    switch (errorNumber) {
    case ENODEV:
    case ENOENT:
    case ENXIO:
        throw Failure("ids_camerastart", {m_name}, detail);
    case EBUSY:
        throw Failure("ids_camerainuse", {m_name}, detail);
    case ENOSPC:
        throw Failure("ids_camerabandwidth", {m_name}, detail);
    default:
        throw Failure("ids_camerafailed", {m_name}, detail);
    }
}
