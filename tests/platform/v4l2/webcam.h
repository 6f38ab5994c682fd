#pragma once

#include "platform/v4l2/kernel.h"

#include <QBuffer>
#include <QFileInfo>
#include <QImage>
#include <cerrno>
#include <map>
#include <mutex>
#include <poll.h>
#include <set>
#include <thread>

// Answers as the system does for a usual webcam, with small pictures, and for the other nodes that there are.
class Webcam : public VideoKernel {
public:
    struct Mode {
        uint32_t format;
        QSize size;
        std::vector<uint32_t> rates;
    };
    struct Control {
        int min, max, step, defaultValue, value;
        std::set<int> menu = {};
        uint32_t flags = 0;
    };

    std::mutex mutex; // guards all below
    std::vector<Mode> modes{{V4L2_PIX_FMT_YUYV, {64, 48}, {30, 15}}, {V4L2_PIX_FMT_YUYV, {128, 96}, {10, 5}},
                            {V4L2_PIX_FMT_MJPEG, {64, 48}, {30}},    {V4L2_PIX_FMT_MJPEG, {128, 96}, {15, 30}},
                            {V4L2_PIX_FMT_GREY, {128, 96}, {60}},    {V4L2_PIX_FMT_H264, {1920, 1080}, {60}},
                            {V4L2_PIX_FMT_MJPEG, {160, 120}, {30}}};
    std::map<uint32_t, Control> controls{
        {V4L2_CID_EXPOSURE_AUTO, {0, 3, 1, 3, 3, {1, 3}}},
        {V4L2_CID_EXPOSURE_ABSOLUTE, {3, 2047, 1, 250, 250}},
        {V4L2_CID_EXPOSURE_AUTO_PRIORITY, {0, 1, 1, 0, 1}},
        {V4L2_CID_GAIN, {0, 255, 1, 0, 0}},
        {V4L2_CID_AUTO_WHITE_BALANCE, {0, 1, 1, 1, 1}},
        {V4L2_CID_WHITE_BALANCE_TEMPERATURE, {2000, 6500, 10, 4000, 4000}},
        {V4L2_CID_POWER_LINE_FREQUENCY, {0, 2, 1, 2, 2, {0, 1, 2}}},
        {V4L2_CID_BRIGHTNESS, {0, 255, 1, 128, 128}},
        {V4L2_CID_HUE, {0, 0, 1, 0, 0}},
        {V4L2_CID_GAMMA, {72, 500, 1, 100, 100, {}, V4L2_CTRL_FLAG_DISABLED}},
        {V4L2_CID_FOCUS_AUTO, {0, 1, 1, 1, 1}},
    };
    std::vector<std::pair<uint32_t, int>> written;
    QSize tooLarge;      // the connection has no room for this one
    bool isBusy = false; // another program has it
    bool isPulled = false;
    bool cutsFrames = false;   // every second one
    int files = 0, mapped = 0; // still open

    int Open(const QString& path) override
    {
        std::lock_guard lock(mutex);
        if (!QFileInfo::exists(path)) return -ENOENT;
        ++files;
        return path.back().digitValue(); // 0 is the camera, 1 what is known about its pictures, 2 a television
    }
    void Close(int) override
    {
        std::lock_guard lock(mutex);
        --files;
    }
    uint8_t* Map(int, size_t length, int64_t offset) override
    {
        std::lock_guard lock(mutex);
        ++mapped;
        m_memory[size_t(offset)].resize(length);
        return m_memory[size_t(offset)].data();
    }
    void Unmap(uint8_t*, size_t) override
    {
        std::lock_guard lock(mutex);
        --mapped;
    }
    int Poll(int, int milliseconds) override
    {
        std::this_thread::sleep_for(std::chrono::milliseconds(std::min(milliseconds, 3)));
        std::lock_guard lock(mutex);
        return isPulled ? POLLERR : m_streams && !m_queue.empty() ? POLLIN : 0;
    }
    int Control(int file, unsigned long request, void* data) override
    {
        std::lock_guard lock(mutex);
        return isPulled ? -ENODEV : Answer(file, request, data);
    }

private:
    template <class Data> static Data& As(void* data) { return *static_cast<Data*>(data); }

    int Answer(int file, unsigned long request, void* data)
    {
        switch (request) {
        case VIDIOC_QUERYCAP:
            return Describe(file, As<v4l2_capability>(data));
        case VIDIOC_ENUM_FMT:
            return EnumFormat(file, As<v4l2_fmtdesc>(data));
        case VIDIOC_ENUM_FRAMESIZES:
            return EnumSize(As<v4l2_frmsizeenum>(data));
        case VIDIOC_ENUM_FRAMEINTERVALS:
            return EnumInterval(As<v4l2_frmivalenum>(data));
        case VIDIOC_QUERYCTRL:
            return QueryControl(As<v4l2_queryctrl>(data));
        case VIDIOC_QUERYMENU: {
            const auto& menu = As<v4l2_querymenu>(data);
            return controls.at(menu.id).menu.contains(int(menu.index)) ? 0 : -EINVAL;
        }
        case VIDIOC_G_CTRL:
            As<v4l2_control>(data).value = controls.at(As<v4l2_control>(data).id).value;
            return 0;
        case VIDIOC_S_CTRL:
            return Write(As<v4l2_control>(data));
        case VIDIOC_S_FMT:
            return SetFormat(As<v4l2_format>(data).fmt.pix);
        case VIDIOC_S_PARM:
            return 0;
        case VIDIOC_REQBUFS:
            return mapped && !As<v4l2_requestbuffers>(data).count ? -EBUSY : 0;
        case VIDIOC_QUERYBUF:
            return QueryBuffer(As<v4l2_buffer>(data));
        case VIDIOC_QBUF:
            m_queue.push_back(As<v4l2_buffer>(data).index);
            return 0;
        case VIDIOC_DQBUF:
            return Fill(As<v4l2_buffer>(data));
        case VIDIOC_STREAMON:
            m_streams = m_size != tooLarge;
            return m_streams ? 0 : -ENOSPC;
        case VIDIOC_STREAMOFF:
            m_streams = false;
            m_queue.clear();
            return 0;
        default:
            return -ENOTTY;
        }
    }

