#pragma once

#include "view/scopeview.h"

// The live picture and a played video: both follow the calibration in force, and what is kept of them is a capture.
inline bool IsVideo(const CScopeView& view)
{
    return view.Kind() == ViewKind::Live || view.Kind() == ViewKind::Playback;
}
