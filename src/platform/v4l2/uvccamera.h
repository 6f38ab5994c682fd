#pragma once

#include "platform/sarnix/framebuffers.h"
#include "platform/v4l2/controls.h"
#include "platform/v4l2/stream.h"

#include <chrono>
#include <map>
#include <mutex>
#include <thread>

// A USB camera of the video class. A thread of its own takes the frames while it runs; between them it writes and reads
// the settings, because a device may take its time for each. Callbacks can't stop the camera.
class UvcCamera final : public ISarnixCamera, public CameraPart, public IFrameBuffers {
public:
    UvcCamera(VideoKernel& kernel, const QString& path); // throws a Failure
    ~UvcCamera() override { Stop(); }

    const CameraModelInfo& Model() const override { return m_model; }
    std::optional<OptionRange> range_Option(CameraOptionCode option) const override;
    OptionValue get_Option(CameraOptionCode option) const override;
    void put_Option(CameraOptionCode option, OptionValue value) override;
    int get_Resolution() const override;
    void put_Resolution(int index) override;
    std::vector<CameraPart*> Parts() override { return {this}; }
    void put_Buffers(const FrameBuffers& buffers) override { m_buffers = buffers.frontEnd; }
    void Start(CameraSink sink) override;
    void Stop() override;

private:
    using Clock = std::chrono::steady_clock;
    struct Run;

    const DeviceControl* Find(CameraOptionCode option) const;
    void Put(CameraOptionCode option, int value);
    void OpenWhatFits(Run& run);
    void FollowResolution(Run& run);
    void WriteSettings();
    void ReadSettings();
    void ReadSetting(const DeviceControl& control);
    void SendEvents(const Run& run);
    bool TakeFrame(Run& run);

    const DeviceFile m_file;
    const std::vector<VideoMode> m_modes;
    const std::vector<DeviceControl> m_controls;
    const CameraModelInfo m_model;
    int m_buffers = FrameBuffers().frontEnd; // set before the start

    mutable std::mutex m_mutex; // guards what follows, up to the empty line
    std::map<CameraOptionCode, int> m_values;
    std::vector<CameraOptionCode> m_unwritten; // in the order in which they were set
    std::vector<CameraEvent> m_events;         // still to be sent
    int m_resolution = 0;
    bool m_lost = false;

    std::mutex m_control; // one thread at a time starts and stops
    std::jthread m_thread;
};
