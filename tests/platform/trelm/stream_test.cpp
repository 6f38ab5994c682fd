#include "platform/trelm/trelm.h"
#include "scriptedcamera.h"
#include "testprogram.h"

#include <atomic>
#include <thread>

namespace {
PackedDib Gray(uint8_t level)
{
    PackedDib image(8, 4, 8);
    std::fill_n(image.EditBits(), image.Stride() * image.Height(), level);
    return image;
}

class Stream : public testing::Test {
protected:
    const std::shared_ptr<ScriptedCamera> camera = std::make_shared<ScriptedCamera>();
    const TrelmHandle handle = trelm_device(camera);
};

// Frames as fast as they go, while the test does something else.
class Traffic {
public:
    explicit Traffic(ScriptedCamera& camera)
        : m_thread([&camera](std::stop_token stop) {
              for (uint64_t time = 0; !stop.stop_requested(); ++time)
                  camera.Send(Gray(1), time);
          })
    {
    }

private:
    std::jthread m_thread;
};
} // namespace

TEST_F(Stream, ScreenTakesTheNewestFrameOnce)
{
    int ready = 0;
    trelm_start(handle, {.frameReady = [&] { ++ready; }});
    EXPECT_FALSE(trelm_take(handle));
    camera->Send(Gray(1), 1);
    camera->Send(Gray(2), 2);
    EXPECT_EQ(ready, 1) << "the slot was full";
    EXPECT_EQ(trelm_take(handle)->number, 2u);
    EXPECT_FALSE(trelm_take(handle));
    EXPECT_EQ(trelm_grab(handle)->number, 2u);
    EXPECT_EQ(trelm_grab(handle)->number, 2u);
    camera->Send(Gray(3), 3);
    EXPECT_EQ(ready, 2);
}

TEST_F(Stream, TapsChangeTheFrameInTheirOrder)
{
    trelm_start(handle, {});
    const auto append = [](uint8_t digit) {
        return [digit](CameraFrame& frame) {
            uint8_t* bits = frame.image.EditBits();
            bits[0] = uint8_t(bits[0] * 10 + digit);
        };
    };
    const auto last = trelm_add_tap(handle, TapOrder::Capture, append(3));
    const auto first = trelm_add_tap(handle, TapOrder::Correction, append(1));
    auto middle = trelm_add_tap(handle, TapOrder::Display, append(2));
    const PackedDib source = Gray(0);
    camera->Send(source, 1);
    EXPECT_EQ(trelm_grab(handle)->image.Bits()[0], 123);
    EXPECT_EQ(source.Bits()[0], 0) << "the camera's own buffer was changed";
    middle.reset();
    camera->Send(source, 2);
    EXPECT_EQ(trelm_grab(handle)->image.Bits()[0], 13);
}

TEST_F(Stream, RemovedTapRunsNoMore)
{
    trelm_start(handle, {});
    const Traffic traffic(*camera);
    for (int i = 0; i < 200; ++i) {
        std::atomic<int> runs = 0;
        auto alive = std::make_unique<int>(0); // not atomic: a late run is a race, and a use after free
        auto hold = trelm_add_tap(handle, TapOrder::Capture, [&runs, data = alive.get()](CameraFrame&) {
            ++*data;
            ++runs;
        });
        while (runs == 0)
            std::this_thread::yield();
        hold.reset();
        alive.reset();
    }
}

TEST_F(Stream, TapMayRemoveItself)
{
    trelm_start(handle, {});
    int runs = 0;
    std::shared_ptr<TapHold> hold;
    hold = trelm_add_tap(handle, TapOrder::Capture, [&](CameraFrame&) {
        ++runs;
        hold.reset();
    });
    camera->Send(Gray(1), 1);
    camera->Send(Gray(1), 2);
    EXPECT_EQ(runs, 1);
}

TEST_F(Stream, NothingIsCalledAfterStop)
{
    const Traffic traffic(*camera);
    for (int i = 0; i < 100; ++i) {
        std::atomic<int> calls = 0;
        auto alive = std::make_unique<int>(0);
        trelm_start(handle, {.frameReady = [&calls, &handle = handle, data = alive.get()] {
                        ++*data;
                        ++calls;
                        trelm_take(handle);
                    }});
        while (calls == 0)
            std::this_thread::yield();
        trelm_stop(handle);
        alive.reset();
    }
}

TEST_F(Stream, FrameRateFollowsTheCamera)
{
    trelm_start(handle, {});
    const auto send = [&](int frames, int spacing) {
        const auto start = std::chrono::steady_clock::now();
        for (int i = 0; i < frames; ++i) {
            camera->Send(Gray(1), uint64_t(i));
            std::this_thread::sleep_for(std::chrono::milliseconds(spacing));
        }
        return frames / std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
    };
    EXPECT_EQ(trelm_get_framerate(handle), 0);
    const double rate = send(12, 40); // slow enough for a busy machine
    EXPECT_NEAR(trelm_get_framerate(handle), rate, rate / 4);
    std::this_thread::sleep_for(std::chrono::milliseconds(500));
    EXPECT_LE(trelm_get_framerate(handle), 2) << "no frame for half a second";
}
