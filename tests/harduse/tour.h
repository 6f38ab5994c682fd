#pragma once

#include "harduse/fronts.h"

// Shows every window that the program has for what is in front: panes, menus, each page of each dialog, and the dialogs
// that these open in turn. `look` is called with each while it is on the screen.
void TourWindows(Workplace& place, const InFront& front, const std::function<void(QWidget&)>& look);

// The same for the panels of one camera.
void TourCamera(Workplace& place, const QString& id, const std::function<void(QWidget&)>& look);
