/*
 * Plays a camera in software: it keeps the settings, lets a set of devices react to them, and
 * delivers frames, stills and events from a thread of its own. Callers change the settings under a
 * mutex, Settle then passes the change to the devices and queues events, and the run loop sends
 * these before it takes the next picture. Pictures are made and callbacks are called with the
 * mutex released, from copies of the settings and the sink, so a callback may use the camera. The
 * hooks of the devices mostly run with the mutex held and can't call back into the methods that
 * lock it.
 */
#include "platform/sarnix/simulated/simulated.h"

#include "base/failure.h"
#include "platform/sarnix/exposurefactor.h"
#include "platform/sarnix/framebuffers.h"
#include "platform/sarnix/framestills.h"
#include "platform/sarnix/simulated/blackbalance.h"
#include "platform/sarnix/simulated/effects.h"
#include "platform/sarnix/simulated/framemaker.h"
#include "platform/sarnix/simulated/simulateddevice.h"

#include <algorithm>
#include <atomic>
#include <cerrno>
#include <chrono>
#include <condition_variable>
#include <map>
#include <mutex>
#include <thread>

using enum CameraOptionCode;

namespace {

using Clock = std::chrono::steady_clock;
// The run wakes at least this often, so that devices move on even while no picture is wanted.
constexpr std::chrono::milliseconds kDeviceTick(100);
constexpr int kContinuous = 1, kInArea = 2; // of AutoWhiteBalance; in the area, it is found once and then kept

double Seconds(Clock::duration duration)
{
    return std::chrono::duration<double>(duration).count();
}

Clock::duration Duration(double seconds)
{
    return std::chrono::duration_cast<Clock::duration>(std::chrono::duration<double>(seconds));
}

// The order matters: Settle calls the devices in it, so each sees the settings as those before it
// have left them.
constexpr DeviceMaker* kDevices[] = {
    MakeAntiFlicker,    //
    MakeCameraName,     //
    MakeCooler,         //
    MakeCorrections,    //
    MakeFilterWheel,    //
    MakeFocusDrive,     //
    MakeFrameRateRange, //
    MakeGigeAddress,    //
    MakeGuidePort,      //
    MakeLevels,         //
    MakePixelFormats,   //
    MakeBlackRange,     // after the bit depth has followed
    MakePresetMemory,   //
    MakeRegisterBank,   //
    MakeSensorModes,    //
    MakeSequencer,      //
    MakeIoLines,        // after the sequencer has set the exposure time
    MakeSettingsMemory, //
    MakeUart,           //
};

// Takes frames on a thread of its own. The thread keeps the camera alive until it ends, so that the camera may be
// stopped and let go anywhere, even in its own callbacks.
class SimulatedCamera final : public SimulatorHost,
                              public CameraPart,
                              public SimulatorControl,
                              public IFrameStills,
                              public IFrameBuffers,
                              public IExposureFactor,
                              public std::enable_shared_from_this<SimulatedCamera> {
public:
    explicit SimulatedCamera(const SimulatedModel& model)
        : m_model(model), m_settings(SettingsOf(model)), m_maker(model)
    {
    }
    void AddDevices();

    const CameraModelInfo& Model() const override { return m_model.info; }
    std::optional<OptionRange> range_Option(CameraOptionCode option) const override;
    OptionValue get_Option(CameraOptionCode option) const override;
    void put_Option(CameraOptionCode option, OptionValue value) override;
    std::vector<OptionChoice> list_Option(CameraOptionCode option) const override;
    std::vector<CameraPart*> Parts() override;
    void Edit(const std::function<void(CameraSettings&)>& change) override;
    int get_Resolution() const override;
    void put_Resolution(int index) override;
    QRect get_Roi() const override;
    void put_Roi(const QRect& region) override;
    bool HasArea(CameraArea area) const override;
    QRect get_Area(CameraArea area) const override;
    void put_Area(CameraArea area, const QRect& rect) override;
    void WhiteBalanceOnce() override;
    void BlackBalanceOnce() override;
    bool CanTakeStill(const StillRequest& request) const override;
    void TakeStill(const StillRequest& request) override;
    void Trigger(int frames) override;
    void SendFrameStills(const void* user, CaptureFormat format, Receiver receiver) override;
    void put_Buffers(const FrameBuffers& buffers) override;
    int get_ExposureFactor() override;
    void Start(CameraSink sink) override;
    void Stop() override;
    void Unplug() override;
    void StopDrift() override { m_drifts = false; }
    void DropNextFrame() override;
    void Raise(const CameraEvent& event) override;

private:
    using Lock = std::unique_lock<std::mutex>;
    using FrameStills = std::map<const void*, std::pair<CaptureFormat, Receiver>>; // by their users

    void Run();
    void StopRun(Lock& lock);
    void SendEvent(Lock& lock, const CameraEvent& event);
    void Settle(const CameraSettings& before);
    void TakePictures(Lock& lock, Clock::time_point now);
    void Balance(const ColorOfLight& lamp, Clock::time_point now);
    CameraFrame Take(const CameraSettings& settings, Clock::time_point now, const StillRequest& still = {},
                     PackedDib* raw = nullptr);
    std::optional<MosaicPattern> Mosaic() const;
    void SendFrame(const CameraSink& sink, const CameraSettings& settings, Clock::time_point now,
                   const FrameStills& stills);
    void SendStill(const CameraSink& sink, const CameraSettings& settings, const StillRequest& still, bool isDropped);
    void AdvanceDevices(Clock::time_point now);
    CameraSettings SettingsInForce() const;
    Clock::duration FrameTime() const;
    Clock::time_point NextPicture() const;
    // Without a trigger mode the stream runs freely; with it, frames come only while triggered
    // ones are left.
    bool WantsFrames() const { return !m_settings[TriggerMode] || m_triggered > 0; }

    // Only a reference, so the model has to outlive the camera, which the run may keep alive
    // beyond its last handle.
    const SimulatedModel& m_model;
    const Clock::time_point m_opened = Clock::now();
    // Atomic because Take reads it without the mutex.
    std::atomic<bool> m_drifts = true;
    // Filled by AddDevices before any run and not changed later, so it is read without the mutex.
    std::vector<std::unique_ptr<SimulatedDevice>> m_devices;

    mutable std::mutex m_mutex; // guards what follows, up to the empty line
    std::condition_variable m_changed;
    CameraSettings m_settings;
    std::vector<CameraEvent> m_events;        // still to be sent
    // Shared, so that a callback under way keeps its sink when Start or Stop replaces this one.
    std::shared_ptr<const CameraSink> m_sink; // null: the run is to end
    std::thread::id m_thread;                 // of the run; none: there is no run
    // Counts the runs, so that StopRun can tell the one it waits for from a newer one.
    uint64_t m_runs = 0;
    bool m_balance = false;            // the white balance is to be found
    Clock::time_point m_nextBalance{}; // while the camera does that by itself
    bool m_blackBalance = false;
    std::optional<StillRequest> m_still;
    int m_triggered = 0; // frames that are still to come
    FrameStills m_frameStills;
    // TakePictures multiplies it by the frame time to find how late a picture may be and still be
    // made up for.
    int m_backlog = 1; // frames that may wait for a program that is behind
    bool m_dropNext = false;
    bool m_lost = false;
    Clock::time_point m_advanced = m_opened; // when the devices were last told the time
    // When the current exposure began; the next picture is due one frame time later.
    Clock::time_point m_lastFrame;

    FrameMaker m_maker; // only the run uses these
    uint32_t m_number = 0;
    std::pair<QSize, QRect> m_shown; // size and region of the last frame
};

// Has to be called once, before the first Start. OnOpened waits until all devices are there, so a
// change that one of them makes then reaches every other; one made while they are being created
// reaches only those that exist already.
void SimulatedCamera::AddDevices()
{
    // A maker returns null if it has no device for this model.
    for (DeviceMaker* make : kDevices)
        if (auto device = make(*this, m_model)) m_devices.push_back(std::move(device));
    for (const auto& device : m_devices)
        device->OnOpened();
}

std::vector<CameraPart*> SimulatedCamera::Parts()
{
    // The camera itself comes first. It goes on owning the devices, so the pointers are valid only
    // as long as it is.
    std::vector<CameraPart*> parts{this};
    for (const auto& device : m_devices)
        parts.push_back(device.get());
    return parts;
}

std::optional<OptionRange> SimulatedCamera::range_Option(CameraOptionCode option) const
{
    Lock lock(m_mutex);
    return m_settings.Range(option);
}

std::vector<OptionChoice> SimulatedCamera::list_Option(CameraOptionCode option) const
{
    std::vector<OptionChoice> choices;
    if (const SimulatedOption* found = m_model.Find(option))
        for (const auto& [value, name] : found->choices)
            choices.push_back({value, QLatin1String(name)});
    return choices;
}

OptionValue SimulatedCamera::get_Option(CameraOptionCode option) const
{
    Lock lock(m_mutex);
    // An option that the model lacks reads as 0.
    return m_model.Find(option) ? m_settings[option] : 0;
}

void SimulatedCamera::put_Option(CameraOptionCode option, OptionValue value)
{
    const SimulatedOption* found = m_model.Find(option);
    // Unknown and read-only options are ignored silently, whereas a value that isn't among the
    // choices of an option is an error.
    if (!found || found->range.readOnly) return;
    if (!found->choices.empty() && !std::ranges::count(found->choices, value, &SimulatedChoice::value))
        throw SystemFailure(EINVAL);
    Lock lock(m_mutex);
    // All devices are asked before anything changes, so one that throws here leaves the settings
    // as they were.
    for (const auto& device : m_devices)
        device->CheckPut(m_settings, option, value);
    const CameraSettings before = m_settings;
    m_settings.Put(option, value);
    Settle(before);
    std::erase_if(m_events, [&](const CameraEvent& event) { // the caller knows, unless another value was taken
        return event.kind == CameraEvent::OptionChanged && event.option == option;
    });
    // If 7 is put and a device turns it into 5, the caller hears of 5; if 7 stays, no event comes.
    // Other options that changed along with it keep their events.
    if (m_settings[option] != value) m_events.push_back({CameraEvent::OptionChanged, option, m_settings[option]});
    // Choosing the mode again starts a new search, and any other mode cancels one that is pending.
    if (option == AutoWhiteBalance) m_balance = m_settings[option] == kInArea;
    if (option == TriggerMode) {
        m_triggered = 0;
        m_lastFrame = Clock::now(); // what was being exposed is given up
    }
}

// The change runs with the mutex held, which isn't recursive: calling a method of the camera that
// locks it, such as get_Option, would hang. All that is changed in one call is settled at once, so
// the devices see no state in between.
void SimulatedCamera::Edit(const std::function<void(CameraSettings&)>& change)
{
    Lock lock(m_mutex);
    const CameraSettings before = m_settings;
    change(m_settings);
    Settle(before);
}

// Lets the devices follow a change of the settings, and tells of all that differs then.
void SimulatedCamera::Settle(const CameraSettings& before)
{
    // Needs the mutex held, and in before a copy from ahead of the change. The devices come first,
    // so that the events below tell of their corrections too.
    for (const auto& device : m_devices)
        device->OnChanged(m_settings, before);
    if (!m_settings.HasRangesOf(before)) m_events.push_back({CameraEvent::RangeChanged});
    for (const CameraOptionCode option : m_settings.ChangedSince(before))
        m_events.push_back({CameraEvent::OptionChanged, option, m_settings[option]});
    // Wakes the run to send the events, and to work out anew when the next picture is due, as the
    // frame time may have changed.
    m_changed.notify_all();
}

int SimulatedCamera::get_Resolution() const
{
    Lock lock(m_mutex);
    return m_settings.resolution;
}

void SimulatedCamera::put_Resolution(int index)
{
    index = std::clamp(index, 0, int(m_model.info.resolutions.size()) - 1);
    Edit([index](CameraSettings& settings) {
        // Choosing the same resolution again keeps the region and the areas. For another one they
        // are dropped, as they were given in the old one's pixels.
        if (std::exchange(settings.resolution, index) == index) return;
        settings.region = {};
        settings.areas.clear();
    });
}

QRect SimulatedCamera::get_Roi() const
{
    Lock lock(m_mutex);
    return m_settings.region;
}

void SimulatedCamera::put_Roi(const QRect& region)
{
    Edit([&](CameraSettings& settings) {
        const int minSize = m_model.Find(HardwareBin) ? 64 : 32; // the highest binning leaves a pair of pixels
        // The resolution is read inside the edit, so it can't change between the fitting and the
        // storing.
        settings.region = FittingRegion(region, m_model.info.resolutions[size_t(settings.resolution)], minSize);
    });
}

bool SimulatedCamera::HasArea(CameraArea area) const
{
    return std::ranges::find(m_model.areas, area) != m_model.areas.end();
}

QRect SimulatedCamera::get_Area(CameraArea area) const
{
    Lock lock(m_mutex);
    const auto found = m_settings.areas.find(area);
    // A null rectangle means that the area hasn't been put since the resolution last changed.
    return found == m_settings.areas.end() ? QRect() : found->second;
}

void SimulatedCamera::put_Area(CameraArea area, const QRect& rect)
{
    if (!HasArea(area)) return;
    Lock lock(m_mutex);
    // Areas are clipped to the picture, and one that lies outside it becomes empty. They aren't
    // options, so nothing is settled and no event is sent.
    m_settings.areas[area] = rect & QRect(QPoint(), m_model.info.resolutions[size_t(m_settings.resolution)]);
    const CameraDeviceType type = m_model.info.type;
    const bool followsArea = type == CameraDeviceType::His || type == CameraDeviceType::Network4K; // others are told
    if (followsArea && area == CameraArea::WhiteBalance && m_settings[AutoWhiteBalance] == kInArea) m_balance = true;
}

void SimulatedCamera::WhiteBalanceOnce()
{
    Lock lock(m_mutex);
    // Only noted here: the next frame that is wanted and not dropped serves to find the balance.
    m_balance = true;
}

void SimulatedCamera::BlackBalanceOnce()
{
    Lock lock(m_mutex);
    m_blackBalance = true;
}

// What is like a frame in format and size is none of its own.
bool SimulatedCamera::CanTakeStill(const StillRequest& request) const
{
    // A size below 0 means that of the frames, and is refused for Rgb24. The cast keeps the
    // comparison signed; without it, -1 would count as a huge size.
    if (request.size >= int(m_model.info.stills.size())) return false;
    return request.format == CaptureFormat::Rgb24 ? request.size >= 0 : m_model.takesRaw;
}

void SimulatedCamera::TakeStill(const StillRequest& request)
{
    if (!CanTakeStill(request)) return;
    Lock lock(m_mutex);
    // There is room for one request: a second one replaces a first that hasn't been taken yet.
    m_still = request;
    m_changed.notify_all();
}

void SimulatedCamera::Trigger(int frames)
{
    Lock lock(m_mutex);
    if (!m_settings[TriggerMode]) return;
    // Only when idle. With frames still to come, an exposure is under way, and moving its start
    // would delay it.
    if (m_triggered == 0) m_lastFrame = Clock::now(); // now the exposure begins
    // Zero or less cancels the frames that are still to come.
    if (frames <= 0)
        m_triggered = 0;
    else if (m_model.info.Has(CameraFlag::SingleTrigger))
        m_triggered = 1;
    else // they come after those that were asked for before
        m_triggered =
            std::max(frames, m_triggered) >= kEndless ? kEndless : std::min(m_triggered + frames, kEndless - 1);
    m_changed.notify_all();
}

void SimulatedCamera::SendFrameStills(const void* user, CaptureFormat format, Receiver receiver)
{
    Lock lock(m_mutex);
    // Each user has one entry, so a second call replaces the format and the receiver, and an empty
    // receiver removes them. TakePictures works on a copy, so a frame already under way may still
    // reach a receiver after its removal.
    if (receiver)
        m_frameStills[user] = {format, std::move(receiver)};
    else
        m_frameStills.erase(user);
}

void SimulatedCamera::put_Buffers(const FrameBuffers& buffers)
{
    Lock lock(m_mutex);
    // With 2 buffers in front and 3 behind, the stream catches up with delays of less than five
    // frames; in real time, with less than one.
    m_backlog = buffers.realTime ? 1 : buffers.frontEnd + buffers.backEnd;
}

int SimulatedCamera::get_ExposureFactor()
{
    Lock lock(m_mutex);
    return ExposureFactor(m_settings);
}

void SimulatedCamera::Unplug()
{
    Lock lock(m_mutex);
    // The run sends Lost and ends by itself. This is never undone, so a later Start throws.
    m_lost = true;
    m_changed.notify_all();
}

void SimulatedCamera::DropNextFrame()
{
    Lock lock(m_mutex);
    // Applies to the next picture, even one that is only a still, which then arrives empty.
    m_dropNext = true;
}

void SimulatedCamera::Raise(const CameraEvent& event)
{
    Lock lock(m_mutex);
    // Locks the mutex, so a device may not call it from a hook that runs under the lock, such as
    // OnChanged or Advance. Events raised between two runs are discarded by Start.
    m_events.push_back(event);
    m_changed.notify_all();
}

void SimulatedCamera::Start(CameraSink sink)
{
    Lock lock(m_mutex);
    if (m_lost) throw Failure("ids_camerastart", {m_model.info.name});
    auto shared = std::make_shared<const CameraSink>(std::move(sink));
    // From a callback, only the sink is replaced and the same run goes on; waiting for its end
    // would never finish. From elsewhere, the old run has to end first.
    if (m_thread != std::this_thread::get_id()) {
        // A loop, because another caller may have started a run while this one waited.
        while (m_thread != std::thread::id())
            StopRun(lock);
        m_events.clear(); // whoever starts reads the settings anyway
        m_still.reset();
        m_triggered = 0;
        m_lastFrame = Clock::now();
        // The new thread first waits for the mutex, which is held until m_thread and m_sink are
        // set, so it finds both in place. Its copy of self keeps the camera alive until Run has
        // returned and released the mutex.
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
    // An empty sink is the sign for the loop in Run to end.
    m_sink.reset();
    m_changed.notify_all();
    if (m_thread == std::this_thread::get_id()) return;
    // If run 3 ends and another caller begins run 4 before this wakes, m_thread is set again, but
    // the number differs and the wait ends. With no run at all it returns at once.
    m_changed.wait(lock, [this, run = m_runs] { return m_thread == std::thread::id() || m_runs != run; });
}

void SimulatedCamera::Run()
{
    Lock lock(m_mutex);
    // Each turn does one thing and then looks at everything again, because the mutex is released
    // meanwhile and anything may have changed. A loss goes before events, and events before
    // pictures, so a program hears of a change before it gets later frames.
    while (m_sink) {
        const Clock::time_point now = Clock::now(), due = NextPicture();
        AdvanceDevices(now);
        if (m_lost) {
            SendEvent(lock, {CameraEvent::Lost});
            m_sink.reset();
        } else if (!m_events.empty()) {
            // Copied and removed before it is sent, as the queue may change while the mutex is
            // released.
            const CameraEvent event = m_events.front();
            m_events.erase(m_events.begin());
            SendEvent(lock, event);
        } else if (now < due) {
            // Waking early does no harm, since the next turn checks the time again. The tick also
            // bounds the wait when no picture is due at all.
            m_changed.wait_until(lock, std::min(due, m_advanced + kDeviceTick));
        } else {
            TakePictures(lock, now);
        }
    }
    // Done before m_thread is cleared, so whoever waits in StopRun goes on only after it.
    m_lost ? ForgetSettings(m_model) : KeepSettings(m_settings);
    m_thread = {};
    m_changed.notify_all();
}

void SimulatedCamera::SendEvent(Lock& lock, const CameraEvent& event)
{
    // The copy keeps the sink alive if the callback itself calls Stop or Start.
    const auto sink = m_sink;
    lock.unlock();
    Guarded([&] { sink->event(event); });
    lock.lock();
}

Clock::time_point SimulatedCamera::NextPicture() const
{
    // A still keeps to the same rhythm as the frames, and is what can make a picture due while no
    // frame is wanted.
    return WantsFrames() || m_still ? m_lastFrame + FrameTime() : Clock::time_point::max();
}

// A frame, a still, or both. What the camera sets by itself goes by the frame.
void SimulatedCamera::TakePictures(Lock& lock, Clock::time_point now)
{
    const Clock::time_point due = NextPicture();
    const double frameSeconds = Seconds(FrameTime());
    // With a frame time of 100 ms and a backlog of 3, a picture that is 250 ms late still counts
    // from when it was due, so the next follows at once. One that is 300 ms late counts from now,
    // and the frames between are skipped.
    m_lastFrame = now - due < m_backlog * FrameTime() ? due : now; // catches up only with what could wait
    const auto sink = m_sink;
    const auto still = std::exchange(m_still, std::nullopt);
    const bool wantsFrame = WantsFrames(), isTriggered = m_triggered > 0, isDropped = std::exchange(m_dropNext, false);
    // A dropped frame uses up its trigger too, and is reported as failed below. An endless count
    // isn't reduced.
    if (isTriggered && m_triggered < kEndless) --m_triggered;
    // The order of the conditions matters: the request is only cleared if a frame is to be sent,
    // and otherwise stays for a later one.
    const bool balancesOnce = wantsFrame && !isDropped && std::exchange(m_balance, false);
    const bool balances = balancesOnce || (m_settings[AutoWhiteBalance] == kContinuous && now >= m_nextBalance);
    const FrameStills stills = m_frameStills;
    // The devices get a copy, so what they set in BeforeFrame holds for this picture alone.
    CameraSettings settings = SettingsInForce();
    for (const auto& device : m_devices) {
        device->BeforeFrame(settings);
        if (isTriggered && !isDropped) device->OnTriggeredFrame();
    }

    // From here to the next lock, only copies and what belongs to the run may be used.
    lock.unlock();
    const bool hasFrame = wantsFrame && !isDropped && Guarded([&] { SendFrame(*sink, settings, now, stills); });
    std::optional<double> brightness;
    std::optional<ColorOfLight> lamp;
    // Measured ahead of the still, which may go through the same m_maker. Triggered frames don't
    // steer the exposure.
    if (hasFrame && !isTriggered && settings[AutoExposure]) brightness = m_maker.Brightness(settings);
    if (hasFrame && balances) lamp = m_maker.LampColor(settings);
    const ColorOfLight dark = m_maker.Black();
    if (still) Guarded([&] { SendStill(*sink, settings, *still, isDropped); });
    lock.lock();

    if (isTriggered && !hasFrame) m_events.push_back({CameraEvent::TriggerFailed});
    const CameraSettings before = m_settings; // the user may have changed something meanwhile
    // Checked again, as the user may have turned it off or chosen a trigger mode while the mutex
    // was released.
    if (brightness && m_settings[AutoExposure] && !m_settings[TriggerMode])
        AdjustExposure(m_settings, *brightness, frameSeconds);
    // A result found under another mode than the present one is discarded.
    if (lamp && m_settings[AutoWhiteBalance] == settings[AutoWhiteBalance]) Balance(*lamp, now);
    // Unlike the white balance, this request stays until a frame has really been delivered.
    if (hasFrame && std::exchange(m_blackBalance, false)) BalanceBlackTo(m_settings, dark);
    Settle(before);
}

void SimulatedCamera::Balance(const ColorOfLight& lamp, Clock::time_point now)
{
    m_settings.BalanceTo(lamp);
    // Counted from the start of the picture: with a period of 2000, the next measurement comes
    // with the first frame at least two seconds later.
    m_nextBalance = now + std::chrono::milliseconds(m_settings[WhiteBalancePeriod]);
}

// Runs without the mutex, so it goes by the settings it is given, never by m_settings.
CameraFrame SimulatedCamera::Take(const CameraSettings& settings, Clock::time_point now, const StillRequest& still,
                                  PackedDib* raw)
{
    const double seconds = m_drifts ? Seconds(now - m_opened) : 0;
    CameraFrame frame{.image = still.size < 0
                                   ? m_maker.Take(settings, seconds, still, raw)
                                   : FrameMaker(m_model).Take(settings, seconds, still), // the frames keep their scene
                      .format = still.format,
                      .number = m_number,
                      .timestamp = uint64_t(Seconds(now.time_since_epoch()) * 1e6),
                      .exposureTime = settings[ExposureTime],
                      .gain = int(settings[Gain]),
                      .mosaic = still.format == CaptureFormat::Raw ? Mosaic() : std::nullopt};
    // Raw data leaves before the levels and effects, which are for finished pictures.
    if (still.format == CaptureFormat::Raw) return frame;
    if (settings.applyLevels) settings.applyLevels(frame);
    ApplyEffects(frame.image, settings, EffectStage::Levelled);
    if (settings[PseudoColorMap]) frame.unlevelled = {}; // it would lack the colours
    return frame;
}

std::optional<MosaicPattern> SimulatedCamera::Mosaic() const
{
    return m_model.info.monochrome ? std::nullopt : std::optional(MosaicPattern::Rggb);
}

void SimulatedCamera::SendFrame(const CameraSink& sink, const CameraSettings& settings, Clock::time_point now,
                                const FrameStills& stills)
{
    // Counted only here, so a dropped frame leaves no gap in the numbers. They go on from one run
    // to the next.
    ++m_number;
    const auto isRaw = [](const auto& user) { return user.second.first == CaptureFormat::Raw; };
    PackedDib sensorData;
    // The sensor's data comes from the same exposure as the frame, and is only asked for if a user
    // wants it.
    CameraFrame frame = Take(settings, now, {}, std::ranges::any_of(stills, isRaw) ? &sensorData : nullptr);
    const std::pair shown(QSize(frame.image.Width(), frame.image.Height()), settings.region);
    // Sent directly instead of queued, so that it arrives before the first frame of the new size.
    // The exchange comes first, so that the very first frame is remembered though it isn't
    // reported.
    if (std::exchange(m_shown, shown) != shown && m_number > 1) sink.event({CameraEvent::SizeChanged});
    CameraFrame raw = frame;
    raw.image = std::move(sensorData);
    raw.format = CaptureFormat::Raw;
    raw.mosaic = Mosaic();
    // Users of other formats get a picture of their own, with the same number and time as the
    // frame.
    for (const auto& user : stills)
        user.second.second(isRaw(user) ? raw : Take(settings, now, {user.second.first}));
    sink.frame(std::move(frame));
}

void SimulatedCamera::SendStill(const CameraSink& sink, const CameraSettings& settings, const StillRequest& still,
                                bool isDropped)
{
    CameraFrame picture;
    // The time is read anew, since the frame and its callbacks may have taken long. If this fails,
    // the still is sent all the same but empty, so that the program doesn't wait in vain.
    if (!isDropped) Guarded([&] { picture = Take(settings, Clock::now(), still); });
    sink.still(std::move(picture));
}

void SimulatedCamera::AdvanceDevices(Clock::time_point now)
{
    if (now < m_advanced + kDeviceTick) return;
    // The devices are told the time that has really passed, 0.25 after 250 ms. They stand still
    // between runs, so the first call of a new run covers the whole pause.
    const double seconds = Seconds(now - std::exchange(m_advanced, now));
    const CameraSettings before = m_settings;
    for (const auto& device : m_devices) {
        device->Advance(m_settings, seconds);
        // Taken even when the camera is busy, so that an old signal isn't left to start frames
        // later. If two devices signal at once, the first in order wins.
        const int frames = device->TakeTriggers();
        if (frames == 0 || m_triggered > 0) continue; // a camera that is busy misses the signal
        m_triggered = frames;
        m_lastFrame = now;
    }
    Settle(before);
}

// Triggered frames have an exposure time of their own.
CameraSettings SimulatedCamera::SettingsInForce() const
{
    CameraSettings settings = m_settings;
    if (settings[TriggerMode]) settings.Put(ExposureTime, settings[TriggerExposureTime]);
    return settings;
}

Clock::duration SimulatedCamera::FrameTime() const
{
    // Both branches agree without a trigger mode; the second just spares a copy of the settings.
    return Duration(m_settings[TriggerMode] ? FrameSeconds(SettingsInForce()) : FrameSeconds(m_settings));
}

} // namespace

std::vector<CameraDevice> SimulatedCameras(bool astronomy)
{
    std::vector<CameraDevice> devices;
    for (const SimulatedModel& model : SimulatedModels())
        devices.push_back({model.device.id, SimulatedCameraName(model.device)});
    const auto isTelescope = [](const CameraDevice& device) { return device.id.contains(u"telescope"); };
    // Puts the telescope cameras first, and keeps the order within both groups.
    if (astronomy) std::ranges::stable_partition(devices, isTelescope);
    return devices;
}

std::shared_ptr<ISarnixCamera> OpenSimulatedCamera(const QString& id)
{
    const auto models = SimulatedModels();
    const auto model = std::ranges::find(models, id, [](const SimulatedModel& each) { return each.device.id; });
    // Null tells the caller that no simulated camera has this id.
    if (model == models.end()) return nullptr;
    auto camera = std::make_shared<SimulatedCamera>(*model);
    camera->AddDevices();
    ISarnixCamera* handle = camera.get();
    // The deleter owns the camera. Releasing the last handle ends the run, and the reset lets go
    // of the camera at once, even if weak pointers keep the deleter itself. Within a callback Stop
    // doesn't wait, and the thread's own reference keeps the camera until Run returns.
    return {handle, [camera = std::move(camera)](ISarnixCamera*) mutable {
                camera->Stop();
                camera.reset();
            }};
}
