#include "platform/trelm/taps.h"
#include "platform/trelm/trelm.h"
#include "scriptedcamera.h"
#include "testprogram.h"
#include "waituntil.h"

#include <atomic>
#include <thread>

namespace {
PackedDib GrayFrame(uint8_t level)
{
    PackedDib image(8, 4, 8);
    std::fill_n(image.EditBits(), image.Stride() * image.Height(), level);
    return image;
}

class Stream : public testing::Test {
protected:
    Stream() { trelm_put_taps(handle, taps); }

    const std::shared_ptr<ScriptedCamera> camera = std::make_shared<ScriptedCamera>();
    const TrelmHandle handle = trelm_device(camera);
    const std::shared_ptr<TapList> taps = std::make_shared<TapList>();
};

// Frames as fast as they go, while the test does something else.
class Traffic {
public:
    explicit Traffic(ScriptedCamera& camera)
        : m_thread([&camera](std::stop_token stop) {
              for (uint64_t time = 0; !stop.stop_requested(); ++time)
                  camera.Send(GrayFrame(1), time);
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
    camera->Send(GrayFrame(1), 1);
    camera->Send(GrayFrame(2), 2);
    EXPECT_EQ(ready, 1) << "the slot was full";
    EXPECT_EQ(trelm_take(handle)->number, 2u);
    EXPECT_FALSE(trelm_take(handle));
    EXPECT_EQ(trelm_grab(handle)->number, 2u);
    EXPECT_EQ(trelm_grab(handle)->number, 2u);
    camera->Send(GrayFrame(3), 3);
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
    const auto last = taps->Add(TapOrder::Capture, TapPicture::Live, append(3));
    const auto first = taps->Add(TapOrder::Correction, TapPicture::Live, append(1));
    auto middle = taps->Add(TapOrder::Display, TapPicture::Live, append(2));
    const PackedDib source = GrayFrame(0);
    camera->Send(source, 1);
    EXPECT_EQ(trelm_grab(handle)->image.Bits()[0], 123);
    EXPECT_EQ(source.Bits()[0], 0) << "the camera's own buffer was changed";
    middle.reset();
    camera->Send(source, 2);
    EXPECT_EQ(trelm_grab(handle)->image.Bits()[0], 13);
}

TEST(Taps, TakeOnlyTheirPictures)
{
    struct StillCamera : ScriptedCamera {
        bool CanTakeStill(const StillRequest& request) const override { return request.format != CaptureFormat::Rgb24; }
        void TakeStill(const StillRequest& request) override
        {
            SendStill({.image = GrayFrame(0), .format = request.format});
        }
    };
    const auto camera = std::make_shared<StillCamera>();
    const TrelmHandle handle = trelm_device(camera);
    const auto taps = std::make_shared<TapList>();
    trelm_put_taps(handle, taps);
    int still = -1;
    trelm_start(handle, {.still = [&](const CameraFrame& frame) { still = frame.image.Bits()[0]; }});
    const auto add = [&](TapPictures pictures, uint8_t mark) {
        return taps->Add(TapOrder::Display, pictures,
                         [mark](CameraFrame& frame) { frame.image.EditBits()[0] += mark; });
    };
    using enum TapPicture;
    const auto holds = {add(Live, 1), add(Live | Still, 10), add(Still, 100)};
    for (const auto& [format, marks] :
         {std::pair{CaptureFormat::Rgb24, 110}, {CaptureFormat::Rgb48, 110}, {CaptureFormat::Raw, 0}}) {
        still = -1;
        trelm_grab_still(handle, {format});
        camera->Send(GrayFrame(0), 1);
        EXPECT_EQ(still, marks) << int(format);
        EXPECT_EQ(trelm_grab(handle)->image.Bits()[0], 11);
    }
}

TEST_F(Stream, RemovedTapRunsNoMore)
{
    trelm_start(handle, {});
    const Traffic traffic(*camera);
    for (int i = 0; i < 200; ++i) {
        std::atomic<int> runs = 0;
        auto alive = std::make_unique<int>(0); // not atomic: a late run is a race, and a use after free
        auto hold = taps->Add(TapOrder::Capture, TapPicture::Live, [&runs, data = alive.get()](CameraFrame&) {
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
    hold = taps->Add(TapOrder::Capture, TapPicture::Live, [&](CameraFrame&) {
        ++runs;
        hold.reset();
    });
    camera->Send(GrayFrame(1), 1);
    camera->Send(GrayFrame(1), 2);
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
    using Clock = std::chrono::steady_clock;
    trelm_start(handle, {});
    EXPECT_EQ(trelm_get_framerate(handle), 0);
    auto last = Clock::now();                // before the last frame
    std::chrono::duration<double> longest{}; // from one frame to the next: a busy machine may make any of them late
    for (uint64_t i = 0; i < 12; ++i) {
        const auto now = Clock::now();
        camera->Send(GrayFrame(1), i);
        longest = std::max<std::chrono::duration<double>>(longest, Clock::now() - std::exchange(last, now));
        std::this_thread::sleep_for(std::chrono::milliseconds(40));
    }
    const double rate = trelm_get_framerate(handle);
    longest = std::max<std::chrono::duration<double>>(longest, Clock::now() - last);
    EXPECT_LE(rate, 25);
    EXPECT_GE(rate, 1 / longest.count());
    EXPECT_TRUE(WaitUntil([&] { return trelm_get_framerate(handle) <= 2; })) << "no more frames come";
}
