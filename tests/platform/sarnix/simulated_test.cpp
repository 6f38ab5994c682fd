/*
 * Runs simulated cameras in real time and checks what their callbacks deliver from another thread.
 * The tests set options, start the camera with a sink and wait for a condition on the frames and
 * events gathered so far, sleeping for a fixed time just where nothing is expected or threads
 * should collide. What arrives is kept under one mutex, and a wait gives up after 30 seconds, so a
 * camera that stays silent fails the test instead of hanging it.
 */
#include "platform/sarnix/simulated.h"

#include "testprogram.h"

#include <atomic>
#include <chrono>
#include <condition_variable>
#include <mutex>
#include <thread>

using enum CameraOption;
using namespace std::chrono_literals;

namespace {

// Keeps what a camera tells, and waits for it. Make it before the camera, which calls it until it goes.
class Listener {
public:
    // Both callbacks hold a bare pointer to this object, so it must not move or go while a camera
    // may call. Sinks made by several calls fill the same lists: frames from before a restart
    // still count after it.
    CameraSink Sink()
    {
        return {[this](CameraFrame frame) { Add([&] { m_frames.push_back(std::move(frame)); }); },
                [this](const CameraEvent& event) { Add([&] { m_events.push_back(event); }); }};
    }

    // The condition is tried at once and again after each addition, with the mutex held. It must
    // therefore not call Frames or Events, which would lock the same mutex again.
    template <class Condition> testing::AssertionResult Wait(Condition condition)
    {
        std::unique_lock lock(m_mutex);
        if (m_changed.wait_for(lock, 30s, [&] { return condition(m_frames, m_events); }))
            return testing::AssertionSuccess();
        return testing::AssertionFailure()
               << "after " << m_frames.size() << " frames, " << m_events.size() << " events";
    }
    testing::AssertionResult WaitForFrames(size_t count)
    {
        return Wait([count](const auto& frames, const auto&) { return frames.size() >= count; });
    }
    // Searches all events since the beginning, so one that came before the call counts too. The
    // option is compared for every kind: SizeChanged and Lost are found with the default just if
    // they carry ExposureTime.
    testing::AssertionResult WaitForEvent(CameraEvent::Kind kind, CameraOption option = ExposureTime)
    {
        return Wait([=](const auto&, const auto& events) {
            return std::ranges::any_of(events,
                                       [=](const CameraEvent& e) { return e.kind == kind && e.option == option; });
        });
    }

    std::vector<CameraFrame> Frames()
    {
        std::lock_guard lock(m_mutex);
        return m_frames;
    }
    std::vector<CameraEvent> Events()
    {
        std::lock_guard lock(m_mutex);
        return m_events;
    }

private:
    // Runs on the camera's thread. Notifying under the lock means that a waiter can't return, and
    // its test can't destroy the condition variable, before notify_all is done with it.
    template <class Action> void Add(Action action)
    {
        std::lock_guard lock(m_mutex);
        action();
        m_changed.notify_all();
    }

    std::mutex m_mutex;
    std::condition_variable m_changed;
    std::vector<CameraFrame> m_frames;
    std::vector<CameraEvent> m_events;
};

// A small picture, so that tests are quick.
std::shared_ptr<ISarnixCamera> Open(SimulatedKind kind)
{
    // The enumerator serves as the index, so SimulatedKind must keep the order of the list.
    auto camera = OpenSimulatedCamera(SimulatedCameras(false)[size_t(kind)].id);
    camera->put_Resolution(2);
    camera->put_Roi({200, 200, 320, 240});
    return camera;
}

// Mean of all channel values, from 0 to 255. It reads three values for each pixel, so it fits
// 24-bit frames, and an empty image would divide by zero.
double Level(const CameraFrame& frame)
{
    double sum = 0;
    for (int y = 0; y < frame.image.Height(); ++y)
        for (int i = 0; i < frame.image.Width() * 3; ++i)
            sum += frame.image.Row(y)[i];
    return sum / frame.image.Width() / frame.image.Height() / 3;
}

} // namespace

