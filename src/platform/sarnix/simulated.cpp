/*
 * Plays a camera: a detached thread draws frames at the pace that the settings allow and hands
 * them, with events, to the sink given to Start. Setters change m_settings under the mutex; the
 * thread copies the settings for each frame and lets go of the mutex while it draws or calls back,
 * so callbacks may use the camera. Option values that the camera alters by itself are queued in
 * m_events and told one by one before the next frame. Letting go of the handle from
 * OpenSimulatedCamera stops the run.
 */
#include "platform/sarnix/simulated.h"

#include "base/failure.h"
#include "platform/sarnix/framemaker.h"

#include <algorithm>
#include <chrono>
#include <cmath>
#include <condition_variable>
#include <mutex>
#include <thread>

using enum CameraOption;

namespace {

using Clock = std::chrono::steady_clock;

double Seconds(Clock::duration duration)
{
    return std::chrono::duration<double>(duration).count();
}

Clock::duration Duration(double seconds)
{
    return std::chrono::duration_cast<Clock::duration>(std::chrono::duration<double>(seconds));
}

// The sensor's temperature in degrees. A cooler needs its time, and goes only so far below the room.
class Warmth {
public:
    // Nears the goal exponentially, so it doesn't matter how often this is called while the goal
    // stays the same. A target of -20 is held at 25 - 40 = -15; after 12 seconds 63% of the way is
    // done, which gives about -0.3. The present goal counts for the whole time since the last
    // call.
    double Update(Clock::time_point now, bool cooling, double target)
    {
        constexpr double kRoom = 25, kReach = 40, kSeconds = 12;
        const double goal = cooling ? std::max(target, kRoom - kReach) : kRoom;
        m_degrees += (goal - m_degrees) * (1 - std::exp(-Seconds(now - m_since) / kSeconds));
        m_since = now;
        return m_degrees;
    }

private:
    double m_degrees = 25;
    Clock::time_point m_since = Clock::now();
};

// Takes frames on a thread of its own. The thread keeps the camera alive until it ends, so that the camera may be
// stopped and let go anywhere, even in its own callbacks.
class SimulatedCamera final : public ISarnixCamera,
                              public SimulatedHands,
                              public std::enable_shared_from_this<SimulatedCamera> {
public:
    explicit SimulatedCamera(const SimulatedModel& model) : m_model(model), m_settings(model), m_maker(model) {}

    const CameraModelInfo& Model() const override { return m_model.info; }
    std::optional<OptionRange> range_Option(CameraOption option) const override;
    int get_Option(CameraOption option) const override;
    void put_Option(CameraOption option, int value) override;
    int get_Resolution() const override;
    void put_Resolution(int index) override;
    QRect get_Roi() const override;
    void put_Roi(const QRect& region) override;
    void WhiteBalanceOnce() override;
    void Start(CameraSink sink) override;
    void Stop() override;
    void Unplug() override;

private:
    using Lock = std::unique_lock<std::mutex>;

    void Run();
    void StopRun(Lock& lock);
    void Tell(Lock& lock, const CameraEvent& event);
    void TakeFrame(Lock& lock, Clock::time_point now);
    void Deliver(const CameraSink& sink, const CameraSettings& settings, Clock::time_point now);
    void ReadTemperature(Clock::time_point now);
    Clock::duration FrameTime() const;

    const SimulatedModel& m_model;
    const Clock::time_point m_opened = Clock::now();

    mutable std::mutex m_mutex; // guards what follows, up to the empty line
    std::condition_variable m_changed;
    CameraSettings m_settings;
    std::vector<CameraEvent> m_events;        // still to be told
    std::shared_ptr<const CameraSink> m_sink; // null: the run is to end
    std::thread::id m_thread;                 // of the run; none: there is no run
    uint64_t m_runs = 0;
    bool m_balance = false; // the white balance is to be found
    bool m_lost = false;
    Warmth m_warmth;
    Clock::time_point m_nextReading; // of the temperature
    Clock::time_point m_lastFrame;

    FrameMaker m_maker; // only the run uses these
    uint32_t m_number = 0;
    std::pair<QSize, QRect> m_shown; // size and region of the last frame
};

std::optional<OptionRange> SimulatedCamera::range_Option(CameraOption option) const
{
    const OptionRange* range = m_model.Range(option);
    return range ? std::optional(*range) : std::nullopt;
}

int SimulatedCamera::get_Option(CameraOption option) const
{
    Lock lock(m_mutex);
    return m_settings[option];
}

void SimulatedCamera::put_Option(CameraOption option, int value)
{
    const OptionRange* range = m_model.Range(option);
    if (!range || option == SensorTemperature) return;
    const int taken = FittingValue(option, *range, value);
    Lock lock(m_mutex);
    m_settings[option] = taken;
    // A value that had to be altered is told back, so that the sink learns what holds.
    if (taken != value) m_events.push_back({CameraEvent::OptionChanged, option, taken});
    m_changed.notify_all();
}

int SimulatedCamera::get_Resolution() const
{
    Lock lock(m_mutex);
    return m_settings.resolution;
}

void SimulatedCamera::put_Resolution(int index)
{
    Lock lock(m_mutex);
    index = std::clamp(index, 0, int(m_model.info.resolutions.size()) - 1);
    if (index == m_settings.resolution) return;
    m_settings.resolution = index;
    // The old region was in pixels of the former resolution.
    m_settings.region = {};
    m_changed.notify_all();
}

QRect SimulatedCamera::get_Roi() const
{
    Lock lock(m_mutex);
    return m_settings.region;
}

void SimulatedCamera::put_Roi(const QRect& region)
{
    Lock lock(m_mutex);
    m_settings.region = FittingRegion(region, m_model.info.resolutions[size_t(m_settings.resolution)]);
    m_changed.notify_all();
}

void SimulatedCamera::WhiteBalanceOnce()
{
    Lock lock(m_mutex);
    // Only noted here; TakeFrame does it with the next frame.
    m_balance = m_model.Range(WhiteBalanceTemperature) != nullptr;
}

void SimulatedCamera::Unplug()
{
    Lock lock(m_mutex);
    m_lost = true;
    m_changed.notify_all();
}

void SimulatedCamera::Start(CameraSink sink)
{
    Lock lock(m_mutex);
    if (m_lost) throw Failure("ids_camerastart", {m_model.info.name});
    auto shared = std::make_shared<const CameraSink>(std::move(sink));
    // In a callback, this gives the present run the new sink and starts no second thread. That
    // works even after Stop in the same callback, since Run looks at m_sink only when the callback
    // is over.
    if (m_thread != std::this_thread::get_id()) {
        // StopRun lets go of the mutex while it waits, so another thread may have started a run by
        // then.
        while (m_thread != std::thread::id())
            StopRun(lock);
        m_events.clear(); // whoever starts reads the settings anyway
        m_lastFrame = Clock::now();
        // The new thread has to wait for the mutex, held here until m_sink is set; else it could
        // find no sink and end at once.
        std::thread thread([self = shared_from_this()] { self->Run(); });
        m_thread = thread.get_id();
        ++m_runs;
        thread.detach();
    }
    m_sink = std::move(shared);
}

void SimulatedCamera::Stop()
{
    Lock lock(m_mutex);
    StopRun(lock);
}

// Another run may have begun when this returns; the one that ran is over. A callback can't wait for its own end.
void SimulatedCamera::StopRun(Lock& lock)
{
    m_sink.reset();
    m_changed.notify_all();
    if (m_thread == std::this_thread::get_id()) return;
    // The count tells runs apart: if run 3 ends and run 4 begins before this thread wakes,
    // m_thread is set again, but m_runs has become 4.
    m_changed.wait(lock, [this, run = m_runs] { return m_thread == std::thread::id() || m_runs != run; });
}

void SimulatedCamera::Run()
{
    Lock lock(m_mutex);
    // Each turn does one thing, as Tell and TakeFrame let go of the mutex and m_sink may be gone
    // after them. A loss goes before waiting events, and those before frames.
    while (m_sink) {
        const Clock::time_point now = Clock::now(), due = m_lastFrame + FrameTime();
        ReadTemperature(now);
        if (m_lost) {
            Tell(lock, {CameraEvent::Lost});
            m_sink.reset();
        } else if (!m_events.empty()) {
            const CameraEvent event = m_events.front();
            m_events.erase(m_events.begin());
            Tell(lock, event);
        } else if (now < due) {
            // A change wakes it early and the next turn works out the due time anew, so a shorter
            // exposure takes effect at once. The next reading limits the wait, so that the
            // temperature is also told during long exposures.
            m_changed.wait_until(lock, std::min(due, m_nextReading));
        } else {
            TakeFrame(lock, now);
        }
    }
    m_thread = {};
    m_changed.notify_all();
}

void SimulatedCamera::Tell(Lock& lock, const CameraEvent& event)
{
    // A share of its own: Stop or Start in the callback lets go of m_sink, which could otherwise
    // destroy the function that is running.
    const auto sink = m_sink;
    lock.unlock();
    Guarded([&] { sink->event(event); });
    lock.lock();
}

void SimulatedCamera::TakeFrame(Lock& lock, Clock::time_point now)
{
    const Clock::time_point due = m_lastFrame + FrameTime();
    // With 100 ms a frame and one due at 1000 ms: taken at 1030, the next is due at 1100; taken at
    // 1250, the next is due at 1350.
    m_lastFrame = now - due < FrameTime() ? due : now; // keeps the rate, but doesn't catch up
    const auto sink = m_sink;
    const CameraSettings settings = m_settings;
    const bool balance = std::exchange(m_balance, false);
    const double frameSeconds = Seconds(FrameTime());
    lock.unlock();
    CameraSettings adjusted = settings;
    Guarded([&] {
        Deliver(*sink, settings, now);
        if (settings[AutoExposure]) AdjustExposure(adjusted, m_model, m_maker.Brightness(), frameSeconds);
        if (balance) BalanceTo(adjusted, m_model, m_maker.LampColor());
    });
    lock.lock();
    for (const CameraOption option : {ExposureTime, Gain, WhiteBalanceTemperature, WhiteBalanceTint}) {
        // What the user has set meanwhile stays.
        if (adjusted[option] == settings[option] || m_settings[option] != settings[option]) continue;
        m_settings[option] = adjusted[option];
        m_events.push_back({CameraEvent::OptionChanged, option, adjusted[option]});
    }
}

// Runs without the mutex, so it may use only the copied settings, constants and what belongs to
// the run. The scene's time counts from the opening of the camera, across runs; the timestamp is
// in microseconds of the steady clock, not the time of day.
void SimulatedCamera::Deliver(const CameraSink& sink, const CameraSettings& settings, Clock::time_point now)
{
    CameraFrame frame{.image = m_maker.Take(settings, Seconds(now - m_opened)),
                      .number = ++m_number,
                      .timestamp = uint64_t(Seconds(now.time_since_epoch()) * 1e6),
                      .exposureTime = settings[ExposureTime],
                      .gain = settings[Gain]};
    const std::pair shown(QSize(frame.image.Width(), frame.image.Height()), settings.region);
    // Told before the frame that has the new size. A region that moves without changing its size
    // counts too; the camera's very first frame has nothing to differ from.
    if (std::exchange(m_shown, shown) != shown && m_number > 1) sink.event({CameraEvent::SizeChanged});
    sink.frame(std::move(frame));
}

void SimulatedCamera::ReadTemperature(Clock::time_point now)
{
    if (now < m_nextReading) return;
    // Moved on even if the model has no such temperature: a time in the past would make the wait
    // in Run return at once, over and over.
    m_nextReading = now + std::chrono::seconds(1);
    if (!m_model.Range(SensorTemperature)) return;
    const double degrees = m_warmth.Update(now, m_settings[Cooling] != 0, m_settings[CoolingTarget] / 10.0);
    const int tenths = int(std::lround(degrees * 10));
    // Counted in tenths, so 24.96 degrees become 250, and nothing is told until the tenth changes.
    if (std::exchange(m_settings[SensorTemperature], tenths) != tenths)
        m_events.push_back({CameraEvent::OptionChanged, SensorTemperature, tenths});
}

// The slowest limit sets the pace; the caller holds the mutex. FrameRateLimit is in tenths of a
// frame a second, 0 for none: 150 gives 10 / 150 = 0.067 s, which outweighs an exposure of 50,000
// microseconds, 0.05 s.
Clock::duration SimulatedCamera::FrameTime() const
{
    const int limit = m_settings[FrameRateLimit];
    const int rows = m_settings.region.isEmpty() ? m_model.info.resolutions[size_t(m_settings.resolution)].height()
                                                 : m_settings.region.height();
    return Duration(std::max(
        {m_model.frameSeconds, rows * m_model.rowSeconds, m_settings[ExposureTime] * 1e-6, limit ? 10.0 / limit : 0}));
}

} // namespace

std::vector<CameraDevice> SimulatedCameras(bool astronomy)
{
    std::vector<CameraDevice> devices;
    for (const SimulatedModel& model : SimulatedModels())
        devices.push_back(model.device);
    if (astronomy) std::ranges::reverse(devices);
    return devices;
}

std::shared_ptr<ISarnixCamera> OpenSimulatedCamera(const QString& id)
{
    const auto models = SimulatedModels();
    const auto model = std::ranges::find(models, id, [](const SimulatedModel& each) { return each.device.id; });
    if (model == models.end()) return nullptr;
    auto camera = std::make_shared<SimulatedCamera>(*model);
    ISarnixCamera* handle = camera.get();
    // The run shares the camera, so the camera's own count can't fall to zero while frames are
    // taken. This handle has a separate count, and its end stops the run. If that happens in a
    // callback, the camera lives on until Run returns. Weak pointers can keep the deleter itself
    // alive, so it gives up its share at once.
    return {handle, [camera = std::move(camera)](ISarnixCamera*) mutable {
                camera->Stop();
                camera.reset();
            }};
}
