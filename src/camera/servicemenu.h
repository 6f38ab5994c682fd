#pragma once

#include "capture/live/livecamera.h"

class QMenu;
class Shell;

// The commands of the open camera that belong to no panel: its settings as a whole, its name and address, its
// temperature log and its test patterns.
void FillServiceMenu(QMenu& menu, Shell& shell, LiveCamera& camera, QWidget* parent);

QByteArray TemperatureLogCsv(const CameraTemperatureLog& log);
