#include "capture/live/stills.h"

#include "image/convert.h"

namespace {

StillRequest ChosenStill(const LiveCamera& camera)
{
    return {camera.GetCaptureFormat(), camera.StillSize()};
}

bool IsDeep(const PackedDib& image)
{
    return SampleMax(image.BitCount()) > 255;
}

// Taking a picture apart would only cost another exposure.
bool IsFrame(const StillRequest& wanted, const PackedDib& shown)
{
    if (wanted.size >= 0 || wanted.format == CaptureFormat::Raw) return false;
    return wanted.format == CaptureFormat::Rgb24 || IsDeep(shown);
}

} // namespace

StillTaker::StillTaker(LiveCamera& camera) : m_camera(camera)
{
    connect(&camera, &LiveCamera::StillTaken, this, &StillTaker::OnStill);
    connect(&camera, &LiveCamera::Closed, this, [this] { m_handOver = nullptr; });
}

void StillTaker::GrabLiveImage(const PackedDib& shown, const CaptureInfo& capture, bool isHeld,
                               ImageSource::StillCallback handOver)
{
    const StillRequest wanted = ChosenStill(m_camera);
    if (isHeld || IsFrame(wanted, shown))
        return handOver(SavesEightBits(m_camera) ? WithEightBits(shown) : shown, capture);
    if (!CanCaptureImage(m_camera)) throw Failure("ids_nostillnow");
    m_request = wanted;
    m_handOver = std::move(handOver);
    m_camera.SnapStill(wanted);
}

void StillTaker::OnStill(const CameraFrame& still)
{
    const ImageSource::StillCallback handOver = std::exchange(m_handOver, nullptr);
    if (!handOver) return; // somebody else's
    Guarded([&] {
        if (still.image.IsNull()) throw Failure("ids_nostill");
        CaptureInfo capture = m_camera.Describe(still, m_request.size);
        capture.raw = m_request.format == CaptureFormat::Raw;
        handOver(still.image, capture);
    });
}

bool SavesEightBits(const LiveCamera& camera)
{
    const std::vector<CaptureFormat> formats = camera.Formats();
    return camera.GetCaptureFormat() == CaptureFormat::Rgb24 &&
           std::ranges::find(formats, CaptureFormat::Rgb48) != formats.end();
}

bool CanCaptureImage(const LiveCamera& camera)
{
    if (!camera.IsOpen() || (camera.State() & TakingStill)) return false;
    const StillRequest wanted = ChosenStill(camera);
    const bool changesSize = wanted.size >= 0 && (camera.State() & (Recording | TimeLapse));
    return !changesSize && camera.CanTakeStill(wanted);
}
