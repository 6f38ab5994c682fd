#include "capture/live/livecamera.h"

#include "capture/live/correctionstore.h"
#include "capture/live/devicesettings.h"
#include "capture/live/liverecorder.h"
#include "capture/live/meteringareas.h"
#include "capture/live/settings.h"
#include "capture/live/source.h"
#include "platform/glossan/glossan.h"
#include "platform/sarnix/framebuffers.h"

using namespace Qt::StringLiterals;

// Posts the events of the camera's thread to the window's thread. Once disconnected it delivers nothing, not even what
// was posted before.
class LiveCamera::EventChannel : public std::enable_shared_from_this<LiveCamera::EventChannel> {
public:
    EventChannel(LiveCamera& camera, JobRunner& jobs) : m_camera(&camera), m_jobs(jobs) {}

    void Disconnect()
    {
        std::lock_guard lock(m_mutex);
        m_camera = nullptr;
    }

    void Post(std::function<void(LiveCamera&)> message)
    {
        std::lock_guard lock(m_mutex);
        if (!m_camera) return;
        m_jobs.Post([channel = shared_from_this(), message = std::move(message)] {
            if (channel->m_camera) message(*channel->m_camera); // only this thread disconnects
        });
    }

    TrelmCallbacks Callbacks()
    {
        const auto channel = shared_from_this();
        return {.frameReady = [channel] { channel->Post([](LiveCamera& camera) { emit camera.FrameReady(); }); },
                .event =
                    [channel](const CameraEvent& event) {
                        channel->Post([event](LiveCamera& camera) { camera.OnCameraEvent(event); });
                    },
                .still =
                    [channel](CameraFrame still) {
                        channel->Post([still = std::move(still)](LiveCamera& camera) { camera.OnStill(still); });
                    },
                // Also of a camera that is closed, whose file takes longer.
                .recordEnded =
                    [recorder = QPointer(m_camera->m_recorder.get()), &jobs = m_jobs](const RecordStatus& status) {
                        jobs.Post([recorder, status] {
                            if (recorder) recorder->OnRecordEnded(status);
                        });
                    }};
    }

private:
    std::mutex m_mutex;
    LiveCamera* m_camera;
    JobRunner& m_jobs;
};

static FrameBuffers ReadFrameBuffers(const Profile& profile)
{
    constexpr IntSetting kFrontEnd{"Settings", "FrontEnd", 4, 2, 1024};
    constexpr IntSetting kBackEnd{"Settings", "BackEnd", 3, 2, 1024};
    constexpr BoolSetting kRealTime{"Settings", "RealTime", true};
    return {profile.Get(kFrontEnd), profile.Get(kBackEnd), profile.Get(kRealTime)};
}

static void PutFrameBuffers(ISarnixCamera& camera, FrameBuffers buffers)
{
    if (KindOf(camera.Model().type) != CameraKind::Sdk) buffers.realTime = true; // the others have no choice
    if (auto* part = camera.Query<IFrameBuffers>()) part->put_Buffers(buffers);
}

LiveCamera::LiveCamera(Services& services, CameraOpener opener)
    : m_services(services), m_opener(std::move(opener)), m_recorder(std::make_unique<LiveRecorder>(services, *this)),
      m_areas(std::make_unique<MeteringAreas>(*this)), m_corrections(std::make_shared<CorrectionStore>(services.paths))
{
    if (m_opener) return;
    Guarded([&] {
        m_watch = trelm_watch([self = QPointer(this), &jobs = services.jobs] {
            jobs.Post([self] {
                if (self) emit self->DevicesChanged();
            });
        });
    });
}

LiveCamera::~LiveCamera()
{
    Release();
    Guarded([this] { m_corrections->Write(); }); // the jobs may end before they come to it
    if (m_closing) trelm_stop(m_closing);        // waits where the job is at it already
    m_recorder->AwaitFiles();
}

std::vector<CameraDevice> LiveCamera::Devices() const
{
    return trelm_enum(m_services.Astronomy(), m_services.profile.Get(CaptureSettings::kEverySimulated));
}

// Opening and stopping take a moment, so jobs do it, one at a time: a request made meanwhile follows them.

void LiveCamera::Open(const CameraDevice& device)
{
    if ((IsOpen() || m_opening) && device.id == m_device.id) return;
    const bool replaces = IsOpen();
    if (replaces) emit Closing();
    Release();
    m_device = device;
    m_opening = true;
    if (replaces) emit Closed();
    OpenPending();
}

void LiveCamera::Close()
{
    if (!IsOpen() && !m_opening) return;
    if (IsOpen()) emit Closing();
    Release();
    m_device = {};
    m_opening = false;
    emit Closed();
}

