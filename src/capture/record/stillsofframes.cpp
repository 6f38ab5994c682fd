/*
 * Keeps the latest still that the camera sent beside its frames in a single slot, and hands it out
 * for the frame with the same number and the chosen format.
 */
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
    // The callback shares ownership of the slot and doesn't hold this object, so a still that
    // arrives late has a place to go.
    camera->SendFrameStills(this, format, [slot = m_slot, taps = m_camera.Taps()](CameraFrame still) {
        taps->Run(still, TapPicture::Still);
        const std::lock_guard lock(slot->mutex);
        slot->still = std::move(still);
    });
    return true;
}

std::optional<CameraFrame> StillsOfFrames::Of(const CameraFrame& frame, CaptureFormat format) const
{
    const std::lock_guard lock(m_slot->mutex);
    const CameraFrame& still = m_slot->still;
    const bool isOfFrame = still.image && still.number == frame.number && still.format == format;
    return isOfFrame ? std::optional(still) : std::nullopt;
}
