#pragma once

#include "capture/live/livecamera.h"

class CScopeView;

// The frames of a live or a playback view, before they are shown.
[[nodiscard]] std::shared_ptr<TapHold> AddVideoTap(CScopeView& view, LiveCamera& camera, FrameTap tap);

// A tap came, went or does something else now: a video that stands still shows it at once.
void RefreshVideoTaps(CScopeView& view);
