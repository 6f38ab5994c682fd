/*
 * Runs a camera on a thread of its own, which alone streams, writes settings and sends events once
 * the first stream is open. Callers only change values under m_mutex: options go into a queue of
 * unwritten settings, and a new resolution is noticed before the next frame. What happens on the
 * way is collected as events, which are sent without the lock. Where both mutexes are needed,
 * m_control is taken before m_mutex.
 */
#include "platform/v4l2/uvccamera.h"

#include "platform/v4l2/frameformat.h"

#include <cerrno>

using enum CameraOptionCode;

// What the camera's thread needs while it runs.
struct UvcCamera::Run {
    explicit Run(CameraSink newSink) : sink(std::move(newSink)) {}

    void Open(const UvcCamera& camera, int newResolution)
    {
        // Assigning the new stream alone would build it while the old one still held the device.
        // If the opening throws, stream is empty and resolution keeps its former value, so a mode
        // must be opened before the next frame is taken.
        stream.reset(); // a camera has only one
        stream = std::make_unique<VideoStream>(camera.m_file, camera.m_modes[size_t(newResolution)], camera.m_buffers);
        decoder = std::make_unique<FrameDecoder>(stream->Format());
        resolution = newResolution;
    }

    const CameraSink sink;
    std::unique_ptr<VideoStream> stream;
    std::unique_ptr<FrameDecoder> decoder;
    int resolution = 0;
    uint32_t number = 0;
    Clock::time_point nextReading{};
};

static CameraModelInfo ModelOf(const DeviceFile& file, const std::vector<VideoMode>& modes,
                               const std::vector<DeviceControl>& controls)
{
    if (!file.Streams()) file.Throw(ENODEV);
    if (modes.empty()) throw Failure("ids_cameraformat", {file.Name(), FormatNames(file).join(QLatin1String(", "))});
    CameraModelInfo info{.name = file.Name()};
    const bool balances = std::ranges::count(controls, WhiteBalanceTemperature, OptionOf) > 0;
    info.type = balances ? CameraDeviceType::Uvc : CameraDeviceType::UvcWithoutBalance;
    // One mode in colour is enough to make it a colour camera.
    info.monochrome =
        std::ranges::all_of(modes, [](const VideoMode& mode) { return FindFrameFormat(mode.format)->IsGray(); });
    for (const VideoMode& mode : modes)
        info.resolutions.push_back(mode.size);
    return info;
}

// Each member is built from those before it, so their order in the class matters. ModelOf throws
// when there are no modes; the rest of the class relies on there being at least one.
UvcCamera::UvcCamera(VideoKernel& kernel, const QString& path)
    : m_file(kernel, path), m_modes(VideoModes(m_file)), m_controls(FindControls(m_file)),
      m_model(ModelOf(m_file, m_modes, m_controls))
{
    for (const DeviceControl& control : m_controls)
        m_values[OptionOf(control)] = ReadControl(m_file, control).value_or(control.range.defaultValue);
}

const DeviceControl* UvcCamera::Find(CameraOptionCode option) const
{
    const auto found = std::ranges::find(m_controls, option, OptionOf);
    return found == m_controls.end() ? nullptr : &*found;
}

std::optional<OptionRange> UvcCamera::range_Option(CameraOptionCode option) const
{
    const DeviceControl* control = Find(option);
    return control ? std::optional(control->range) : std::nullopt;
}

OptionValue UvcCamera::get_Option(CameraOptionCode option) const
{
    std::lock_guard lock(m_mutex);
    const auto value = m_values.find(option);
    // This is the value last set or read; the device may not have received it yet. An option that
    // the camera lacks gives 0.
    return value == m_values.end() ? 0 : value->second;
}

// A device refuses a setting that it controls automatically, so the automatic is switched off first.
void UvcCamera::put_Option(CameraOptionCode option, OptionValue value)
{
    const DeviceControl* control = Find(option);
    if (!control) return;
    // With a range of 0 to 255, 300 becomes 255, and the event below tells the caller so.
    const int taken = int(std::clamp(value, control->range.min, control->range.max));
    const auto automatic = AutomaticOf(option);
    std::lock_guard lock(m_mutex);
    // The automatic is queued ahead of the option, and WriteSettings keeps that order.
    if (automatic && Find(*automatic) && m_values[*automatic]) {
        Put(*automatic, 0);
        m_events.push_back({CameraEvent::OptionChanged, *automatic, 0});
    }
    Put(option, taken);
    if (taken != value) m_events.push_back({CameraEvent::OptionChanged, option, taken});
}

// The caller must hold m_mutex and have checked that the control exists. An option set again moves
// to the end: after A, B, A the queue is B, A, and only A's newest value is written.
void UvcCamera::Put(CameraOptionCode option, int value)
{
    m_values[option] = value;
    std::erase(m_unwritten, option);
    m_unwritten.push_back(option);
}

int UvcCamera::get_Resolution() const
{
    std::lock_guard lock(m_mutex);
    return m_resolution;
}

void UvcCamera::put_Resolution(int index)
{
    std::lock_guard lock(m_mutex);
    m_resolution = std::clamp(index, 0, int(m_modes.size()) - 1);
}

