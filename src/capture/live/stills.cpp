#include "capture/live/stills.h"

#include "capture/live/liverecorder.h"
#include "image/convert.h"
#include "image/dib.h"
#include "platform/glossan/glossan.h"
#include "widgets/messages.h"

#include <QApplication>

using namespace Qt::StringLiterals;

namespace {

StillRequest ChosenStill(const LiveCamera& camera)
{
    return {camera.GetCaptureFormat(), camera.StillSize()};
}

// Taking a picture apart would only cost another exposure.
bool IsFrame(const StillRequest& wanted, const PackedDib& shown)
{
    if (wanted.size >= 0 || wanted.format == CaptureFormat::Raw) return false;
    return wanted.format == CaptureFormat::Rgb24 || IsDeep(shown);
}

// The live stack takes the place of the frames and of stills like them, not of sensor data or another size.
bool MissesStack(const LiveCamera& camera, const StillRequest& wanted)
{
    if (!(camera.State() & LiveStacking)) return false;
    return wanted.format == CaptureFormat::Raw ||
           (wanted.size >= 0 && camera.Model().stills[size_t(wanted.size)] != camera.Geometry().video);
}

bool PrefersStack(const LiveCamera& camera, const PackedDib& stack)
{
    const QString format = IsDeep(stack) && !SavesEightBits(camera) ? u"RGB48"_s : u"RGB24"_s;
    return AskForFirst(QApplication::activeWindow(), glossan_string("ids_singleexposure"),
                       glossan_string("ids_takestack", {format}), glossan_string("ids_takesingle"));
}

void CropToRoi(LiveImage& picture, const QRect& roi)
{
    if (roi.isNull()) return;
    const LiveGeometry whole = picture.geometry;
    picture.geometry.roi = roi;
    const QRectF part(QPointF(), picture.geometry.GetLiveImageSize());
    picture.image = DibCopyRect(picture.image, picture.geometry.TransformTo(whole).mapRect(part).toRect());
}

} // namespace

LiveImage DescribeLiveImage(const CaptureContext& context, const CameraFrame& frame, QSize still)
{
    const LiveGeometry geometry = context.GeometryOf(frame.image, still);
    return {frame.image, context.Describe(frame, geometry), geometry};
}

StillTaker::StillTaker(LiveCamera& camera) : m_camera(camera)
{
    connect(&camera, &LiveCamera::StillTaken, this, &StillTaker::OnStill);
    connect(&camera, &LiveCamera::Closed, this, [this] { m_receiver = nullptr; });
}

void StillTaker::GrabLiveImage(LiveImage shown, bool isFrozen, Receiver receiver)
{
    if (!m_camera.IsOpen()) return receiver(shown); // it was lost, and this is its last picture
    const StillRequest chosen = ChosenStill(m_camera);
    bool takesShown = isFrozen ? chosen.format != CaptureFormat::Raw : IsFrame(chosen, shown.image);
    if (!takesShown && MissesStack(m_camera, chosen)) takesShown = PrefersStack(m_camera, shown.image);
    if (isFrozen && !takesShown) throw Failure("ids_frozenraw");
    if (takesShown) {
        if (SavesEightBits(m_camera)) shown.image = WithEightBits(shown.image);
        return receiver(shown);
    }
    if (!CanCaptureImage(m_camera)) throw Failure("ids_nostillnow");
    m_request = chosen;
    m_receiver = std::move(receiver);
    m_camera.SnapStill(chosen);
}

void StillTaker::OnStill(const CameraFrame& still)
{
    const Receiver receiver = std::exchange(m_receiver, nullptr);
    if (!receiver) return; // somebody else's
    Guarded([&] {
        if (still.image.IsNull()) throw Failure("ids_nostill");
        const QSize resolution = m_request.size < 0 ? QSize() : m_camera.Model().stills[size_t(m_request.size)];
        LiveImage picture = DescribeLiveImage(m_camera.Context(), still, resolution);
        picture.capture.raw = m_request.format == CaptureFormat::Raw;
        if (!picture.capture.raw) CropToRoi(picture, m_camera.DefaultStillRoi(m_request.size));
        receiver(picture);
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
    const bool needsEveryFrame =
        (camera.State() & (Recording | Broadcasting | TimeLapse)) || camera.Recorder().IsBatch();
    return !(needsEveryFrame && camera.HasStillResolution()) && camera.CanTakeStill(wanted);
}