void LiveCamera::OpenPending()
{
    if (m_busy || !m_opening) return;
    m_busy = true;
    m_channel = std::make_shared<EventChannel>(*this, m_services.jobs);
    m_openJob = m_services.jobs.Run(
        this,
        [opener = m_opener, taps = m_taps, id = m_device.id, callbacks = m_channel->Callbacks(),
         buffers = ReadFrameBuffers(m_services.profile), kept = KeptDeviceSettings(m_services.profile, m_device.id),
         corrections = m_corrections](Progress& progress) {
            TrelmHandle handle = opener ? opener(id) : OpenSource(id, progress);
            PutDeviceSettings(*trelm_get_interface(handle), kept);
            Guarded([&] { corrections->Restore(id, *trelm_get_interface(handle)); });
            PutFrameBuffers(*trelm_get_interface(handle), buffers);
            trelm_put_taps(handle, taps);
            trelm_start(handle, callbacks);
            return handle;
        },
        [this, channel = m_channel](JobResult<TrelmHandle> result) { OnStarted(channel, std::move(result)); });
}

void LiveCamera::OnStarted(const std::shared_ptr<EventChannel>& channel, JobResult<TrelmHandle> result)
{
    m_busy = false;
    TrelmHandle handle;
    try {
        handle = result.Take();
    } catch (...) {
        if (channel != m_channel) return OpenPending(); // nobody waits for this camera any more
        Close();
        throw;
    }
    if (channel != m_channel) return Stop(handle);

    m_handle = m_recorder->m_stream = handle;
    m_camera = trelm_get_interface(handle);
    m_opening = false;
    const LiveGeometry started = ReadLiveGeometry(*m_camera); // the first frames are under way
    ApplyDefaultRoi();
    m_geometry = ReadLiveGeometry(*m_camera);
    m_geometries = {m_geometry, started};
    m_stillSize = Model().stills.empty() ? -1 : 0;
    RefreshCaptureFormats();
    Guarded([this] { ApplyStartSettings(); });
    emit Opened();
    emit FrameReady(); // one may have come before anybody could take it
}

void LiveCamera::ApplyStartSettings()
{
    constexpr OptionValue kDirectCurrent = 2;
    if (KindOf(Model().type) != CameraKind::Sdk) return;
    ResetHiddenAeOptions();
    if (m_services.Astronomy())
        Put(CameraOptionCode::LightSource, kDirectCurrent); // stars don't flicker with the mains
}

// Without the sheet the user has no page to see these on.
void LiveCamera::ResetHiddenAeOptions()
{
    using enum CameraOptionCode;
    if (m_services.profile.Get(CaptureSettings::kAeSheet)) return;
    for (const CameraOptionCode option : {AutoExposureTimeDamping, AutoExposureGainDamping, OverExposurePolicy})
        Put(option, 0);
}

void LiveCamera::Release()
{
    if (m_channel) m_channel->Disconnect();
    m_channel.reset();
    if (m_openJob) m_openJob->Cancel(); // nobody waits for an answer any more
    if (m_camera) {
        KeepDeviceSettings(m_services.profile, m_device.id, *m_camera);
        m_corrections->Note(m_device.id, *m_camera);
        WriteCorrections(); // also what couldn't be written before
    }
    m_recorder->OnCameraCloses();
    if (m_handle) Stop(std::exchange(m_handle, nullptr));
    m_camera.reset();
    m_stillReceiver = nullptr;
    m_geometry = {};
    m_selection = {};
    m_temperatures.clear();
    m_state = 0;
}

void LiveCamera::WriteCorrections()
{
    m_services.jobs.Run(
        this,
        [corrections = m_corrections](Progress&) {
            corrections->Write();
            return true;
        },
        [](JobResult<bool> result) { result.Take(); });
}

void LiveCamera::Stop(const TrelmHandle& handle)
{
    m_busy = true;
    m_closing = handle;
    m_services.jobs.Run(
        this,
        [held = handle](Progress&) mutable {
            const TrelmHandle stopped = std::move(held); // let go before the result: the window's thread deletes it
            trelm_stop(stopped);
            return true;
        },
        [this](JobResult<bool>) {
            m_busy = false;
            m_closing.reset();
            OpenPending();
        });
}

const CameraModelInfo& LiveCamera::Model() const
{
    static const CameraModelInfo none;
    return m_camera ? m_camera->Model() : none;
}

std::optional<OptionRange> LiveCamera::Range(CameraOptionCode option) const
{
    return m_camera ? m_camera->range_Option(option) : std::nullopt;
}

std::vector<OptionChoice> LiveCamera::List(CameraOptionCode option) const
{
    return m_camera ? m_camera->list_Option(option) : std::vector<OptionChoice>();
}

OptionValue LiveCamera::Get(CameraOptionCode option) const
{
    return Range(option) ? m_camera->get_Option(option) : 0;
}

// The focus and zoom motors and the dew heater leave dark frames as they are.
static bool ChangesDarkFrames(CameraOptionCode option)
{
    using enum CameraOptionCode;
    constexpr CameraOptionCode kBesideSensor[] = {Focus,     AutoFocus,  FocusMode, FocusDistance,
                                                  FocusCell, ZoomFactor, Heat};
    return std::ranges::find(kBesideSensor, option) == std::end(kBesideSensor);
}

