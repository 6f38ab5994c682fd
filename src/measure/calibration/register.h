#pragma once

class Calibration;
class CommandTable;
class LiveCamera;
class Shell;

// Calibrating, the tables of calibrations and objectives, and the boxes for calibration and unit on the toolbar.
void RegisterCalibration(CommandTable& table, Calibration& calibration, LiveCamera& camera);

// Lets the live image and the rulers follow the calibration. Called once the main window stands.
void AttachCalibration(Shell& shell, Calibration& calibration, LiveCamera& camera);
