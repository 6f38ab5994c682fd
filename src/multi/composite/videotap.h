#pragma once

#include "capture/live/livecamera.h"

class CScopeView;

// The frames of a live or a playback view, before they are shown.
[[nodiscard]] std::shared_ptr<TapHold> AddVideoTap(CScopeView& view, LiveCamera& camera, FrameTap tap);

// Shows a frame in a colour. Pictures that are taken meanwhile have it too, also those of a monochrome camera.
void TintFrame(CameraFrame& frame, QRgb color);

// Call it when a tap was added, removed or changed: a paused video is then shown with the change.
void RefreshVideoTaps(CScopeView& view);
