/*
 * Runs simulated cameras through ISarnixCamera and checks the values they take, the frames, stills
 * and events they send, and what they keep once closed. A test usually calls Open, which clears
 * kept settings and picks a small picture, then gives Start a sink made by Listener. The callbacks
 * fill the lists of the Listener under its mutex, while the test waits for a condition on those
 * lists. Settings outlive the camera object, so a test that skips Open may begin with what an
 * earlier one left. SimulatorControl brings about the faults: a camera unplugged or a frame
 * dropped.
 */
#include "platform/sarnix/simulated/simulated.h"

#include "platform/sarnix/settingsfile.h"
#include "platform/sarnix/simulated/simulateddevice.h"
#include "testprogram.h"
#include "waituntil.h"

#include <atomic>
#include <chrono>
#include <condition_variable>
#include <mutex>
#include <set>
#include <thread>

using enum CameraOptionCode;
using namespace std::chrono_literals;
using namespace Qt::StringLiterals;

namespace {

// Keeps what a camera tells, and waits for it. Make it before the camera, which calls it until it goes.
class Listener {
public:
    // The callbacks hold a bare pointer to this object. The lists are not cleared between runs, so
    // a second Start with a new sink adds to what the first one brought.
    CameraSink Sink()
    {
        return {[this](CameraFrame frame) { Add([&] { m_frames.push_back(std::move(frame)); }); },
                [this](const CameraEvent& event) { Add([&] { m_events.push_back(event); }); },
                [this](CameraFrame still) { Add([&] { m_stills.push_back(std::move(still)); }); }};
    }

    // The condition is checked once at the start and again after a wake-up, so what came before
    // the call counts too. It runs with m_mutex held and gets the lists by reference; calling
    // Frames, Events or TakeStill inside it would lock the same mutex twice.
    template <class Condition> testing::AssertionResult Wait(Condition condition)
    {
        std::unique_lock lock(m_mutex);
        if (m_changed.wait_for(lock, kTimeout, [&] { return condition(m_frames, m_events); }))
            return testing::AssertionSuccess();
        return testing::AssertionFailure()
               << "after " << m_frames.size() << " frames, " << m_events.size() << " events";
    }
    testing::AssertionResult WaitForFrames(size_t count)
    {
        return Wait([count](const auto& frames, const auto&) { return frames.size() >= count; });
    }
    // Kind and option must both match, so an event that has no option of its own, such as Lost, is
    // found by the default ExposureTime. Events are never removed: one that came long ago, even
    // before Stop, satisfies the wait at once.
    testing::AssertionResult WaitForEvent(CameraEvent::Kind kind, CameraOptionCode option = ExposureTime)
    {
        return Wait([=](const auto&, const auto& events) {
            return std::ranges::any_of(events,
                                       [=](const CameraEvent& e) { return e.kind == kind && e.option == option; });
        });
    }

    // The next still, once.
    std::optional<CameraFrame> TakeStill()
    {
        std::unique_lock lock(m_mutex);
        if (!m_changed.wait_for(lock, kTimeout, [&] { return !m_stills.empty(); })) return std::nullopt;
        // Empties the whole list and gives its first still, so a test asks for one still and takes
        // it before asking for the next. The list taken out lives until the end of the statement,
        // long enough for front() to be copied.
        return std::exchange(m_stills, {}).front();
    }

    // Gives a copy, so that a test can go through the frames without the lock while the camera
    // adds more.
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
    // Changes a list and wakes the waiting test under one lock, so Wait cannot miss a change
    // between its check and its sleep.
    template <class Action> void Add(Action action)
    {
        std::lock_guard lock(m_mutex);
        action();
        m_changed.notify_all();
    }

