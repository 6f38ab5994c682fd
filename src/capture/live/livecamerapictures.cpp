// What is taken from the camera: frames and stills, and what is known about them.
#include "capture/live/livecamera.h"

#include "capture/live/settings.h"

double LiveCamera::FrameRate() const
{
    return m_handle ? trelm_get_framerate(m_handle) : 0;
}

double LiveCamera::Silence() const
{
    return m_handle ? trelm_get_silence(m_handle) : 0;
}

std::optional<CameraFrame> LiveCamera::TakeFrame()
{
    return m_handle ? trelm_take(m_handle) : std::nullopt;
}

std::optional<CameraFrame> LiveCamera::GrabFrame() const
{
    return m_handle ? trelm_grab(m_handle) : std::nullopt;
}

CaptureContext LiveCamera::Context() const
{
    CaptureContext context = MakeCaptureContext(m_services);
    context.geometries = m_geometries;
    context.calibration = m_calibration;
    const CameraModelInfo& model = Model();
    if (model.Has(CameraFlag::Video)) return context; // what took it isn't known

    context.type = model.type;
    CaptureInfo& info = context.camera;
    if (KindOf(model.type) == CameraKind::Sdk) { // only these tell of their sensor; Describe scales it to the picture
        info.binning = 1;
        info.pixelWidth = float(model.pixelWidth);
        info.pixelHeight = float(model.pixelHeight);
    }
    info.model = model.name;
    if (KindOf(model.type) != CameraKind::Library || model.type == CameraDeviceType::His)
        info.serialNumber = model.serialNumber; // the others of these have none of their own
    info.monochrome = (model.monochrome || Get(CameraOptionCode::Gray) != 0) && !Get(CameraOptionCode::PseudoColorMap);
    if (m_services.Astronomy()) {
        const auto celsius = [this](CameraOptionCode option) {
            return Range(option) ? QString::number(Get(option) / 10.0, 'f', 1) : QString();
        };
        info.sensorTemperature = celsius(CameraOptionCode::SensorTemperature);
        info.targetTemperature = celsius(CameraOptionCode::CoolingTarget);
    }
    return context;
}

std::vector<CaptureFormat> LiveCamera::Formats() const
{
    std::vector formats{CaptureFormat::Rgb24};
    const auto add = [&](CaptureFormat format) {
        if (m_handle && trelm_can_grab(m_handle, {format, -1})) formats.push_back(format);
    };
    add(CaptureFormat::Raw);
    if (!Range(CameraOptionCode::BitDepth) || Get(CameraOptionCode::BitDepth) > 8) add(CaptureFormat::Rgb48);
    return formats;
}

static IntSetting FormatSetting(const CameraModelInfo& model)
{
    return HasTrigger(model.type) ? IntSetting{"CameraTrigger", "eCapture"} : CaptureSettings::kFormat;
}

// Brings the user's choice in line with what the camera can take. All the bits of a sensor that is read with more than
// eight are taken by themselves, unless the user doesn't want that.
void LiveCamera::RefreshCaptureFormats()
{
    const std::vector<CaptureFormat> formats = Formats();
    const auto has = [&](CaptureFormat format) { return std::ranges::find(formats, format) != formats.end(); };
    const Profile& profile = m_services.profile;
    auto format = CaptureFormat(profile.Get(FormatSetting(Model())));
    if (format != CaptureFormat::Raw && profile.Get(CaptureSettings::kPreferRgb48)) format = CaptureFormat::Rgb48;
    if (!has(format)) format = CaptureFormat::Rgb24;
    if (std::exchange(m_format, format) != format) emit StillChoiceChanged();
}

void LiveCamera::SetFormat(CaptureFormat format)
{
    m_services.profile.Set(FormatSetting(Model()), int(format));
    if (std::exchange(m_format, format) != format) emit StillChoiceChanged();
}

// A picture taken apart would only interrupt the frames when these have its size, unless the camera reads that size in
// two ways.
int LiveCamera::StillSize() const
{
    const CameraModelInfo& model = Model();
    if (m_stillSize < 0 || size_t(m_stillSize) >= model.stills.size()) return -1;
    if (Get(CameraOptionCode::TriggerMode)) return -1; // the user wants the frame that was triggered
    const bool isOtherWay = KindOf(model.type) == CameraKind::Sdk && model.stills.size() > 1 &&
                            std::ranges::count(model.resolutions, m_geometry.video) > 1 && m_stillSize != Resolution();
    return model.stills[size_t(m_stillSize)] == m_geometry.video && !isOtherWay ? -1 : m_stillSize;
}

void LiveCamera::SetStillSize(int index)
{
    if (std::exchange(m_stillSize, index) != index) emit StillChoiceChanged();
}

bool LiveCamera::CanTakeStill(const StillRequest& request) const
{
    return m_handle && !(m_state & TakingStill) && trelm_can_grab(m_handle, request);
}

void LiveCamera::SnapStill(const StillRequest& request, const QObject* owner, StillReceiver receiver)
{
    if (!CanTakeStill(request)) return;
    m_stillReceiver = [owner = QPointer(owner), receiver = std::move(receiver)](const CameraFrame& still) {
        if (owner) receiver(still);
    };
    BroadcastCameraState(true, TakingStill);
    trelm_grab_still(m_handle, request);
}

void LiveCamera::OnStill(const CameraFrame& still)
{
    const StillReceiver receiver = std::exchange(m_stillReceiver, nullptr);
    BroadcastCameraState(false, TakingStill);
    receiver(still);
}
