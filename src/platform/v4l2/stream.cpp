/*
 * Finds out in which sizes and formats a camera can send, and streams frames in one of them. Each
 * size is listed once, with the format that ranks best for it, and the list runs from the largest
 * area to the smallest. A stream sets the mode, maps and queues its buffers and only then starts.
 * After that each call of Next takes one filled buffer from the driver, lends its bytes to the
 * handler and queues it again.
 */
#include "platform/v4l2/stream.h"

#include "platform/v4l2/frameformat.h"

#include <cerrno>
#include <poll.h>

namespace {

constexpr uint32_t kMaxEntries = 256; // of any list, should a driver never end one

// Chroma is shared by pairs of pixels.
bool IsSound(uint32_t width, uint32_t height)
{
    return width > 0 && height > 1 && width <= kLongestSide && height <= kLongestSide && width % 2 == 0;
}

double Rate(const v4l2_fract& interval)
{
    // 1/30 gives 30 frames a second. An unknown interval, 0/0, gives 0 and so ranks below every
    // known one.
    return interval.numerator ? double(interval.denominator) / interval.numerator : 0;
}

v4l2_fract ShortestInterval(const DeviceFile& file, uint32_t format, QSize size)
{
    v4l2_fract shortest{};
    for (uint32_t i = 0; i < kMaxEntries; ++i) {
        v4l2_frmivalenum each{};
        each.index = i;
        each.pixel_format = format;
        each.width = uint32_t(size.width());
        each.height = uint32_t(size.height());
        if (!file.TryIoctl(VIDIOC_ENUM_FRAMEINTERVALS, each)) break;
        // A range is described by one entry, whose min is the shortest interval. With 1/15 and
        // 1/30 listed singly, 1/30 wins.
        const v4l2_fract& interval = each.type == V4L2_FRMIVAL_TYPE_DISCRETE ? each.discrete : each.stepwise.min;
        if (Rate(interval) > Rate(shortest)) shortest = interval;
    }
    return shortest;
}

// Colour before grey, then the higher rate, then the better picture.
auto Worth(const VideoMode& mode)
{
    const FrameFormat* format = FindFrameFormat(mode.format);
    // Tuples compare from left to right. Rounding makes 30000/1001 and 30/1 equal, so that the
    // place in the table decides: it is negated because earlier entries are preferred. The format
    // must be a known one, which VideoModes checks before it calls AddModes.
    return std::tuple(!format->IsGray(), std::lround(Rate(mode.interval)), -(format - FrameFormats().data()));
}

void AddModes(const DeviceFile& file, uint32_t format, std::vector<VideoMode>& modes)
{
    for (uint32_t i = 0; i < kMaxEntries; ++i) {
        v4l2_frmsizeenum each{};
        each.index = i;
        each.pixel_format = format;
        if (!file.TryIoctl(VIDIOC_ENUM_FRAMESIZES, each)) break;
        const bool isOne = each.type == V4L2_FRMSIZE_TYPE_DISCRETE;
        const uint32_t width = isOne ? each.discrete.width : each.stepwise.max_width;
        const uint32_t height = isOne ? each.discrete.height : each.stepwise.max_height;
        if (!IsSound(width, height)) continue;
        const QSize size{int(width), int(height)};
        const VideoMode mode{size, format, ShortestInterval(file, format, size)};
        // Formats often share sizes. A later one replaces the mode only when it is strictly
        // better; on a tie the first stays.
        const auto same = std::ranges::find(modes, size, &VideoMode::size);
        if (same == modes.end())
            modes.push_back(mode);
        else if (Worth(mode) > Worth(*same))
            *same = mode;
        // A stepwise or continuous range is a single entry, of which only the largest size is
        // offered.
        if (!isOne) break;
    }
}

v4l2_buffer Buffer(uint32_t index = 0)
{
    v4l2_buffer buffer{};
    buffer.index = index;
    buffer.type = V4L2_BUF_TYPE_VIDEO_CAPTURE;
    buffer.memory = V4L2_MEMORY_MMAP;
    return buffer;
}

v4l2_requestbuffers Request(uint32_t count)
{
    v4l2_requestbuffers request{};
    request.count = count;
    request.type = V4L2_BUF_TYPE_VIDEO_CAPTURE;
    request.memory = V4L2_MEMORY_MMAP;
    return request;
}

} // namespace

static std::vector<v4l2_fmtdesc> Formats(const DeviceFile& file)
{
    std::vector<v4l2_fmtdesc> formats;
    for (uint32_t i = 0; i < kMaxEntries; ++i) {
        v4l2_fmtdesc each{};
        each.index = i;
        each.type = V4L2_BUF_TYPE_VIDEO_CAPTURE;
        // The driver refuses the first index past its last format, which ends the list.
        if (!file.TryIoctl(VIDIOC_ENUM_FMT, each)) break;
        formats.push_back(each);
    }
    return formats;
}

QStringList FormatNames(const DeviceFile& file)
{
    QStringList names;
    for (const v4l2_fmtdesc& each : Formats(file)) {
        const auto* name = reinterpret_cast<const char*>(each.description);
        names << QString::fromLatin1(name, qsizetype(strnlen(name, sizeof each.description)));
    }
    return names;
}

