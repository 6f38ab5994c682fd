#include "platform/trelm/frameinout.h"

using namespace std::chrono_literals;

void FrameOutput::Put(const PackedDib& image, int exposures)
{
    const std::lock_guard lock(m_mutex);
    m_image = image;
    m_exposures = exposures;
    m_isNew = true;
    m_changed.notify_all();
}

void FrameOutput::ExpectNew()
{
    const std::lock_guard lock(m_mutex);
    m_isNew = false;
}

void FrameOutput::Replace(CameraFrame& frame, std::chrono::microseconds timeout)
{
    std::unique_lock lock(m_mutex);
    m_changed.wait_for(lock, timeout, [this] { return m_isNew; });
    PackedDib& image = frame.image;
    if (m_image.Width() != image.Width() || m_image.Height() != image.Height() ||
        m_image.BitCount() != image.BitCount())
        return;
    image = m_image;
    frame.exposureTime *= m_exposures;
}

std::shared_ptr<void> trelm_frame_inout(TapList& taps, std::function<void(const CameraFrame&)> input,
                                        FrameOutput& output)
{
    const auto onFrame = [input = std::move(input), &output](CameraFrame& frame) {
        output.ExpectNew();
        input(frame);
        // After a long exposure the result is worth a moment: else it would show only with the next frame.
        output.Replace(frame, std::chrono::microseconds(frame.exposureTime) >= 1s ? 750ms : 0ms);
    };
    const auto onStill = [&output](CameraFrame& still) { output.Replace(still, 0ms); };
    return std::make_shared<std::array<std::shared_ptr<TapHold>, 2>>(
        std::array{taps.Add(TapOrder::Stacking, TapPicture::Live, onFrame),
                   taps.Add(TapOrder::Stacking, TapPicture::Still, onStill)});
}
