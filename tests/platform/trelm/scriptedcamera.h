#pragma once

#include "platform/sarnix/camera.h"

#include <mutex>

// A camera that does only what a test tells it.
class ScriptedCamera : public ISarnixCamera {
public:
    void Send(const PackedDib& image, uint64_t timestamp)
    {
        std::lock_guard lock(m_mutex);
        if (m_sink.frame) m_sink.frame({.image = image, .number = ++m_number, .timestamp = timestamp});
    }
    void Send(const CameraEvent& event)
    {
        std::lock_guard lock(m_mutex);
        if (m_sink.event) m_sink.event(event);
    }
    void SendStill(const CameraFrame& still)
    {
        std::lock_guard lock(m_mutex);
        if (m_sink.still) m_sink.still(still);
    }

    void Start(CameraSink sink) override
    {
        std::lock_guard lock(m_mutex);
        m_sink = std::move(sink);
    }
    void Stop() override { Start({}); }

    const CameraModelInfo& Model() const override { return m_model; }

private:
    const CameraModelInfo m_model{.name = QStringLiteral("Scripted")};
    std::mutex m_mutex;
    CameraSink m_sink;
    uint32_t m_number = 0;
};
