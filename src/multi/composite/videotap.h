#pragma once

#include "capture/live/livecamera.h"

class CScopeView;

// The frames of a live or a playback view, before they are shown.
[[nodiscard]] std::shared_ptr<TapHold> AddVideoTap(CScopeView& view, LiveCamera& camera, FrameTap tap);

// Shows a frame in a colour. Pictures that are taken meanwhile have it too, also those of a monochrome camera.
void TintFrame(CameraFrame& frame, QRgb color);

// A tap came, went or does something else now: a video that stands still shows it at once.
void RefreshVideoTaps(CScopeView& view);