// A dark field, or another correction, is an average of frames that were taken with the same settings. Triggered ones
// may follow a sequence, and its capture would never end.
static void BeginCorrectionAnew(LiveCamera& camera, bool darkFieldToo = true)
{
    auto* corrections = camera.Query<ICorrections>();
    if (!corrections || camera.Get(CameraOptionCode::TriggerMode)) return;
    if (const std::optional<Correction> correction = corrections->CaptureAnew(darkFieldToo))
        emit camera.EventReceived({.kind = CameraEvent::CorrectionChanged, .value = OptionValue(*correction)});
}

void LiveCamera::Put(CameraOptionCode option, OptionValue value)
{
    const bool isCommand = option == CameraOptionCode::FocusMode; // "once" may be given twice
    if (!Range(option) || (value == m_camera->get_Option(option) && !isCommand)) return;
    try {
        m_camera->put_Option(option, value);
    } catch (const Failure&) {
        emit OptionChanged(option); // its control goes back to what the camera has
        throw;
    }
    BeginCorrectionAnew(*this, ChangesDarkFrames(option));
    if (option == CameraOptionCode::HardwareBin) ApplyDefaultRoi();
    SetupLiveSizes();
    if (option == CameraOptionCode::BitDepth || option == CameraOptionCode::PixelFormat) RefreshCaptureFormats();
    emit OptionChanged(option);
}

// A value that the camera can't take is left out.
static void SetExposureAndGain(LiveCamera& camera, OptionValue time, int gain)
{
    for (const auto& [option, value] :
         {std::pair(CameraOptionCode::ExposureTime, time), {CameraOptionCode::Gain, gain}})
        if (const auto range = camera.Range(option); range && value >= range->min && value <= range->max)
            camera.Put(option, range->Highest(double(value)));
}

void LiveCamera::SetManualExposure(OptionValue time, int gain, bool automatic)
{
    using enum CameraDeviceType;
    const CameraDeviceType type = Model().type;
    if (type == Uvc || type == UvcWithoutBalance || type == NetworkUvc) return;
    if (Get(CameraOptionCode::TriggerMode)) return; // triggered frames have a time and a gain of their own
    Put(CameraOptionCode::AutoExposure, automatic);
    if (!automatic) SetExposureAndGain(*this, time, gain);
}

void LiveCamera::OnResolutionChanged(bool reset)
{
    if (!m_camera) return;
    BeginCorrectionAnew(*this);
    if (!reset) ResetHiddenAeOptions();
    SetupLiveSizes();
    RefreshCaptureFormats();
    emit SettingsLoaded(reset);
}

void LiveCamera::WhiteBalanceOnce()
{
    if (m_camera) m_camera->WhiteBalanceOnce();
}

void LiveCamera::BlackBalanceOnce()
{
    if (m_camera) m_camera->BlackBalanceOnce();
}

int LiveCamera::GetFocusValue() const
{
    const bool isMeasured = m_focusGroup == FocusGroup::Expanded && KindOf(Model().type) != CameraKind::Sdk;
    return isMeasured ? int(Get(CameraOptionCode::FocusValue)) : 0;
}

void LiveCamera::LogTemperature()
{
    if (Range(CameraOptionCode::SensorTemperature))
        m_temperatures.push_back({QDateTime::currentDateTime(), int(Get(CameraOptionCode::SensorTemperature))});
}

void LiveCamera::BroadcastCameraState(bool set, CameraStateBits bits)
{
    const uint32_t changed = set ? m_state | bits : m_state & ~bits;
    if (std::exchange(m_state, changed) != changed) emit StateChanged(set, bits);
}

void LiveCamera::OnCameraEvent(const CameraEvent& event)
{
    if (!m_handle) { // still opening: its values are read afterwards, but a loss must not be missed
        if (event.kind == CameraEvent::Lost)
            m_channel->Post([event](LiveCamera& camera) { camera.OnCameraEvent(event); });
        return;
    }
    switch (event.kind) {
    case CameraEvent::OptionChanged:
        SetupLiveSizes();
        if (event.option == CameraOptionCode::BitDepth) RefreshCaptureFormats();
        emit OptionChanged(event.option);
        break;
    case CameraEvent::RangeChanged:
        emit RangesChanged();
        break;
    case CameraEvent::SizeChanged:
        SetupLiveSizes();
        break;
    case CameraEvent::CorrectionChanged:
        if (m_corrections->Note(m_device.id, *m_camera)) WriteCorrections();
        break;
    case CameraEvent::WriteFailed:
        emit OptionChanged(event.option);
        ReportFailure(Failure("ids_camerarefused", {}, qt_error_string(int(event.value))));
        break;
    case CameraEvent::Lost: {
        const QString name = m_device.name;
        // Then the end of the recording tells of it, or has done so already, and once is enough.
        const bool endedRecording = m_recorder->Status().error == glossan_string("ids_recordlost");
        emit EventReceived(event); // before Closed: who hears that knows why
        Close();
        emit DevicesChanged();
        if (!endedRecording) throw Failure("ids_cameralost", {name});
        return;
    }
    default:
        break;
    }
    emit EventReceived(event);
}