    static constexpr auto kTimeout = 100s; // as that of WaitUntil
    std::mutex m_mutex;
    std::condition_variable m_changed;
    std::vector<CameraFrame> m_frames, m_stills;
    std::vector<CameraEvent> m_events;
};

// As it comes from the factory, with a small picture, so that tests are quick.
std::shared_ptr<ISarnixCamera> Open(const QString& id)
{
    // Settings are kept per model after a camera closes, so without this a test would start with
    // the values of the one before. It has to come before the opening, which reads them.
    std::ranges::for_each(SimulatedModels(), ForgetSettings);
    auto camera = OpenSimulatedCamera(id);
    camera->put_Resolution(2);
    camera->put_Roi({200, 100, 320, 240});
    return camera;
}

std::shared_ptr<ISarnixCamera> Open(SimulatedKind kind)
{
    // The kind serves as an index, so the list without the further types must stay in the order of
    // the SimulatedKind values.
    return Open(SimulatedCameras(false)[size_t(kind)].id);
}

// The options of a camera, with their ranges.
std::vector<std::pair<CameraOptionCode, OptionRange>> OptionsOf(const ISarnixCamera& camera)
{
    std::vector<std::pair<CameraOptionCode, OptionRange>> options;
    // An option without a range is one that this camera does not have, and is left out.
    for (const CameraOptionCode option : AllCameraOptions())
        if (const auto range = camera.range_Option(option)) options.emplace_back(option, *range);
    return options;
}

// The mean of all samples, taking three one after the other for a pixel. It suits only pictures
// with three samples a pixel, not raw ones.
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
    for (const int exposure : {10'000, 120'000}) {
        Listener listener;
        const auto camera = Open(SimulatedKind::Microscope);
        camera->put_Option(ExposureTime, exposure);
        camera->Start(listener.Sink());
        ASSERT_TRUE(listener.WaitForFrames(6));
        camera->Stop();
        const std::vector<CameraFrame> frames = listener.Frames();
        // Six frames have five gaps between them, hence the division by 5. With an exposure of
        // 10'000 the lower bound is 33'333 * 0.75, about 25'000, as the frame rate is the limit;
        // with 120'000 it is 90'000, as the exposure is.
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
    const struct {
        const char* what;
        // The first row has to lengthen the time and the second to shorten it. The third may not
        // go over 2000, which is too short for the wanted brightness, so the gain has to make up
        // for the rest.
        int time, gain, maxTime;
    } rows[] = {{"dark", 100, 100, 200'000}, {"bright", 60'000, 1000, 200'000}, {"needs gain", 100, 100, 2000}};
    for (const auto& row : rows) {
        SCOPED_TRACE(row.what);
        Listener listener;
        const auto camera = Open(SimulatedKind::Microscope);
        camera->put_Option(ExposureTime, row.time);
        camera->put_Option(Gain, row.gain);
        camera->put_Option(AutoExposureMaxTime, row.maxTime);
        camera->put_Option(AutoExposure, 1);
        camera->Start(listener.Sink());
        const auto isRight = [](const CameraFrame& frame) { return std::abs(Level(frame) - 120) < 5; };
        EXPECT_TRUE(
            listener.Wait([&](const auto& frames, const auto&) { return !frames.empty() && isRight(frames.back()); }));
        camera->Stop();
        const std::vector<CameraFrame> frames = listener.Frames();
        // If no frame were right, find_if would give the end and the difference would be the
        // number of frames. The limit therefore counts how many frames passed before the first
        // right one.
        EXPECT_LT(std::ranges::find_if(frames, isRight) - frames.begin(), 60);
        EXPECT_LE(camera->get_Option(ExposureTime), row.maxTime);
        // Compares two truths: the gain ends above 100 in the row limited to 2000 and in no other.
        // The bright row starts with a gain of 1000, so it must also come back down to 100.
        EXPECT_EQ(camera->get_Option(Gain) > 100, row.maxTime == 2000);
        EXPECT_TRUE(listener.WaitForEvent(CameraEvent::OptionChanged, ExposureTime));
    }
}

TEST(SimulatedCamera, TellsWhatItTookInstead)
{
    Listener listener;
    const auto camera = Open(SimulatedKind::Microscope);
    camera->Start(listener.Sink());
    ASSERT_TRUE(listener.WaitForFrames(1));
    const struct {
        CameraOptionCode option;
        // One row for each way of adjusting: 1 is raised to the minimum of 50, a million is cut to
        // the maximum of 3200, and a rotation of 100 and a depth of 10 go to a value that the
        // camera offers.
        int value, taken;
    } rows[] = {{ExposureTime, 1, 50}, {Gain, 1'000'000, 3200}, {Rotation, 100, 90}, {BitDepth, 10, 12}};
    for (const auto& row : rows) {
        camera->put_Option(row.option, row.value);
        // The value taken can be read as soon as put_Option returns; the event that tells of it
        // may come later, so that is waited for.
        EXPECT_EQ(camera->get_Option(row.option), row.taken);
        EXPECT_TRUE(listener.WaitForEvent(CameraEvent::OptionChanged, row.option));
    }
    EXPECT_TRUE(listener.WaitForEvent(CameraEvent::SizeChanged)); // it was turned
    camera->Stop();

    camera->put_Roi({1270, -5, 900, 20});
    // The height of 20 grows to the least size of 32 and the top of -5 moves to 0. From 1270 only
    // 10 columns are left of 1280, too few, so the left edge moves back to 1248 and the width of
    // 900 becomes 32.
    EXPECT_EQ(camera->get_Roi(), QRect(1280 - 32, 0, 32, 32));
    camera->put_Roi({0, 0, 5000, 5000});
    // A region that would cover the whole picture is given back as an empty one, which stands for
    // no region.
    EXPECT_TRUE(camera->get_Roi().isEmpty());
}

TEST(SimulatedCamera, WhiteBalanceOnceReportsWhatItFound)
{
    Listener listener;
    const auto camera = Open(SimulatedKind::Microscope);
    camera->put_Option(WhiteBalanceTemperature, 14'000);
    camera->Start(listener.Sink());
    camera->WhiteBalanceOnce();
    // The balance is found by the running camera, not within the call, so the temperature may be
    // read only after the event.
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
    ASSERT_TRUE(listener.WaitForEvent(CameraEvent::OptionChanged, SensorTemperature));
    const int temperature = camera->get_Option(SensorTemperature);
    // Below 250 it has begun to fall, and above -100 it has not jumped to its target.
    EXPECT_LT(temperature, 250);
    EXPECT_GT(temperature, -100);
}

TEST(SimulatedCamera, StopEndsALongExposure)
{
    Listener listener;
    const auto camera = Open(SimulatedKind::Telescope);
    // The value is larger than a 32-bit int can hold, so this also shows that options keep wider
    // values.
    camera->put_Option(ExposureTime, 3'600'000'000);
    EXPECT_EQ(camera->get_Option(ExposureTime), 3'600'000'000);
    camera->Start(listener.Sink());
    camera->put_Option(Gain, INT_MAX); // its answer shows that the thread runs
    ASSERT_TRUE(listener.WaitForEvent(CameraEvent::OptionChanged, Gain));
    // Has to break off the exposure under way; a Stop that waited for its end would hold up the
    // test for as long as it lasts.
    camera->Stop();
    EXPECT_TRUE(listener.Frames().empty());
    // The long exposure is still set when this run starts. A new time has to cut it short, or the
    // frame waited for below would not come in time.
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
    camera->Query<SimulatorControl>()->Unplug();
    ASSERT_TRUE(listener.WaitForEvent(CameraEvent::Lost));
    // Counted after Lost has arrived, so the comparison at the end finds a frame that came after
    // it. In between, Start must fail with its key and Stop must still be allowed.
    const size_t frames = listener.Frames().size();
    EXPECT_EQ(FailureKeyOf([&] { camera->Start(listener.Sink()); }), "ids_camerastart");
    camera->Stop();
    EXPECT_EQ(listener.Frames().size(), frames);
}

// Three threads start and stop one camera without any agreement among them, so one may end the run
// of another. Even then, Stop must not return while a callback is still at work.
TEST(SimulatedCamera, NoCallbackAfterStopWhoeverStartsAndStops)
{
    const auto camera = Open(SimulatedKind::Telescope);
    camera->put_Option(ExposureTime, 100);
    std::atomic<int> frames = 0, late = 0;
    const auto use = [&] {
        // At least 15 rounds, and more until some frame has come; without the second condition the
        // test could pass with no callback ever run.
        for (int i = 0; i < 15 || frames == 0; ++i) {
            // A flag for this run alone, shared with its callback, so that it still exists if a
            // callback comes too late. One flag for all rounds would mix up the runs.
            const auto stopped = std::make_shared<std::atomic<bool>>(false);
            camera->Start({[&, stopped](CameraFrame) {
                               std::this_thread::sleep_for(2ms); // Stop comes in the middle of it
                               ++frames;
                               // Adds 1 if Stop had already returned for this run when the
                               // callback got here.
                               late += *stopped;
                           },
                           [](const CameraEvent&) {}});
            std::this_thread::sleep_for(12ms);
            camera->Stop();
            *stopped = true;
            // A second Stop, with nothing of this thread's own left to stop, must do no harm.
            camera->Stop();
        }
    };
    std::vector<std::jthread> users;
    for (int user = 0; user < 3; ++user)
        users.emplace_back(use);
    // Destroying a jthread joins it, so the count is read only after the three threads have ended.
    users.clear();
    EXPECT_EQ(late, 0);
}

TEST(SimulatedCamera, CallbacksMayStopItAndLetItGo)
{
    Listener listener;
    auto camera = Open(SimulatedKind::Microscope);
    std::weak_ptr<ISarnixCamera> watched = camera;
    const CameraSink sink = listener.Sink();
    std::mutex mutex;
    // The callback waits for this lock, so it cannot reset the pointer while Start is still being
    // called through it.
    std::unique_lock lock(mutex); // until nobody else holds the camera
    camera->Start({[&](CameraFrame frame) {
                       std::lock_guard wait(mutex);
                       // Runs on the camera's own thread, so Stop must not wait here for the
                       // callback to end: it would wait for itself.
                       camera->Stop();
                       camera.reset();
                       // Passed on after the reset, so that once the test sees the frame the
                       // pointer is already gone. The sink is a separate object that does not need
                       // the camera.
                       sink.frame(std::move(frame));
                   },
                   sink.event});
    lock.unlock();
    ASSERT_TRUE(listener.WaitForFrames(1));
    // The reset within the callback dropped the last reference. Below, the model is opened again
    // and again until the region set by Open shows up, the sign that the ended run has kept its
    // settings.
    EXPECT_TRUE(watched.expired());
    // The run leaves the callback, which uses what is declared here, before it keeps the settings.
    EXPECT_TRUE(WaitUntil([] { return !OpenSimulatedCamera(u"simulated-microscope"_s)->get_Roi().isEmpty(); }));
}

TEST(SimulatedCamera, EveryTypeStreamsAndTakesWhatItOffers)
{
    const std::vector<CameraDevice> devices = SimulatedCameras(true);
    EXPECT_EQ(devices.front().id, "simulated-telescope"_L1);
    std::set<CameraDeviceType> types;
    for (const CameraDevice& device : devices) {
        SCOPED_TRACE(device.name.toStdString());
        Listener listener;
        const auto camera = Open(device.id);
        types.insert(camera->Model().type);
        for (const CameraOptionCode automatic : {AutoExposure, AutoWhiteBalance})
            camera->put_Option(automatic, 0); // or the next frame may change what was just set
        camera->Start(listener.Sink());
        const auto options = OptionsOf(*camera);
        for (const auto& each : options) {
            const CameraOptionCode option = each.first;
            const OptionRange range = *camera->range_Option(option); // it may have followed another option
            // Options with a list of choices are left out, since the test below is about the two
            // ends of a plain range.
            if (range.readOnly || !camera->list_Option(option).empty()) continue;
            EXPECT_LT(range.min, range.max);
            // Goes one step beyond either end and expects that end: a range of 0 to 255 would be
            // tried with -1 and 256 and should give 0 and 255.
            for (const auto& [value, taken] : {std::pair(range.min - 1, range.min), {range.max + 1, range.max}}) {
                camera->put_Option(option, value);
                if (option != FocusMode) { // calibrating the focus ends by itself
                    EXPECT_EQ(camera->get_Option(option), taken) << int(option);
                }
                // Looks for the value as well as the option, as both steps send an event for the
                // same option and the first would otherwise pass for the second.
                EXPECT_TRUE(listener.Wait([&](const auto&, const auto& events) {
                    return std::ranges::any_of(
                        events, [&](const CameraEvent& e) { return e.option == option && e.value == taken; });
                })) << int(option);
            }
        }
        // Undoes the extreme values, which could leave the picture black or white, and turns on
        // the automatic exposure, which brings it to the brightness awaited below.
        for (const auto& [option, range] : options)
            camera->put_Option(option, option == AutoExposure ? 1 : range.defaultValue);
        EXPECT_TRUE(listener.Wait([&](const auto& frames, const auto&) {
            if (frames.empty()) return false;
            // For a telescope any frame will do; the others must settle within 8 of 120.
            return device.id.contains(u"telescope") || std::abs(Level(frames.back()) - 120) < 8;
        }));
    }
    EXPECT_EQ(types.size(), 16U);
}

// The cases show three ways of rounding. One camera goes by thousands, with 20'500 going up. One
// halves or doubles: between 15'625 and 31'250 the turning point is their geometric mean, about
// 22'097, so 24'000 goes up and 20'000 down. The last takes the time as it is.
TEST(SimulatedCamera, TakesTheNearestExposureThatItCan)
{
    const struct {
        const char* id;
        int wanted, taken;
    } rows[] = {{"simulated-fbs", 20'499, 20'000}, {"simulated-fbs", 20'500, 21'000},
                {"simulated-usb", 30'000, 31'250}, {"simulated-usb", 24'000, 31'250}, // nearer by the power of two
                {"simulated-usb", 20'000, 15'625}, {"simulated-network", 20'499, 20'499}};
    for (const auto& row : rows) {
        const auto camera = OpenSimulatedCamera(QString::fromLatin1(row.id));
        camera->put_Option(ExposureTime, row.wanted);
        EXPECT_EQ(camera->get_Option(ExposureTime), row.taken) << row.id << ' ' << row.wanted;
    }
}

TEST(SimulatedCamera, ATriggerGivesTheFramesAskedFor)
{
    Listener listener;
    const auto camera = Open(u"simulated-trigger"_s);
    camera->put_Option(TriggerMode, 1);
    camera->put_Resolution(2);
    camera->Start(listener.Sink());
    // Takes three stills and then counts the frames. Waiting for a still gives a stray frame time
    // to arrive, which a bare look at the count would not.
    const auto rest = [&] { // each still takes a turn in which a frame could have come
        for (int turn = 0; turn < 3; ++turn) {
            camera->TakeStill({CaptureFormat::Raw});
            EXPECT_TRUE(listener.TakeStill());
        }
        return listener.Frames().size();
    };
    EXPECT_EQ(rest(), 0U);
    camera->Trigger(3);
    EXPECT_TRUE(listener.WaitForFrames(3));
    EXPECT_EQ(rest(), 3U);

    camera->Query<SimulatorControl>()->DropNextFrame();
    camera->Trigger(1);
    // A dropped frame is not made up for: the event comes in its place and the count stays at 3.
    EXPECT_TRUE(listener.WaitForEvent(CameraEvent::TriggerFailed));
    EXPECT_EQ(rest(), 3U);

    camera->Trigger(ISarnixCamera::kEndless);
    // Three frames are there already, so this asks for five more than a single trigger had given.
    EXPECT_TRUE(listener.WaitForFrames(8));
    camera->Trigger(0);
    // A frame may be under way when the endless trigger ends, so the first rest lets it arrive and
    // the second shows that no more follow.
    const size_t stopped = rest();
    EXPECT_EQ(rest(), stopped);
    camera->put_Option(TriggerMode, 0);
    EXPECT_TRUE(listener.WaitForFrames(stopped + 2));
}

TEST(SimulatedCamera, StillsAreApartFromTheFrames)
{
    Listener listener;
    const auto camera = Open(u"simulated-trigger-stills"_s);
    // The raw stills below have 12 bits because of this format.
    camera->put_Option(PixelFormat, int(PixelFormatCode::Raw12));
    camera->Start(listener.Sink());
    const struct {
        StillRequest request;
        QSize size;
        int bitCount;
        std::optional<MosaicPattern> mosaic;
    } rows[] = {{{CaptureFormat::Rgb48, 1}, {1920, 1080}, 48, {}},
                {{CaptureFormat::Raw, 0}, {3840, 2160}, 12, MosaicPattern::Rggb},
                {{CaptureFormat::Raw, -1}, {320, 240}, 12, MosaicPattern::Rggb}};
    for (const auto& row : rows) {
        ASSERT_TRUE(camera->CanTakeStill(row.request));
        camera->TakeStill(row.request);
        const auto still = listener.TakeStill();
        ASSERT_TRUE(still);
        EXPECT_EQ(QSize(still->image.Width(), still->image.Height()), row.size);
        EXPECT_EQ(still->image.BitCount(), row.bitCount);
        EXPECT_EQ(still->mosaic, row.mosaic);
        EXPECT_EQ(still->exposureTime, camera->get_Option(ExposureTime));
    }
    // Stills of other sizes were taken while the camera streamed, and the frames must have kept
    // theirs.
    for (const CameraFrame& frame : listener.Frames())
        EXPECT_EQ(frame.image.Width(), 320);

    camera->put_Option(TriggerMode, 1); // or a frame may be the next one
    camera->Query<SimulatorControl>()->DropNextFrame();
    camera->TakeStill({CaptureFormat::Raw});
    const auto spoilt = listener.TakeStill();
    ASSERT_TRUE(spoilt);
    // A spoilt still arrives as one with a null image, so whoever asked for it is not left
    // waiting.
    EXPECT_TRUE(spoilt->image.IsNull());

    EXPECT_FALSE(camera->CanTakeStill({}));                        // that is a frame
    EXPECT_FALSE(camera->CanTakeStill({CaptureFormat::Rgb24, 3})); // there are three sizes
    EXPECT_FALSE(OpenSimulatedCamera(u"simulated-usb"_s)->CanTakeStill({CaptureFormat::Raw}));
}

TEST(SimulatedCamera, BringsThePictureFromBeforeItsLevelsUnlessThatLacksTheColors)
{
    Listener listener;
    const auto camera = Open(SimulatedKind::Telescope);
    // Levels that change the picture are needed here, so that there is an earlier one to bring
    // along.
    camera->Query<ILevels>()->put_Levels({.high = {60, 60, 60, 60}});
    camera->Start(listener.Sink());
    for (const bool isColored : {false, true}) {
        // With a color map the earlier picture would lack the colors, so the frame must come
        // without it. Looking at the last frame lets those from before the change pass by.
        camera->put_Option(PseudoColorMap, isColored ? 7 : 0);
        EXPECT_TRUE(listener.Wait([=](const auto& frames, const auto&) {
            return !frames.empty() && frames.back().unlevelled.image.IsNull() == isColored;
        }));
    }
}

TEST(SimulatedCamera, KeepsTheWhiteBalanceUntilItIsSetByHand)
{
    Listener listener;
    const auto camera = Open(u"simulated-network-gains-auto"_s);
    camera->put_Option(RedGain, 255); // ends it
    EXPECT_EQ(camera->get_Option(AutoWhiteBalance), 0);
    camera->Start(listener.Sink());
    // Two frames give a balance that was still on the chance to change the gain back.
    ASSERT_TRUE(listener.WaitForFrames(2));
    EXPECT_EQ(camera->get_Option(RedGain), 255);
    camera->put_Option(AutoWhiteBalance, 1);
    // The gain of 255 was put before Start had handed over the sink, so the event found here comes
    // from the balance.
    EXPECT_TRUE(listener.WaitForEvent(CameraEvent::OptionChanged, RedGain));
    EXPECT_NEAR(camera->get_Option(RedGain), 128, 20); // the lamp is nearly white
    EXPECT_EQ(camera->get_Option(AutoWhiteBalance), 1);
}

TEST(SimulatedCamera, BalancesInAnAreaOnlyWhenItIsTold)
{
    constexpr int kInArea = 2;
    Listener listener;
    const auto camera = Open(u"simulated-sam"_s);
    // Takes whatever Wait passes and ignores it, as it asks the camera itself. A gain of 255
    // counts as not balanced.
    const auto isBalanced = [&](auto&&...) { return camera->get_Option(RedGain) < 200; };
    camera->put_Option(RedGain, 255);
    camera->put_Option(AutoWhiteBalance, kInArea);
    camera->Start(listener.Sink());
    ASSERT_TRUE(listener.Wait(isBalanced));
    // The balance has been made once and the mode stays set. If it went on, it would bring this
    // value down again before the time below has passed.
    camera->put_Option(RedGain, 255);
    const uint64_t later = listener.Frames().back().timestamp + 600'000; // than the next turn of a continuous one
    ASSERT_TRUE(listener.Wait([&](const auto& frames, const auto&) { return frames.back().timestamp > later; }));
    EXPECT_EQ(camera->get_Option(RedGain), 255);
    camera->WhiteBalanceOnce();
    EXPECT_TRUE(listener.Wait(isBalanced));
}

TEST(SimulatedCamera, BlackBalanceMakesItsAreaBlackInEveryDepth)
{
    Listener listener;
    const auto camera = Open(u"simulated-microscope"_s);
    camera->put_Option(ExposureTime, 2000);
    // Asked for before Start, so the first frame still shows the picture without it, and the test
    // can compare the two.
    camera->BlackBalanceOnce();
    camera->Start(listener.Sink());
    ASSERT_TRUE(listener.WaitForEvent(CameraEvent::OptionChanged, BlackBalanceRed));
    // The event may come ahead of a frame made with the new values, so one more is awaited.
    ASSERT_TRUE(listener.WaitForFrames(listener.Frames().size() + 1));
    camera->Stop();
    const auto red = [](const CameraFrame& frame) {
        double sum = 0;
        for (int y = 0; y < frame.image.Height(); ++y)
            for (int x = 0; x < frame.image.Width(); ++x)
                sum += frame.image.Row(y)[3 * x + 2];
        return sum / frame.image.Width() / frame.image.Height();
    };
    const double level = double(camera->get_Option(BlackBalanceRed)), before = red(listener.Frames().front());
    // The level found must be the mean red of the first frame, as that is what gets taken away.
    EXPECT_NEAR(level, before, 2);
    EXPECT_LT(red(listener.Frames().back()), before / 4);

    camera->put_Option(BitDepth, 12);
    EXPECT_EQ(camera->range_Option(BlackBalanceBlue)->max, 4095);
    // The value keeps its share of the range: a level of 50 out of 255 would become about 803 out
    // of 4095.
    EXPECT_NEAR(double(camera->get_Option(BlackBalanceRed)), level * 4095 / 255, 1);
}

TEST(SimulatedCamera, TheBlackLevelStaysAsBrightInEveryDepth)
{
    const auto camera = Open(u"simulated-telescope-color"_s);
    camera->put_Option(BlackLevel, 20);
    // Four bits more make the level 16 times as high, 20 to 320, and going back to 8 bits must
    // give 20 again. This factor is exactly 16, unlike that of the black balance.
    for (const auto& [format, level] : {std::pair(PixelFormatCode::Raw12, 320), {PixelFormatCode::Raw8, 20}}) {
        camera->put_Option(PixelFormat, int(format));
        EXPECT_EQ(camera->get_Option(BlackLevel), level);
    }
}

TEST(SimulatedCamera, AntiFlickerLimitsTheTimeToWholePeriods)
{
    const auto camera = Open(u"simulated-microscope"_s);
    // The time goes to the nearest multiple, which can lie above it: 23'000 becomes 20'000 with
    // the first source, but 24'999, three times 8'333, with the second. The third sets no limit.
    // The time is put anew in each round, as the one before may have changed it.
    for (const auto& [mains, taken] : {std::pair(1, 20'000), {0, 24'999}, {2, 23'000}}) {
        camera->put_Option(LightSource, mains);
        camera->put_Option(ExposureTime, 23'000);
        EXPECT_EQ(camera->get_Option(ExposureTime), taken);
    }
}

TEST(SimulatedCamera, KeepsItsSettingsWhileItIsClosedUntilItIsUnplugged)
{
    for (const CameraDevice& device : SimulatedCameras(false)) {
        SCOPED_TRACE(device.name.toStdString());
        // Unplugging makes the model forget what it kept, so this serves both to begin with
        // factory values and to check that they come back. The Listener is made first and so
        // outlives the camera.
        const auto unplug = [&] {
            Listener listener;
            const auto camera = OpenSimulatedCamera(device.id);
            camera->Start(listener.Sink());
            camera->Query<SimulatorControl>()->Unplug();
            EXPECT_TRUE(listener.WaitForEvent(CameraEvent::Lost));
        };
        unplug();
        auto camera = OpenSimulatedCamera(device.id);
        const OptionValues first = ReadOptionValues(*camera);
        for (const auto& [option, value] : first) {
            const OptionRange range = *camera->range_Option(option);
            const auto choices = camera->list_Option(option);
            // Picks a value other than the present one. In a list the comparison serves as the
            // index: the second choice if the first is set, else the first. In a range it is the
            // minimum, or the maximum if the minimum is set.
            camera->put_Option(option, choices.empty() ? (value == range.min ? range.max : range.min)
                                                       : choices[value == choices.front().value].value);
        }
        const int smallest = int(camera->Model().resolutions.size()) - 1;
        camera->put_Resolution(smallest);
        camera->put_Roi({200, 100, 320, 240});
        camera->Start({[](CameraFrame) {}, [](const CameraEvent&) {}, [](CameraFrame) {}});
        camera->Stop();
        // Read back instead of gathered from the calls above, since setting one option may change
        // another.
        const OptionValues left = ReadOptionValues(*camera);
        // Without a difference, the comparisons after opening again would prove nothing.
        EXPECT_NE(left, first);

        // The new camera is opened before the assignment lets go of the old one, so the settings
        // must have been kept by the end of the run and not just when the object is destroyed.
        camera = OpenSimulatedCamera(device.id);
        EXPECT_EQ(ReadOptionValues(*camera), left);
        EXPECT_EQ(camera->get_Resolution(), smallest);
        EXPECT_EQ(camera->get_Roi(), QRect(200, 100, 320, 240));
        unplug();
        EXPECT_EQ(ReadOptionValues(*OpenSimulatedCamera(device.id)), first);
    }
}