    static int Describe(int file, v4l2_capability& about)
    {
        strcpy(reinterpret_cast<char*>(about.card), "Desk Camera: Desk Cam");
        strcpy(reinterpret_cast<char*>(about.bus_info), "usb-0000:00:14.0-2");
        about.capabilities = V4L2_CAP_DEVICE_CAPS | V4L2_CAP_VIDEO_CAPTURE | V4L2_CAP_STREAMING;
        about.device_caps = V4L2_CAP_STREAMING | (file == 1 ? V4L2_CAP_META_CAPTURE : V4L2_CAP_VIDEO_CAPTURE);
        return 0;
    }

    int EnumFormat(int file, v4l2_fmtdesc& format) const
    {
        std::vector<uint32_t> all;
        for (const Mode& mode : modes)
            if (!std::ranges::count(all, mode.format) && (file != 2 || mode.format == V4L2_PIX_FMT_H264))
                all.push_back(mode.format);
        if (format.index >= all.size()) return -EINVAL;
        format.pixelformat = all[format.index];
        std::memcpy(format.description, &format.pixelformat, sizeof format.pixelformat);
        return 0;
    }

    int EnumSize(v4l2_frmsizeenum& size) const
    {
        uint32_t index = size.index;
        for (const Mode& mode : modes) {
            if (mode.format != size.pixel_format || index--) continue;
            size.type = V4L2_FRMSIZE_TYPE_DISCRETE;
            size.discrete = {uint32_t(mode.size.width()), uint32_t(mode.size.height())};
            return 0;
        }
        return -EINVAL;
    }

    int EnumInterval(v4l2_frmivalenum& interval) const
    {
        for (const Mode& mode : modes) {
            const QSize size(int(interval.width), int(interval.height));
            if (mode.format != interval.pixel_format || mode.size != size) continue;
            if (interval.index >= mode.rates.size()) break;
            interval.type = V4L2_FRMIVAL_TYPE_DISCRETE;
            interval.discrete = {1, mode.rates[interval.index]};
            return 0;
        }
        return -EINVAL;
    }

    int QueryControl(v4l2_queryctrl& about) const
    {
        const auto found = controls.find(about.id);
        if (found == controls.end()) return -EINVAL;
        const auto& [min, max, step, defaultValue, value, menu, flags] = found->second;
        about.minimum = min;
        about.maximum = max;
        about.step = step;
        about.default_value = defaultValue;
        about.flags = flags;
        return 0;
    }

    int Write(const v4l2_control& wanted)
    {
        written.emplace_back(wanted.id, wanted.value);
        auto& control = controls.at(wanted.id);
        if (wanted.id == V4L2_CID_EXPOSURE_ABSOLUTE && controls.at(V4L2_CID_EXPOSURE_AUTO).value == 3) return -EIO;
        control.value = control.min + (wanted.value - control.min) / control.step * control.step;
        return 0;
    }

    int SetFormat(v4l2_pix_format& format)
    {
        if (isBusy) return -EBUSY;
        if (mapped) return -EBUSY; // the frames of the size before are still there
        m_format = format.pixelformat;
        m_size = QSize(int(format.width), int(format.height));
        format.bytesperline = m_format == V4L2_PIX_FMT_MJPEG ? 0 : format.width * 2;
        return 0;
    }

    int QueryBuffer(v4l2_buffer& buffer) const
    {
        buffer.length = uint32_t(m_size.width() * m_size.height() * 2);
        buffer.m.offset = buffer.index * 4096;
        return 0;
    }

    // A red picture.
    int Fill(v4l2_buffer& buffer)
    {
        buffer.index = m_queue.front();
        m_queue.erase(m_queue.begin());
        auto& memory = m_memory[buffer.index * 4096];
        if (m_format != V4L2_PIX_FMT_MJPEG) {
            const bool isLumaFirst = m_format == V4L2_PIX_FMT_YUYV;
            for (size_t i = 0; i < memory.size(); ++i)
                memory[i] = std::array<uint8_t, 5>{81, 90, 81, 240, 81}[i % 4 + (isLumaFirst ? 0 : 1)];
            buffer.bytesused = uint32_t(memory.size());
        } else {
            QImage picture(m_size, QImage::Format_RGB32);
            picture.fill(Qt::red);
            QBuffer file;
            picture.save(&file, "JPG");
            std::ranges::copy(file.data(), memory.begin());
            buffer.bytesused = uint32_t(file.size());
        }
        buffer.timestamp.tv_usec = ++m_frames;
        if (cutsFrames && m_frames % 2) buffer.bytesused /= 2;
        return 0;
    }

    std::map<size_t, std::vector<uint8_t>> m_memory;
    std::vector<uint32_t> m_queue;
    uint32_t m_format = 0;
    QSize m_size;
    int m_frames = 0;
    bool m_streams = false;
};