TEST(SimulatedCamera, FramesFollowTheClock)
{
    // One exposure is shorter than the shortest interval of 33'333 and one is longer. The mean
    // interval must thus exceed 25'000 in the first round and 90'000 in the second.
    for (const int exposure : {10'000, 120'000}) {
        Listener listener;
        const auto camera = Open(SimulatedKind::Microscope);
        camera->put_Option(ExposureTime, exposure);
        camera->Start(listener.Sink());
        // Six frames have five gaps between them. The assertion protects the index 5 below.
        ASSERT_TRUE(listener.WaitForFrames(6));
        camera->Stop();
        const std::vector<CameraFrame> frames = listener.Frames();
        const double between = double(frames[5].timestamp - frames[0].timestamp) / 5;
        EXPECT_GT(between, std::max(exposure, 33'333) * 0.75); // the first may have come late
        for (size_t i = 1; i < frames.size(); ++i) {
            EXPECT_EQ(frames[i].number, frames[i - 1].number + 1);
            EXPECT_GT(frames[i].timestamp, frames[i - 1].timestamp);
            EXPECT_EQ(frames[i].exposureTime, exposure);
        }
    }
}

TEST(SimulatedCamera, AutoExposureConvergesFromBothSides)
{
    // The first row must lengthen the exposure and the second must shorten it and lower the gain.
    // In the third the time may not pass 1000, which is too short for the wanted level, so the
    // gain has to make up the rest.
    const struct {
        const char* what;
        int time, gain, maxTime;
    } rows[] = {{"dark", 100, 100, 200'000}, {"bright", 60'000, 1000, 200'000}, {"needs gain", 100, 100, 1000}};
    for (const auto& row : rows) {
        SCOPED_TRACE(row.what);
        Listener listener;
        const auto camera = Open(SimulatedKind::Microscope);
        camera->put_Option(ExposureTime, row.time);
        camera->put_Option(Gain, row.gain);
        camera->put_Option(AutoExposureMaxTime, row.maxTime);
        camera->put_Option(AutoExposure, 1);
        camera->Start(listener.Sink());
        // Looks at the newest frame alone, so the level may swing on the way to between 115 and
        // 125.
        EXPECT_TRUE(listener.Wait([](const auto& frames, const auto&) {
            return !frames.empty() && std::abs(Level(frames.back()) - 120) < 5;
        }));
        camera->Stop();
        EXPECT_LT(listener.Frames().size(), 60U);
        EXPECT_LE(camera->get_Option(ExposureTime), row.maxTime);
        // Holds both ways: gain above 100 in the row limited to 1000, and back to 100 in the
        // others, even from 1000.
        EXPECT_EQ(camera->get_Option(Gain) > 100, row.maxTime == 1000);
        EXPECT_TRUE(listener.WaitForEvent(CameraEvent::OptionChanged, ExposureTime));
    }
}

TEST(SimulatedCamera, TellsWhatItTookInstead)
{
    Listener listener;
    const auto camera = Open(SimulatedKind::Microscope);
    camera->Start(listener.Sink());
    ASSERT_TRUE(listener.WaitForFrames(1));
    // Too small, too large, and two values between the allowed ones. They are set while the camera
    // runs, and what was taken is both readable at once and told as an event.
    const struct {
        CameraOption option;
        int value, taken;
    } rows[] = {{ExposureTime, 1, 50}, {Gain, 1'000'000, 3200}, {Rotation, 100, 90}, {BitDepth, 10, 12}};
    for (const auto& row : rows) {
        camera->put_Option(row.option, row.value);
        EXPECT_EQ(camera->get_Option(row.option), row.taken);
        EXPECT_TRUE(listener.WaitForEvent(CameraEvent::OptionChanged, row.option));
    }
    EXPECT_TRUE(listener.WaitForEvent(CameraEvent::SizeChanged)); // it was turned
    camera->Stop();

    // From 1270 just 10 of the 1280 columns are left, so the width is raised to 64 and the left
    // edge moves back to 1216. The top goes from -5 to 0 and the height from 20 to 64. A region
    // larger than the picture reads back as empty.
    camera->put_Roi({1270, -5, 900, 20});
    EXPECT_EQ(camera->get_Roi(), QRect(1280 - 64, 0, 64, 64));
    camera->put_Roi({0, 0, 5000, 5000});
    EXPECT_TRUE(camera->get_Roi().isEmpty());
}

TEST(SimulatedCamera, WhiteBalanceOnceReportsWhatItFound)
{
    Listener listener;
    const auto camera = Open(SimulatedKind::Microscope);
    // Starts far too high, so that the right value can be told by its being lower.
    camera->put_Option(WhiteBalanceTemperature, 14'000);
    camera->Start(listener.Sink());
    camera->WhiteBalanceOnce();
    EXPECT_TRUE(listener.WaitForEvent(CameraEvent::OptionChanged, WhiteBalanceTemperature));
    EXPECT_LT(camera->get_Option(WhiteBalanceTemperature), 14'000);
}

TEST(SimulatedCamera, CoolingTakesTime)
{
    Listener listener;
    const auto camera = Open(SimulatedKind::Telescope);
    camera->put_Option(CoolingTarget, -100);
    camera->put_Option(Cooling, 1);
    camera->Start(listener.Sink());
    // The first report must show a temperature on its way: already below 250 and not yet at the
    // target.
    ASSERT_TRUE(listener.WaitForEvent(CameraEvent::OptionChanged, SensorTemperature));
    const int temperature = camera->get_Option(SensorTemperature);
    EXPECT_LT(temperature, 250);
    EXPECT_GT(temperature, -100);
}

TEST(SimulatedCamera, StopEndsALongExposure)
{
    Listener listener;
    const auto camera = Open(SimulatedKind::Telescope);
    camera->put_Option(ExposureTime, 1'000'000'000);
    camera->Start(listener.Sink());
    // Lets the exposure begin, so that Stop has one to break off. No frame may come of it.
    std::this_thread::sleep_for(20ms);
    camera->Stop();
    EXPECT_TRUE(listener.Frames().empty());
    // The long exposure is still set here. The new one has to replace an exposure that may be
    // running, or the wait below would fail.
    camera->Start(listener.Sink());
    camera->put_Option(ExposureTime, 1000); // takes effect at once
    EXPECT_TRUE(listener.WaitForFrames(1));
}

TEST(SimulatedCamera, UnpluggingIsTheLastThingItTells)
{
    Listener listener;
    const auto camera = Open(SimulatedKind::Microscope);
    camera->Start(listener.Sink());
    ASSERT_TRUE(listener.WaitForFrames(2));
    dynamic_cast<SimulatedHands&>(*camera).Unplug();
    ASSERT_TRUE(listener.WaitForEvent(CameraEvent::Lost));
    // Counted after the loss was told. The pause would be long enough for several more frames if
    // the camera still sent them.
    const size_t frames = listener.Frames().size();
    std::this_thread::sleep_for(100ms);
    EXPECT_EQ(listener.Frames().size(), frames);
    EXPECT_EQ(FailureKeyOf([&] { camera->Start(listener.Sink()); }), "ids_camerastart");
    camera->Stop();
}

TEST(SimulatedCamera, NoCallbackAfterStopWhoeverStartsAndStops)
{
    const auto camera = Open(SimulatedKind::Telescope);
    camera->put_Option(ExposureTime, 100);
    std::atomic<int> frames = 0, late = 0;
    const auto use = [&] {
        for (int i = 0; i < 15; ++i) {
            // Each start has a flag of its own, owned by the callback too, so a late call would
            // find it alive and be counted. It is set once Stop has returned, whichever thread's
            // start or stop came between.
            const auto stopped = std::make_shared<std::atomic<bool>>(false);
            camera->Start({[&, stopped](CameraFrame) {
                               std::this_thread::sleep_for(2ms); // Stop comes in the middle of it
                               ++frames;
                               late += *stopped;
                           },
                           [](const CameraEvent&) {}});
            std::this_thread::sleep_for(12ms);
            camera->Stop();
            *stopped = true;
            // A second Stop in a row must be harmless.
            camera->Stop();
        }
    };
    std::vector<std::jthread> users;
    for (int user = 0; user < 3; ++user)
        users.emplace_back(use);
    // Joins the threads, so that the counts are final when they are read.
    users.clear();
    EXPECT_GT(frames, 0);
    EXPECT_EQ(late, 0);
}

TEST(SimulatedCamera, CallbacksMayStopItAndLetItGo)
{
    Listener listener;
    auto camera = Open(SimulatedKind::Microscope);
    std::weak_ptr<ISarnixCamera> watched = camera;
    const CameraSink sink = listener.Sink();
    std::mutex mutex;
    std::unique_lock lock(mutex); // until nobody else holds the camera
    // The callback waits for the mutex until Start has returned on the test's thread, which uses
    // the same pointer. Then it stops the camera from within the camera's own call and drops the
    // last reference. The frame is passed on after that, so once the listener has it, the weak
    // pointer must have expired.
    camera->Start({[&](CameraFrame frame) {
                       std::lock_guard wait(mutex);
                       camera->Stop();
                       camera.reset();
                       sink.frame(std::move(frame));
                   },
                   sink.event});
    lock.unlock();
    ASSERT_TRUE(listener.WaitForFrames(1));
    EXPECT_TRUE(watched.expired());
}
