#pragma once

#include "capture/live/livecamera.h"
#include "platform/trelm/scriptedcamera.h"
#include "testprogram.h"
#include "view/fakeshell.h"
#include "waituntil.h"

#include <map>

// Cameras that do what a test tells them, by their names. One that isn't there can't be opened.
class PluggedCamera : public ScriptedCamera {
public:
    const CameraModelInfo& Model() const override { return model; }
    void SendFrame(uint8_t level)
    {
        PackedDib image(64, 48, 8);
        std::fill_n(image.EditBits(), image.Stride() * 48, level);
        Send(image, m_time += 20'000);
    }

    // Raw stills, of one level; a camera with -1 fails to take them.
    bool CanTakeStill(const StillRequest& request) const override { return rawLevel && IsRaw(request); }
    void TakeStill(const StillRequest&) override
    {
        PackedDib image;
        if (*rawLevel >= 0) {
            image = PackedDib(64, 48, 12);
            std::fill_n(reinterpret_cast<uint16_t*>(image.EditBits()), image.Stride() / 2 * 48, uint16_t(*rawLevel));
        }
        SendStill({.image = image, .format = CaptureFormat::Raw, .timestamp = m_time, .mosaic = MosaicPattern::Rggb});
    }
    std::optional<int> rawLevel;
    CameraModelInfo model{
        .name = QStringLiteral("Plugged"), .serialNumber = QStringLiteral("7"), .resolutions = {{64, 48}}};

private:
    static bool IsRaw(const StillRequest& request) { return request.format == CaptureFormat::Raw; }

    uint64_t m_time = 0;
};

// Returns when all that other threads have posted to the window's thread so far has run.
inline void RunPosted(JobRunner& jobs)
{
    const auto done = std::make_shared<bool>(false);
    jobs.Post([done] { *done = true; });
    EXPECT_TRUE(WaitUntil([&] { return *done; }));
}

struct LiveFixture {
    FakeShell shell;
    std::map<QString, std::shared_ptr<PluggedCamera>> cameras;
    std::unique_ptr<LiveCamera> live = std::make_unique<LiveCamera>(shell.GetServices(), [this](const QString& id) {
        const auto found = cameras.find(id);
        if (found == cameras.end()) throw Failure("ids_nosuchcamera", {id});
        return trelm_device(found->second);
    });

    explicit LiveFixture(const QStringList& names = {QStringLiteral("a")}, bool astronomy = false) : shell(astronomy)
    {
        for (const QString& name : names)
            cameras[name] = std::make_shared<PluggedCamera>();
    }

    PluggedCamera& Open(const QString& name = QStringLiteral("a"))
    {
        live->Open({name, name});
        EXPECT_TRUE(WaitUntil([&] { return live->IsOpen() && live->Device().id == name; }));
        return *cameras.at(name);
    }
};
