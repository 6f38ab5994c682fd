#pragma once

#include "measure/units/nosevendors.h"

class Calibration;
class CameraPanelTable;

// The panel that turns the nosepiece and lets the calibration follow it. It is there while one is configured.
void RegisterNosepiecePanel(CameraPanelTable& table, Calibration& calibration,
                            const QString& codesFile = KirvelCodesPath());
