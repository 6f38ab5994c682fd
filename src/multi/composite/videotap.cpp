/*
 * Ties a tap to whatever feeds the view: its playback source if it has one, otherwise the camera,
 * whose next frame needs no refresh.
 */
#include "multi/composite/videotap.h"

#include "capture/playbacksource.h"
#include "image/composite.h"
#include "view/scopeview.h"

std::shared_ptr<TapHold> AddVideoTap(CScopeView& view, LiveCamera& camera, FrameTap tap)
{
    auto* playback = qobject_cast<PlaybackSource*>(&view.Source());
    if (!playback) return camera.Taps()->Add(TapOrder::Display, TapPicture::Live, std::move(tap));
    auto hold = playback->Taps().Add(TapOrder::Display, TapPicture::Playback, std::move(tap));
    playback->Refresh();
    return hold;
}

void TintFrame(CameraFrame& frame, QRgb color)
{
    TintImageBits(frame.image, color);
    // A frame in kUntinted passes through the same call but isn't marked as tinted.
    frame.isTinted = color != kUntinted;
}

void RefreshVideoTaps(CScopeView& view)
{
    if (auto* playback = qobject_cast<PlaybackSource*>(&view.Source())) playback->Refresh();
}
