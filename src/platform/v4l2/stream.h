#pragma once

#include "platform/v4l2/kernel.h"

#include <QSize>
#include <functional>
#include <span>
#include <vector>

// A size in which a camera sends, with the format that is best for it.
struct VideoMode {
    QSize size;
    uint32_t format = 0;
    v4l2_fract interval{}; // seconds between two frames, as short as it goes; 0/0: not known
    bool operator==(const VideoMode& other) const { return size == other.size && format == other.format; }
};
std::vector<VideoMode> VideoModes(const DeviceFile& file); // the largest first; none when the program understands none
QStringList FormatNames(const DeviceFile& file);           // of all formats that the camera offers

// Streams a camera's frames for its lifetime, through a ring of memory-mapped buffers.
class VideoStream {
public:
    VideoStream(const DeviceFile& file, const VideoMode& mode, int buffers); // throws a Failure
    ~VideoStream();
    VideoStream(const VideoStream&) = delete;

    const v4l2_pix_format& Format() const { return m_format; } // the format that the camera has actually set

    // Waits up to the timeout for a frame and passes it on, with its timestamp in microseconds. False when the camera
    // is gone.
    using FrameHandler = std::function<void(std::span<const uint8_t> bytes, uint64_t timestamp)>;
    bool Next(int milliseconds, const FrameHandler& use);

private:
    void SetMode(const VideoMode& mode);
    void MapBuffers(int count);
    void Release();

    const DeviceFile& m_file;
    v4l2_pix_format m_format{};
    std::vector<std::span<uint8_t>> m_buffers;
};
