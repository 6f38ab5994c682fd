#pragma once

#include "capture/live/roipresets.h"

class QWidget;

// Asks for a name and appends the region, which is in pixels of the resolution, to the list of that mode.
void SaveRoiPresetAs(QWidget* parent, Profile& profile, const RoiMode& mode, const QRect& roi);

// Renames, removes, imports and exports them; with hasDefault, one can be marked as the default.
void ManageRoiPresets(QWidget* parent, Profile& profile, const RoiMode& mode, bool hasDefault);