void UvcCamera::Start(CameraSink sink)
{
    std::lock_guard control(m_control);
    // Ends an earlier run and waits for it. This must come before m_mutex is locked, because the
    // ending thread still needs that mutex.
    m_thread = {};
    {
        std::lock_guard lock(m_mutex);
        // m_lost is never reset: a camera that comes back needs a new object.
        if (m_lost) m_file.Throw(ENODEV);
        m_events.clear(); // whoever starts reads the settings anyway
    }
    auto run = std::make_shared<Run>(std::move(sink));
    // Opened on the caller's thread, so that a Failure reaches whoever called Start.
    OpenWhatFits(*run);
    m_thread = std::jthread([this, run = std::move(run)](const std::stop_token& stop) {
        bool isThere = true;
        while (isThere && !stop.stop_requested())
            isThere = Guarded([&] { FollowResolution(*run); }) && TakeFrame(*run);
        if (isThere) return WriteSettings(); // the device keeps what was set last
        {
            std::lock_guard lock(m_mutex);
            m_lost = true;
            m_events.push_back({CameraEvent::Lost});
        }
        // The loop no longer sends events, so the last ones, with the loss among them, go out
        // here.
        SendEvents(*run);
    });
}

// A camera that can't send in the chosen size does so in the next smaller one: the user could choose another only while
// it is open.
void UvcCamera::OpenWhatFits(Run& run)
{
    const int wanted = get_Resolution();
    std::exception_ptr reason;
    // The modes are sorted by falling size, so with index 1 of 4 wanted, 1, 2 and 3 are tried, but
    // never 0. If all fail, the first reason is thrown, as it concerns the size that was chosen.
    for (int index = wanted; index < int(m_modes.size()); ++index) {
        try {
            run.Open(*this, index);
        } catch (const Failure&) {
            if (!reason) reason = std::current_exception();
            continue;
        }
        if (index == wanted) return;
        put_Resolution(index);
        const QSize large = m_modes[size_t(wanted)].size, taken = m_modes[size_t(index)].size;
        return ReportFailure(Failure("ids_camerasmaller",
                                     {m_file.Name(), QString::number(large.width()), QString::number(large.height()),
                                      QString::number(taken.width()), QString::number(taken.height())}));
    }
    std::rethrow_exception(reason);
}

void UvcCamera::Stop()
{
    std::lock_guard control(m_control);
    m_thread = {}; // asks it to end, and waits for that
}

// Another size needs another stream. When the camera can't send it, the one before goes on.
void UvcCamera::FollowResolution(Run& run)
{
    const int wanted = get_Resolution(), before = run.resolution;
    if (wanted == before) return;
    // A failed attempt has already closed the old stream, so that must be opened anew. If this
    // throws as well, the exception leaves the function and the run ends as lost.
    if (!Guarded([&] { run.Open(*this, wanted); })) {
        put_Resolution(before);
        run.Open(*this, before);
    }
    std::lock_guard lock(m_mutex);
    // Also sent after going back, so that the listener learns which size is in force.
    m_events.push_back({CameraEvent::SizeChanged});
}

bool UvcCamera::TakeFrame(Run& run)
{
    WriteSettings();
    if (const auto now = Clock::now(); now >= run.nextReading) {
        run.nextReading = now + std::chrono::seconds(1);
        ReadSettings();
    }
    SendEvents(run);
    constexpr int kPollTimeout = 50; // milliseconds that a changed setting or the end may have to wait
    return run.stream->Next(kPollTimeout, [&](std::span<const uint8_t> bytes, uint64_t timestamp) {
        // An exception must not leave the handler, or Next would not queue the buffer again.
        Guarded([&] {
            CameraFrame frame{.image = run.decoder->Decode(bytes),
                              .timestamp = timestamp,
                              .exposureTime = get_Option(ExposureTime),
                              .gain = int(get_Option(Gain))};
            // A frame without an image uses up no number, so the numbers passed on have no gaps.
            if (frame.image.IsNull()) return;
            frame.number = ++run.number;
            run.sink.frame(std::move(frame));
        });
    });
}

void UvcCamera::WriteSettings()
{
    std::unique_lock lock(m_mutex);
    while (!m_unwritten.empty()) {
        const DeviceControl& control = *Find(m_unwritten.front());
        const int value = m_values[m_unwritten.front()];
        // Removed before unlocking: an option set again during the write is then queued anew and
        // handled by this loop. The lock is released because a slow device would otherwise hold up
        // everyone who reads or sets an option.
        m_unwritten.erase(m_unwritten.begin());
        lock.unlock();
        const int error = WriteControl(m_file, control, value);
        // The device may have taken another value or none, so the stored one is brought into line
        // with it.
        ReadSetting(control);
        lock.lock();
        if (error && error != ENODEV) // that the camera is lost is told once
            m_events.push_back({CameraEvent::WriteFailed, OptionOf(control), error});
    }
}

// Devices of this class change settings without notification, so all are polled once a second.
void UvcCamera::ReadSettings()
{
    for (const DeviceControl& control : m_controls)
        ReadSetting(control);
}

void UvcCamera::ReadSetting(const DeviceControl& control)
{
    const auto value = ReadControl(m_file, control);
    const CameraOptionCode option = OptionOf(control);
    std::lock_guard lock(m_mutex);
    // WriteSettings takes its values from m_values, so storing the older reading would discard
    // what is waiting to be written.
    if (!value || std::ranges::count(m_unwritten, option)) return; // the user has set another one meanwhile
    if (std::exchange(m_values[option], *value) != *value)
        m_events.push_back({CameraEvent::OptionChanged, option, *value});
}

void UvcCamera::SendEvents(const Run& run)
{
    std::vector<CameraEvent> events;
    {
        std::lock_guard lock(m_mutex);
        // Taken out under the lock and sent without it, so that a callback can read or set options
        // without a deadlock.
        events.swap(m_events);
    }
    for (const CameraEvent& event : events)
        Guarded([&] { run.sink.event(event); });
}