std::vector<VideoMode> VideoModes(const DeviceFile& file)
{
    const std::vector<v4l2_fmtdesc> formats = Formats(file);
    // The sensor's own data lack all that a camera does for its colours: they are for those that send nothing better.
    const bool hasColor = std::ranges::any_of(formats, [](const v4l2_fmtdesc& each) {
        const FrameFormat* format = FindFrameFormat(each.pixelformat);
        return format && !format->IsGray() && !format->mosaic;
    });
    std::vector<VideoMode> modes;
    for (const v4l2_fmtdesc& each : formats)
        if (const FrameFormat* format = FindFrameFormat(each.pixelformat); format && !(hasColor && format->mosaic))
            AddModes(file, each.pixelformat, modes);
    const auto area = [](const VideoMode& mode) { return int64_t(mode.size.width()) * mode.size.height(); };
    // 1920x1080 has 2073600 pixels and comes before 1280x720 with 921600. Callers use positions in
    // this list as resolution indexes, and UvcCamera goes to higher ones to find a smaller size.
    std::ranges::stable_sort(modes, std::greater(), area);
    return modes;
}

VideoStream::VideoStream(const DeviceFile& file, const VideoMode& mode, int buffers) : m_file(file)
{
    // The destructor doesn't run when the constructor throws, so whatever was mapped until then
    // must be released here.
    try {
        SetMode(mode);
        MapBuffers(buffers);
        int type = V4L2_BUF_TYPE_VIDEO_CAPTURE;
        m_file.Ioctl(VIDIOC_STREAMON, type);
    } catch (...) {
        Release();
        throw;
    }
}

VideoStream::~VideoStream()
{
    int type = V4L2_BUF_TYPE_VIDEO_CAPTURE;
    // The driver must stop filling the buffers before they are unmapped.
    m_file.TryIoctl(VIDIOC_STREAMOFF, type);
    Release();
}

void VideoStream::SetMode(const VideoMode& mode)
{
    v4l2_format format{};
    format.type = V4L2_BUF_TYPE_VIDEO_CAPTURE;
    format.fmt.pix.width = uint32_t(mode.size.width());
    format.fmt.pix.height = uint32_t(mode.size.height());
    format.fmt.pix.pixelformat = mode.format;
    m_file.Ioctl(VIDIOC_S_FMT, format);
    m_format = format.fmt.pix;
    // A driver may change the request to something it can do instead of refusing it, and writes
    // the result back. Another size or format counts as a failure here, so that the caller can try
    // another mode.
    if (m_format.pixelformat != mode.format || QSize(int(m_format.width), int(m_format.height)) != mode.size)
        m_file.Throw(EINVAL);

    v4l2_streamparm rate{};
    rate.type = V4L2_BUF_TYPE_VIDEO_CAPTURE;
    rate.parm.capture.timeperframe = mode.interval;
    if (mode.interval.numerator) m_file.TryIoctl(VIDIOC_S_PARM, rate); // a camera with one rate may refuse it
}

void VideoStream::MapBuffers(int count)
{
    v4l2_requestbuffers request = Request(uint32_t(count));
    m_file.Ioctl(VIDIOC_REQBUFS, request);
    // The driver may grant fewer buffers than asked for and writes back the number. With just one
    // it would have nothing to fill while a frame is being used.
    if (request.count < 2) m_file.Throw(ENOMEM);
    for (uint32_t i = 0; i < request.count; ++i) {
        v4l2_buffer buffer = Buffer(i);
        m_file.Ioctl(VIDIOC_QUERYBUF, buffer);
        uint8_t* memory = m_file.Map(buffer.length, buffer.m.offset);
        if (!memory) m_file.Throw(ENOMEM);
        // Recorded before the buffer is queued, so that Release also unmaps it when queueing
        // throws.
        m_buffers.emplace_back(memory, buffer.length);
        m_file.Ioctl(VIDIOC_QBUF, buffer);
    }
}

// Copes with a half-built ring and ignores errors, as it also runs in the destructor. The buffers
// are unmapped first, since a driver may refuse to free mapped ones. The spans stay in m_buffers,
// so it must run only once for each stream.
void VideoStream::Release()
{
    for (const auto& buffer : m_buffers)
        m_file.Unmap(buffer.data(), buffer.size());
    v4l2_requestbuffers none = Request(0);
    m_file.TryIoctl(VIDIOC_REQBUFS, none);
}

bool VideoStream::Next(int milliseconds, const FrameHandler& use)
{
    const int happened = m_file.Poll(milliseconds);
    if (happened == 0) return true;
    v4l2_buffer buffer = Buffer();
    // poll reports these three conditions although only POLLIN was asked for.
    if (happened < 0 || happened & (POLLERR | POLLHUP | POLLNVAL) || !m_file.TryIoctl(VIDIOC_DQBUF, buffer))
        return false;
    if (buffer.index >= m_buffers.size()) return false;
    const auto memory = m_buffers[buffer.index];
    // A damaged frame is skipped, but its buffer still goes back below. The length is capped at
    // the mapping's. A time of 12 s and 345678 µs becomes 12345678.
    if (!(buffer.flags & V4L2_BUF_FLAG_ERROR))
        use(memory.first(std::min<size_t>(buffer.bytesused, memory.size())),
            uint64_t(buffer.timestamp.tv_sec) * 1'000'000 + uint64_t(buffer.timestamp.tv_usec));
    // From here on the driver may overwrite the bytes, so the handler must not keep them. If it
    // threw, this line would be skipped and the ring would be one buffer short.
    return m_file.TryIoctl(VIDIOC_QBUF, buffer);
}
