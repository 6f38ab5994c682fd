/*
 * Gets the picture for a capture, either from what the window shows or by a new exposure.
 * GrabLiveImage compares the chosen format and size with the shown picture, may ask about the live
 * stack, and hands the result to the receiver at once or when the still arrives. CanCaptureImage
 * is both the check before an exposure and the answer for callers who want to know beforehand.
 */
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
    // A negative size means that no separate still size is chosen. With one, or for RAW, the shown
    // frame can't serve.
    if (wanted.size >= 0 || wanted.format == CaptureFormat::Raw) return false;
    // A format with more than 8 bits is met just by a frame that is deep itself; otherwise a still
    // has to be taken.
    return wanted.format == CaptureFormat::Rgb24 || IsDeep(shown);
}

// The live stack takes the place of the frames and of stills like them, not of sensor data or another size.
bool MissesStack(const LiveCamera& camera, const StillRequest& wanted)
{
    if (!(camera.State() & LiveStacking)) return false;
    // A still size equal to that of the video doesn't count as another size, so no question is
    // asked for it.
    return wanted.format == CaptureFormat::Raw ||
           (wanted.size >= 0 && camera.Model().stills[size_t(wanted.size)] != camera.Geometry().video);
}

bool PrefersStack(const LiveCamera& camera, const PackedDib& stack)
{
    // The question names the format that would really be saved: a deep stack is offered as RGB24
    // when the user has chosen 8 bits.
    const QString format = IsDeep(stack) && !SavesEightBits(camera) ? u"RGB48"_s : u"RGB24"_s;
    return AskForFirst(QApplication::activeWindow(), glossan_string("ids_singleexposure"),
                       glossan_string("ids_takestack", {format}), glossan_string("ids_takesingle"));
}

void CropToRoi(LiveImage& picture, const QRect& roi)
{
    // A null region means the whole picture, which stays untouched.
    if (roi.isNull()) return;
    // The old geometry has to be kept before the region is set, as the rectangle is mapped from
    // the cropped picture back into the whole one.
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

void GrabLiveImage(LiveCamera& camera, LiveImage shown, bool isFrozen, const QObject* owner,
                   const std::function<void(const LiveImage&)>& receiver)
{
    if (!camera.IsOpen()) return receiver(shown); // it was lost, and this is its last picture
    const StillRequest chosen = ChosenStill(camera);
    bool takesShown = isFrozen ? chosen.format != CaptureFormat::Raw : IsFrame(chosen, shown.image);
    // For a frozen RAW choice too, the user may still settle for the stack. If that isn't offered
    // or is declined, the next line refuses, since a new exposure wouldn't be the frozen picture.
    if (!takesShown && MissesStack(camera, chosen)) takesShown = PrefersStack(camera, shown.image);
    if (isFrozen && !takesShown) throw Failure("ids_frozenraw");
    if (takesShown) {
        if (SavesEightBits(camera)) shown.image = WithEightBits(shown.image);
        return receiver(shown);
    }
    if (!CanCaptureImage(camera)) throw Failure("ids_nostillnow");
    // The lambda refers to the camera but copies the size, so a choice changed during the exposure
    // doesn't alter how this still is described.
    camera.SnapStill(chosen, owner, [&camera, size = chosen.size, receiver](const CameraFrame& still) {
        if (still.image.IsNull()) throw Failure("ids_nostill");
        const QSize resolution = size < 0 ? QSize() : camera.Model().stills[size_t(size)];
        LiveImage picture = DescribeLiveImage(camera.Context(), still, resolution);
        if (!picture.capture.raw) CropToRoi(picture, camera.DefaultStillRoi(size));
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
    // A recording, a time lapse or a batch can't spare frames, so a still in a resolution of its
    // own has to wait until they are over.
    const bool needsEveryFrame = (camera.State() & (Recording | TimeLapse)) || camera.Recorder().IsBatch();
    return !(needsEveryFrame && camera.HasStillResolution()) && camera.CanTakeStill(wanted);
}
