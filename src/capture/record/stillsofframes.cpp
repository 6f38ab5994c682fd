#include "capture/record/stillsofframes.h"

#include "platform/sarnix/framestills.h"

bool StillsOfFrames::Choose(CaptureFormat format)
{
    auto* camera = m_camera.Query<IFrameStills>();
    if (format == CaptureFormat::Rgb24) {
        if (camera) camera->SendFrameStills(this, format, {});
        const std::lock_guard lock(m_slot->mutex);
        m_slot->still = {};
        return true;
    }
    if (!camera) return false;
    const TapPicture kind = format == CaptureFormat::Raw ? TapPicture::RawStill : TapPicture::Still;
    camera->SendFrameStills(this, format, [slot = m_slot, taps = m_camera.Taps(), kind, format](CameraFrame still) {
        taps->Run(still, kind);
        const std::lock_guard lock(slot->mutex);
        slot->format = format;
        slot->still = std::move(still);
    });
    return true;
}

std::optional<CameraFrame> StillsOfFrames::Of(const CameraFrame& frame, CaptureFormat format) const
{
    const std::lock_guard lock(m_slot->mutex);
    const bool isOfFrame = m_slot->still.image && m_slot->still.number == frame.number && m_slot->format == format;
    return isOfFrame ? std::optional(m_slot->still) : std::nullopt;
}
